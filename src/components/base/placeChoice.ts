import { useChoice } from '@/core/choice';
import type { Place, Spot } from '@/phone/place';

const MAP = 'pages/map/place/place';

/**
 * Lets the user pick a place on the map, and passes it to `take`. Returns a function that opens the map, at the
 * position `near` if it is given. If a page has several fields for places, `field` names this one.
 */
export function usePlaceChoice(take: (place: Place) => unknown, field?: string) {
  const choose = useChoice(({ route, query }) => route === MAP && query.field === field, take);
  // A position is personal, and must not appear in the map's address: `secret`.
  return (near?: Spot) => choose(MAP, { field }, { secret: near });
}
