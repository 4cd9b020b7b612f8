/*
 * Builds the pictures that the local server's records refer to and exports them as one record from
 * path to drawing. Small tables say which things appear where; helpers such as view, indoors,
 * outdoors and placeView turn them into drawings of a fixed look, and named and each turn short
 * names or list positions into paths. All of this runs once, when the module loads, so tables and
 * arrow helpers have to stand above their first use. Positions matter in several lists: they
 * become file numbers, choose a tint, or are passed on to stillLife, so an entry put in the middle
 * changes the pictures after it.
 */
import { encode } from 'uqr';
import { themes } from '../server/mall/pages/themes';
import { catalogue, pointsCatalogue } from '../server/storefront/goodsSeeds';
import {
  avatar,
  badge,
  banner,
  buttonGround,
  calmPoster,
  colours,
  cutout,
  emptyState,
  icon,
  inside,
  invitation,
  poster,
  scene,
  soldOut,
  stillLife,
  table,
  tile,
  tints,
  type Drawing,
  type Thing,
} from './compose';

/**
 * These serve both as grounds of tiles and as walls behind a table. The table of items picks them
 * by kind, so things that belong together share a ground.
 */
const { blue, green, orange, pink, violet } = tints;
const { white } = colours;

/** What residents hand in: file name, picture, tint of its tile. */
const items: [string, string, string][] = [
  ['paper', 'newspaper', green],
  ['cardboard', 'package', green],
  ['packaging', 'beverage-box', green],
  ['books', 'books', green],
  ['plastic', 'lotion-bottle', green],
  ['bucket', 'bucket', green],
  ['metal', 'canned-food', green],
  ['can', 'canned-food', green],
  ['screws', 'nut-and-bolt', green],
  ['tools', 'wrench', green],
  ['glass', 'bottle-with-popping-cork', green],
  ['clothes', 't-shirt', orange],
  ['jeans', 'jeans', orange],
  ['coat', 'coat', orange],
  ['shoes', 'running-shoe', orange],
  ['bag', 'handbag', orange],
  ['toys', 'teddy-bear', orange],
  ['appliances', 'television', blue],
  ['phone', 'mobile-phone', blue],
  ['computer', 'laptop', blue],
  ['fridge', 'fridge', blue],
  ['washing-machine', 'washing-machine', blue],
  ['radio', 'radio', blue],
  ['furniture', 'couch-and-lamp', violet],
  ['chair', 'chair', violet],
  ['bed', 'bed', violet],
  ['wood', 'wood', violet],
  ['bicycle', 'bicycle', violet],
  ['kitchen', 'banana', green],
  ['leftovers', 'poultry-leg', green],
  ['vegetables', 'leafy-green', green],
  ['harmful', 'battery', pink],
  ['medicine', 'pill', pink],
  ['light-bulb', 'light-bulb', pink],
  ['other', 'roll-of-paper', blue],
  ['cigarette', 'cigarette', blue],
  ['bin-recyclable', 'bin-recyclable', blue],
  ['bin-kitchen', 'bin-kitchen', green],
  ['bin-harmful', 'bin-harmful', pink],
  ['bin-other', 'bin-other', violet],
];

