import { getStorageSync } from '@/core/storage';

/** Why nobody knows where the phone is: it isn't allowed to look, or it looks and finds nothing, as indoors. */
export const NOT_ALLOWED = '定位失败，请在系统设置中允许定位';
export const NOT_FOUND = '暂时无法定位，请稍后再试';

/** Where the phone was when it last knew. */
export function lastPlace() {
  const [longitude, latitude] = String(getStorageSync('localtions')).split('|').map(Number);
  return longitude && latitude ? { longitude, latitude } : undefined;
}

/** For the way somewhere that place is enough: nobody waits longer than this for a better one. */
export const ABOUT_MS = 2000;
