/*
 * Builds the pictures of gifts by path: a still life of several things, whose places and sizes are
 * fractions, a small cutout and a menu icon.
 */
import { colours, cutout, display, icon, type Drawing } from './compose';

export const giftPictures: Record<string, Drawing> = {
  // Several things in one gift.
  'images/mall/gift/box': display(
    [
      ['upright:bouquet', 0.2, 0.85, 0.36],
      ['teddy-bear', 0.81, 0.85, 0.34],
      ['wrapped-gift', 0.5, 0.88, 0.56],
      ['cookie', 0.31, 0.93, 0.13],
      ['candy', 0.73, 0.94, 0.15],
    ],
    3,
    480,
  ),
  'images/mall/home/to-gift': cutout('wrapped-gift', 56),
  'images/mall/menu/gift': icon('hand-heart', colours.ink, 52),
};