/** What both shops sell, as still lifes: the thing itself, and what stands beside it. */
const goods: Record<string, string[]> = {
  plant: ['potted-plant', 'bucket', 'blossom'],
  basket: ['full-basket', 'red-apple', 'tangerine'],
  soap: ['soap', 'hibiscus', 'sponge'],
  umbrella: ['umbrella', 'running-shoe'],
  towel: ['towels', 'soap'],
  cup: ['teacup-without-handle', 'cookie'],
  notebook: ['notebook-with-decorative-cover', 'pencil'],
  lamp: ['desk-lamp', 'books'],
  toothbrush: ['toothbrush', 'tooth'],
  teapot: ['teapot', 'teacup-without-handle'],
  rice: ['cooked-rice', 'sheaf-of-rice', 'chopsticks'],
  apple: ['red-apple', 'green-apple', 'pear'],
  backpack: ['backpack', 'notebook'],
  socks: ['socks', 'yarn'],
  honey: ['honey-pot', 'honeybee', 'blossom'],
  broom: ['broom', 'bucket'],

  orange: ['tangerine', 'lemon', 'blossom'],
  grapes: ['grapes', 'green-apple'],
  strawberry: ['strawberry', 'cherries', 'blueberries'],
  banana: ['banana', 'pineapple'],
  watermelon: ['watermelon', 'melon'],
  greens: ['leafy-green', 'bell-pepper'],
  carrot: ['carrot', 'potato'],
  tomato: ['tomato', 'eggplant', 'cucumber'],
  mushroom: ['brown-mushroom', 'herb'],
  corn: ['ear-of-corn', 'pea-pod'],
  garlic: ['garlic', 'ginger-root', 'onion'],
  grains: ['peanuts', 'bowl-with-spoon'],
  noodles: ['steaming-bowl', 'egg', 'herb'],
  dumplings: ['dumpling', 'chopsticks', 'leafy-green'],
  oil: ['bottle-with-popping-cork', 'olive'],
  bread: ['bread', 'baguette-bread', 'glass-of-milk'],
  croissant: ['croissant', 'butter'],
  milk: ['glass-of-milk', 'cookie'],
  cheese: ['cheese-wedge', 'grapes'],
  eggs: ['nest-with-eggs', 'egg', 'egg'],
  cake: ['shortcake', 'strawberry', 'candle'],
  sponge: ['sponge', 'soap'],
  lotion: ['lotion-bottle', 'hibiscus'],
  handsoap: ['soap', 'tulip', 'lemon'],
  brushes: ['toothbrush', 'mirror'],
  tissue: ['roll-of-paper', 'basket'],
  raincoat: ['umbrella', 'coat'],
  wicker: ['full-basket', 'red-apple', 'tangerine'],
  kettle: ['teapot', 'hot-beverage', 'cookie'],
  coffee: ['hot-beverage', 'cookie', 'chocolate-bar'],
  pan: ['cooking', 'egg', 'butter'],
  knife: ['kitchen-knife', 'carrot', 'onion'],
  chopsticks: ['chopsticks', 'cooked-rice'],
  bento: ['bento-box', 'tangerine'],
  monstera: ['potted-plant', 'seedling', 'hyacinth'],
  cactus: ['cactus', 'blossom'],
  tulips: ['tulip', 'rose'],
  sunflower: ['sunflower', 'honeybee'],
  bouquet: ['bouquet', 'ribbon'],
  hyacinth: ['hyacinth', 'bucket'],
  herbs: ['herb', 'tomato'],
  scarf: ['scarf', 'gloves'],
  gloves: ['gloves', 'snowflake'],
  stockings: ['socks', 'running-shoe'],
  sneakers: ['running-shoe', 'soccer-ball'],
  hat: ['womans-hat', 'sunglasses'],
  schoolbag: ['backpack', 'pencil', 'books'],
  handbag: ['handbag', 'purse'],
  jacket: ['coat', 'scarf'],
  bottle: ['baby-bottle', 'teddy-bear'],
  bear: ['teddy-bear', 'ribbon'],
  puzzle: ['puzzle-piece', 'yo-yo'],
  kite: ['kite', 'balloon'],
  dolls: ['nesting-dolls', 'balloon'],
  football: ['soccer-ball', 'running-shoe'],
  headphones: ['headphone', 'mobile-phone'],
  camera: ['camera', 'framed-picture'],
  readinglight: ['desk-lamp', 'open-book'],
  radio: ['radio', 'musical-note'],
  torch: ['flashlight', 'battery'],
  alarm: ['alarm-clock', 'cookie'],
  charger: ['battery', 'electric-plug'],
  diary: ['notebook-with-decorative-cover', 'pen', 'ribbon'],
  pencils: ['pencil', 'straight-ruler'],
  brushset: ['paintbrush', 'artist-palette'],
  paints: ['artist-palette', 'crayon'],
  novels: ['books', 'hot-beverage'],
  scissors: ['scissors', 'paperclip'],
  globe: ['globe-showing-asia-australia', 'open-book'],

  'gift-plant': ['potted-plant', 'ribbon'],
  'gift-soap': ['soap', 'blossom'],
  'gift-towel': ['towels', 'ribbon'],
  'gift-cup': ['hot-beverage', 'ribbon'],
  'gift-umbrella': ['umbrella', 'ribbon'],
  'gift-bag': ['shopping-bags', 'leafy-green'],
  'gift-rice': ['cooked-rice', 'ribbon'],
  'gift-lunch': ['bento-box', 'chopsticks'],
  'gift-book': ['open-book', 'ribbon'],
  'gift-game': ['puzzle-piece', 'ribbon'],
  'gift-torch': ['flashlight', 'ribbon'],
  'gift-bear': ['teddy-bear', 'wrapped-gift'],
};

