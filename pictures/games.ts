/*
 * Builds the pictures of prize games: a cutout for each result, round entrances, and two scenes
 * whose things `standing` sets on a hill or an edge.
 */
import { cutout, land, standing, type Drawing, type Hill } from './compose';

/**
 * The keys become file names.
 */
const kinds = { balance: 'yen-banknote', integral: 'coin', coupon: 'ticket', thanks: 'four-leaf-clover' };

/**
 * Its middle is at y = 100 + 90, so in a banner 148 high it starts near x = 275 and leaves the
 * left plain.
 */
const golden: Hill[] = [{ x: 540, top: 100, rx: 300, ry: 90, colour: '#FFC368' }];
const edge: Hill[] = [{ x: 135, top: 148, rx: 10_000, ry: 10_000, colour: 'none' }];

/** What floats over a page, and leads to a game. */
const entrance = (thing: string): Drawing => {
  // Only the body is used, inside a larger circle: (120 - 78) / 2 = 21 is the margin that centres
  // it.
  const { body } = cutout(thing, 78);
  return {
    width: 120,
    height: 120,
    body: `<circle cx="60" cy="60" r="60" fill="#FFC368"/><circle cx="60" cy="60" r="52" fill="#FFF2DF"/>
      <g transform="translate(21 21)">${body}</g>`,
  };
};

/** The games that one can win things in. */
export const gamePictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    Object.entries(kinds).map(([kind, thing]) => [`images/mall/games/${kind}`, cutout(thing, 200)]),
  ),
  'images/mall/games/pond': entrance('slot-machine'),
  'images/mall/games/scratch': entrance('admission-tickets'),
  'static/image/mall/games/head': {
    width: 270,
    height: 180,
    body: standing(edge, [
      ['wrapped-gift', 140, 150],
      ['party-popper', 232, 76],
      ['coin', 40, 64],
    ]),
  },
  'images/mall/games/banner': {
    width: 686,
    height: 148,
    body: `<rect width="686" height="148" fill="#FFE6C0"/>${land(golden)}${standing(golden, [
      ['admission-tickets', 486, 82],
      ['wrapped-gift', 586, 96],
    ])}`,
  },
};
