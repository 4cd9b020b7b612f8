/** The times of a parcel's journey, in milliseconds. */
export interface Travel {
  /** `pace` is how long the first part of the journey takes; the times of all stations are multiples of it. */
  sent: number;
  pace: number;
  received: number | null;
}

/** A stop of a parcel: the time of its arrival as a multiple of `pace`, and the status and text shown for it. */
export type Station = [after: number, status: string, text: string];

/** The stations that a parcel has reached by now, the newest first; `arrival` is the last one. */
export function reachedStations(route: Station[], { sent, pace, received }: Travel, arrival: Station) {
  const until = received ?? Date.now();
  const stations = route
    .map(([after, status, text]) => ({ at: sent + after * pace, status, text }))
    .filter(({ at }) => at <= until);
  const [, status, text] = arrival;
  if (received) stations.push({ at: received, status, text });
  return stations.reverse();
}
