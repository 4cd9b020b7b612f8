import { catalogue } from '../server/mall/seeds/catalogue';
import { categories, type Category } from '../server/mall/seeds/categories';
import { visitLooks } from './booking';
import {
  around,
  cutout,
  display,
  scene,
  tile,
  tints,
  type Drawing,
  type Placed,
  type Thing,
} from './compose';
import { quantityLooks } from './wholesale';

const SIZE = 480;

/** Goods outdoors, where they are used. */
const outside = (near: Thing[], far: Thing[] = [], snow = false) =>
  scene({ width: SIZE, height: SIZE, sky: 'day', ground: 150, near, far, snow });

const flying = (name: string, { body, ...size }: Drawing): Drawing => ({
  ...size,
  body: `${body}<g transform="translate(170 50)">${cutout(name, 210).body}</g>`,
});

/** What goods look like: the thing and up to two companions, things in their places, or a scene. */
type Look = string[] | Placed[] | Drawing;

const one = (name: string): Placed[] => [[name, 0.5, 0.85, 0.62]];

/** Three things side by side: what the goods are used with. */
export const row = (left: string, middle: string, right: string): Placed[] => [
  [left, 0.2, 0.77, 0.33],
  [right, 0.81, 0.78, 0.32],
  [middle, 0.5, 0.89, 0.44],
];

const oat = '#E0C097';

