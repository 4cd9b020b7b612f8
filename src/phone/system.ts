export interface SystemInfo {
  /** The phone's system, also in a browser on the phone; "web" on any other device. */
  platform: 'android' | 'ios' | 'web';
  model: string;
  statusBarHeight: number;
  /** The height of the phone's home indicator, in px. */
  bottomInset: number;
  screenHeight: number;
  windowHeight: number;
  windowWidth: number;
}

/**
 * The phone app that the page runs in: "android", "ios", or "web" in a browser. Reads the object that phone apps add to
 * the page, so that the start needs no library.
 */
export const shell = () =>
  (globalThis as { Capacitor?: { getPlatform(): string } }).Capacitor?.getPlatform() ?? 'web';

/** How much of the page's edge the phone's own bars cover, in px: `--inset-…` in `styles/base.css`. */
const insetOf = (side: string) =>
  parseFloat(getComputedStyle(document.documentElement).getPropertyValue(`--inset-${side}`)) || 0;

export function systemInfo(): SystemInfo {
  const agent = navigator.userAgent;
  const native = shell();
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
    statusBarHeight: insetOf('top'),
    bottomInset: insetOf('bottom'),
    screenHeight: screen.height,
    windowHeight: innerHeight,
    // In a wide window the app is a column of a phone's width.
    windowWidth: document.getElementById('app')?.clientWidth ?? innerWidth,
  };
}

/** Whether this is a browser on a phone, often one inside another app, which may refuse functions without an error. */
export const isPhoneBrowser = () =>
  shell() === 'web' && (systemInfo().platform !== 'web' || /Mobile/.test(navigator.userAgent));
