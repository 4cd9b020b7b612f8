import { own } from '../base/call';
import type { StorefrontGoods } from './goods';
import { HOUR } from '../base/time';
import { timeChange } from '../base/format';

/** A seckill slot: a time span, usually an hour, in which some goods are cheaper. */
export interface SeckillSlot {
  /** "2026-12-24 09:00:00" */
  start: string;
  /** Milliseconds until its end. */
  timeNums: number;
}

/** A server's time as a number. It ignores time zones: these times are only compared with each other. */
const asIfUtc = (time: string) => Date.parse(`${time.replace(' ', 'T')}Z`);

/**
 * The current time on the server, as the phone's clock may be wrong by minutes. The phone's clock tells which slot is
 * running, and that slot's `timeNums` how much of it is left: so the server's time is the slot's end minus `timeNums`.
 *
 * The end is only known if slots last an hour; else the phone's clock is used. `timeNums` of the other slots isn't
 * reliable: some servers send the time until their start.
 */
function serverTime(comingSlots: SeckillSlot[]) {
  const now = asIfUtc(timeChange(Date.now()));
  const starts = comingSlots.map(({ start }) => asIfUtc(start));
  const current = starts.findIndex((start) => start <= now && now < start + HOUR);
  const areSlotsHourly = starts.some((start) => starts.includes(start + HOUR));
  return areSlotsHourly && current >= 0 ? starts[current]! + HOUR - comingSlots[current]!.timeNums : now;
}

/** Milliseconds until a slot begins; 0 if it is running. `comingSlots` are all slots that the server has answered. */
export const untilStart = ({ start }: SeckillSlot, comingSlots: SeckillSlot[]) =>
  Math.max(0, asIfUtc(start) - serverTime(comingSlots));

/** The slot that begins at `time`. Some servers tell a wrong day: then the slot at the same time of day is taken. */
export const slotAtTime = (comingSlots: SeckillSlot[], time: string) =>
  comingSlots.find(({ start }) => start === time) ??
  comingSlots.find(({ start }) => start.slice(11, 16) === time.slice(11, 16));

/** A slot's state: 1 is running, 0 begins later today, 2 on another day. */
export function slotState(slot: SeckillSlot, comingSlots: SeckillSlot[]) {
  const timeLeft = untilStart(slot, comingSlots);
  if (!timeLeft) return 1;
  const now = new Date(asIfUtc(slot.start) - timeLeft).toISOString();
  return now.slice(0, 10) === slot.start.slice(0, 10) ? 0 : 2;
}

/** The running slot and some of its goods; empty if there is none. */
export const seckillNow = own<{ size: number }, { time?: SeckillSlot; goods?: StorefrontGoods[] }>(
  '/pointGoods/getGoodsIndex',
);

/** The running slot and the next ones. */
export const seckillSlots = own<void, SeckillSlot[]>('/pointGoods/getTime');

/** A slot's goods: `hotSold` 1 finds the popular ones, 2 the others. */
export const slotGoods = own<{ startTime: string; hotSold: 1 | 2 }, StorefrontGoods[]>(
  '/pointGoods/getGoodsByStartTime',
);

// The rest of this file is about the seckills of the local servers.

/** A seckill slot of the local servers: one hour from the full hour, day and night. */
export interface HourSlot {
  start: string;
  end: string;
  /** The number of hours since 1970. */
  hour: number;
}

const slotAt = (hour: number): HourSlot => ({
  hour,
  start: timeChange(hour * HOUR),
  end: timeChange((hour + 1) * HOUR),
});

/** The running slot. */
export const currentSlot = () => slotAt(Math.floor(Date.now() / HOUR));

/** The running slot and the next 23. */
export const slots = () =>
  Array.from({ length: 24 }, (_, hoursLater) => slotAt(currentSlot().hour + hoursLater));

/** Milliseconds until a slot ends. */
export const timeUntilEnd = ({ hour }: HourSlot) => (hour + 1) * HOUR - Date.now();

/** The fields of storefront goods that decide when they have a seckill. */
interface SeckillGoods {
  id: number;
  payWay: string;
}

/** Whether goods ever have a seckill: a third of those that cost money (`payWay` "1") do. */
export const hasSeckill = ({ id, payWay }: SeckillGoods) => payWay === '1' && id % 3 === 0;

/** Whether goods are in this slot: those with seckills are in every third one. */
export const isInSlot = (goods: SeckillGoods, { hour }: HourSlot) =>
  hasSeckill(goods) && (goods.id / 3 + hour) % 3 === 0;

/** The running slot of some goods, or else their next one. */
export const nextSlot = (goods: SeckillGoods) => slots().find((slot) => isInSlot(goods, slot));
