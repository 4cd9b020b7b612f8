/*
 * Makes the pictures for the merchants' shops: still lifes of goods, tiles and wide pictures of
 * categories, and adverts that stand above some of them. The seeds decide which goods and
 * categories need a picture, while the tables here say what each one looks like. Goods are looked
 * up by picture name and must have an entry; categories fall back to their own picture name. All
 * results end up in one record from path to drawing, built while the module loads, so the tables
 * have to be initialised before the lists that read them.
 */
import { advert, widePictures } from './categories';
import { around, display, group, tile, tints, type Drawing, type Placed } from './compose';
import { row } from './mall';
import type { Category } from '../server/mall/seeds/categories';
import { moreInShops } from '../server/mall/seeds/moreInShops';
import { shopShelves } from '../server/mall/seeds/shopShelves';

/**
 * Side handed to display for each still life. The places in the tables are fractions between 0 and
 * 1, so they don't change with it.
 */
const SIZE = 480;

/** A basket with fruit behind its handle; what else belongs to it stands in front. */
const basketOf = (left: string, middle: string, right: string, ...beside: Placed[]): Placed[] => [
  [left, 0.37, 0.57, 0.3],
  [right, 0.64, 0.55, 0.25],
  [middle, 0.51, 0.57, 0.25],
  ['basket', 0.5, 0.86, 0.6],
  ...beside,
];

/** Two of a kind, one before the other. */
const pair = (name: string, beside?: string): Placed[] => [
  [name, 0.36, 0.78, 0.4],
  [name, 0.62, 0.87, 0.44],
  ...(beside ? [[beside, 0.16, 0.89, 0.17] as Placed] : []),
];

/**
 * These strings name a container, then optionally a colour after @ and a thing after the colon.
 * The ones used for both goods and categories are kept as constants so that a product and its
 * category show the same bottle, cup or jar.
 */
const juice = 'bottle@#FF8A1F:tangerine';
const melonJuice = 'bottle@#F0525A:watermelon';
const lemonTea = 'cup@#C98A4B:lemon';
const jam = 'jar@#D8483C:strawberry';
/**
 * Also used as a shorthand property in things, where the constant's name becomes the key. Renaming
 * it would change which category picture the entry answers to; the same holds for soybeans and
 * sesame.
 */
const marmalade = 'jar@#F28A1E:tangerine';
/**
 * Here the colour belongs to the beans themselves. Joined as 'sack:' + soybeans it gives
 * 'sack:beans@#E3B64A', with the colour behind the content and none given for the sack.
 */
const soybeans = 'beans@#E3B64A';
const soySauce = 'bottle@#7A4128:beans';
const sesame = 'jar@#8A5A2B:sesame';
const jasmine = 'pot@#B4714A:blossom';
const clover = 'pot@#6D93C6:four-leaf-clover';
const rosemary = 'pot@#B4714A:herb';
const pine = 'pot@#C05A45:evergreen-tree';
const palm = 'pot@#8E9AB3:palm-tree';
/**
 * Shared by hibiscus and hibiscus-window, so the plant keeps the same pot in both looks.
 */
const redBush = 'pot@#6D93C6:hibiscus';

