import { localUrl } from '@/core/settings';

/**
 * Asks what stands for the services of others, such as a payment provider, among the local servers. Real ones have
 * nothing there: undefined.
 */
export async function askStandIn<T>(path: string): Promise<T | undefined> {
  try {
    return (await (await fetch(`${localUrl}/${path}`)).json()).data ?? undefined;
  } catch {
    return undefined;
  }
}
