import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';

/** After a refusal to be located, the user isn't asked again for two days. */
const REFUSAL_SECONDS = 172_800;

const now = () => Math.floor(Date.now() / 1000);

/** Whether the user has refused in the last two days. Deletes an older refusal. */
export function hasRefused() {
  const refused = getStorageSync('rejectLocal');
  if (refused && Number(refused.split('|')[1]) > now()) return true;
  removeStorageSync('rejectLocal');
  return false;
}

export const noteRefusal = () => setStorageSync('rejectLocal', `true|${now() + REFUSAL_SECONDS}`);
