import type { CartLine } from '@/resources/mall/orders/cart';
import { sendTypes, type SendType } from '@/resources/mall/orders/checkout';

/**
 * Groups lines of the cart by delivery method (`way`). A line with several possible methods is in several groups;
 * methods without lines are left out.
 */
export const linesByWay = (lines: CartLine[]) =>
  (Object.keys(sendTypes) as SendType[])
    .map((way) => ({ way, lines: lines.filter(({ send_types }) => send_types.includes(way)) }))
    .filter((group) => group.lines.length);