/**
 * The order is the numbering: woman becomes images/avatars/1 and man-beard images/avatars/8. Add
 * new people at the end, or records that name a number will show someone else.
 */
const people = ['woman', 'man', 'old-woman', 'boy', 'woman-curly-hair', 'old-man', 'girl', 'man-beard'];

/**
 * One size and one ground for the pictures of stations and articles and for the outdoor ones of
 * posts, so that they match in a list. Things in the first list belong to the background, those in
 * the second to the foreground.
 */
const view = (far: Thing[], near: Thing[]) =>
  scene({ width: 600, height: 400, ground: 100, sky: 'day', far, near });

/** Lists cut an activity's picture to its middle square: things are large there, and none is cut in half. */
function larger(things: Thing[]) {
  // The outer edges are sought over the whole list, since the things need not be given from left
  // to right: baking begins with the honey pot at x 600. A thing's x is its middle, so half its
  // size is taken off to find its edge.
  const left = Math.min(...things.map(([, x, size]) => x - size / 2));
  // For badminton the left edge is 330 - 95 = 235 and the right edge 520 + 65 = 585, a span of
  // 350.
  const right = Math.max(...things.map(([, x, size]) => x + size / 2));
  // The list keeps its length and order. That matters to outdoors, which cuts the result apart
  // again by position, and it leaves the sequence in which things are handed to the drawing
  // helpers as it was.
  return things.map(([name, x, size]): Thing => {
    // How far along its own free way a thing stands, from 0 at the left edge to 1 at the right: in
    // badminton the racket gets 0 / 160 = 0 and the trophy 220 / 220 = 1. A thing that fills the
    // whole span, such as one alone in the list, has no free way, and 0 / 0 makes its place NaN.
    // So give at least two things, none of them as wide as the whole group.
    const place = (x - size / 2 - left) / (right - left - size);
    // Things grow by a fifth and are spread anew between x 145 and 605. The racket becomes 228
    // wide and is centred at 145 + 114 = 259; the trophy becomes 156 wide and is centred at 145 +
    // 78 + 304 = 527, so its right edge is at 605. In a picture of 750 by 480 the middle square
    // runs from 135 to 615, which leaves 10 free on either side. Half of 1.2 sizes is the 0.6
    // here.
    return [name, 145 + size * 0.6 + place * (460 - size * 1.2), size * 1.2];
  });
}
/**
 * The look goes to table as it is; the callers set wall and top, and the party also asks for the
 * festive version. Width and height are not given, so table's own defaults hold.
 */
const indoors = (things: Thing[], look = {}) => table(larger(things), look);
/**
 * Without a background the caller leaves out far, and the empty list makes the whole result
 * foreground.
 */
function outdoors({ far = [], near }: { far?: Thing[]; near: Thing[] }) {
  // Both groups are enlarged in one go, because they share one span and must keep their places
  // relative to each other. Taken apart, each group would be spread over the full width, and the
  // lone tent of the market would have no span to be placed in.
  const things = larger([...far, ...near]);
  // The background was put first, so the first far.length entries are the background and the rest
  // the foreground. For the market that is one tent, then three things.
  const [behind, before] = [things.slice(0, far.length), things.slice(far.length)];
  // The width of 750 and height of 480 are what the figures in larger rely on: (750 - 480) / 2 =
  // 135 is where the middle square begins. Change them together.
  return scene({ width: 750, height: 480, ground: 150, sky: 'day', far: behind, near: before });
}

