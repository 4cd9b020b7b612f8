import { localUrl } from '@/core/settings';

/**
 * Asks what stands for the services of others, such as a payment provider, among the local servers. Real ones have
 * nothing there, or an answer without anything in it: undefined.
 */
export async function askStandIn<T>(path: string): Promise<T | undefined> {
  try {
    const answer = await fetch(`${localUrl}/${path}`);
    const { data } = await answer.json();
    return answer.ok && Object.keys(data).length ? data : undefined;
  } catch {
    return undefined;
  }
}
