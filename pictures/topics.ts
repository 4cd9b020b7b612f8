/*
 * Draws rows of things on a hill for articles and stores, and numbers the pictures in their paths.
 * `hillside` does most of the work: it fits a row of any length into the given width and height,
 * so the tables only name the things and their relative sizes. `square` and `store` build on it,
 * the latter adding a street scene before the row. `numbered` then turns each list into paths, and
 * the posters get a path ending in `-share` beside those of their article.
 */
import { land, scene, standing, type Drawing, type Hill, type Thing } from './compose';

/** Wall and hill of an article's pictures. */
const grounds = {
  orange: ['#FFF2DF', '#FDDDB3'],
  green: ['#E4F6EC', '#BDE6CE'],
  blue: ['#E3EDFF', '#C2D6FC'],
  pink: ['#FFEAF2', '#FFCFDF'],
  violet: ['#F1EDFF', '#DAD0FC'],
  snow: ['#D5E3FF', '#FFFFFF'],
};

/** Names, and how large things are beside each other: 1 is usual. */
type Row = (string | [name: string, size: number])[];

/** Between two of them. */
const GAP = 0.24;

/** Things side by side on a soft hill. */
function hillside(things: Row, ground: keyof typeof grounds, width = 686, height = 228): Drawing {
  // The cast is needed as the lists in `grounds` have the type `string[]`. It also means that a
  // new ground with only one colour would still compile.
  const [wall, colour] = grounds[ground] as [string, string];
  // From here on each thing is a pair; a bare name gets the size 1.
  const sized = things.map((thing) => (Array.isArray(thing) ? thing : ([thing, 1] as const)));
  // Measured in units, with one gap fewer than things. The first soup picture has sizes of 5 in
  // all and four gaps, so 5 + 0.96 = 5.96.
  const total = sized.reduce((sum, [, size]) => sum + size, 0) + GAP * (things.length - 1);
  // The length of size 1 in pixels, by whichever limit is tighter. For that soup row the width
  // allows 590 / 5.96 = 99 and the height 228 * 0.46 = 105, so 99 wins. A short row is held by the
  // height instead, which keeps a single thing from filling the picture.
  const unit = Math.min((width * 0.86) / total, height * 0.46);
  const gap = unit * GAP;
  // The left edge of the next thing. Half of the free width goes before the row, which centres it:
  // (686 - 590) / 2 = 48 for the soup.
  let x = (width - unit * total) / 2;
  // Must go from left to right, as each step moves `x` on for the next one. An empty row places
  // nothing and leaves the bare hill.
  const placed = sized.map(([name, size], at): Thing => {
    // Things are placed by their middle, not their edge: the pot of size 1.3 starts at 48, is 129
    // wide and has its middle at about 112.
    const middle = x + (size * unit) / 2;
    // Moves on by the full size, even where the thing is drawn at 0.94 of it, so the smaller
    // drawing keeps the middle of its place and the row stays centred.
    x += size * unit + gap;
    // Every second one stands a little nearer.
    return [name, middle, size * unit * (at % 2 ? 0.94 : 1)];
  });
  // All measures are shares of the picture, so the hill keeps its look in each format. `rx` is
  // greater than the width, which keeps the slope gentle from edge to edge.
  const hill: Hill = { x: width * 0.56, top: height * 0.66, rx: width * 1.1, ry: height * 0.9, colour };
  return {
    width,
    height,
    body: `<rect width="${width}" height="${height}" fill="${wall}"/>${land([hill])}${standing([hill], placed)}`,
  };
}

/**
 * Here a unit is at most 400 * 0.46 = 184, so a single thing of size 1.6 becomes 294 wide. Rows of
 * more than about 1.87 units, gaps included, are limited by the width of 344 instead.
 */
const square = (things: Row, ground: keyof typeof grounds) => hillside(things, ground, 400, 400);

/** By the articles' names; each is as wide and as high as its card and its page show it. */
const topics: Record<string, Drawing[]> = {
  soup: [
    hillside([['pot-of-food', 1.3], 'leafy-green', ['garlic', 0.7], 'steaming-bowl', 'dumpling'], 'orange'),
    hillside(['carrot', ['brown-mushroom', 0.8], ['pot-of-food', 1.4], ['ginger-root', 0.8]], 'green'),
  ],
  oranges: [
    square([['crate:tangerine', 1.6]], 'orange'),
    hillside([['crate:tangerine', 1.4], 'tangerine', ['tangerine', 0.8]], 'orange', 686, 343),
  ],
  dumplings: [
    square([['sack:sheaf-of-rice', 1.2], 'bowl-with-spoon'], 'orange'),
    square(['dumpling', ['dumpling', 1.2], 'dumpling'], 'pink'),
    square([['plate:dumpling', 1.6]], 'green'),
    square([['steaming-bowl', 1.2], 'chopsticks'], 'blue'),
  ],
  balcony: [
    hillside([['evergreen-tree', 1.3], 'hibiscus'], 'blue', 600, 600),
    hillside(['cactus', ['potted-plant', 1.2]], 'green', 600, 600),
    hillside([['hyacinth', 1.2], 'hyacinth'], 'violet', 600, 600),
  ],
  scarf: [
    square([['scarf@#E0C097', 1.6]], 'pink'),
    hillside([['scarf@#E0C097', 1.3], 'gloves@#E0C097', ['wrapped-gift', 0.9]], 'pink', 686, 343),
  ],
  rice: [
    square(
      [
        ['cooking', 1.3],
        ['egg', 0.6],
      ],
      'orange',
    ),
    square(
      [
        ['bowl-with-spoon', 1.3],
        ['ginger-root', 0.7],
      ],
      'blue',
    ),
    square(['rice-ball', ['rice-ball', 1.2]], 'green'),
  ],
  snow: [
    hillside(
      [['evergreen-tree', 1.3], ['sled', 1.1], ['snowman-without-snow', 1.2], 'evergreen-tree'],
      'snow',
      654,
      436,
    ),
    hillside([['bare-houses', 1.4], 'sled', ['hiking-boot', 0.7]], 'snow', 654, 436),
  ],
  newyear: [
    hillside(
      [['red-paper-lantern', 0.9], ['wrapped-gift', 1.2], 'tangerine', ['pine-decoration', 1.1]],
      'pink',
      654,
      327,
    ),
    hillside([['jar:peanuts', 1.1], 'crate:tangerine', ['fish', 0.9], 'leafy-green'], 'orange', 654, 327),
  ],
  boots: [
    square([['hiking-boot', 1.6]], 'blue'),
    hillside([['hiking-boot', 1.3], 'hiking-boot', ['rolled-up-newspaper', 0.9]], 'blue', 686, 343),
  ],
  repairs: [hillside([['toolbox', 1.2], 'light-bulb', 'wrench', 'potable-water'], 'blue')],
  tea: [hillside([['teapot', 1.3], 'hot-beverage', 'hot-beverage', ['cookie', 0.7], 'peanuts'], 'green')],
  kitchen: [
    square(
      [
        ['bucket', 1.3],
        ['sponge', 0.8],
      ],
      'violet',
    ),
    hillside([['bucket', 1.2], 'sponge', ['lotion-bottle', 1.1]], 'violet', 686, 343),
  ],
  clothes: [
    square([['package', 1.3], 'coat@#6FA9CF'], 'blue'),
    square([['delivery-truck', 1.6], 'deciduous-tree'], 'green'),
  ],
};

