import { here, LAPSED, type Lapsed } from './lapse';
import { forgetAll } from './logout';
import type { Page } from '@/core/ownPage';
import { answerCaller } from '@/core/pages';
import { memoryRecords } from '@/core/records';
import { clearUserData, getStorageSync, lastUserId, removeStorageSync, setStorageSync } from '@/core/storage';

/** Begins pages anew, with nothing that they were given: somebody else sits in front of them. */
function restartPages(pages: Page[]) {
  memoryRecords.clear();
  for (const page of pages) {
    const nothing = { record: undefined, isSecret: false, unwrittenRecord: undefined, result: undefined };
    Object.assign(page, nothing, { version: page.version + 1 });
    answerCaller(page, undefined);
  }
}

/** Somebody has logged in over these pages: they find what they were doing, and nothing of anybody else. */
export function takeUp(id: number | undefined, open: Page[]) {
  const before = here.last;
  const person = before ? before.id : (lastUserId() ?? id);
  // After a logout others have begun pages of their own; where a login runs out, all are still the same person's.
  const hasLapsed = !before || before.hasLapsed;
  const lapsed = Object(getStorageSync(LAPSED)) as Partial<Lapsed>;
  removeStorageSync(LAPSED);
  here.last = undefined;
  setStorageSync('lastPerson', id);
  if (person === id) {
    // What has been stored since is newer.
    for (const [key, value] of (lapsed.id === id && lapsed.stored) || [])
      if (getStorageSync(key) === '') setStorageSync(key, value);
  } else {
    // The servers had ended the last login, and the phone didn't know.
    if (!before) clearUserData();
    if (hasLapsed) forgetAll();
    restartPages(open.filter((page) => hasLapsed || before.pages.includes(page)));
  }
}