const looks: Record<string, Look> = {
  scarf: [
    ['wrapped-gift', 0.23, 0.74, 0.38],
    [`gloves@${oat}`, 0.82, 0.84, 0.3],
    [`scarf@${oat}`, 0.48, 0.87, 0.6],
  ],
  'scarf-oat': one(`scarf@${oat}`),
  'scarf-red': one('scarf@#E23B3B'),
  'scarf-blue': one('scarf@#6D93C6'),
  'scarf-gloves': [
    [`gloves@${oat}`, 0.3, 0.8, 0.4],
    ['gloves@#6D93C6', 0.7, 0.86, 0.4],
  ],
  'scarf-gift': ['wrapped-gift', 'love-letter', 'tangerine'],
  socks: ['socks', 'yarn'],
  'socks-pair': [
    ['socks@#E77F8E', 0.3, 0.8, 0.42],
    ['socks@#5FA58A', 0.7, 0.86, 0.42],
  ],
  gloves: ['gloves', 'mobile-phone'],
  'gloves-violet': one('gloves'),
  'gloves-green': one('gloves@#3F8F63'),
  'gloves-grey': one('gloves@#737B8C'),
  'gloves-snow': outside(
    [
      ['gloves', 150, 190],
      ['snowman-without-snow', 340, 210],
    ],
    [],
    true,
  ),
  coat: ['coat@#F5ECD9', 'handbag'],
  'coat-white': one('coat@#F5ECD9'),
  'coat-brown': one('coat@#B9793F'),
  'coat-blue': one('coat@#6FA9CF'),
  'coat-walk': [
    ['coat@#F5ECD9', 0.38, 0.82, 0.5],
    [`scarf@${oat}`, 0.78, 0.87, 0.3],
  ],
  boots: ['hiking-boot', 'socks'],
  'boots-snow': outside(
    [
      ['hiking-boot', 160, 170],
      ['hiking-boot', 330, 170],
    ],
    [['evergreen-tree', 400, 190]],
    true,
  ),
  sled: ['sled', 'gloves'],
  'sled-hill': outside(
    [
      ['sled', 180, 220],
      ['snowman-without-snow', 390, 150],
    ],
    [['evergreen-tree', 300, 170]],
    true,
  ),

  homestay: outside(
    [
      ['bare-house', 225, 270],
      ['deciduous-tree', 410, 120],
    ],
    [['evergreen-tree', 84, 170]],
  ),
  'homestay-bed': ['bed', 'candle', 'teapot'],
  camping: outside(
    [
      ['tent', 220, 260],
      ['fire', 400, 90],
    ],
    [['evergreen-tree', 390, 180]],
  ),
  'camping-day': [
    ['guitar', 0.24, 0.8, 0.42],
    ['shallow-pan-of-food', 0.54, 0.88, 0.36],
    ['hot-beverage', 0.84, 0.85, 0.22],
  ],
  cleaning: [
    ['broom', 0.3, 0.82, 0.52],
    ['bucket', 0.63, 0.85, 0.38],
    ['sponge', 0.86, 0.89, 0.18],
  ],
  'cleaning-done': ['window', 'lotion-bottle', 'sparkles'],
  cinema: ['popcorn', 'admission-tickets', 'cup-with-straw'],
  'cinema-film': ['film-projector', 'clapper-board'],
  'coffee-card': ['hot-beverage', 'croissant', 'ticket'],
  'coffee-card-cup': [
    ['cup-with-straw', 0.27, 0.8, 0.4],
    ['bubble-tea', 0.52, 0.85, 0.42],
    ['hot-beverage', 0.8, 0.87, 0.3],
  ],

  oranges: ['crate:tangerine', 'tangerine'],
  'oranges-cut': [
    ['tangerine', 0.3, 0.78, 0.36],
    ['tangerine', 0.56, 0.86, 0.42],
    ['tangerine', 0.83, 0.82, 0.24],
  ],
  apples: ['red-apple', 'green-apple'],
  'apples-pair': ['crate:red-apple', 'red-apple'],
  strawberries: ['plate:strawberry', 'glass-of-milk'],
  'strawberries-cake': ['shortcake', 'strawberry', 'strawberry'],
  corn: ['ear-of-corn', 'pea-pod'],
  'corn-soup': ['crate:ear-of-corn', 'carrot'],
  eggs: ['crate:egg', 'egg'],
  'eggs-fried': ['cooking', 'egg', 'salt'],
  shrimps: ['shrimp', 'lemon', 'ice'],
  'shrimps-ice': ['plate:shrimp', 'lemon'],
  'fruit-basket': ['full-basket', 'pear', 'tangerine'],
  'fruit-basket-ribbon': [
    ['pineapple', 0.28, 0.8, 0.46],
    ['watermelon', 0.62, 0.86, 0.4],
    ['grapes', 0.86, 0.82, 0.24],
  ],

  pot: ['pot-of-food', 'carrot', 'brown-mushroom'],
  'pot-table': [
    ['leafy-green', 0.2, 0.8, 0.26],
    ['pot-of-food', 0.48, 0.84, 0.42],
    ['steaming-bowl', 0.81, 0.88, 0.28],
  ],
  'pot-basket': row('tomato', 'leafy-green', 'brown-mushroom'),
  teapot: ['teapot', 'hot-beverage'],
  'teapot-red': one('teapot'),
  'teapot-green': one('teapot@#5FA58A'),
  'teapot-blue': one('teapot@#34508F'),
  'teapot-table': row('moon-cake', 'teapot', 'hot-beverage'),
  pan: ['cooking', 'egg', 'butter'],
  'pan-breakfast': row('glass-of-milk', 'cooking', 'bread'),
  bento: ['bento-box', 'chopsticks'],
  'bento-black': one('bento-box'),
  'bento-red': one('bento-box@#B8344F'),
  'bento-green': one('bento-box@#2F7F60'),
  'bento-lunch': row('rice-ball', 'bento-box', 'tangerine'),
  knife: ['kitchen-knife', 'onion', 'carrot'],
  'knife-board': row('tomato', 'kitchen-knife', 'cucumber'),

  rice: ['sack:sheaf-of-rice', 'cooked-rice'],
  'rice-bowl': ['cooked-rice', 'chopsticks', 'sheaf-of-rice'],
  beans: ['pouch@#C9505E:beans', 'beans'],
  'beans-porridge': row('sheaf-of-rice', 'bowl-with-spoon', 'beans'),
  oil: ['bottle:peanuts', 'peanuts', 'peanuts'],
  'oil-cooking': row('leafy-green', 'shallow-pan-of-food', 'bottle:peanuts'),
  chilli: ['jar@#D8483C:hot-pepper', 'hot-pepper', 'garlic'],
  'chilli-noodles': row('hot-pepper', 'steaming-bowl', 'jar@#D8483C:hot-pepper'),
  dumplings: ['plate:dumpling', 'chopsticks'],
  'dumplings-bowl': row('dumpling', 'pouch@#5B8FDB:dumpling', 'leafy-green'),

  nuts: ['jar:peanuts', 'chestnut', 'peanuts'],
  'nuts-open': row('chestnut', 'peanuts', 'sunflower'),
  chocolate: ['chocolate-bar', 'tangerine'],
  'chocolate-cocoa': row('hot-beverage', 'chocolate-bar', 'cookie'),
  cookies: ['plate:cookie', 'glass-of-milk'],
  'cookies-milk': row('cookie', 'box@#C9505E:cookie', 'chocolate-bar'),
  pastry: ['moon-cake', 'hot-beverage', 'chestnut'],
  'pastry-tea': row('teapot@#5FA58A', 'plate:moon-cake', 'peanuts'),
  honey: ['honey-pot', 'honeybee', 'blossom'],
  'honey-bee': row('lemon', 'honey-pot', 'bread'),
  tea: ['box:blossom', 'herb'],
  'tea-cup': row('blossom', 'teacup-without-handle', 'teapot@#5FA58A'),
  'new-year': [
    ['pine-decoration', 0.2, 0.76, 0.32],
    ['red-paper-lantern', 0.82, 0.72, 0.28],
    ['wrapped-gift', 0.5, 0.84, 0.52],
    ['tangerine', 0.22, 0.88, 0.17],
    ['candy', 0.8, 0.9, 0.2],
  ],
  'new-year-table': row('plate:moon-cake', 'jar:peanuts', 'crate:tangerine'),
  'new-year-envelope': ['red-envelope', 'firecracker', 'tangerine'],

  bedding: ['quilt', 'teddy-bear'],
  'bedding-blue': one('quilt'),
  'bedding-pink': one('quilt@#DE8F9C'),
  'bedding-green': one('quilt@#86A98B'),
  'bedding-night': row('candle', 'bed', 'books'),
  towels: ['towels', 'soap'],
  'towels-bath': row('bathtub', 'towels', 'duck'),
  chair: ['chair', 'books'],
  'chair-corner': row('potted-plant', 'chair', 'hot-beverage'),
  lamp: ['desk-lamp', 'pencil', 'books'],
  'lamp-desk': row('open-book', 'desk-lamp', 'globe-showing-asia-australia'),
  candle: ['candle', 'blossom', 'blossom'],
  'candle-bath': row('bathtub', 'candle', 'hibiscus'),
  umbrella: ['umbrella', 'sweat-droplets'],
  'umbrella-violet': one('umbrella'),
  'umbrella-yellow': one('umbrella@#F2B33D'),
  'umbrella-green': one('umbrella@#4DB592'),
  'umbrella-rain': row('umbrella@#F2B33D', 'umbrella', 'umbrella@#4DB592'),
  basket: ['basket', 'baguette-bread'],
  'basket-bread': row('yarn', 'basket', 'green-apple'),

  tree: ['potted-plant', 'seedling'],
  'tree-window': row('window', 'potted-plant', 'cat'),
  cactus: ['cactus', 'blossom'],
  'cactus-three': row('cactus', 'laptop', 'cactus'),
  bouquet: ['bouquet', 'ribbon', 'rose'],
  'bouquet-gift': row('sunflower', 'bouquet', 'love-letter'),
  tulips: ['tulip', 'ribbon'],
  'tulips-pink': one('tulip'),
  'tulips-yellow': one('tulip@#F6C244'),
  'tulips-violet': one('tulip@#9C7BE0'),
  'tulips-vase': row('tulip@#F6C244', 'tulip', 'tulip@#9C7BE0'),
  hyacinth: ['hyacinth', 'red-envelope'],
  'hyacinth-new-year': row('red-paper-lantern', 'hyacinth', 'tangerine'),

  bear: ['teddy-bear', 'red-heart'],
  'bear-brown': one('teddy-bear'),
  'bear-pink': one('teddy-bear@#F2A7B8'),
  'bear-white': one('teddy-bear@#E9E2D6'),
  'bear-bed': row('teddy-bear', 'teddy-bear@#F2A7B8', 'teddy-bear@#E9E2D6'),
  puzzle: ['puzzle-piece', 'world-map'],
  'puzzle-family': row('puzzle-piece', 'puzzle-piece@#F2A33C', 'puzzle-piece@#4C8BE0'),
  scooter: ['kick-scooter', 'billed-cap'],
  'scooter-park': outside(
    [
      ['kick-scooter', 200, 210],
      ['soccer-ball', 370, 80],
    ],
    [['playground-slide', 350, 190]],
  ),
  kite: ['kite', 'yarn'],
  'kite-sky': flying(
    'kite',
    outside(
      [
        ['deciduous-tree', 90, 130],
        ['bicycle', 250, 120],
      ],
      [['evergreen-tree', 390, 150]],
    ),
  ),
  bottle: ['baby-bottle', 'yo-yo'],
  'bottle-baby': row('teddy-bear', 'baby-bottle', 'nesting-dolls'),

  soap: ['soap', 'rose'],
  'soap-lavender': ['soap@#9C7BE0', 'hyacinth'],
  'soap-lemon': ['soap@#F2C53D', 'lemon'],
  'soap-bath': row('bathtub', 'soap', 'bubbles'),
  handwash: ['lotion-bottle', 'bubbles', 'peach'],
  'handwash-bubbles': row('bubbles', 'lotion-bottle', 'towels'),
  toothbrush: ['toothbrush', 'tooth'],
  'toothbrush-family': row('toothbrush@#2E9E86', 'toothbrush@#F2A33C', 'toothbrush@#7A6BD0'),
  paper: ['roll-of-paper', 'seedling'],
  'paper-shelf': row('roll-of-paper', 'roll-of-paper', 'basket'),
  broom: ['broom', 'sheaf-of-rice'],
  'broom-yard': outside(
    [
      ['broom', 200, 210],
      ['fallen-leaf', 340, 80],
    ],
    [['deciduous-tree', 370, 200]],
  ),

  bone: ['bone', 'paw-prints'],
  'bone-dog': row('bone', 'dog', 'pouch:bone'),
  catfood: ['pouch@#4A8FD8:fish', 'fish'],
  'catfood-cat': row('fish', 'cat', 'pouch@#4A8FD8:fish'),
  yarn: ['yarn', 'bell'],
  'yarn-cat': row('yarn@#E77F8E', 'cat', 'yarn'),

  'navel-oranges': ['crate:tangerine@#F28A1E', 'tangerine@#F28A1E'],
  'navel-oranges-juice': row('tangerine@#F28A1E', 'cup-with-straw', 'tangerine@#F28A1E'),
  pears: ['plate:pear', 'pear'],
  'pears-soup': row('pear', 'bowl-with-spoon', 'honey-pot'),
  'green-apples': ['crate:green-apple', 'green-apple'],
  'green-apples-pie': row('green-apple', 'pie', 'butter'),
  blueberries: ['plate:blueberries', 'blueberries'],
  'blueberries-bowl': row('popcorn', 'blueberries', 'glass-of-milk'),
  grapes: ['grapes', 'kiwi-fruit'],
  'grapes-picnic': row('grapes', 'basket', 'banana'),
  cherries: ['box@#C9505E:cherries', 'cherries'],
  'cherries-gift': row('cherries', 'wrapped-gift', 'cherries'),
  'visit-basket': [
    ['banana', 0.37, 0.56, 0.3],
    ['grapes', 0.63, 0.54, 0.28],
    ['red-apple', 0.51, 0.57, 0.25],
    ['basket', 0.5, 0.86, 0.6],
    ['peach', 0.17, 0.88, 0.17],
    ['ribbon', 0.82, 0.88, 0.2],
  ],
  'visit-basket-card': row('banana', 'love-letter', 'peach'),
  'fruit-platter': ['plate:watermelon', 'pineapple', 'melon'],
  'fruit-platter-party': row('balloon', 'watermelon', 'shortcake'),
  chestnuts: ['pouch@#C98442:chestnut', 'chestnut', 'chestnut'],
  'chestnuts-hot': row('chestnut', 'shallow-pan-of-food', 'fire'),
  'orange-honey': ['jar:blossom', 'honeybee', 'tangerine'],
  'orange-honey-toast': row('bread', 'honey-pot', 'blossom'),
  'citrus-tea': ['box:tangerine', 'tangerine@#5E8F2F', 'herb'],
  'citrus-tea-cup': row('tangerine@#5E8F2F', 'teacup-without-handle', 'teapot@#B9793F'),
  'orchard-box': ['box@#E8833A:tangerine', 'cherries', 'pear'],
  'orchard-box-table': row('blueberries', 'crate:tangerine', 'red-envelope'),
  ...quantityLooks,
  ...visitLooks,
};

