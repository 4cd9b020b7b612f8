import { colours, icon, land, standing, type Drawing, type Hill } from './compose';

/** Stands on the theme's own ground, whose left half is for words. */
const hills: Hill[] = [
  { x: 520, top: 148, rx: 380, ry: 120, colour: '#FFC368' },
  { x: 730, top: 172, rx: 300, ry: 110, colour: '#FFB04D' },
];

/** Of the mall where one pays with points. */
export const pointsPictures: Record<string, Drawing> = {
  'static/image/mall/points/scene': {
    width: 750,
    height: 240,
    body:
      land(hills) +
      standing(hills, [
        ['coin', 482, 72],
        ['wrapped-gift', 572, 132],
        ['coin', 668, 80],
      ]),
  },
  'images/mall/menu/points': icon('coins', colours.ink, 52),
};
