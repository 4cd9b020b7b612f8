import { cutout, stillLife, table, type Drawing, type Thing } from './compose';

const wares: Thing[] = [
  ['full-basket', 120, 150],
  ['leafy-green', 236, 96],
  ['crate:tangerine', 346, 136],
  ['carrot', 452, 88],
  ['sunflower', 548, 128],
];

/** The morning market; each of its wares as large as `grown` says, by its place in the row. */
export const market = (grown: (at: number) => number = () => 1): Drawing =>
  table(
    wares.flatMap(([name, x, size], at): Thing[] => (grown(at) > 0.01 ? [[name, x, size * grown(at)]] : [])),
    { festive: true, width: 640, height: 360 },
  );

export const quickSharePictures: Record<string, Drawing> = {
  'images/mall/home/to-material': cutout('megaphone', 56),
  'images/mall/material/market': market(),
  'images/mall/material/delivery': stillLife(['delivery-truck'], 0),
};
