/*
 * Maps image paths to SVG drawings: two wide pictures with things on golden hills, two empty
 * states and four tinted tiles. In the wide ones `land` paints the hills before `standing` puts
 * things on them, and both must get the same hills, or the things would float or sink.
 */
import { colours, emptyState, land, standing, tile, tints, type Drawing, type Hill } from './compose';
import { words } from './words';

/** Stands on the theme's own ground, whose left half is for words. */
const hills: Hill[] = [
  { x: 560, top: 226, rx: 370, ry: 150, colour: '#FFC368' },
  { x: 700, top: 232, rx: 300, ry: 130, colour: '#FFB04D' },
];

/**
 * Covers x from 230 to 890. Things must stand within that span, as `outlineAt` gives Infinity
 * where there is no hill.
 */
const warmHill: Hill[] = [{ x: 560, top: 104, rx: 330, ry: 90, colour: '#FFC368' }];

/**
 * In the scene, the banknote's lower edge is at 226 + 150 * 0.17 = 251.5, a bit down the slope.
 */
export const balancePictures: Record<string, Drawing> = {
  'images/mall/balance/scene': {
    width: 686,
    height: 292,
    body:
      land(hills) +
      standing(hills, [
        ['yen-banknote', 560, 150],
        ['coin', 480, 66],
        ['coin', 628, 74],
      ]),
  },
  'images/mall/balance/recharge': {
    width: 686,
    height: 148,
    body: `<rect width="686" height="148" fill="#FFE6C0"/>${land(warmHill)}
      ${standing(warmHill, [
        ['wrapped-gift', 522, 88],
        ['admission-tickets', 618, 76],
      ])}
      ${words('充200元送4元', 66, 34, 700, colours.ink, 32)}
      ${words('更有卡券、积分和会员等级', 106, 26, 400, colours.ink2, 32)}`,
  },
  'static/image/mall/balance/locked': emptyState(['locked', 'done', 'key']),
  'static/image/mall/balance/forgotten': emptyState(['locked-with-key', 'speech-balloon', 'thinking-face']),
  'images/mall/balance/balance': tile('yen-banknote', tints.green, 88),
  'images/mall/balance/integral': tile('coin', tints.orange, 88),
  'images/mall/balance/member': tile('crown', tints.violet, 88),
  'images/mall/balance/lottery': tile('ferris-wheel', tints.pink, 88),
};