/** What the goods look like: the thing and up to two companions, or things in their places. */
const looks: Record<string, string[] | Placed[]> = {
  'leaf-oranges': ['crate:tangerine', 'tangerine', 'herb'],
  'leaf-oranges-open': row('tangerine', 'basket', 'tangerine'),
  lemons: ['plate:lemon', 'lemon'],
  'lemons-tea': row('lemon', 'teapot', 'honey-pot'),
  peaches: ['box@#F08A9A:peach', 'peach', 'peach'],
  'peaches-cut': pair('peach', 'blossom'),
  kiwis: ['crate:kiwi-fruit', 'kiwi-fruit'],
  'kiwis-breakfast': row('kiwi-fruit', 'bowl-with-spoon', 'glass-of-milk'),
  'cream-strawberries': ['plate:strawberry', 'strawberry'],
  'cream-strawberries-cream': row('strawberry', 'shortcake', 'strawberry'),
  pineapples: pair('pineapple'),
  'pineapples-plate': row('pineapple', 'plate:pineapple', 'salt'),
  mangoes: ['crate:mango', 'mango'],
  'mangoes-bowl': row('mango', 'custard', 'mango'),
  bananas: ['banana', 'peanuts'],
  'bananas-milk': row('banana', 'glass-of-milk', 'bread'),
  watermelons: ['watermelon', 'watermelon'],
  'watermelons-spoon': pair('watermelon', 'ice'),
  melons: ['melon', 'melon'],
  'melons-plate': row('melon', 'plate:melon', 'blossom'),
  'elder-basket': basketOf(
    'banana',
    'peach',
    'melon',
    ['ribbon', 0.82, 0.88, 0.2],
    ['peach', 0.17, 0.88, 0.17],
  ),
  'elder-basket-tea': row('melon', 'teapot', 'banana'),
  'citrus-box': ['box@#F2A33C:tangerine', 'lemon', 'tangerine'],
  'citrus-box-open': row('lemon', 'crate:tangerine', 'tangerine@#8FB83A'),
  'fruit-cup': ['cup:strawberry', 'kiwi-fruit', 'melon'],
  'fruit-cup-office': row('laptop', 'cup:strawberry', 'pencil'),
  'fruit-box': [
    ['plate:pineapple', 0.3, 0.74, 0.44],
    ['plate:melon', 0.71, 0.75, 0.44],
    ['plate:watermelon', 0.5, 0.9, 0.56],
  ],
  'fruit-box-film': row('popcorn', 'plate:watermelon', 'clapper-board'),
  'party-platter': [
    ['grapes', 0.24, 0.74, 0.27],
    ['pineapple', 0.5, 0.7, 0.46],
    ['melon', 0.76, 0.74, 0.28],
    ['plate:strawberry', 0.5, 0.9, 0.6],
  ],
  'party-platter-table': row('birthday-cake', 'plate:watermelon', 'balloon'),
  'orange-juice': [juice, 'tangerine', 'tangerine'],
  'orange-juice-breakfast': row('croissant', juice, 'cooking'),
  'melon-juice': [melonJuice, 'watermelon'],
  'melon-juice-ice': row('ice', melonJuice, 'watermelon'),
  'lemon-tea': [lemonTea, 'lemon', 'ice'],
  'lemon-tea-two': row(lemonTea, 'honey-pot', lemonTea),
  smoothie: ['cup@#FFDE9C:mango', 'mango', 'coconut'],
  'smoothie-coconut': row('coconut', 'cup@#FFDE9C:mango', 'mango'),
  peanuts: ['sack:peanuts', 'peanuts', 'peanuts'],
  'peanuts-tea': row('peanuts', 'teapot@#5FA58A', 'teacup-without-handle'),
  'dried-mango': ['pouch:mango', 'mango'],
  'dried-mango-open': row('mango', 'bowl-with-spoon', 'pouch:mango'),
  coconut: ['pouch@#7FB4C9:coconut', 'coconut'],
  'coconut-porridge': row('coconut', 'bowl-with-spoon', 'blueberries'),
  honeycomb: ['box@#F2B33D:honeybee', 'honeybee', 'blossom'],
  'honeycomb-bread': row('honey-pot', 'bread', 'honeybee'),
  'strawberry-jam': [jam, 'strawberry', 'strawberry'],
  'strawberry-jam-toast': row(jam, 'bread', 'butter'),
  marmalade: [marmalade, 'tangerine'],
  'marmalade-tea': row('tangerine', 'hot-beverage', marmalade),
  greens: ['crate:leafy-green', 'leafy-green'],
  'greens-noodles': row('leafy-green', 'steaming-bowl', 'garlic'),
  tomatoes: ['crate:tomato', 'tomato'],
  'tomatoes-egg': row('tomato', 'cooking', 'egg'),
  carrots: ['crate:carrot', 'carrot'],
  'carrots-soup': row('carrot', 'pot-of-food', 'potato'),
  'sweet-potatoes': ['crate:roasted-sweet-potato', 'roasted-sweet-potato'],
  'sweet-potatoes-fire': row('roasted-sweet-potato', 'fire', 'roasted-sweet-potato'),
  mushrooms: ['plate:brown-mushroom', 'brown-mushroom'],
  'mushrooms-pan': row('brown-mushroom', 'shallow-pan-of-food', 'butter'),

  'long-rice': ['sack@#CFE0B4:sheaf-of-rice', 'cooked-rice'],
  'long-rice-wok': row('egg', 'shallow-pan-of-food', 'cooked-rice'),
  'sticky-rice': ['sack@#F0D3DC:rice-ball', 'rice-ball'],
  'sticky-rice-balls': row('dango', 'bowl-with-spoon', 'rice-ball'),
  flour: ['sack:bread', 'egg', 'bread'],
  'flour-bread': row('baguette-bread', 'dumpling', 'flatbread'),
  noodles: ['box@#E6B04A:steaming-bowl', 'egg', 'sheaf-of-rice'],
  'noodles-bowl': row('leafy-green', 'steaming-bowl', 'chopsticks'),
  soybeans: ['sack:' + soybeans, soybeans],
  'soybeans-milk': row(soybeans, 'glass-of-milk', 'pancakes'),
  millet: ['pouch@#E9B53B:sheaf-of-rice', 'sheaf-of-rice'],
  'millet-porridge': row('sheaf-of-rice', 'bowl-with-spoon', 'egg'),
  cornmeal: ['pouch@#E58F2A:ear-of-corn', 'ear-of-corn'],
  'cornmeal-pot': row('ear-of-corn', 'pot-of-food', 'roasted-sweet-potato'),
  'sunflower-oil': ['bottle:sunflower', 'sunflower'],
  'sunflower-oil-pan': row('cucumber', 'cooking', 'bottle:sunflower'),
  'soy-sauce': [soySauce, 'beans', soybeans],
  'soy-sauce-rice': row(soySauce, 'cooked-rice', 'dumpling'),
  'sea-salt': ['salt', 'olive'],
  'sea-salt-eggs': row('egg', 'salt', 'cucumber'),
  'dried-chilli': ['sack@#E9B7A5:hot-pepper', 'hot-pepper', 'hot-pepper'],
  'dried-chilli-wok': row('garlic', 'shallow-pan-of-food', 'hot-pepper'),
  sesame: [sesame, 'sesame'],
  'sesame-hotpot': row(sesame, 'pot-of-food', 'leafy-green'),

  roses: [
    ['rose', 0.24, 0.8, 0.34],
    ['rose', 0.76, 0.8, 0.34],
    ['rose', 0.5, 0.88, 0.5],
    ['ribbon', 0.84, 0.9, 0.17],
  ],
  'roses-letter': row('love-letter', 'bouquet', 'wrapped-gift'),
  sunflowers: [
    ['sunflower', 0.28, 0.79, 0.4],
    ['sunflower', 0.72, 0.79, 0.4],
    ['sunflower', 0.5, 0.88, 0.52],
  ],
  'sunflowers-vase': row('window', 'sunflower', 'honeybee'),
  'cherry-branches': [
    ['cherry-blossom', 0.3, 0.62, 0.28],
    ['cherry-blossom', 0.69, 0.64, 0.26],
    ['cherry-blossom', 0.5, 0.53, 0.3],
    ['amphora@#7FA9D1', 0.5, 0.87, 0.42],
    ['cherry-blossom', 0.83, 0.88, 0.13],
  ],
  'cherry-branches-tea': row('cherry-blossom', 'teapot@#DE8F9C', 'teacup-without-handle'),
  hibiscus: [redBush, 'hibiscus'],
  'hibiscus-window': row('window', redBush, 'butterfly'),
  jasmine: [jasmine, 'blossom'],
  'jasmine-tea': row('blossom', 'teacup-without-handle', jasmine),
  palm: [palm, 'books'],
  'palm-sofa': row(palm, 'couch-and-lamp', 'cat'),
  pine: [pine, 'wrapped-gift'],
  'pine-lights': row('candle', 'christmas-tree', 'red-envelope'),
  rosemary: [rosemary, 'scissors'],
  'rosemary-potatoes': row(rosemary, 'shallow-pan-of-food', 'potato'),
  succulents: ['bowl:cactus'],
  'succulents-desk': row('desk-lamp', 'bowl:cactus', 'books'),
  clover: [clover, 'four-leaf-clover'],
  'clover-book': row('open-book', clover, 'pencil'),
  vase: ['amphora', 'blossom'],
  'vase-blossom': row('rose', 'amphora', 'tulip'),
  'flower-stand': [
    ['sunflower', 0.27, 0.62, 0.28],
    ['rose', 0.73, 0.62, 0.28],
    ['hibiscus', 0.5, 0.52, 0.28],
    ['basket', 0.5, 0.87, 0.56],
    ['ribbon', 0.82, 0.89, 0.2],
  ],
  'flower-stand-party': row('balloon', 'bouquet', 'bell'),
};

