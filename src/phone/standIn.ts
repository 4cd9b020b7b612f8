import { localUrl } from '@/core/settings';

/**
 * Sends a request to a local server that stands in for an outside service, such as a payment provider. Real servers
 * have no such address, or send an empty answer: undefined.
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
