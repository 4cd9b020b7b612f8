import { sessionState, LAPSED, type LapsedData } from './lapse';
import { deleteUserState } from './logout';
import type { Page } from '@/core/ownPage';
import { answerCaller } from '@/core/pages';
import { memoryRecords } from '@/core/records';
import { clearUserData, getStorageSync, lastUserId, removeStorageSync, setStorageSync } from '@/core/storage';

/** Mounts pages anew for another user, without any data that they were opened with. */
function restartPages(pages: Page[]) {
  memoryRecords.clear();
  for (const page of pages) {
    const emptied = { record: undefined, isSecret: false, unwrittenRecord: undefined, result: undefined };
    Object.assign(page, emptied, { version: page.version + 1 });
    // If the page was opened to choose something, the page that waits for the choice gets none.
    answerCaller(page, undefined);
  }
}

/** After a login: restores the pages and data of the same user whose login had expired, or deletes those of another. */
export function restoreUserPages(id: number | undefined, openPages: Page[]) {
  const { lastUser } = sessionState;
  // `lastUser` is undefined if no login has ended since the app's start. The phone then still knows the id of the last
  // user. If it knows none, as after a logout, there is nothing to delete: the login counts as the same user's.
  const lastId = lastUser ? lastUser.id : (lastUserId() ?? id);
  const hasLoggedOut = lastUser && !lastUser.hasLapsed;
  const lapsedData = Object(getStorageSync(LAPSED)) as Partial<LapsedData>;
  removeStorageSync(LAPSED);
  sessionState.lastUser = undefined;
  setStorageSync('lastPerson', id);
  if (lastId === id) {
    // Keeps values that were stored after the login had expired: they are newer.
    for (const [key, value] of (lapsedData.id === id && lapsedData.stored) || [])
      if (getStorageSync(key) === '') setStorageSync(key, value);
  } else {
    // The end of a login deletes its stored data, and a logout also the user's data in memory.
    if (!lastUser) clearUserData();
    if (!hasLoggedOut) deleteUserState();
    // After a logout, a visitor may have opened some of the pages: these stay as they are.
    restartPages(openPages.filter((page) => !hasLoggedOut || lastUser.pages.includes(page)));
  }
}