/** Of articles whose first picture is too wide for a poster. */
const posters: Record<string, Drawing> = {
  soup: square([['pot-of-food', 1.4], 'leafy-green'], 'orange'),
  snow: square(
    [
      ['sled', 1.1],
      ['snowman-without-snow', 1.2],
    ],
    'snow',
  ),
  newyear: square([['wrapped-gift', 1.3], 'tangerine'], 'pink'),
  tea: square(
    [
      ['teapot', 1.4],
      ['hot-beverage', 0.9],
    ],
    'green',
  ),
};

/** A store in its street, in the middle, since lists show no more. Then what is in it. */
const store = (house: string, beside: Thing[], inside: Row, ground: keyof typeof grounds) => [
  scene({ width: 750, height: 360, ground: 96, sky: 'day', far: [[house, 375, 190]], near: beside }),
  hillside(inside, ground, 750, 360),
];

/**
 * Each store gets two pictures: `-1` is the street and `-2` what is inside. `store` puts the house
 * at 375, so the things beside it have their middles at 230 or less, or at 500 or more, and leave
 * it in view.
 */
const stores: Record<string, Drawing[]> = {
  garden: store(
    'convenience-store',
    [
      ['deciduous-tree', 150, 130],
      ['shopping-cart', 500, 84],
      ['evergreen-tree', 640, 120],
    ],
    ['basket', 'full-basket', 'baguette-bread', ['glass-of-milk', 0.8]],
    'green',
  ),
  corner: store(
    'house-with-garden',
    [
      ['evergreen-tree', 120, 120],
      ['bicycle', 520, 100],
      ['deciduous-tree', 660, 130],
    ],
    ['chair', 'hot-beverage', ['croissant', 0.8], 'chair'],
    'orange',
  ),
  grain: store(
    'department-store',
    [
      ['sack:sheaf-of-rice', 220, 96],
      ['sack:ear-of-corn', 530, 90],
      ['deciduous-tree', 670, 130],
    ],
    ['sack:sheaf-of-rice', 'sack:beans', 'bottle:peanuts', 'bottle:sunflower'],
    'orange',
  ),
  flowers: store(
    'bare-houses',
    [
      ['sunflower', 130, 100],
      ['tulip', 230, 76],
      ['potted-plant', 520, 90],
      ['hibiscus', 620, 70],
    ],
    ['bouquet', 'tulip', ['potted-plant', 1.1], 'hyacinth', 'cactus'],
    'pink',
  ),
  south: store(
    'office-building',
    [
      ['delivery-truck', 190, 140],
      ['package', 520, 76],
      ['evergreen-tree', 640, 120],
    ],
    [['couch-and-lamp', 1.3], 'television', 'washing-machine', ['desk-lamp', 0.8]],
    'blue',
  ),
  orchard: store(
    'house',
    [
      ['crate:tangerine', 210, 100],
      ['crate:red-apple', 520, 96],
      ['deciduous-tree', 650, 130],
    ],
    ['crate:tangerine', 'pineapple', ['watermelon', 1.2], 'grapes', ['cherries', 0.8]],
    'green',
  ),
};

/**
 * Numbers start at 1 and follow the order of the list: `soup` gives `soup-1` and `soup-2`. Putting
 * a picture in front of others therefore changes the paths of those after it.
 */
const numbered = (folder: string, all: Record<string, Drawing[]>) =>
  Object.entries(all).flatMap(([name, drawings]) =>
    drawings.map((drawing, at) => [`images/mall/${folder}/${name}-${at + 1}`, drawing] as const),
  );

/** What the mall's articles tell of, and its stores. */
export const topicPictures: Record<string, Drawing> = Object.fromEntries([
  ...numbered('topics', topics),
  ...Object.entries(posters).map(([name, drawing]) => [`images/mall/topics/${name}-share`, drawing] as const),
  ...numbered('stores', stores),
]);
