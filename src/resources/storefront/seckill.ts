import { own } from '../base/call';
import { dateText } from '../base/format';
import type { PointGoods } from './goods';

/** An hour in which some goods cost less. */
export interface SeckillSlot {
  /** "2026-12-24 09:00:00" */
  start: string;
  /** How long it is until its end, in milliseconds. */
  timeNums: number;
}

/** How a slot stands: it runs, begins later today, or on another day. */
export function slotState({ start }: Pick<SeckillSlot, 'start'>, now = new Date()) {
  if (start.slice(0, 10) !== dateText(now)) return 2;
  return Number(start.slice(11, 13)) === now.getHours() ? 1 : 0;
}

/** The running slot and some of its goods; empty when there is none. */
export const seckillNow = own<{ size: number }, { time?: SeckillSlot; goods?: PointGoods[] }>(
  '/pointGoods/getGoodsIndex',
);

export const seckillSlots = own<void, SeckillSlot[]>('/pointGoods/getTime');

/** A slot's goods: 1 are the hot ones, 2 the others. */
export const slotGoods = own<{ startTime: string; hotSold: 1 | 2 }, PointGoods[]>(
  '/pointGoods/getGoodsByStartTime',
);
