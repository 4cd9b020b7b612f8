/*
 * Turns the known communities into the form that the app expects, the nearest first when the
 * request has a usable position.
 */
import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { number } from '../base/shapes';
import { communities, kilometres, readPosition } from '../town/places';
import { communitiesNear } from '@/resources/community/community';

const positionForm = v.object({ longitude: number(), latitude: number() });

/** Answers the residential communities, with their distances in kilometres if the phone knows its position. */
answerAll(communitiesNear, positionForm, ({ asked }) => {
  const phonePosition = readPosition(asked);
  // `map` makes a new array, so the sorting below leaves the shared `communities` in their order.
  const found = communities.map((community) => ({
    community,
    distance: phonePosition && kilometres(phonePosition, community),
  }));
  // With a position every entry has a distance, so `!` holds. Without one, the order stays that of
  // `communities`.
  if (phonePosition) found.sort((one, other) => one.distance! - other.distance!);
  return found.map(({ community: { id, housingName, address, longitude: x, latitude: y }, distance }) => ({
    id,
    housingName,
    address,
    geo: { content: { point: { x, y } }, distance: { value: distance, unit: 'km' } },
  }));
});
