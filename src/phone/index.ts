import type { Position } from './location';
import type { Profiles } from './outsideLogin';
import type { ResolveLink } from './links';
import type { MapPlace } from './maps';
import type { MiniProgram } from './miniProgram';
import type { Press, SpeechOptions } from './speech';
import type { requestPayment } from './payment';

import type { Page } from '@/core/ownPage';
import { copy } from './clipboard';
import { pickPhotos, pickVideo } from './files';
import { share } from './share';
import { sound } from './sound';
import { shell, systemInfo, type SystemInfo } from './system';

export type { Position, SystemInfo };

const facilities = () => import('./facilities');

/**
 * The interface to the phone. Each facility has its own file, which is loaded when it is first used. In the phone apps
 * it calls a native plugin, in a browser the browser's own functions. Facilities that iPhones allow only right after a
 * tap are loaded at the start.
 */
export const phone = {
  systemInfo,
  closeSplash: async () => {
    if (shell() !== 'web') await (await facilities()).closeSplash();
  },
  handleBackKey: async () => {
    if (shell() !== 'web') await (await facilities()).handleBackKey();
  },
  followFontSize: async () => {
    if (shell() === 'ios') (await facilities()).followFontSize();
  },
  handleLinks: async (resolveLink: ResolveLink) => {
    if (shell() !== 'web') await (await facilities()).handleLinks(resolveLink);
  },
  restoreAfterCamera: async () => {
    if (shell() === 'android') await (await facilities()).restoreAfterCamera();
  },
  /** Whether the app has this permission; asks for it if needed. Browsers ask by themselves when the camera opens. */
  allow: async (permission: string) =>
    (shell() === 'web' && /camera/i.test(permission)) || (await facilities()).allow(permission),
  openAppSettings: async () => (await facilities()).openAppSettings(),
  batchSave: async (page: Page, urls: string | string[], kind?: string) =>
    (await facilities()).batchSave(page, urls, kind),
  copy,
  preview: async (pictures: string[], start?: number, closed?: (at: number) => void) =>
    (await import('./preview')).preview(pictures, start, closed),
  locate: async (patience?: number) => (await facilities()).locate(patience),
  mayLocate: async () => (await facilities()).mayLocate(),
  /** A short vibration, as feedback for a tap. */
  vibrate: async () => (await facilities()).vibrate(),
  listen: async (options: SpeechOptions, press: Press) => (await facilities()).listen(options, press),
  record: async (longest: number, stopped: AbortSignal, begun?: () => void) =>
    (await import('./record')).record(longest, stopped, begun),
  sound,
  oneTap: async (secret: string, page: Page | null) => (await import('./oneTap')).oneTap(secret, page),
  outsideLogin: async <P extends keyof Profiles>(provider: P) => (await facilities()).outsideLogin(provider),
  cacheSize: async () => (await import('./cache')).cacheSize(),
  clearCache: async () => (await import('./cache')).clearCache(),
  call: async (number: unknown) => (await facilities()).call(number),
  openMap: async (place: MapPlace) => (await import('./maps')).openMap(place),
  leadTo: async (place: MapPlace) => (await import('./maps')).leadTo(place),
  openMiniProgram: async (program: MiniProgram) => (await facilities()).openMiniProgram(program),
  share,
  subscribe: async (templates: string[]) => (await facilities()).subscribe(templates),
  scan: async () => (await import('./scan')).scan(),
  pickPhotos,
  pickVideo,
  requestPayment: async (...wanted: Parameters<typeof requestPayment>) =>
    (await facilities()).requestPayment(...wanted),
};
