import { Capacitor, registerPlugin } from '@capacitor/core';

const names = (import.meta.env.VITE_NATIVE_PLUGINS ?? '') as string;

/**
 * The plugin for a facility that has no common one. The build can name it: "payment=AppPay". Otherwise its name is that
 * of the facility. Undefined in browsers, and if the phone app has no such plugin: the caller then uses a function of
 * the browser.
 */
export function nativePlugin<T>(facility: string): T | undefined {
  const pair = names.split(',').find((text) => text.startsWith(`${facility}=`));
  const name = pair?.split('=')[1] ?? facility;
  return Capacitor.isNativePlatform() && Capacitor.isPluginAvailable(name)
    ? registerPlugin<T>(name)
    : undefined;
}
