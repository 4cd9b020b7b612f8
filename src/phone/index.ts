import type { Position } from './location';
import type { Profiles } from './outsideLogin';
import type { MapPlace } from './maps';
import type { MiniProgram } from './miniProgram';
import type { Shared } from './share';
import type { Press, SpeechOptions } from './speech';
import type { Provider } from './payment';

import { shell, systemInfo, type SystemInfo } from './system';

export type { Position, SystemInfo };

/**
 * Everything the app asks of the phone. Each facility is a file of its own, loaded when it is first used;
 * it calls the native plugin inside the phone app, and does in a browser what a browser can.
 */
export const phone = {
  systemInfo,
  closeSplash: async () => {
    if (shell() !== 'web') await (await import('./splash')).closeSplash();
  },
  heedBackKey: async () => {
    if (shell() !== 'web') await (await import('./backKey')).heedBackKey();
  },
  allowAlbum: async () => (await import('./album')).allowAlbum(),
  saveToAlbum: async (url: string, kind?: string) => (await import('./album')).saveToAlbum(url, kind),
  allow: async (permission: string) => (await import('./permissions')).allow(permission),
  openAppSettings: async () => (await import('./permissions')).openAppSettings(),
  batchSave: async (urls: string | string[], kind?: string) =>
    (await import('./batchSave')).batchSave(urls, kind),
  copy: async (text: string, done?: string) => (await import('./clipboard')).copy(text, done),
  preview: async (pictures: string[], start?: number, closed?: (at: number) => void) =>
    (await import('./preview')).preview(pictures, start, closed),
  choosePlace: async (near?: { longitude: number; latitude: number }) =>
    (await import('./place')).choosePlace(near),
  locate: async () => (await import('./location')).locate(),
  /** A short tick under the finger. */
  vibrate: async () => (await import('./vibrate')).vibrate(),
  listen: async (options: SpeechOptions, press: Press) => (await import('./speech')).listen(options, press),
  oneTap: async (secret: string) => (await import('./oneTap')).oneTap(secret),
  outsideLogin: async <P extends keyof Profiles>(provider: P) =>
    (await import('./outsideLogin')).outsideLogin(provider),
  cacheSize: async () => (await import('./cache')).cacheSize(),
  clearCache: async () => (await import('./cache')).clearCache(),
  call: async (number: unknown) => (await import('./call')).call(number),
  openMap: async (place: MapPlace) => (await import('./maps')).openMap(place),
  leadTo: async (place: MapPlace) => (await import('./maps')).leadTo(place),
  openMiniProgram: async (program: MiniProgram) => (await import('./miniProgram')).openMiniProgram(program),
  share: async (shared: Shared) => (await import('./share')).share(shared),
  subscribe: async (templates: string[]) => (await import('./messages')).subscribe(templates),
  scan: async () => (await import('./scan')).scan(),
  pickPhotos: async ({ count = 1, large = false } = {}) =>
    (await import('./photos')).pickPhotos(count, large),
  smallerPhoto: async (source: string) => (await import('./photos')).smaller(source),
  pickVideo: async (megabytes: number) => (await import('./video')).pickVideo(megabytes),
  requestPayment: async (provider: Provider, orderInfo: string | object) =>
    (await import('./payment')).requestPayment(provider, orderInfo),
};
