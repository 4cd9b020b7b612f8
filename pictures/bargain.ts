/*
 * Draws a wide scene with a label and scissors on golden hills, and scissors again as a small
 * cutout and as a one-coloured icon.
 */
import { colours, cutout, icon, land, standing, type Drawing, type Hill } from './compose';

/** Stands on the theme's own ground, whose left half is for words. */
const hills: Hill[] = [
  { x: 500, top: 128, rx: 400, ry: 130, colour: '#FFC368' },
  { x: 720, top: 158, rx: 300, ry: 110, colour: '#FFB04D' },
];

/**
 * `land` comes first, as later shapes cover earlier ones. The part after `@` dyes the scissors.
 */
export const bargainPictures: Record<string, Drawing> = {
  'static/image/mall/bargain/scene': {
    width: 750,
    height: 250,
    body:
      land(hills) +
      standing(hills, [
        ['label', 540, 104],
        ['scissors@#5B8DEF', 656, 124],
      ]),
  },
  'images/mall/home/to-bargain': cutout('scissors', 56),
  'images/mall/menu/bargain': icon('scissors', colours.ink, 52),
};
