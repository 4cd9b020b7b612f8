import { reactive } from 'vue';
import { listen } from '@/core/events';
import { ask } from '@/core/request';
import { idFrom } from '@/resources/base/id';
import { followStore, unfollowStore } from '@/resources/mall/pages/storePage';

/**
 * Whether the user follows a merchant's store, by the store's `mch_id`. Each tap on a button and each record from the
 * server updates this, so that all buttons of a store show the same state.
 */
export const followed = reactive(new Map<number, boolean>());
listen('loggedOut', () => followed.clear());

/** Grows when a request to follow or unfollow starts, and when it ends. */
let followRequests = 0;

/** Follows or unfollows a store, and answers the server's message. */
export async function follow(mch_id: number, wanted: boolean) {
  followRequests++;
  try {
    const message = await ask(wanted ? followStore : unfollowStore, { mch_id });
    followed.set(mch_id, wanted);
    return message;
  } finally {
    followRequests++;
  }
}

/**
 * Waits for the answer to a request (`load`), and notes which stores the user follows; `tells` reads this from the
 * answer. If the user has followed or unfollowed a store meanwhile, the answer may be older than that, and nothing is
 * noted.
 */
export async function noteFollowedStores<T>(
  load: Promise<T>,
  tells: (answer: T) => [mch_id: number | string, follows: boolean][],
) {
  const requestsBefore = followRequests;
  const answer = await load;
  if (requestsBefore === followRequests)
    for (const [mch_id, follows] of tells(answer)) followed.set(idFrom(mch_id), follows);
  return answer;
}
