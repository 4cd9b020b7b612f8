import { Capacitor } from '@capacitor/core';
import { Geolocation } from '@capacitor/geolocation';
import { lastPlace, NOT_ALLOWED, NOT_FOUND } from './lastPlace';
import { withTimeout, PERMISSION_TIMEOUT_MS } from './patience';
import { trigger } from '@/core/events';
import { localUrl } from '@/core/settings';
import { getStorageSync } from '@/core/storage';

export interface Position {
  longitude: number;
  latitude: number;
  /** The name of the part of town. */
  district: string;
  /** This is the last known position: the phone finds none at the moment. */
  isOld?: boolean;
}

/** A position for browsers that can't locate themselves: "116.397,39.909". */
const fallbackPosition: string | undefined = import.meta.env.VITE_POSITION;
const geocoder: string = import.meta.env.VITE_GEOCODER || `${localUrl}/geocode`;

/**
 * Whether the app isn't allowed to locate the phone: the codes of the plugin and of browsers. Browsers also answer 1
 * on pages without https, where they don't ask the user at all.
 */
const isRefusal = ({ code }: { code?: unknown }) =>
  code === 'OS-PLUG-GLOC-0003' || (isSecureContext && code === 1);

/**
 * Locates by the browser's function, also in the Android app: its plugin needs Google's services, which many phones
 * don't have.
 */
const askBrowser = (enableHighAccuracy: boolean) =>
  new Promise<GeolocationCoordinates>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, {
      enableHighAccuracy,
      timeout: 5000,
      maximumAge: 60_000,
    }),
  );

/**
 * Locates by the plugin, on iPhones: the browser's function would ask the user a second time. After a failure, the
 * plugin may never answer.
 */
async function askPlugin() {
  await Geolocation.requestPermissions();
  const { coords } = await withTimeout(Geolocation.getCurrentPosition({ enableHighAccuracy: true }), 8000);
  return coords;
}

/** The state of the permission. In browsers not by the plugin, which would keep the phone's motion sensors running. */
const permission = async () =>
  Capacitor.isNativePlatform()
    ? (await Geolocation.checkPermissions()).location
    : (await navigator.permissions.query({ name: 'geolocation' })).state;

/** Whether the phone can be located without asking the user for permission. */
export const mayLocate = () =>
  permission().then(
    (state) => state === 'granted',
    () => false,
  );

/** The exact position, or else a rough one. */
const measure = () =>
  (Capacitor.getPlatform() === 'ios' ? askPlugin() : askBrowser(true)).catch((error) => {
    if (isRefusal(error)) throw error;
    return askBrowser(false);
  });

async function coordinates() {
  try {
    return await measure();
  } catch (error) {
    // The fallback replaces only a missing position: a refusal by the user counts.
    if (!fallbackPosition || isRefusal(error as object)) throw error;
    const [longitude, latitude] = fallbackPosition.split(',').map(Number);
    return { longitude: longitude!, latitude: latitude! };
  }
}

async function districtAt(longitude: number, latitude: number): Promise<string> {
  try {
    const signal = AbortSignal.timeout?.(5000);
    const answer = await fetch(`${geocoder}?longitude=${longitude}&latitude=${latitude}`, { signal });
    return (answer.ok && (await answer.json()).district) || '';
  } catch {
    return '';
  }
}

/** Waits at most `patience` ms for the position; then undefined. If it comes later, the event `locatedLate` follows. */
function within<T>(patience: number, locating: Promise<T>) {
  let isLate = false;
  locating.then(
    () => isLate && trigger('locatedLate'),
    () => {},
  );
  const end = new Promise<void>((resolve) => setTimeout(resolve, patience)).then(() => void (isLate = true));
  return Promise.race([locating, end]);
}

/**
 * The phone's position in wgs84, or the last known one if the phone finds none within `patience` ms. Without a last
 * known position, this waits for `PERMISSION_TIMEOUT_MS`, and then rejects with a message for the user, `NOT_FOUND`. If
 * the app isn't allowed to locate the phone, it rejects with `NOT_ALLOWED`.
 */
export async function locate(patience = PERMISSION_TIMEOUT_MS): Promise<Position> {
  const found = await within(lastPlace() ? patience : PERMISSION_TIMEOUT_MS, coordinates()).catch(
    (error: object) => {
      if (isRefusal(error)) throw NOT_ALLOWED;
      // After any other error, `found` is undefined, as after the time limit.
    },
  );
  if (found) {
    const { longitude, latitude } = found;
    return { longitude, latitude, district: await districtAt(longitude, latitude) };
  }
  // Another call may have found a position meanwhile.
  const last = lastPlace();
  if (!last) throw NOT_FOUND;
  return { ...last, district: getStorageSync('district') as string, isOld: true };
}
