import { Capacitor } from '@capacitor/core';
import { Geolocation } from '@capacitor/geolocation';
import { localUrl } from '@/core/settings';

export interface Position {
  longitude: number;
  latitude: number;
  /** What people call the part of town. */
  district: string;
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
  const { coords } = await Promise.race([
    Geolocation.getCurrentPosition({ enableHighAccuracy: true }),
    new Promise<never>((_, reject) => setTimeout(reject, 8000, new Error('No position'))),
  ]);
  return coords;
}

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

/** Where the phone is, in wgs84. Rejects when the person or the phone refuses. */
export async function locate(): Promise<Position> {
  const { longitude, latitude } = await coordinates();
  return { longitude, latitude, district: await districtAt(longitude, latitude) };
}
