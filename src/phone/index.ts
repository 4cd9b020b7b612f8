import { Capacitor } from '@capacitor/core';
import type { Position } from './location';

export type { Position };

export interface SystemInfo {
  platform: 'android' | 'ios' | 'web';
  model: string;
  statusBarHeight: number;
  screenHeight: number;
  windowHeight: number;
  windowWidth: number;
}

function systemInfo(): SystemInfo {
  const agent = navigator.userAgent;
  const native = Capacitor.getPlatform();
  return {
    platform:
      native !== 'web'
        ? (native as SystemInfo['platform'])
        : /Android/.test(agent)
          ? 'android'
          : /iPhone|iPad/.test(agent)
            ? 'ios'
            : 'web',
    model: /iPhone[^;)]*|(?<=Android [\d.]+; )[^;)]+/.exec(agent)?.[0] ?? '',
    statusBarHeight:
      parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--inset-top')) || 0,
    screenHeight: screen.height,
    windowHeight: innerHeight,
    windowWidth: innerWidth,
  };
}

/**
 * Everything the app asks of the phone. Each facility is a file of its own, loaded when it is first used;
 * it calls the native plugin inside the phone app, and does in a browser what a browser can.
 */
export const phone = {
  systemInfo,
  closeSplash: async () => {
    if (Capacitor.isNativePlatform()) await (await import('./splash')).closeSplash();
  },
  allowAlbum: async () => (await import('./album')).allowAlbum(),
  saveToAlbum: async (url: string) => (await import('./album')).saveToAlbum(url),
  openAppSettings: async () => (await import('./album')).openAppSettings(),
  copy: async (text: string) => (await import('./clipboard')).copy(text),
  locate: async () => (await import('./location')).locate(),
};