/**
 * Looking at the first element is enough, because a look is either all strings or all tuples. An
 * empty look would count as strings, since its first element is undefined.
 */
const isPlaced = (look: string[] | Placed[]): look is Placed[] => Array.isArray(look[0]);
/**
 * The ground is a running number and not a height. It comes from goodsPictures as at + view * 2,
 * where at counts through the goods of all shelves: the goods at 3 get ground 3 for the first
 * picture and 5 for the second, while the next goods start at 4.
 */
const still = (name: string, ground: number) => {
  // Goods pictures are made while the module loads, so a name in the seeds without an entry in
  // looks stops the import with this error and names the culprit. New goods therefore need their
  // looks added here together with the seed.
  const look = looks[name];
  if (!look) throw new Error(`No still life "${name}"`);
  // Looks with their own places go to display as they are; plain lists of names first get places
  // from around.
  return display(isPlaced(look) ? look : around(look), ground, SIZE);
};

/** Neighbours in a list stand on other grounds, and further views of some goods on another one than the cover. */
const goodsPictures = moreInShops
  .flatMap((shelf) => Object.values(shelf).flat())
  .flatMap(({ pictures }, at) =>
    pictures.map((name, view) => [`images/mall/goods/${name}`, still(name, at + view * 2)] as const),
  );

