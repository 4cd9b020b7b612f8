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
 * The interface to the phone. Each facility has its own file, which explains it and is loaded when it is first used. In
 * the phone apps a facility calls a native plugin, in a browser the browser's own functions. Facilities that iPhones
 * allow only right after a tap are loaded at the start.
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
  /** Saves pictures, or videos if `fileType` is "video", to the phone's album. */
  batchSave: async (page: Page, urls: string | string[], fileType?: string) =>
    (await facilities()).batchSave(page, urls, fileType),
  copy,
  /** Shows pictures over the whole screen; `onClose` gets the index of the last one that the user has seen. */
  preview: async (pictures: string[], startIndex?: number, onClose?: (index: number) => void) =>
    (await import('./preview')).preview(pictures, startIndex, onClose),
  locate: async (timeoutMs?: number) => (await facilities()).locate(timeoutMs),
  /** Whether the phone can be located without asking the user for permission. */
  mayLocate: async () => (await facilities()).mayLocate(),
  /** A short vibration, as feedback for a tap. */
  vibrate: async () => (await facilities()).vibrate(),
  listen: async (options: SpeechOptions, press: Press) => (await facilities()).listen(options, press),
  record: async (maxSeconds: number, stopped: AbortSignal, onStart?: () => void) =>
    (await import('./record')).record(maxSeconds, stopped, onStart),
  sound,
  /** Logs in with the phone's number; `secret` is the app's key for the mobile operators' service. */
  oneTap: async (secret: string, page: Page | null) => (await import('./oneTap')).oneTap(secret, page),
  outsideLogin: async <P extends keyof Profiles>(provider: P) => (await facilities()).outsideLogin(provider),
  cacheSize: async () => (await import('./cache')).cacheSize(),
  clearCache: async () => (await import('./cache')).clearCache(),
  call: async (number: unknown) => (await facilities()).call(number),
  /** Shows a place in the phone's map app. */
  openMap: async (place: MapPlace) => (await import('./maps')).openMap(place),
  /** Like `openMap`, but locates the phone first, for users who want to go there. */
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
