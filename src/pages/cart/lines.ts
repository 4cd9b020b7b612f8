import type { CartLine } from '@/resources/mall/orders/cart';
import { sendTypes, type SendType } from '@/resources/mall/orders/checkout';

/** The ways in which some of the lines can be delivered, each with those that it fits. */
export const linesByWay = (lines: CartLine[]) =>
  (Object.keys(sendTypes) as SendType[])
    .map((way) => ({ way, lines: lines.filter(({ send_types }) => send_types.includes(way)) }))
    .filter((group) => group.lines.length);
