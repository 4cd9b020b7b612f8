import { useChoice } from '@/core/choice';
import type { Place, Spot } from '@/phone/place';

const MAP = 'pages/map/place/place';

/** Lets the person pick a place on the map, and takes it; `field` names what asks where a page has several. */
export function usePlaceChoice(take: (place: Place) => unknown, field?: string) {
  const choose = useChoice(({ route, query }) => route === MAP && query.field === field, take);
  return (near?: Spot) => choose(MAP, { field }, { secret: near });
}
