/** A parcel on its way. */
export interface Travel {
  /** When it was sent, and how long the first part of its way takes. */
  sent: number;
  pace: number;
  received: number | null;
}

/** When a parcel gets to a place, counted in its pace, and what is told of it there. */
export type Station = [after: number, status: string, text: string];

/** Where a parcel has been, the newest first. */
export function passed(way: Station[], { sent, pace, received }: Travel, arrival: Station) {
  const until = received ?? Date.now();
  const stations = way
    .map(([after, status, text]) => ({ at: sent + after * pace, status, text }))
    .filter(({ at }) => at <= until);
  const [, status, text] = arrival;
  if (received) stations.push({ at: received, status, text });
  return stations.reverse();
}
