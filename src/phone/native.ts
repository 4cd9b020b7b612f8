import { Capacitor, registerPlugin } from '@capacitor/core';

const names = (import.meta.env.VITE_NATIVE_PLUGINS ?? '') as string;

/**
 * Facilities for which no common plugin exists. The build names the plugin that serves each of them
 * ("album=Media,payment=AppPay"); in a browser there is none, and the browser's own way is taken.
 */
export function nativePlugin<T>(facility: string): T | undefined {
  if (!Capacitor.isNativePlatform()) return;
  const pair = names.split(',').find((text) => text.startsWith(`${facility}=`));
  return registerPlugin<T>(pair?.split('=')[1] ?? facility);
}
