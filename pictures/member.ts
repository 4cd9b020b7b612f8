/*
 * Draws what the mall shows of its membership: a sign and a card for each level, an icon for each
 * right, and a banner. The tables of names are turned into pairs of name and drawing, which the
 * exported record then puts under their folder.
 */
import {
  colours,
  cutout,
  icon,
  invitation,
  land,
  standing,
  type Drawing,
  type Hill,
  type Thing,
} from './compose';

/** What stands for each level, and beside it on its card. */
const levels: Record<string, [sign: string, beside: string]> = {
  silver: ['sports-medal@#A9B6C8', 'wrapped-gift'],
  gold: ['sports-medal', 'shopping-bags'],
  platinum: ['trophy', 'balloon'],
  diamond: ['gem-stone', 'bouquet'],
  black: ['crown', 'birthday-cake'],
};

const hills: Hill[] = [
  { x: 590, top: 236, rx: 290, ry: 150, colour: '#FFC368' },
  { x: 700, top: 256, rx: 230, ry: 130, colour: '#FFB04D' },
];

/** Lies on the mall's own colour, under white words at the left. */
function card([sign, beside]: [string, string]): Drawing {
  const things: Thing[] = [
    [beside, 492, 84],
    [sign, 598, 138],
  ];
  // Only the hills are clipped, as they reach past the right edge (590 + 290 = 880). Nothing is
  // painted behind them, so the page's colour shows through.
  return {
    width: 686,
    height: 320,
    body: `<clipPath id="card"><rect width="686" height="320"/></clipPath>
      <g clip-path="url(#card)">${land(hills)}</g>${standing(hills, things)}`,
  };
}

const rights = {
  discount: 'percent',
  coupon: 'ticket',
  birthday: 'cake',
  wrapping: 'gift',
  tasting: 'bowl-food',
  service: 'headset',
  seats: 'armchair',
  delivery: 'truck',
};

/**
 * Each level yields two pictures: gold gives gold, the sign alone, and gold-card, the sign with
 * its companion. The const assertions keep the pairs as tuples, which the map below unpacks.
 */
const levelPictures = Object.entries(levels).flatMap(([name, things]) => [
  [name, cutout(things[0])] as const,
  [`${name}-card`, card(things)] as const,
]);
const rightPictures = Object.entries(rights).map(
  ([name, glyph]) => [`right-${name}`, icon(glyph, colours.ink)] as const,
);

export const memberPictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    [...levelPictures, ...rightPictures].map(([name, drawing]) => [`images/mall/member/${name}`, drawing]),
  ),
  'static/image/mall/member/none-card': card(['shopping-cart', 'wrapped-gift']),
  'static/image/mall/member/banner': invitation(
    '购物就能升级',
    '折扣、好券和礼物都在等你',
    [
      ['balloon', 430, 92],
      ['wrapped-gift', 520, 106],
      ['crown', 624, 96],
    ],
    190,
  ),
};