/** Activities, by what people do there. */
const activities: Record<string, Drawing> = {
  party: indoors(
    [
      ['pot-of-food', 150, 130],
      ['shortcake', 290, 150],
      ['tangerine', 380, 60],
      ['teapot', 455, 130],
      ['wrapped-gift', 590, 130],
      ['dumpling', 525, 90],
    ],
    { wall: pink, top: '#C85440', festive: true },
  ),
  baking: indoors(
    [
      ['honey-pot', 600, 120],
      ['cupcake', 175, 110],
      ['birthday-cake', 375, 210],
      ['cookie', 505, 66],
    ],
    { wall: pink, top: '#E8A45C' },
  ),
  badminton: outdoors({
    near: [
      ['badminton', 330, 190],
      ['trophy', 520, 130],
    ],
  }),
  market: outdoors({
    far: [['circus-tent', 190, 230]],
    near: [
      ['books', 330, 120],
      ['potted-plant', 450, 150],
      ['teddy-bear', 580, 130],
    ],
  }),
  recycling: outdoors({
    far: [['office-building', 170, 190]],
    near: [
      ['newspaper', 310, 90],
      ['package', 410, 90],
      ['delivery-truck', 590, 170],
    ],
  }),
  reading: indoors(
    [
      ['potted-plant', 585, 150],
      ['open-book', 330, 190],
      ['books', 170, 130],
      ['hot-beverage', 470, 100],
    ],
    { wall: blue, top: '#B98A5E' },
  ),
  dumplings: indoors(
    [
      ['steaming-bowl', 180, 150],
      ['dumpling', 345, 130],
      ['leafy-green', 480, 110],
      ['chopsticks', 600, 120],
    ],
    { wall: orange, top: '#D98C4A' },
  ),
  calligraphy: indoors(
    [
      ['scroll', 250, 180],
      ['paintbrush', 430, 150],
      ['tangerine', 560, 76],
    ],
    { wall: orange, top: '#A9653A' },
  ),
  camera: outdoors({
    near: [
      ['tulip', 190, 130],
      ['camera', 370, 180],
      ['sunflower', 560, 150],
    ],
  }),
  tea: indoors(
    [
      ['hot-beverage', 190, 110],
      ['teapot', 360, 180],
      ['tangerine', 480, 70],
      ['potted-plant', 585, 150],
    ],
    { wall: green, top: '#C08E62' },
  ),
  qigong: outdoors({
    near: [
      ['evergreen-tree', 190, 180],
      ['person-in-lotus-position', 380, 180],
      ['blossom', 560, 90],
    ],
  }),
  cake: indoors(
    [
      ['egg', 170, 70],
      ['birthday-cake', 350, 200],
      ['strawberry', 485, 70],
      ['cookie', 590, 90],
    ],
    { wall: violet, top: '#8E7CC3' },
  ),
  yarn: indoors(
    [
      ['yarn', 200, 130],
      ['cat', 380, 190],
      ['scissors', 560, 110],
    ],
    { wall: pink, top: '#C99A6E' },
  ),
  compost: outdoors({
    near: [
      ['leafy-green', 180, 110],
      ['bin-kitchen', 310, 140],
      ['potted-plant', 450, 160],
      ['seedling', 580, 90],
    ],
  }),
  teeth: indoors(
    [
      ['toothbrush', 210, 140],
      ['tooth', 380, 170],
      ['red-apple', 550, 110],
    ],
    { wall: blue, top: '#8FB4D9' },
  ),
  bedtime: indoors(
    [
      ['teddy-bear', 210, 160],
      ['open-book', 390, 160],
      ['desk-lamp', 580, 170],
    ],
    { wall: violet, top: '#7A6BB0' },
  ),
  album: indoors(
    [
      ['framed-picture', 220, 170],
      ['mobile-phone', 400, 150],
      ['magnifying-glass-tilted-left', 570, 120],
    ],
    { wall: orange, top: '#B98A5E' },
  ),
  'first-aid': indoors(
    [
      ['stethoscope', 210, 140],
      ['red-heart', 380, 140],
      ['adhesive-bandage', 550, 130],
    ],
    { wall: green, top: '#7FB79A' },
  ),
  guitar: indoors(
    [
      ['microphone', 190, 130],
      ['guitar', 370, 230],
      ['musical-notes', 540, 110],
    ],
    { wall: blue, top: '#6F94C8' },
  ),
};

/** What articles of the forum show. */
const small = { width: 600, height: 400 };
/**
 * These call table and view directly and keep the sizes as written, so a picture may hold a single
 * thing, which larger could not place. The tables spread small to get the same 600 by 400 as view,
 * so indoor and outdoor posts have one format.
 */
