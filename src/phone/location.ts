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

async function coordinates() {
  try {
    const { coords } = await Geolocation.getCurrentPosition({ timeout: 5000, maximumAge: 60_000 });
    return coords;
  } catch (error) {
    // A person's refusal stays one: only a missing position is made up for.
    if (!standIn || (isSecureContext && (error as GeolocationPositionError).code === 1)) throw error;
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
