import { cutout, display, invitation, type Drawing, type Thing } from './compose';

/** Lies behind the upper part of a coupon, whose words stand at the left. */
const ground = (near: Thing[]) => invitation('', '', near, 400);

export const couponPictures: Record<string, Drawing> = {
  'images/mall/coupon/offered': ground([
    ['admission-tickets', 476, 92],
    ['wrapped-gift', 584, 128],
  ]),
  'images/mall/coupon/received': ground([
    ['party-popper', 466, 100],
    ['shopping-bags', 582, 128],
  ]),
  'images/mall/coupon/done': cutout('done', 72),
  'images/mall/coupon/poster': display(
    [
      ['shopping-bags', 0.66, 0.78, 0.42],
      ['coin', 0.86, 0.88, 0.16],
      ['admission-tickets', 0.36, 0.88, 0.5],
    ],
    3,
    480,
  ),
};