const posts: Record<string, Drawing> = {
  market: view(
    [['circus-tent', 140, 200]],
    [
      ['teddy-bear', 270, 100],
      ['books', 370, 100],
      ['potted-plant', 460, 120],
      ['kick-scooter', 545, 90],
    ],
  ),
  bear: table([['teddy-bear', 300, 220]], { ...small, wall: orange }),
  guitar: table([['guitar', 300, 250]], { ...small, wall: violet, top: '#8E7CC3' }),
  lamp: table(
    [
      ['desk-lamp', 230, 190],
      ['books', 400, 130],
    ],
    { ...small, wall: green },
  ),
  peel: table(
    [
      ['banana', 130, 120],
      ['leafy-green', 270, 130],
      ['bin-kitchen', 440, 190],
    ],
    { ...small, wall: green },
  ),
  freezer: table(
    [
      ['fridge', 200, 240],
      ['cooked-rice', 370, 110],
      ['snowflake', 490, 90],
    ],
    { ...small, wall: blue, top: '#8FB4D9' },
  ),
  cat: table([['cat', 300, 230]], { ...small, wall: pink }),
  cactus: table(
    [
      ['cactus', 200, 180],
      ['potted-plant', 390, 200],
    ],
    { ...small, wall: blue },
  ),
  lemon: table(
    [
      ['lemon', 170, 110],
      ['sponge', 310, 120],
      ['sparkles', 450, 100],
    ],
    { ...small, wall: orange },
  ),
  jar: table(
    [
      ['honey-pot', 190, 150],
      ['tulip', 370, 200],
    ],
    { ...small, wall: pink },
  ),
  soccer: view(
    [['bare-houses', 160, 170]],
    [
      ['soccer-ball', 320, 90],
      ['running-shoe', 430, 90],
      ['trophy', 530, 90],
    ],
  ),
  bicycle: view(
    [['office-building', 150, 190]],
    [
      ['bicycle', 340, 130],
      ['wrench', 470, 70],
      ['deciduous-tree', 540, 110],
    ],
  ),
};

/** Places that people go to. */
const placeView = (far: Thing[], near: Thing[]) =>
  scene({ width: 560, height: 350, ground: 96, sky: 'day', far, near });
/**
 * The keys become file names under images/places. The x values are meant for a picture 560 wide:
 * the tree at 480 with size 120 ends at 540, just inside the edge.
 */
const places: Record<string, Drawing> = {
  park: placeView(
    [['ferris-wheel', 330, 170]],
    [
      ['evergreen-tree', 90, 120],
      ['fountain', 215, 96],
      ['deciduous-tree', 480, 120],
    ],
  ),
  library: placeView(
    [['classical-building', 250, 190]],
    [
      ['books', 420, 84],
      ['deciduous-tree', 80, 110],
    ],
  ),
  food: placeView(
    [['convenience-store', 200, 170]],
    [
      ['tomato', 330, 60],
      ['leafy-green', 400, 76],
      ['fish', 485, 76],
    ],
  ),
  lake: placeView(
    [['tent', 200, 130]],
    [
      ['duck', 320, 70],
      ['person-biking', 430, 120],
      ['sunflower', 90, 90],
    ],
  ),
  school: placeView(
    [['school', 230, 190]],
    [
      ['paintbrush', 400, 80],
      ['musical-notes', 480, 70],
      ['evergreen-tree', 70, 100],
    ],
  ),
};

/** Kinds of goods: all of one kind on the same tint. */
const typePictures = Object.fromEntries(
  [...catalogue, ...pointsCatalogue].flatMap(({ picture, goods }, index) => {
    // The index runs on through both catalogues, so the sixth kind gets green again (5 % 5 = 0),
    // and a kind added to the first catalogue shifts the tints of the points catalogue. The 5 has
    // to equal the number of tints listed. Within this callback, goods means the entries of one
    // kind and hides the record of still lifes above.
    const tint = [green, orange, blue, violet, pink][index % 5]!;
    // The kind's own picture and the icons of its goods are treated alike. Entries without a name
    // yield an empty list and so vanish in flatMap. Should a name occur under two kinds, the later
    // one sets the tint, as fromEntries keeps the last value of a key.
    return [picture, ...goods.map((one) => one.icon)].flatMap((name) =>
      name ? [[name, tile(name, tint)]] : [],
    );
  }),
);

/**
 * Puts a folder before each short name: cat in posts becomes images/posts/cat. The keys of the
 * tables above are therefore parts of paths, and renaming one leaves the records that name it
 * without their picture.
 */
const named = (folder: string, drawings: Record<string, Drawing>) =>
  Object.fromEntries(
    Object.entries(drawings).map(([name, drawing]) => [`images/${folder}/${name}`, drawing]),
  );

/**
 * The key is the file name and the value the glyph. The themed icons add -fill to the glyph, so
 * whatever is chosen here must exist in both forms: storefront needs storefront-fill. Each tab
 * yields one grey icon and one more for each theme.
 */
const mallTabs = { home: 'storefront', cats: 'squares-four', cart: 'shopping-cart', user: 'user' };

