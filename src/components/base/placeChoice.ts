import { useChoice } from '@/core/choice';
import type { Place, Spot } from '@/phone/place';

const MAP = 'pages/map/place/place';

/**
 * Lets the user pick a place on the map, and passes it to `take`; `field` tells several such fields of a page apart.
 */
export function usePlaceChoice(take: (place: Place) => unknown, field?: string) {
  const choose = useChoice(({ route, query }) => route === MAP && query.field === field, take);
  return (near?: Spot) => choose(MAP, { field }, { secret: near });
}