const isScene = (look: Look): look is Drawing => !Array.isArray(look);
const isPlaced = (look: string[] | Placed[]): look is Placed[] => Array.isArray(look[0]);

/** Neighbours in a list stand on other grounds; the kinds of some goods share theirs, and further views don't. */
const grounds = new Map<string, number>();
catalogue
  .flatMap(([, goods]) => goods)
  .forEach(({ pictures: [cover, ...views], optionPictures = [] }, at) => {
    for (const name of views) grounds.set(name, at + 6);
    for (const name of [cover!, ...optionPictures]) grounds.set(name, at + 4);
  });

/** The things of a still life in their places, and its ground. */
export function stillLifeOf(name: string): [things: Placed[], ground: number] {
  const look = looks[name];
  if (!look || isScene(look)) throw new Error(`No still life "${name}"`);
  return [isPlaced(look) ? look : around(look), grounds.get(name)!];
}

function draw(name: string) {
  const look = looks[name];
  return look && isScene(look) ? look : display(...stillLifeOf(name), SIZE);
}

/** All that is below a first category stands on one tint. */
const tiles = ({ picture, below }: Category, tint: string): [string, Drawing][] => [
  [`images/mall/cats/${picture}`, tile(picture, tint, 160)],
  ...below.flatMap((one) => tiles(one, tint)),
];

const { pink, orange, blue, violet, green } = tints;

/** What the mall sells, and its categories. */
export const mallPictures: Record<string, Drawing> = {
  ...Object.fromEntries([...grounds.keys()].map((name) => [`images/mall/goods/${name}`, draw(name)])),
  ...Object.fromEntries(
    categories.flatMap((one, at) => tiles(one, [pink, orange, blue, violet, green][at % 5]!)),
  ),
};
