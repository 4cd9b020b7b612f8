import { localUrl } from '@/core/settings';

/**
 * Sends a request to a local server that stands in for an outside service, such as a payment provider. Returns
 * undefined if there is no such server: real ones lack the address, or send an empty answer.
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
