import { Capacitor } from '@capacitor/core';
import { Geolocation } from '@capacitor/geolocation';
import { lastPlace, NOT_ALLOWED, NOT_FOUND } from './lastPlace';
import { inTime, LONGEST_QUESTION } from './patience';
import { trigger } from '@/core/events';
import { localUrl } from '@/core/settings';
import { getStorageSync } from '@/core/storage';

export interface Position {
  longitude: number;
  latitude: number;
  /** What people call the part of town. */
  district: string;
  /** The phone finds nothing just now: there it was when it last knew. */
  isOld?: boolean;
}

/** "116.397,39.909", for a browser that can't tell where it is. */
const standIn: string | undefined = import.meta.env.VITE_POSITION;
const geocoder: string = import.meta.env.VITE_GEOCODER || `${localUrl}/geocode`;

const isRefusal = ({ code }: { code?: unknown }) =>
  code === 'OS-PLUG-GLOC-0003' || (isSecureContext && code === 1);

/** The page asks the phone by itself: on Android the plugin needs Google's services, which many phones don't have. */
const ask = (enableHighAccuracy: boolean) =>
  new Promise<GeolocationCoordinates>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, {
      enableHighAccuracy,
      timeout: 5000,
      maximumAge: 60_000,
    }),
  );

/** On an iPhone the page would ask the person a second time. Once the plugin has failed it never answers again. */
async function askPlugin() {
  await Geolocation.requestPermissions();
  const { coords } = await inTime(Geolocation.getCurrentPosition({ enableHighAccuracy: true }), 8000);
  return coords;
}

/** The plugin's own way in a browser would have the phone report for good how it is turned. */
const permission = async () =>
  Capacitor.isNativePlatform()
    ? (await Geolocation.checkPermissions()).location
    : (await navigator.permissions.query({ name: 'geolocation' })).state;

/** Whether the phone can be located without a question to its person. */
export const mayLocate = () =>
  permission().then(
    (state) => state === 'granted',
    () => false,
  );

/** Exactly, or else roughly. */
const measured = () =>
  (Capacitor.getPlatform() === 'ios' ? askPlugin() : ask(true)).catch((error) => {
    if (isRefusal(error)) throw error;
    return ask(false);
  });

async function coordinates() {
  try {
    return await measured();
  } catch (error) {
    // A person's refusal stays one: only a missing position is made up for.
    if (!standIn || isRefusal(error as object)) throw error;
    const [longitude, latitude] = standIn.split(',').map(Number);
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

/** What is found in time. Who allows it later is located all the same. */
function within<T>(patience: number, looks: Promise<T>) {
  let isLate = false;
  looks.then(
    () => isLate && trigger('locatedLate'),
    () => {},
  );
  const end = new Promise<void>((resolve) => setTimeout(resolve, patience)).then(() => void (isLate = true));
  return Promise.race([looks, end]);
}

/**
 * Where the phone is, in wgs84, or where it was last if it finds nothing; who knows that place can do with it after
 * `patience`. Without any it rejects with words for the person: `NOT_ALLOWED` or `NOT_FOUND`.
 */
export async function locate(patience = LONGEST_QUESTION): Promise<Position> {
  const found = await within(lastPlace() ? patience : LONGEST_QUESTION, coordinates()).catch(
    (error: object) => {
      if (isRefusal(error)) throw NOT_ALLOWED;
    },
  );
  if (found) {
    const { longitude, latitude } = found;
    return { longitude, latitude, district: await districtAt(longitude, latitude) };
  }
  // Whoever else has asked may have heard meanwhile.
  const last = lastPlace();
  if (!last) throw NOT_FOUND;
  return { ...last, district: getStorageSync('district') as string, isOld: true };
}
