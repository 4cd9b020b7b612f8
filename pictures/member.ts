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

export const memberPictures: Record<string, Drawing> = Object.fromEntries(
  Object.entries({
    ...Object.fromEntries(Object.entries(levels).map(([name, [sign]]) => [name, cutout(sign)])),
    ...Object.fromEntries(
      Object.entries({ ...levels, none: ['shopping-cart', 'wrapped-gift'] as [string, string] }).map(
        ([name, things]) => [`${name}-card`, card(things)],
      ),
    ),
    ...Object.fromEntries(
      Object.entries(rights).map(([name, glyph]) => [`right-${name}`, icon(glyph, colours.ink)]),
    ),
    banner: invitation(
      '购物就能升级',
      '折扣、好券和礼物都在等你',
      [
        ['balloon', 430, 92],
        ['wrapped-gift', 520, 106],
        ['crown', 624, 96],
      ],
      190,
    ),
  }).map(([name, drawing]) => [`images/mall/member/${name}`, drawing]),
);