/** Categories whose picture isn't called as the thing in it. */
const things: Record<string, string> = {
  'orange-box': 'box@#F2A33C:tangerine',
  'citrus-box': 'box@#F2C53D:lemon',
  'cherry-box': 'box@#C9505E:cherries',
  'fruit-cup': 'cup:strawberry',
  'fruit-box': 'plate:melon',
  'cut-fruit': 'plate:watermelon',
  banquet: 'plate:grapes',
  'orange-juice': juice,
  'melon-juice': melonJuice,
  'lemon-tea': lemonTea,
  smoothie: 'cup@#FFDE9C:mango',
  'dried-mango': 'pouch:mango',
  'citrus-tea': 'box@#6E9B3E:tangerine',
  honeycomb: 'box@#F2B33D:honeybee',
  'strawberry-jam': jam,
  marmalade,
  'sweet-potato': 'roasted-sweet-potato',
  mushroom: 'brown-mushroom',
  'rice-sack': 'sack:sheaf-of-rice',
  flour: 'sack:bread',
  noodles: 'steaming-bowl',
  soybeans,
  millet: 'pouch@#E9B53B:sheaf-of-rice',
  oil: 'bottle:peanuts',
  'sunflower-oil': 'bottle:sunflower',
  sesame,
  roses: 'rose',
};

/**
 * Turns a category's picture name into the thing to draw: 'mushroom' becomes 'brown-mushroom',
 * while 'strawberry' has no entry and stays as it is. A category whose picture name isn't itself a
 * drawable thing needs an entry in things.
 */
const thingOf = ({ picture }: Category) => things[picture] ?? picture;
/** A group has no thing of its own. */
const thingsOf = (category: Category): string[] => [
  ...(groups.has(category.picture) ? [] : [thingOf(category)]),
  ...category.below.flatMap((one) => thingsOf(one)[0]!),
];
/**
 * Holds the second-level categories that have categories below them; top-level ones aren't
 * included, even though they have some too. Only picture names are kept, for all shops together,
 * so a group's name must not be reused for a category with nothing below it. Where a top category
 * holds a group of a and b and then a plain c, thingsOf gives its own thing, then a for the group,
 * then c. Though declared after thingsOf, the set is ready in time, because thingsOf is first
 * called further down.
 */
