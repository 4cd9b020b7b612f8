import { sessionState, LAPSED, type LapsedData } from './lapse';
import { deleteUserState } from './logout';
import type { Page } from '@/core/ownPage';
import { answerCaller } from '@/core/pages';
import { memoryRecords } from '@/core/records';
import { clearUserData, getStorageSync, lastUserId, removeStorageSync, setStorageSync } from '@/core/storage';

/** Restarts pages for another user, without any data that they were opened with. */
function restartPages(pages: Page[]) {
  memoryRecords.clear();
  for (const page of pages) {
    const emptied = { record: undefined, isSecret: false, unwrittenRecord: undefined, result: undefined };
    Object.assign(page, emptied, { version: page.version + 1 });
    answerCaller(page, undefined);
  }
}

/** After a login: restores the pages and data of the same user whose login had expired, or deletes those of another. */
export function restoreUserPages(id: number | undefined, open: Page[]) {
  const before = sessionState.lastUser;
  const formerId = before ? before.id : (lastUserId() ?? id);
  // After an expired login, all open pages are the former user's. After a logout, a visitor may have opened some since.
  const hasLapsed = !before || before.hasLapsed;
  const lapsed = Object(getStorageSync(LAPSED)) as Partial<LapsedData>;
  removeStorageSync(LAPSED);
  sessionState.lastUser = undefined;
  setStorageSync('lastPerson', id);
  if (formerId === id) {
    // Values that were stored since are newer.
    for (const [key, value] of (lapsed.id === id && lapsed.stored) || [])
      if (getStorageSync(key) === '') setStorageSync(key, value);
  } else {
    // The former login had ended on the servers without the phone's knowledge: its data are still stored.
    if (!before) clearUserData();
    if (hasLapsed) deleteUserState();
    restartPages(open.filter((page) => hasLapsed || before.pages.includes(page)));
  }
}
