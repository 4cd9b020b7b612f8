/*
 * Draws the layers of a shopping summary: high backgrounds, groups of things to lay over them, an
 * opening with a title, and a poster. `hillsIn` ties them together by measuring its hills from the
 * lower edge, so things placed by `figure` fit the hills painted by `ground` when both pictures
 * end at the same line. `figure` and `opening` paint no hills or background of their own and stay
 * transparent there. Everything is built while the module loads.
 */
import { cutout, display, land, standing, type Drawing, type Hill, type Thing } from './compose';
import { words } from './words';
import { outline } from '../server/mall/posters/outline';

/**
 * The hills, circles and things have fixed `x` values made for this width, so changing it alone
 * would shift them out of place.
 */
const WIDTH = 750;
/** Enough for the longest phones: what is too much is cut off above. */
const HEIGHT = 1800;
/** How much of the ground the things stand on. */
const SCENE = 700;

/**
 * Only `top` depends on the height: it is 1470 and 1510 in a picture of 1800, but 370 and 410 in
 * one of 700. Both times the hills rise 330 and 290 above the lower edge.
 */
const hillsIn = (height: number, [far, near]: readonly [string, string]): Hill[] => [
  { x: 560, top: height - 330, rx: 560, ry: 330, colour: far },
  { x: 170, top: height - 290, rx: 640, ry: 330, colour: near },
];

/**
 * The far hill's colour comes first, then the near one's. `as const` keeps this a pair, which
 * `hillsIn` asks for, instead of a list of any length.
 */
const golden = ['#FFC368', '#FFB54D'] as const;
const meadow = ['#1FB873', '#3ECB8A'] as const;

/**
 * Needs a `#` and six digits: `#FFC368` gives 255, 195, 104. The short form `#FFF` would end in
 * NaN.
 */
const channels = (colour: string) => [1, 3, 5].map((at) => parseInt(colour.slice(at, at + 2), 16));

/** Dark behind white words, bright behind the things; in stripes, since a true gradient makes a large file. */
function ground(from: string, to: string, hills: readonly [string, string]): Drawing {
  const [dark, bright] = [channels(from), channels(to)];
  // Each stripe begins 25 lower than the one before but reaches to the bottom, so the next one
  // covers it and no gap can show between them. The last begins at 1475 and fills the rest.
  const stripes = Array.from({ length: 60 }, (_, at) => {
    // Stays 0 up to stripe 30, so the first 775 keep the dark colour, then rises slowly to 1 at
    // stripe 59; stripe 45 gets about 0.4. Without `Math.max` the power of a negative number would
    // be NaN.
    const part = Math.max(0, (at - 30) / 29) ** 1.4;
    // For `open_bg` the red channel goes from 168 to 255 and is 203 at stripe 45.
    const mixed = dark.map((channel, c) => Math.round(channel + (bright[c]! - channel) * part));
    // An array in a template is joined by commas, which is the form `rgb()` takes.
    return `<rect y="${at * 25}" width="${WIDTH}" height="${HEIGHT - at * 25}" fill="rgb(${mixed})"/>`;
  });
  return {
    width: WIDTH,
    height: HEIGHT,
    body: `${stripes.join('')}
      <circle cx="610" cy="${HEIGHT - 470}" r="330" fill="#FFF" opacity=".1"/>
      <circle cx="610" cy="${HEIGHT - 470}" r="210" fill="#FFF" opacity=".12"/>
      ${land(hillsIn(HEIGHT, hills))}`,
  };
}

/** What hangs in the air: its name, the middle of its place, its size. */
type Flying = [name: string, x: number, y: number, size: number];

/**
 * Here `y` is given too, as no hill decides the height. The sun at 150, 110 with size 140 has its
 * corner at 80, 40.
 */
const flown = (things: Flying[]) =>
  things
    .map(
      ([name, x, y, size]) =>
        `<g transform="translate(${x - size / 2} ${y - size / 2})">${cutout(name, size).body}</g>`,
    )
    .join('');

