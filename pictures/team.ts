/*
 * Draws the pictures for levels of distributors and for an invitation, listed by their full paths.
 * Small tiles come from the table `conditions`, results from `emptyState`, and the two landscapes
 * are put together here. In both landscapes `land` and `standing` get the same hills, so that the
 * things stand on what is painted.
 */
import { emptyState, land, standing, tile, tints, type Drawing, type Hill } from './compose';

/**
 * Made for the square of 500 of the invitation: both tops lie below 350, which leaves more than
 * two thirds above them free of hills.
 */
const golden: Hill[] = [
  { x: 200, top: 356, rx: 420, ry: 300, colour: '#FFC368' },
  { x: 410, top: 380, rx: 330, ry: 260, colour: '#F5A94A' },
];

/** Stands on the theme's own ground, whose left half is for words. */
const hills: Hill[] = [
  { x: 570, top: 208, rx: 330, ry: 150, colour: '#FFC368' },
  { x: 700, top: 224, rx: 270, ry: 130, colour: '#FFB04D' },
];

/** What a level of distributors asks for. */
const conditions: Record<string, [thing: string, tint: string]> = {
  people: ['busts-in-silhouette@#F0803C', tints.orange],
  total: ['coin', tints.green],
  money: ['yen-banknote', tints.blue],
  ship: ['shopping-bags', tints.pink],
  share: ['megaphone', tints.violet],
};

/**
 * The tiles are spread in first, as `level-people` and so on. A condition named `bg` or `success`
 * would therefore be replaced by the entry of that path below.
 */
export const teamPictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    Object.entries(conditions).map(([name, [thing, tint]]) => [
      `pages/share/image/level-${name}`,
      tile(thing, tint, 88),
    ]),
  ),
  'pages/share/image/level-bg': {
    width: 686,
    height: 292,
    body:
      land(hills) +
      standing(hills, [
        ['wrapped-gift', 470, 84],
        ['trophy', 572, 138],
        ['coin', 650, 62],
      ]),
  },
  'pages/share/image/level-success': emptyState(['trophy', 'done', 'party-popper']),
  'static/image/mall/share/level-up': emptyState(['1st-place-medal', 'done', 'party-popper']),
  'static/image/mall/share/level-missed': emptyState(['hourglass-not-done', 'failed', 'seedling']),
  'images/mall/share/invite': {
    width: 500,
    height: 500,
    body: `<rect width="500" height="500" fill="${tints.orange}"/>${land(golden)}${standing(golden, [
      ['shopping-bags', 250, 236],
      ['wrapped-gift', 410, 118],
      ['tangerine', 92, 84],
      ['red-apple', 146, 64],
    ])}`,
  },
};