const groups = new Set(
  shopShelves
    .flatMap(({ categories }) => categories.flatMap(({ below }) => below))
    .filter(({ below }) => below.length)
    .map(({ picture }) => picture),
);

/**
 * Five names for the tints, used both for the fixed choices below and for the cycle in tiles.
 */
const { orange, green, blue, pink, violet } = tints;
/**
 * Looked up by the category's picture name and not by the thing drawn: 'cherry-box' shows cherries
 * but takes its tint from the cycle. An entry here wins over the cycle wherever the category
 * stands.
 */
const ownTints: Record<string, string> = {
  tangerine: orange,
  lemon: green,
  pear: green,
  strawberry: pink,
  blueberries: blue,
  grapes: violet,
  pineapple: orange,
  mango: green,
  banana: blue,
  watermelon: green,
  peach: pink,
  cherries: orange,
};

/** Neighbours stand on other tints. */
const tiles = (all: Category[], folder: string, from = 0): [string, Drawing][] =>
  all.flatMap((category, at) => {
    // The remainder keeps the index between 0 and 4, which is why the value can't be undefined:
    // position 7 gives 2, blue. Categories below start from their parent's position, so under a
    // parent at 2 the first takes blue and the second pink, unless they have a tint of their own.
    // Without that offset each sublist would start with orange.
    const tint = ownTints[category.picture] ?? [orange, green, blue, pink, violet][(from + at) % 5]!;
    // A group shows the things of the categories directly below it on one tint; any other category
    // shows its single thing. Both are made at 160, so they fit side by side in the same list.
    const drawing = groups.has(category.picture)
      ? group(category.below.map(thingOf), tint, 160)
      : tile(thingOf(category), tint, 160);
    // The parent comes first, then everything below it, and the recursion ends at an empty list.
    // All levels share one folder, so the path doesn't tell them apart: a picture name used twice
    // within a shop gives the same path, and the later drawing remains in the final record.
    return [[`${folder}/${category.picture}`, drawing], ...tiles(category.below, folder, from + at)];
  });

/** What stands above a category, by store. */
const adverts: Record<string, Drawing> = {
  'orchard/advert-winter': advert(1, '冬天吃什么', '店长这周的单子', [
    ['tangerine', 330, 56],
    ['pineapple', 396, 106],
    ['strawberry', 462, 44],
  ]),
  'orchard/advert-baskets': advert(0, '冬日果篮', '现配现送，楼下自提', [
    ['peach', 322, 44],
    ['fruit-basket', 394, 104],
    ['cherries', 466, 50],
  ]),
  'orchard/advert-juice': advert(3, '八个橙子一瓶', '到店现榨，不加水', [
    ['tangerine', 334, 48],
    [juice, 396, 106],
    ['lemon', 456, 44],
  ]),
  'pantry/advert-milled': advert(1, '当周碾，当周卖', '袋口写着日子', [
    ['sheaf-of-rice', 330, 72],
    ['sack:sheaf-of-rice', 396, 104],
    ['cooked-rice', 464, 52],
  ]),
  'pantry/advert-pressed': advert(0, '带瓶子来打油', '一斤便宜五毛', [
    ['sunflower', 330, 62],
    ['bottle:peanuts', 396, 104],
    ['peanuts', 456, 44],
  ]),
};

/**
 * Root of all category and advert paths. Inside tiles the parameter of the same name hides it and
 * already includes the shop and 'small', which keeps the square tiles apart from the wide pictures
 * made for the same shop. Advert names bring their shop's folder with them, as in
 * 'orchard/advert-winter', and being added last they win if a path occurs twice.
 */
const folder = 'images/mall/shelves';

/** What merchants sell, and the categories of their stores. */
export const shelfPictures: Record<string, Drawing> = Object.fromEntries([
  ...goodsPictures,
  ...shopShelves.flatMap((shop) => [
    ...tiles(shop.categories, `${folder}/${shop.folder}/small`),
    ...widePictures(shop.categories, `${folder}/${shop.folder}`, thingsOf),
  ]),
  ...Object.entries(adverts).map(([name, drawing]) => [`${folder}/${name}`, drawing] as const),
]);
