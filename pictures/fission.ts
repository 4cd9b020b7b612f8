/*
 * Builds the pictures for rewards, the entrance and sharing, by path. Cutouts show single things;
 * for scenes, `standing` sets things on hills and `land` paints these. The shared picture gives
 * `golden` to both, so that its things stand on the ground that one sees.
 */
import { cutout, land, standing, tints, type Drawing, type Hill } from './compose';
import type { RewardKind } from '../src/resources/mall/plugins/fission';

const kinds: Record<RewardKind, string> = {
  cash: 'red-envelope',
  coupon: 'ticket',
  card: 'credit-card',
  balance: 'yen-banknote',
  integral: 'coin',
  goods: 'wrapped-gift',
};

/** An edge that everything stands on. */
const edge = (width: number, top: number): Hill[] => [
  { x: width / 2, top, rx: width * 40, ry: width * 40, colour: 'none' },
];

/**
 * Change these with the things of the shared picture in mind: `standing` reads the same hills.
 */
const golden: Hill[] = [
  { x: 300, top: 350, rx: 420, ry: 300, colour: '#FFC368' },
  { x: 430, top: 380, rx: 330, ry: 260, colour: '#F5A94A' },
];

/**
 * The head needs no `land`, as its edge has no colour. With a radius of 270 * 40 = 10,800, the
 * edge sinks by less than one unit towards the sides.
 */
export const fissionPictures: Record<string, Drawing> = {
  'images/mall/home/to-fission': cutout('busts-in-silhouette@#F0803C', 56),
  'images/mall/fission/dumpling': cutout('dumpling', 160),
  ...Object.fromEntries(
    Object.entries(kinds).map(([kind, thing]) => [`static/image/mall/fission/${kind}`, cutout(thing, 160)]),
  ),
  'static/image/mall/fission/head': {
    width: 270,
    height: 180,
    body: standing(edge(270, 148), [
      ['red-envelope', 126, 166],
      ['wrapped-gift', 224, 84],
      ['coin', 42, 64],
      ['coin', 86, 44],
    ]),
  },
  'images/mall/fission/share': {
    width: 500,
    height: 500,
    body: `<rect width="500" height="500" fill="${tints.orange}"/>${land(golden)}${standing(golden, [
      ['red-envelope', 240, 250],
      ['wrapped-gift', 400, 130],
      ['coin', 96, 96],
    ])}`,
  },
};
