import { timeChange } from '@/resources/base/format';

const HOUR = 3600_000;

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