/** Things for such a ground, which lies behind them. */
const figure = (things: Thing[], flying: Flying[] = []): Drawing => ({
  width: WIDTH,
  height: SCENE,
  body: flown(flying) + standing(hillsIn(SCENE, golden), things),
});

const centred = (text: string, y: number, size: number, weight: number) =>
  words(text, y, size, weight, '#FFFFFF', (WIDTH - outline(text, size, weight).width) / 2);

const OPENING = 1180;
const opening: Drawing = {
  width: WIDTH,
  height: OPENING,
  body: `${centred('我的购物故事', 110, 92, 700)}${centred('翻开看看，这些日子和商城一起', 186, 34, 400)}
    ${flown([
      ['balloon', 150, 400, 150],
      ['sparkles', 590, 330, 90],
      ['party-popper', 640, 560, 130],
    ])}
    ${standing(hillsIn(OPENING, golden), [
      ['wrapped-gift', 620, 220],
      ['shopping-bags', 370, 370],
      ['teddy-bear', 120, 190],
    ])}`,
};

/**
 * The `_bg` entries are grounds of full height; most others are figures to lie over them.
 */
const drawings: Record<string, Drawing> = {
  open_bg: ground('#A8283A', '#FF8A5C', golden),
  day_bg: ground('#2459DB', '#9CC3FF', meadow),
  total_bg: ground('#0A5F7D', '#94DDE8', golden),
  buy_bg: ground('#5A3BB8', '#C3A8FA', ['#FFB3C7', '#FFC4D3']),
  high_bg: ground('#A62D55', '#FF9FB0', golden),
  coupon_bg: ground('#0B6B45', '#7ADBA8', golden),
  poster: display(
    [
      ['wrapped-gift', 0.8, 0.8, 0.3],
      ['shopping-bags', 0.46, 0.86, 0.56],
      ['teddy-bear', 0.18, 0.89, 0.26],
    ],
    1,
    686,
  ),
  index: opening,
  day_icon: figure(
    [
      ['deciduous-tree', 90, 200],
      ['bare-house', 590, 300],
      ['spiral-calendar', 300, 290],
    ],
    [['sun', 150, 110, 140]],
  ),
  total: figure(
    [
      ['coin', 120, 150],
      ['yen-banknote', 370, 330],
      ['receipt', 630, 200],
    ],
    [['sparkles', 190, 190, 90]],
  ),
  buy: figure(
    [
      ['package', 130, 190],
      ['shopping-cart', 390, 330],
      ['full-basket', 620, 210],
    ],
    [['balloon', 130, 110, 130]],
  ),
  high_icon: figure(
    [
      ['wrapped-gift', 130, 180],
      ['trophy', 380, 330],
      ['shopping-bags', 610, 210],
    ],
    [
      ['glowing-star', 150, 140, 100],
      ['glowing-star', 620, 90, 70],
    ],
  ),
  coupon_icon: figure(
    [
      ['red-envelope', 130, 180],
      ['admission-tickets', 380, 320],
      ['wrapped-gift', 620, 190],
    ],
    [['party-popper', 600, 110, 120]],
  ),
  member_icon: figure(
    [
      ['gem-stone', 130, 160],
      ['crown', 380, 320],
      ['bouquet', 620, 200],
    ],
    [['sparkles', 180, 120, 100]],
  ),
  rate_icon: figure(
    [
      ['bouquet', 120, 170],
      ['sports-medal', 390, 300],
      ['party-popper', 620, 190],
    ],
    [
      ['kite', 140, 130, 150],
      ['balloon', 640, 110, 120],
    ],
  ),
};

export const summaryPictures = Object.fromEntries(
  Object.entries(drawings).map(([name, drawing]) => [`images/mall/foot/${name}`, drawing]),
);
