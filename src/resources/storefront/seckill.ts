import { own } from '../base/call';
import type { PointGoods } from './goods';
import { HOUR } from '../base/time';
import { timeChange } from '../base/format';

/** A time, usually an hour, in which some goods cost less. */
export interface SeckillSlot {
  /** "2026-12-24 09:00:00" */
  start: string;
  /** How long it is until its end, in milliseconds. */
  timeNums: number;
}

/** A written time on a clock without zones: times are only compared with each other. */
const onClock = (time: string) => Date.parse(`${time.replace(' ', 'T')}Z`);

/**
 * What the server's clock shows: a phone may have another time. The phone's tells which slot runs, and that one how long
 * it still has; of others some servers say how long it is until they begin. Nobody says how long slots last that aren't
 * an hour, so there the phone's clock has to do.
 */
function serverTime(slots: SeckillSlot[]) {
  const now = onClock(timeChange(Date.now()));
  const starts = slots.map(({ start }) => onClock(start));
  const at = starts.findIndex((begins) => begins <= now && now < begins + HOUR);
  const areHours = starts.some((begins) => starts.includes(begins + HOUR));
  return areHours && at >= 0 ? starts[at]! + HOUR - slots[at]!.timeNums : now;
}

/** The milliseconds until one of the slots begins; none are left of one that runs. */
export const untilStart = ({ start }: SeckillSlot, slots: SeckillSlot[]) =>
  Math.max(0, onClock(start) - serverTime(slots));

/** The slot that begins then, or at that time of another day: not every server writes the day of some goods' next one. */
export const slotAtTime = (slots: SeckillSlot[], time: string) =>
  slots.find(({ start }) => start === time) ??
  slots.find(({ start }) => start.slice(11, 16) === time.slice(11, 16));

/** How one of the slots stands: 1 runs, 0 begins later today, 2 on another day. */
export function slotState(slot: SeckillSlot, slots: SeckillSlot[]) {
  const left = untilStart(slot, slots);
  if (!left) return 1;
  const now = new Date(onClock(slot.start) - left).toISOString();
  return now.slice(0, 10) === slot.start.slice(0, 10) ? 0 : 2;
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

// The hours as the local servers have them.

/** Seckills last one hour from the full hour, day and night. */
export interface Slot {
  start: string;
  end: string;
  /** Counts the hours of all time. */
  hour: number;
}

const slotAt = (hour: number): Slot => ({
  hour,
  start: timeChange(hour * HOUR),
  end: timeChange((hour + 1) * HOUR),
});

/** The running one. */
export const running = () => slotAt(Math.floor(Date.now() / HOUR));

/** That one, and those of the next 24 hours. */
export const slots = () => Array.from({ length: 24 }, (_, later) => slotAt(running().hour + later));

export const left = ({ hour }: Slot) => (hour + 1) * HOUR - Date.now();

interface Sold {
  id: number;
  payWay: string;
}

/** A third of the goods for money are in seckills, */
export const kills = ({ id, payWay }: Sold) => payWay === '1' && id % 3 === 0;

/** each in every third slot. */
export const isInSlot = (goods: Sold, { hour }: Slot) => kills(goods) && (goods.id / 3 + hour) % 3 === 0;

/** The slot of some goods that runs or comes next. */
export const nextSlot = (goods: Sold) => slots().find((slot) => isInSlot(goods, slot));
