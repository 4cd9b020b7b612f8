import { getStorageSync } from '@/core/storage';

/**
 * Reasons why the phone's position is unknown: the app has no permission, or the phone finds no position, as indoors.
 */
export const NOT_ALLOWED = '定位失败，请在系统设置中允许定位';
export const NOT_FOUND = '暂时无法定位，请稍后再试';

/** The phone's last known position, which `store/userLocal.ts` has stored as "longitude|latitude". */
export function lastPlace() {
  const [longitude, latitude] = String(getStorageSync('localtions')).split('|').map(Number);
  return longitude && latitude ? { longitude, latitude } : undefined;
}

/** How long to wait for a new position where the last known one is good enough, as for directions to a place. */
export const ROUGH_LOCATION_TIMEOUT_MS = 2000;
