import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { number } from '../base/shapes';
import { communities, kilometres, readPosition } from '../town/places';
import { communitiesNear } from '@/resources/community/community';

const spot = v.object({ longitude: number(), latitude: number() });

answerAll(communitiesNear, spot, ({ asked }) => {
  const phone = readPosition(asked);
  const found = communities.map((community) => ({
    community,
    value: phone && kilometres(phone, community),
  }));
  if (phone) found.sort((one, other) => one.value! - other.value!);
  return found.map(({ community: { id, housingName, address, longitude: x, latitude: y }, value }) => ({
    id,
    housingName,
    address,
    geo: { content: { point: { x, y } }, distance: { value, unit: 'km' } },
  }));
});