/** The mall's tabs, and the chosen ones in the colour of each theme. */
const tabIcons = Object.fromEntries(
  Object.entries(mallTabs).flatMap(([file, name]) => [
    [`images/mall/tabs/${file}`, icon(name, colours.ink3)],
    ...Object.entries(themes).map(([theme, [, colour]]) => [
      `images/mall/tabs/${file}-${theme}`,
      icon(`${name}-fill`, colour),
    ]),
  ]),
);

/**
 * The glyph is 112 wide and starts at 24, which leaves 24 on the other side as well: 24 + 112 + 24
 * = 160. Its body has no place of its own to set, so a nested svg element moves it.
 */
const logo: Drawing = {
  width: 160,
  height: 160,
  body: `<rect width="160" height="160" rx="35" fill="${colours.action}"/>
    <svg x="24" y="24">${icon('recycle-bold', white, 112).body}</svg>`,
};

/**
 * Draws any text as a QR code of 360 by 360. A longer text needs more modules, and the picture
 * stays the same size while the single squares get smaller.
 */
function qrCode(text: string): Drawing {
  // The border adds two light modules on each side, which readers need to tell the code from its
  // surroundings, and size counts them too. The smallest code has 21 modules across, so it comes
  // to 25 here.
  const { data, size } = encode(text, { border: 2 });
  // Rows give y and positions within a row give x. A dark module becomes a closed square of one
  // unit, such as M3 0h1v1h-1z; a light one becomes an empty string, which leaves no trace once
  // the pieces are joined.
  const dots = data.flatMap((line, y) => line.map((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : '')));
  // The white ground comes first because the path holds just the dark modules, and it has no fill
  // of its own, so SVG's default black applies. The scale brings modules to pixels: with 25
  // across, 360 / 25 = 14.4. As this is often not a whole number, crispEdges keeps fine pale seams
  // from showing between neighbouring squares.
  return {
    width: 360,
    height: 360,
    body: `<rect width="360" height="360" fill="#FFF"/>
      <path transform="scale(${360 / size})" d="${dots.join('')}" shape-rendering="crispEdges"/>`,
  };
}

/**
 * Names pictures by their place, counted from 1 and not from 0: the first pair of drops, newspaper
 * and can, is images/drops/1. The type parameter lets the entries be plain names, as for avatars,
 * or pairs, as for drops. Only the end of a list is open for additions if existing numbers are to
 * keep their pictures.
 */
const each = <T>(folder: string, list: T[], draw: (entry: T) => Drawing) =>
  Object.fromEntries(list.map((entry, i) => [`images/${folder}/${i + 1}`, draw(entry)]));

