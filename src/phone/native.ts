import { Capacitor, registerPlugin } from '@capacitor/core';

const names = (import.meta.env.VITE_NATIVE_PLUGINS ?? '') as string;

/**
 * Facilities for which no common plugin exists. The build names the plugin that serves each of them
 * ("payment=AppPay"); where the app has none, as in every browser, the browser's own way is taken.
 */
export function nativePlugin<T>(facility: string): T | undefined {
  const pair = names.split(',').find((text) => text.startsWith(`${facility}=`));
  const name = pair?.split('=')[1] ?? facility;
  return Capacitor.isNativePlatform() && Capacitor.isPluginAvailable(name)
    ? registerPlugin<T>(name)
    : undefined;
}
