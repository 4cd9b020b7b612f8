/*
 * Draws banners, tiles and small cut-outs for stores as SVG strings and gives each a path under
 * `images/mall/shops/`. `band` paints sky, sun, two hills and things into one wide landscape, and
 * `arch` wraps the body of a finished band in a higher picture. The bands are built first as
 * constants, because `drawings` uses them both as they are and inside `arch`. At the end each key
 * of `drawings` becomes the last part of a path, so renaming a key moves its picture.
 */
import {
  cutout,
  emptyState,
  land,
  standing,
  tile,
  tints,
  type Drawing,
  type Hill,
  type Thing,
} from './compose';
import { entrance } from './mallHome';

const [WIDTH, HEIGHT] = [750, 310];
/** There the white box of the page begins: what stands on the ground stands on its edge. */
const EDGE = 206;

/** A striped awning over crates, as broad as it is high. */
const stall = (x: number, bottom: number, size: number) => {
  // Six stripes of 14 begin at 8 and end at 8 + 6 * 14 = 92, just as broad as the bar above them,
  // which runs from 8 to 92. Another number of stripes needs another width or bar.
  const stripes = Array.from({ length: 6 }, (_, at) => {
    const left = 8 + at * 14;
    return `<path d="M${left} 12h14v24a7 7 0 0 1-14 0z" fill="${at % 2 ? '#FFFFFF' : '#FF7B4A'}"/>`;
  });
  // The circles are 13 broad but only 11.5 apart, so they overlap slightly. They reach down to
  // 68.5, and the crate drawn after them begins at 66 and hides their lowest part.
  const fruit = ['#FF822D', '#F8312F', '#FFC24A', '#86D72F', '#FF822D', '#F8312F'].map(
    (colour, at) => `<circle cx="${22 + at * 11.5}" cy="62" r="6.500" fill="${colour}"/>`,
  );
  // The stall is drawn in a square of 100 and then scaled, with `x` as its middle and `bottom` as
  // its lower edge. For `stall(580, 210, 124)` the group moves to 518, 86 and grows by 1.24.
  return `<g transform="translate(${x - size / 2} ${bottom - size}) scale(${size / 100})">
    <path d="M14 30h5v66h-5zM81 30h5v66h-5z" fill="#8F5A2E"/><rect x="19" y="40" width="62" height="30" fill="#FFF2DF"/>
    ${fruit.join('')}<rect x="10" y="66" width="80" height="32" rx="2" fill="#E0A15C"/>
    <path d="M10 76h80v2H10zM10 87h80v2H10z" fill="#B97B3E"/><rect x="8" y="6" width="84" height="8" rx="3" fill="#D9582B"/>
    ${stripes.join('')}</g>`;
};

/**
 * Later parts cover earlier ones: sky, sun, hills, things, and last what `more` returns, which
 * gets the same hills.
 */
function band(
  [sky, far, near, sun]: readonly [string, string, string, string],
  things: Thing[],
  more: (hills: Hill[]) => string = () => '',
): Drawing {
  const hills: Hill[] = [
    { x: 190, top: EDGE - 26, rx: 520, ry: 170, colour: far },
    { x: 590, top: EDGE - 14, rx: 460, ry: 150, colour: near },
  ];
  return {
    width: WIDTH,
    height: HEIGHT,
    body: `<rect width="${WIDTH}" height="${HEIGHT}" fill="${sky}"/><circle cx="322" cy="132" r="40" fill="${sun}"/>
      ${land(hills)}${standing(hills, things)}${more(hills)}`,
  };
}

/**
 * The first colour is repeated where `arch` wraps this band. The two must stay equal, or an edge
 * shows where the band begins, 24 below the top.
 */
const orchardBand = band(
  ['#FFEBCB', '#8FDDB0', '#5CC98D', '#FFD27A'],
  [
    ['deciduous-tree', 420, 86],
    ['evergreen-tree', 482, 66],
    ['deciduous-tree', 694, 96],
  ],
  () => stall(580, EDGE + 4, 124),
);
const grainBand = band(
  ['#FFF1CF', '#F3CF7A', '#E5B654', '#FFD27A'],
  [
    ['sheaf-of-rice', 430, 76],
    ['bare-house', 548, 116],
    ['sheaf-of-rice', 646, 88],
    ['sheaf-of-rice', 704, 66],
  ],
);
const newBand = band(
  ['#FFE6CC', '#BFE3A8', '#9DD28A', '#FFD27A'],
  [
    ['deciduous-tree', 424, 84],
    ['convenience-store', 556, 124],
    ['evergreen-tree', 656, 68],
    ['deciduous-tree', 718, 54],
  ],
);
/** The same above what a store says of itself, where there is more room. */
const arch = (sky: string, { body }: Drawing): Drawing => ({
  width: WIDTH,
  height: 360,
  body: `<rect width="${WIDTH}" height="360" fill="${sky}"/><g transform="translate(0 24)">${body}</g>`,
});

const drawings: Record<string, Drawing> = {
  orchard: tile('tangerine', '#FFE3BF'),
  grain: tile('sack:sheaf-of-rice', '#FBE9C0'),
  flowers: tile('bouquet', tints.pink),
  // Of stores that haven't chosen one yet.
  new: tile('convenience-store', tints.orange),
  'new-band': newBand,
  welcome: emptyState(['convenience-store', 'shopping-bags', 'potted-plant']),
  'orchard-band': orchardBand,
  'orchard-arch': arch('#FFEBCB', orchardBand),
  'grain-band': grainBand,
  'grain-arch': arch('#FFF1CF', grainBand),
  'grain-ground': {
    width: WIDTH,
    height: 240,
    body: land([
      { x: 180, top: 90, rx: 520, ry: 260, colour: '#F6E7BF' },
      { x: 620, top: 130, rx: 460, ry: 220, colour: '#F1DDA8' },
    ]),
  },
  'orchard-baskets': entrance(
    [686, 232, 172],
    'green',
    ['冬日果篮', '现配现送，楼下自提'],
    [
      ['pineapple', 404, 120],
      ['grapes', 478, 78],
      ['watermelon', 562, 118],
      ['cherries', 640, 66],
    ],
  ),
  'orchard-morning': entrance(
    [686, 232, 172],
    'orange',
    ['今早到店', '店长五点拍的照片'],
    [
      ['crate:tangerine', 470, 104],
      ['delivery-truck', 590, 122],
    ],
  ),
  'flowers-window': entrance(
    [686, 400, 300],
    'pink',
    ['窗台上的春天', '点一点，看看有什么'],
    [
      ['potted-plant', 130, 150],
      ['hyacinth', 330, 150],
      ['tulip', 470, 120],
      ['bouquet', 596, 156],
    ],
  ),
  'to-goods': cutout('shopping-cart', 56),
  'to-kinds': cutout('beans', 56),
  'to-posts': cutout('loudspeaker', 56),
  'to-store': cutout('round-pushpin', 56),
};

/** What merchants show of their stores. */
export const shopPictures = Object.fromEntries(
  Object.entries(drawings).map(([name, drawing]) => [`images/mall/shops/${name}`, drawing]),
);
