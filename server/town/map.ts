import { Bare, open, ownServer } from '../base/own';
import { communities, kilometres, readPosition } from './places';
import { drawTile } from './tiles';
import { addressAt, DISTRICT, landmarks, pointOf, type Position, type Use } from './town';

/** Everything with a name, for the map and for the search. */
const places = [
  ...communities.map(({ housingName: name, address, longitude, latitude }) => ({
    ...{ name, use: 'home' as Use, address: address + name, longitude, latitude },
  })),
  ...landmarks,
].map((one) => ({ ...one, at: pointOf(one) }));

ownServer.get('/local/tiles/:zoom/:column/:row', (c) => {
  const [zoom, column, row] = ['zoom', 'column', 'row'].map((name) => parseInt(c.req.param(name)!, 10));
  if (!(zoom! >= 3 && zoom! <= 20 && column! >= 0 && row! >= 0)) return c.notFound();
  return c.body(drawTile(zoom!, column!, row!, places), 200, {
    'Content-Type': 'image/svg+xml',
    'Cache-Control': 'max-age=3600',
  });
});

const HERE = 0.05;

/** What stands at a position: something with a name, or a house number. */
function placeAt(position: Position) {
  const known = places.find((one) => kilometres(position, one) < HERE);
  const address = addressAt(position);
  return { name: address.slice(DISTRICT.length), address, ...known, ...position };
}

open('/local/places', ({ query }) => {
  const near = readPosition(query);
  const word = query.keyword ?? '';
  const found = places
    .filter(({ address }) => address.includes(word))
    .map((one) => ({ ...one, distance: near ? kilometres(near, one) : 0 }))
    .sort((one, other) => one.distance - other.distance);
  const here = near && !word ? placeAt(near) : undefined;
  return new Bare(
    [...(here ? [here] : []), ...found.filter(({ name }) => name !== here?.name)]
      .slice(0, 30)
      .map(({ name, address, longitude, latitude }) => ({ name, address, longitude, latitude })),
  );
});
