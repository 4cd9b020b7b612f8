import { localUrl } from '@/core/settings';

export interface Spot {
  longitude: number;
  latitude: number;
}

/** A place on the map that has a name: a school, a park, a house number. */
export interface Place extends Spot {
  name: string;
  address: string;
  /** The official code of its county, where the address doesn't begin with the regions. */
  county?: number | string;
}

const finder: string = import.meta.env.VITE_PLACES || `${localUrl}/places`;

/** Places with this word, the nearest first. Without a word: what is at this spot, then what is around. */
export async function findPlaces(keyword: string, near?: Spot) {
  const query = new URLSearchParams({
    keyword,
    ...(near && { longitude: `${near.longitude}`, latitude: `${near.latitude}` }),
  });
  const found: unknown = await fetch(`${finder}?${query}`, { signal: AbortSignal.timeout?.(8000) })
    .then((answer) => answer.ok && answer.json())
    .catch(() => undefined);
  // A server that knows nothing of places may answer with something else.
  if (!Array.isArray(found)) throw '暂时查不到地点，请在地图上点出位置，并写下地址';
  return found as Place[];
}
