import * as v from 'valibot';
import { local, ownServer } from '../base/answer';
import { number, text } from '../base/shapes';
import { communities, kilometres, readPosition } from './places';
import { drawTile } from './tiles';
import {
  addressAt,
  COUNTY,
  DISTRICT,
  findAddress,
  landmarks,
  pointOf,
  type Position,
  type Use,
} from './town';

/**
 * All places with a name, for the map and for the search; the name also ends their `address`. `use` decides the colour
 * of the name on the map, `at` is the place's point on the town's grid of streets.
 */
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

/** The tiles of the map, as pictures. */
ownServer.get('/local/tiles/:zoom/:column/:row', (c) => {
  const [zoom, column, row] = ['zoom', 'column', 'row'].map((name) => parseInt(c.req.param(name)!, 10));
  if (!(zoom! >= 3 && zoom! <= 20 && column! >= 0 && row! >= 0)) return c.notFound();
  return c.body(drawTile(zoom!, column!, row!, places), 200, {
    'Content-Type': 'image/svg+xml',
    'Cache-Control': 'max-age=3600',
  });
});

/** A position this close to a named place gets the name of that place. */
const SAME_PLACE_KM = 0.05;

/** The house number at a position, as a place. */
function houseAt(position: Position) {
  const address = addressAt(position);
  return { name: address.slice(DISTRICT.length), address, ...position };
}

/**
 * The place at a position: a named place close by, or else a house number. The answer has the given position, not that
 * of the named place, so that the spot which the user has tapped doesn't move.
 */
const placeAt = (position: Position) => ({
  ...houseAt(position),
  ...places.find((place) => kilometres(position, place) < SAME_PLACE_KM),
  ...position,
});

const positionFields = { longitude: number(), latitude: number() };

/** Finds places by a keyword; without one, the place at the position comes first, then those around it. */
local(
  '/local/places',
  v.object({ keyword: text(), ...positionFields }),
  ({ keyword, ...position }) => {
    const near = readPosition(position);
    const found = places
      .filter(({ address }) => address.includes(keyword))
      .map((place) => ({ ...place, distance: near ? kilometres(near, place) : 0 }))
      .sort((one, other) => one.distance - other.distance);
    // Before all others comes the house, if the keyword is an address ("和平路36号"), or without a keyword the place at
    // the position.
    const housePosition = findAddress(keyword, near);
    const placeHere = near && !keyword ? placeAt(near) : undefined;
    const first = housePosition ? houseAt(housePosition) : placeHere;
    return [...(first ? [first] : []), ...found.filter(({ name }) => name !== first?.name)]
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

/** A phone this close to the middle of a community is in that community. */
const COMMUNITY_RADIUS_KM = 0.12;

/** The district and the address of a position, for phones that show where they are. */
local(
  '/local/geocode',
  v.object(positionFields),
  (asked) => {
    const position = readPosition(asked);
    if (!position) return { district: '', address: '' };
    const home = communities.find((community) => kilometres(position, community) < COMMUNITY_RADIUS_KM);
    return { district: DISTRICT, address: home ? home.address + home.housingName : addressAt(position) };
  },
  { bare: true },
);
