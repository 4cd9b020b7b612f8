import { localUrl } from '@/core/settings';

export interface Spot {
  longitude: number;
  latitude: number;
}

/** A named place on the map: a school, a park, a house number. */
export interface Place extends Spot {
  name: string;
  address: string;
  /** The official code of the county; may be missing if the address begins with the names of its regions. */
  county?: number | string;
}

const placesUrl: string = import.meta.env.VITE_PLACES || `${localUrl}/places`;

/**
 * Searches for places by a word, the nearest first. Without a word: the place at the position, then those around it.
 */
export async function findPlaces(keyword: string, near?: Spot) {
  const query = new URLSearchParams({
    keyword,
    ...(near && { longitude: `${near.longitude}`, latitude: `${near.latitude}` }),
  });
  const found: unknown = await fetch(`${placesUrl}?${query}`, { signal: AbortSignal.timeout?.(8000) })
    .then((answer) => answer.ok && answer.json())
    .catch(() => undefined);
  // A server without this function may send something else. The page shows the thrown text to the user.
  if (!Array.isArray(found)) throw '暂时查不到地点，请在地图上点出位置，并写下地址';
  return found as Place[];
}
