import { reactive } from 'vue';
import { listen } from '@/core/events';
import { ask } from '@/core/request';
import { idFrom } from '@/resources/base/id';
import { followStore, unfollowStore } from '@/resources/mall/pages/storePage';

/**
 * Whether the user follows a store, by the store's id. The latest tap or answer counts, so that all buttons show the
 * same state.
 */
export const followed = reactive(new Map<number, boolean>());
listen('loggedOut', () => followed.clear());

/** Grows when the request of a tap starts, and when it ends. */
let taps = 0;

/** Follows or unfollows a store, and answers the server's message. */
export async function follow(mch_id: number, wanted: boolean) {
  taps++;
  try {
    const message = await ask(wanted ? followStore : unfollowStore, { mch_id });
    followed.set(mch_id, wanted);
    return message;
  } finally {
    taps++;
  }
}

/**
 * Waits for records that also tell which stores the user follows; `tells` reads that from the answer. If the user has
 * tapped a button meanwhile, the answer is too old for that.
 */
export async function noteFollowedStores<T>(
  load: Promise<T>,
  tells: (answer: T) => [mch_id: number | string, follows: boolean][],
) {
  const before = taps;
  const answer = await load;
  if (before === taps) for (const [mch_id, follows] of tells(answer)) followed.set(idFrom(mch_id), follows);
  return answer;
}
