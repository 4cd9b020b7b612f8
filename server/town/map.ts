import * as v from 'valibot';
import { local, ownServer } from '../base/answer';
import { number, text } from '../base/shapes';
import { communities, kilometres, readPosition } from './places';
import { drawTile } from './tiles';
import { addressAt, COUNTY, DISTRICT, findNumber, landmarks, pointOf, type Position, type Use } from './town';

/** All named places, for the map and for the search. */
const places = [
  ...communities.map(({ housingName: name, address, longitude, latitude }) => ({
    name,
    use: 'home' as Use,
    address: address + name,
    longitude,
    latitude,
  })),
  ...landmarks,
].map((place) => ({ ...place, at: pointOf(place) }));

ownServer.get('/local/tiles/:zoom/:column/:row', (c) => {
  const [zoom, column, row] = ['zoom', 'column', 'row'].map((name) => parseInt(c.req.param(name)!, 10));
  if (!(zoom! >= 3 && zoom! <= 20 && column! >= 0 && row! >= 0)) return c.notFound();
  return c.body(drawTile(zoom!, column!, row!, places), 200, {
    'Content-Type': 'image/svg+xml',
    'Cache-Control': 'max-age=3600',
  });
});

const SAME_PLACE_KM = 0.05;

function houseAt(position: Position) {
  const address = addressAt(position);
  return { name: address.slice(DISTRICT.length), address, ...position };
}

/** The place at a position: a named one close by, or else a house number. */
// The place's own position would move the phone's, so `position` comes last.
const placeAt = (position: Position) => ({
  ...houseAt(position),
  ...places.find((one) => kilometres(position, one) < SAME_PLACE_KM),
  ...position,
});

const spot = { longitude: number(), latitude: number() };

/** Finds places by a keyword; without one, the place at the position comes first, then those around it. */
local(
  '/local/places',
  v.object({ keyword: text(), ...spot }),
  ({ keyword, ...spot }) => {
    const near = readPosition(spot);
    const found = places
      .filter(({ address }) => address.includes(keyword))
      .map((one) => ({ ...one, distance: near ? kilometres(near, one) : 0 }))
      .sort((one, other) => one.distance - other.distance);
    const house = findNumber(keyword, near);
    const here = house ? houseAt(house) : near && !keyword ? placeAt(near) : undefined;
    return [...(here ? [here] : []), ...found.filter(({ name }) => name !== here?.name)]
      .slice(0, 30)
      .map(({ name, address, longitude, latitude }) => ({
        name,
        address,
        longitude,
        latitude,
        county: COUNTY,
      }));
  },
  { bare: true },
);

const COMMUNITY_RADIUS_KM = 0.12;

/** The district and the address of a position, for phones that show where they are. */
local(
  '/local/geocode',
  v.object(spot),
  (asked) => {
    const place = readPosition(asked);
    if (!place) return { district: '', address: '' };
    const home = communities.find((community) => kilometres(place, community) < COMMUNITY_RADIUS_KM);
    return { district: DISTRICT, address: home ? home.address + home.housingName : addressAt(place) };
  },
  { bare: true },
);
