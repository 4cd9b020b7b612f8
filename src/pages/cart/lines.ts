import type { CartLine } from '@/resources/mall/orders/cart';
import { sendTypes, type SendType } from '@/resources/mall/orders/checkout';

/** All delivery methods that fit any of the lines, each with the lines that it fits. */
export const linesByWay = (lines: CartLine[]) =>
  (Object.keys(sendTypes) as SendType[])
    .map((way) => ({ way, lines: lines.filter(({ send_types }) => send_types.includes(way)) }))
    .filter((group) => group.lines.length);
