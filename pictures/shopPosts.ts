/*
 * Draws the pictures for the posts of merchants' shops, and one for asking their service. A post
 * with a single picture gets a wide outdoor scene; posts with several use smaller ones, either
 * still lifes or outdoor scenes of the same size. The table lists drawings by post, and the export
 * numbers them into paths. Still lifes take fractions of the width as places, whereas outdoor
 * scenes take plain SVG units, so entries can't be moved from one kind to the other unchanged.
 */
import { display, land, scene, standing, type Drawing, type Hill, type Placed, type Thing } from './compose';

/** As feeds show one alone: outdoors, with a low sun and no clouds. */
const wide = (near: Thing[], { far = [], snow }: { far?: Thing[]; snow?: boolean } = {}): Drawing => {
  // Used for the scene as well as for the background rectangle, so the two can't drift apart in
  // size.
  const [width, height] = [698, 326];
  // The scene is asked for no sky because the pale rectangle and the sun are painted before its
  // body. A sky inside the body would cover both.
  const { body } = scene({ width, height, ground: 110, sky: 'none', far, near, snow });
  return {
    width,
    height,
    body: `<rect width="${width}" height="${height}" fill="#DCE9FE"/><circle cx="150" cy="86" r="38" fill="#FFD27A"/>${body}`,
  };
};

/** As three stand side by side. */
const [WIDTH, HEIGHT] = [480, 358];
/**
 * Display lays things out for a side of 480, but only 358 are shown. Moving everything up by 72
 * leaves the band from 72 to 430: a place at 0.86 lies at 412.8 and ends up at 340.8, still inside
 * the picture.
 */
const small = (ground: number, ...things: Placed[]): Drawing => ({
  width: WIDTH,
  height: HEIGHT,
  body: `<g transform="translate(0 -72)">${display(things, ground, WIDTH).body}</g>`,
});
const outside = (near: Thing[], far: Thing[] = []) =>
  scene({ width: WIDTH, height: HEIGHT, ground: 120, sky: 'day', near, far });
/** Things side by side: the middle one is the largest. */
const row = (ground: number, left: string, middle: string, right: string) =>
  small(ground, [left, 0.2, 0.78, 0.26], [right, 0.81, 0.78, 0.26], [middle, 0.5, 0.84, 0.4]);
/**
 * One wide plate, nearly three quarters of the width; the ground number is what lets several
 * plates in a post differ in background.
 */
const plate = (ground: number, fruit: string) => small(ground, [`plate:${fruit}`, 0.5, 0.86, 0.74]);

/**
 * The order within a post is part of the path, counted from 1: the nine drawings of picking become
 * picking-1 to picking-9. Putting a new one in the middle shifts the numbers of all that follow,
 * so whatever refers to them would show another picture.
 */
const posts: Record<string, Drawing[]> = {
  truck: [
    wide([
      ['deciduous-tree', 70, 150],
      ['delivery-truck', 250, 190],
      ['crate:tangerine', 466, 140],
      ['tangerine', 552, 40],
      ['woman-farmer', 612, 130],
    ]),
  ],
  strawberries: [plate(3, 'strawberry'), plate(3, 'cherries'), plate(5, 'grapes')],
  picking: [
    outside(
      [
        ['woman-farmer', 170, 170],
        ['crate:tangerine', 340, 130],
      ],
      [['deciduous-tree', 400, 200]],
    ),
    small(1, ['tangerine', 0.32, 0.78, 0.36], ['tangerine', 0.64, 0.85, 0.42]),
    small(2, ['basket', 0.44, 0.85, 0.5], ['tangerine', 0.8, 0.85, 0.2]),
    outside([
      ['deciduous-tree', 110, 170],
      ['tangerine', 210, 50],
      ['tangerine', 290, 60],
      ['deciduous-tree', 390, 200],
    ]),
    row(4, 'hot-beverage', 'bento-box', 'tangerine'),
    small(0, ['balance-scale', 0.42, 0.85, 0.5], ['tangerine', 0.8, 0.86, 0.22]),
    small(1, ['crate:tangerine', 0.3, 0.78, 0.42], ['crate:tangerine', 0.7, 0.86, 0.46]),
    outside([
      ['delivery-truck', 200, 220],
      ['crate:tangerine', 390, 100],
    ]),
    outside(
      [['man-farmer', 200, 180]],
      [
        ['evergreen-tree', 330, 210],
        ['evergreen-tree', 420, 170],
      ],
    ),
  ],
  cherries: [
    small(3, ['cherries', 0.5, 0.85, 0.56]),
    small(2, ['box@#C9505E:cherries', 0.44, 0.85, 0.5], ['cherries', 0.8, 0.86, 0.24]),
    row(0, 'cherries', 'shortcake', 'cherries'),
  ],
  bees: [
    wide(
      [
        ['honeybee', 250, 60],
        ['honey-pot', 380, 120],
        ['blossom', 480, 60],
        ['man-farmer', 600, 140],
      ],
      { far: [['deciduous-tree', 110, 190]] },
    ),
  ],
  snow: [
    wide(
      [
        ['evergreen-tree', 90, 160],
        ['crate:tangerine', 300, 120],
        ['quilt', 430, 110],
        ['woman-farmer', 590, 140],
      ],
      { snow: true },
    ),
  ],
  basket: [
    row(4, 'banana', 'fruit-basket', 'love-letter'),
    row(2, 'pear', 'banana', 'peach'),
    row(1, 'kitchen-knife', 'pineapple', 'melon'),
  ],
  rice: [
    wide([
      ['sheaf-of-rice', 90, 130],
      ['sack:sheaf-of-rice', 240, 140],
      ['sack:sheaf-of-rice', 370, 120],
      ['delivery-truck', 560, 190],
    ]),
  ],
  porridge: [
    row(1, 'beans', 'bowl-with-spoon', 'peanuts'),
    row(4, 'sack:beans', 'alarm-clock', 'peanuts'),
    row(2, 'chestnut', 'bowl-with-spoon', 'sheaf-of-rice'),
  ],
  flowers: [
    wide([
      ['tulip', 90, 110],
      ['hyacinth', 180, 120],
      ['bouquet', 320, 150],
      ['potted-plant', 450, 130],
      ['sunflower', 590, 130],
    ]),
  ],
  hyacinth: [
    small(5, ['hyacinth', 0.5, 0.85, 0.56]),
    row(0, 'bucket', 'hyacinth', 'window'),
    row(3, 'red-apple', 'hyacinth', 'sparkles'),
  ],
};

/** Lies on the theme's colour, which is the sky. */
const hills: Hill[] = [
  { x: 170, top: 150, rx: 320, ry: 130, colour: '#FFC368' },
  { x: 440, top: 160, rx: 260, ry: 110, colour: '#FFB04D' },
];
/**
 * The same hills are drawn and given to standing, so the things follow the visible slopes instead
 * of a level line. No background rectangle is added, which lets the page's colour show through
 * above the hills.
 */
const service: Drawing = {
  width: 520,
  height: 216,
  body:
    land(hills) +
    standing(hills, [
      ['speech-balloon', 130, 84],
      ['woman-tipping-hand', 260, 150],
      ['telephone', 396, 84],
    ]),
};

/** What merchants' stores tell, and whom one asks there. */
export const shopPostPictures: Record<string, Drawing> = Object.fromEntries([
  ...Object.entries(posts).flatMap(([name, drawings]) =>
    drawings.map((drawing, at) => [`images/mall/shop-posts/${name}-${at + 1}`, drawing] as const),
  ),
  ['static/image/mall/shop-posts/service', service],
]);
