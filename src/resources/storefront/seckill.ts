import { own } from '../base/call';
import type { PointGoods } from './goods';

/** An hour in which some goods cost less. */
export interface SeckillSlot {
  /** "2026-12-24 09:00:00" */
  start: string;
  /** How long it is until its end, in milliseconds. */
  timeNums: number;
}

const HOUR = 3600_000;

/**
 * How a slot stands: 1 runs, 0 begins later today, 2 on another day. The hours are the server's, and so is the clock: a
 * phone may have another time.
 */
export function slotState({ start, timeNums }: SeckillSlot) {
  if (timeNums <= HOUR) return 1;
  const begins = Date.parse(`${start.replace(' ', 'T')}Z`);
  const now = new Date(begins + HOUR - timeNums).toISOString();
  return now.slice(0, 10) === start.slice(0, 10) ? 0 : 2;
}

/** The milliseconds until a slot begins. */
export const untilStart = ({ timeNums }: SeckillSlot) => timeNums - HOUR;

/** The running slot and some of its goods; empty when there is none. */
export const seckillNow = own<{ size: number }, { time?: SeckillSlot; goods?: PointGoods[] }>(
  '/pointGoods/getGoodsIndex',
);

export const seckillSlots = own<void, SeckillSlot[]>('/pointGoods/getTime');

/** A slot's goods: 1 are the hot ones, 2 the others. */
export const slotGoods = own<{ startTime: string; hotSold: 1 | 2 }, PointGoods[]>(
  '/pointGoods/getGoodsByStartTime',
);