/** Pictures that the local server's records name. */
export const seedPictures: Record<string, Drawing> = {
  ...Object.fromEntries(items.map(([file, name, tint]) => [`images/items/${file}`, tile(name, tint)])),
  ...Object.fromEntries(items.map(([file, name]) => [`images/items/plain/${file}`, cutout(name)])),
  ...named(
    'goods',
    Object.fromEntries(Object.entries(goods).map(([file, things], at) => [file, stillLife(things, at)])),
  ),
  // How goods come home, and what holds when they don't please: the last pictures of them all.
  'images/goods/pickup': table(
    [
      ['package', 250, 170],
      ['delivery-truck', 470, 220],
      ['houses', 100, 130],
    ],
    { width: 600, height: 600, wall: blue, top: '#CEDEFD' },
  ),
  'images/goods/promise': table(
    [
      ['package', 200, 170],
      ['done', 400, 170],
    ],
    { width: 600, height: 600, wall: green, top: '#CBEBD8' },
  ),
  ...named('types', typePictures),
  ...each('avatars', people, (person) => avatar(person, '#FFE6C4')),

  ...named('activities', activities),
  ...named('posts', posts),
  ...named('places', places),

  'images/banners/activity-1': invitation(
    '邻里联欢会',
    '周六晚六点半，活动室见',
    [
      ['shortcake', 410, 100],
      ['guitar', 520, 120],
      ['wrapped-gift', 620, 90],
    ],
    250,
  ),
  'images/banners/activity-2': invitation(
    '旧书换绿植',
    '周六上午，小区南门广场',
    [
      ['books', 430, 90],
      ['potted-plant', 530, 110],
      ['sunflower', 620, 100],
    ],
    250,
  ),
  'images/banners/activity-3': invitation(
    '云上课堂开课了',
    '书法、摄影、烘焙，在家就能学',
    [
      ['camera', 440, 90],
      ['paintbrush', 540, 90],
      ['cupcake', 625, 80],
    ],
    250,
  ),
  'static/image/banners/places': invitation(
    '出门走走',
    '公园、书店和老街，都在附近',
    [
      ['evergreen-tree', 420, 100],
      ['ferris-wheel', 520, 130],
      ['deciduous-tree', 625, 100],
    ],
    250,
  ),
  'images/banners/shop-1': invitation(
    '邻里年货节',
    '楼下自提，当天送到',
    [
      ['full-basket', 420, 140],
      ['wrapped-gift', 530, 100],
      ['teddy-bear', 620, 130],
    ],
    300,
  ),
  'images/banners/shop-2': invitation(
    '清晨六点的菜园',
    '早上下单，中午上桌',
    [
      ['leafy-green', 420, 110],
      ['carrot', 520, 110],
      ['tomato', 615, 100],
    ],
    300,
  ),
  'images/banners/shop-3': invitation(
    '积分当钱花',
    '投放垃圾攒积分，好物换回家',
    [
      ['coin', 430, 90],
      ['potted-plant', 525, 130],
      ['bin-recyclable', 620, 110],
    ],
    300,
  ),
  'images/banners/brands': invitation('品牌好货', '一件一件挑过', [
    ['running-shoe', 430, 100],
    ['headphone', 530, 100],
    ['backpack', 625, 110],
  ]),
  'images/banners/welcome': invitation('新邻居见面礼', '第一单，从这里开始', [
    ['houses', 430, 110],
    ['wrapped-gift', 530, 90],
    ['bouquet', 620, 100],
  ]),
  'images/investment/poster': calmPoster(
    '诚邀城市合伙人',
    '把整洁的小区，带到您的城市',
    [['bare-houses', 420, 150]],
    [
      ['smart-bin', 555, 100],
      ['delivery-truck', 670, 110],
    ],
  ),
  'images/investment/button': buttonGround,

  'images/payment/balance': badge('wallet-fill', white, colours.orange),
  'images/payment/cash': badge('money-wavy-fill', white, '#E0483F'),
  'images/payment/alipay': badge('coins-fill', white, colours.mark),
  'images/payment/wxpay': badge('chat-circle-dots-fill', white, colours.green),

  'images/1460060802915631104': logo,
  ...tabIcons,
  'images/mall/disabled': emptyState(['department-store', 'seedling', 'deciduous-tree']),
  'images/mall/service': qrCode('Vorn客服'),
  'images/mall/sold-out': soldOut,

  'images/recycling-notice': poster(
    '回收须知',
    '多一步整理，旧物多一分价值',
    [
      ['houses', 480, 120],
      ['delivery-truck', 640, 150],
    ],
    [
      ['newspaper', '纸类保持干燥', '报纸叠齐，纸箱拆平，用绳子捆好'],
      ['lotion-bottle', '瓶罐倒空冲净', '压扁后装袋，能省一半地方'],
      ['t-shirt', '衣物洗净晾干', '掏空口袋，湿衣服和内衣不收'],
      ['television', '家电保持完整', '提前断电，冰箱请先化霜'],
      ['couch-and-lamp', '大件提前预约', '清出通道，回收员上门搬运'],
      ['battery', '有害垃圾不混放', '电池、灯管和药品放进红色桶'],
    ],
  ),

  'images/stations/1': view(
    [['convenience-store', 300, 200]],
    [
      ['deciduous-tree', 110, 120],
      ['bin-recyclable', 450, 70],
      ['bin-kitchen', 520, 70],
    ],
  ),
  'images/stations/2': view(
    [['department-store', 240, 210]],
    [
      ['evergreen-tree', 80, 100],
      ['delivery-truck', 450, 150],
    ],
  ),
  'images/stations/3': view(
    [['houses', 200, 180]],
    [
      ['bin-recyclable', 340, 80],
      ['bin-other', 420, 80],
      ['deciduous-tree', 520, 120],
    ],
  ),
  'images/stations/4': view(
    [['office-building', 220, 210]],
    [
      ['evergreen-tree', 80, 100],
      ['package', 390, 90],
      ['recycling-symbol', 500, 80],
    ],
  ),

  'images/stations/device': view(
    [['houses', 130, 150]],
    [
      ['smart-bin', 320, 190],
      ['evergreen-tree', 520, 120],
    ],
  ),

  'images/articles/1': view(
    [['bare-houses', 130, 170]],
    [
      ['bin-recyclable', 270, 84],
      ['bin-kitchen', 356, 84],
      ['bin-harmful', 442, 84],
      ['bin-other', 528, 84],
    ],
  ),
  'images/articles/2': view(
    [['house-with-garden', 170, 170]],
    [
      ['package', 310, 80],
      ['delivery-truck', 460, 160],
    ],
  ),
  'images/articles/3': view(
    [['office-building', 140, 190]],
    [
      ['potted-plant', 286, 110],
      ['books', 380, 100],
      ['deciduous-tree', 510, 120],
    ],
  ),
  'images/articles/4': view(
    [['houses', 440, 180]],
    [
      ['banana', 110, 90],
      ['seedling', 220, 80],
      ['bin-kitchen', 320, 90],
    ],
  ),
  'images/articles/5': view(
    [['classical-building', 300, 210]],
    [
      ['deciduous-tree', 100, 120],
      ['trophy', 500, 100],
    ],
  ),
  'images/articles/6': view(
    [['playground-slide', 170, 160]],
    [
      ['deciduous-tree', 330, 130],
      ['soccer-ball', 420, 50],
      ['bicycle', 510, 110],
    ],
  ),
  'images/articles/7': view(
    [['houses', 150, 170]],
    [
      ['battery', 290, 80],
      ['pill', 380, 70],
      ['light-bulb', 470, 80],
    ],
  ),
  'images/articles/8': view(
    [['house-with-garden', 160, 170]],
    [
      ['coat', 310, 96],
      ['t-shirt', 410, 84],
      ['package', 510, 84],
    ],
  ),

  ...each(
    'drops',
    [
      ['newspaper', 'canned-food'],
      ['roll-of-paper', 'toothbrush'],
      ['banana', 'egg'],
      ['battery', 'pill'],
    ],
    ([left, right]) =>
      inside([
        [left!, 210, 150],
        [right!, 385, 120],
      ]),
  ),

  'images/banners/home-1': banner(
    '垃圾分类进万家',
    '分得清，积分也攒得快',
    [
      ['houses', 420, 116],
      ['newspaper', 520, 72],
      ['banana', 594, 68],
      ['battery', 660, 68],
    ],
    'orange',
  ),
  'images/banners/home-2': banner(
    '邻里读书会',
    '周五晚七点，活动室见',
    [
      ['house-with-garden', 430, 120],
      ['books', 540, 90],
      ['potted-plant', 636, 100],
    ],
    'pink',
  ),
  'images/banners/home-3': banner('旧物回收日', '本周六 9:00，小区南门见', [
    ['office-building', 430, 108],
    ['deciduous-tree', 362, 74],
    ['delivery-truck', 580, 154],
  ]),
  'images/banners/recycling-1': banner('预约上门回收', '足不出户，旧物换环保金', [
    ['houses', 430, 120],
    ['delivery-truck', 580, 154],
  ]),
  'images/banners/recycling-2': banner('旧衣物回收', '赚钱爱心两不误', [
    ['coat', 420, 110],
    ['t-shirt', 530, 100],
    ['jeans', 630, 110],
  ]),
  'images/banners/recycling-3': banner('大件物品也上门', '沙发、冰箱、电视都能收', [
    ['couch-and-lamp', 430, 120],
    ['fridge', 540, 120],
    ['television', 630, 90],
  ]),
  'images/banners/partner-1': invitation('社区小店招募中', '好位置，邻里都认得', [
    ['convenience-store', 452, 146],
    ['deciduous-tree', 592, 92],
  ]),
  'images/banners/partner-2': invitation('回收站点合伙人', '有场地，就能开站', [
    ['house-with-garden', 440, 120],
    ['package', 540, 70],
    ['bin-recyclable', 610, 76],
  ]),
  'images/banners/partner-3': invitation('广告位开放预订', '让整个小区都看见', [
    ['office-building', 440, 130],
    ['megaphone', 556, 70],
    ['deciduous-tree', 620, 80],
  ]),
  'images/banners/mall-1': banner('积分换好物', '环保攒积分，好物带回家', [
    ['wrapped-gift', 420, 90],
    ['potted-plant', 520, 120],
    ['basket', 626, 100],
  ]),
  'images/banners/mall-2': banner('厨房焕新', '一壶好茶，一碗新米', [
    ['teapot', 420, 100],
    ['cooked-rice', 530, 90],
    ['red-apple', 630, 80],
  ]),
  'images/banners/mall-3': banner('阳台小花园', '几盆绿植，一室清新', [
    ['house-with-garden', 420, 110],
    ['potted-plant', 530, 120],
    ['tulip', 630, 100],
  ]),
};
