import type { CartLine } from '@/resources/mall/cart';
import { sendTypes, type SendType } from '@/resources/mall/checkout';

export const piecesOf = (lines: CartLine[]) => lines.reduce((sum, { num }) => sum + num, 0);

/** What some lines cost at their prices, in cents; what comes off is known with the order. */
export const costOf = (lines: CartLine[]) =>
  lines.reduce((cents, { price, num }) => cents + Math.round(Number(price) * 100) * num, 0);

/** The ways in which some of the lines can be delivered, each with those that it fits. */
export const linesByWay = (lines: CartLine[]) =>
  (Object.keys(sendTypes) as SendType[])
    .map((way) => ({ way, lines: lines.filter(({ send_types }) => send_types.includes(way)) }))
    .filter((group) => group.lines.length);
