/** The journey of a simulated parcel, which is computed from these times. */
export interface Travel {
  /** When the parcel was sent, as a timestamp. */
  sent: number;
  /** How fast the parcel travels: the milliseconds that one unit of `after` takes in the stops below. */
  pace: number;
  /** When the buyer confirmed its receipt, as a timestamp; null until then. */
  received: number | null;
}

/**
 * A stop on a parcel's route: how long after the sending it is reached, as a multiple of `pace`, and the status and the
 * text that the buyer sees.
 */
export type RouteStop = [after: number, status: string, text: string];

/**
 * The stops that a parcel has reached by now, the latest first. A received parcel also has the stop `arrival`, at the
 * time of its receipt: the `after` of this stop isn't used.
 */
export function reachedStops(route: RouteStop[], { sent, pace, received }: Travel, arrival: RouteStop) {
  const latest = received ?? Date.now();
  const stops = route
    .map(([after, status, text]) => ({ at: sent + after * pace, status, text }))
    .filter(({ at }) => at <= latest);
  const [, status, text] = arrival;
  if (received) stops.push({ at: received, status, text });
  return stops.reverse();
}
