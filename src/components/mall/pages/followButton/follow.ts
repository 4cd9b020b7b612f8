import { reactive } from 'vue';
import { listen } from '@/core/events';
import { ask } from '@/core/request';
import { idFrom } from '@/resources/base/id';
import { followStore, leaveStore } from '@/resources/mall/pages/storePage';

/** Which stores the person follows, as the last tap or a later answer has it: all buttons tell the same. */
export const followed = reactive(new Map<number, boolean>());
listen('loggedOut', () => followed.clear());

/** Counts the taps, as they begin and as they end. */
let taps = 0;

export async function follow(mch_id: number, wanted: boolean) {
  taps++;
  try {
    const said = await ask(wanted ? followStore : leaveStore, { mch_id });
    followed.set(mch_id, wanted);
    return said;
  } finally {
    taps++;
  }
}

/** Loads what also `tells` who is followed. An answer to a question from before the last tap tells nothing of that. */
export async function hearing<T>(
  load: Promise<T>,
  tells: (answer: T) => [mch_id: number | string, follows: boolean][],
) {
  const before = taps;
  const answer = await load;
  if (before === taps) for (const [mch_id, follows] of tells(answer)) followed.set(idFrom(mch_id), follows);
  return answer;
}
