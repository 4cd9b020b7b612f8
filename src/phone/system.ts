export interface SystemInfo {
  platform: 'android' | 'ios' | 'web';
  model: string;
  statusBarHeight: number;
  /** What the phone's home indicator takes, in px. */
  bottomInset: number;
  screenHeight: number;
  windowHeight: number;
  windowWidth: number;
}

/** The bridge that the native shell puts into the page; asking it directly spares the start a library. */
export const shell = () =>
  (globalThis as { Capacitor?: { getPlatform(): string } }).Capacitor?.getPlatform() ?? 'web';

const inset = (side: string) =>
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
    statusBarHeight: inset('top'),
    bottomInset: inset('bottom'),
    screenHeight: screen.height,
    windowHeight: innerHeight,
    // In a wide window the app is a column of a phone's width.
    windowWidth: document.getElementById('app')?.clientWidth ?? innerWidth,
  };
}

/** Often another program's own browser, which refuses much without a word. Not all of them name a system known here. */
export const isPhoneBrowser = () =>
  shell() === 'web' && (systemInfo().platform !== 'web' || /Mobile/.test(navigator.userAgent));
