import { rpx } from '@/core/units';

interface Room {
  bg_padding?: string;
  c_padding_top?: number | string;
  c_padding_lr?: number | string;
  c_padding_bottom?: number | string;
  c_border_top?: number | string;
  c_border_bottom?: number | string;
}

const units = (...sizes: (number | string | undefined)[]) =>
  sizes.some((size) => size !== undefined) ? sizes.map((size) => rpx(size ?? 0)).join(' ') : undefined;

/** The room that an operator has given a part of a page; nothing for what the template leaves as it is. */
export const roomAround = ({ bg_padding, c_padding_top, c_padding_lr, c_padding_bottom }: Room) => ({
  background: bg_padding,
  padding: units(c_padding_top, c_padding_lr, c_padding_bottom),
});

/** Its corners, clockwise. */
export const cornersOf = ({ c_border_top: top, c_border_bottom: bottom }: Room) => ({
  borderRadius: units(...((top ?? bottom) === undefined ? [] : [top, top, bottom, bottom])),
});
