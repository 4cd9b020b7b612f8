import { categories, type Category } from '../server/mall/seeds/categories';
import { colours, land, standing, tints, type Drawing, type Hill, type Thing } from './compose';
import { words } from './words';

const grounds = [
  [tints.green, '#C2EBD2', '#A6DFBE'],
  [tints.orange, '#FFE0B0', '#FFD08A'],
  [tints.blue, '#C6D9FD', '#AFC9FA'],
  [tints.pink, '#FFD3E1', '#FBBFD2'],
  [tints.violet, '#DCD2FD', '#CBBDF9'],
] as const;

/** Two soft hills at the right, with things on them; the left half is for words. */
function strip(width: number, height: number, ground: number, things: Thing[], text: string): Drawing {
  const [wall, far, near] = grounds[ground % grounds.length]!;
  const hills: Hill[] = [
    { x: width * 0.68, top: height * 0.66, rx: width * 0.62, ry: height * 0.7, colour: far },
    { x: width * 0.86, top: height * 0.74, rx: width * 0.42, ry: height * 0.6, colour: near },
  ];
  return {
    width,
    height,
    body: `<rect width="${width}" height="${height}" fill="${wall}"/>${land(hills)}${standing(hills, things)}${text}`,
  };
}

/** The things of a category: its own, then what is below it or beside it. */
export type ThingsOf = (category: Category) => string[];
const thingsOf: ThingsOf = ({ picture, below }) => [picture, ...below.map((one) => one.picture)];

/** Stands without its right end in a column, and without its upper edge over the whole width. */
function wide(category: Category, ground: number, things: string[]): Drawing {
  const [main, second, third] = new Set(things);
  const standing: Thing[] = [
    ...(third ? [[third, 346, 74] as Thing] : []),
    ...(second ? [[second, 552, 80] as Thing] : []),
    [main!, second ? 448 : 500, 114],
  ];
  return strip(702, 212, ground, standing, words(category.name, 130, 48, 700, colours.ink, 40));
}

/** In folders, as the categories lie in each other. */
export const widePictures = (
  all: Category[],
  folder: string,
  show = thingsOf,
  ground = 0,
): [string, Drawing][] =>
  all.flatMap((category, at) => [
    [`${folder}/${category.picture}`, wide(category, ground + at, show(category))],
    ...widePictures(category.below, `${folder}/${category.picture}`, show, ground + at),
  ]);

export const advert = (ground: number, title: string, line: string, things: Thing[]) =>
  strip(
    518,
    176,
    ground,
    things,
    words(title, 76, 36, 700, colours.ink, 28) + words(line, 118, 26, 400, colours.ink2, 28),
  );

const adverts = {
  morning: advert(0, '清晨到店', '中午前送上门', [
    ['pineapple', 362, 96],
    ['grapes', 300, 56],
    ['watermelon', 446, 78],
    ['cherries', 398, 40],
  ]),
  hotpot: advert(1, '冬日暖锅', '点一点，放进锅里', [
    ['leafy-green', 302, 56],
    ['carrot', 456, 52],
    ['pot-of-food', 380, 100],
  ]),
  newyear: advert(3, '邻里年货节', '除夕前都送到', [
    ['tangerine', 312, 48],
    ['red-envelope', 456, 50],
    ['wrapped-gift', 386, 98],
  ]),
  cooking: advert(2, '快乐小厨', '邻居写的菜谱', [
    ['egg', 318, 44],
    ['carrot', 456, 50],
    ['cooking', 388, 94],
  ]),
  flowers: advert(4, '添一抹绿', '阳台怎么养花', [
    ['cactus', 316, 60],
    ['tulip', 454, 62],
    ['potted-plant', 386, 96],
  ]),
};

/** What the mall's categories look like where there is room, and what stands above them. */
export const categoryPictures: Record<string, Drawing> = Object.fromEntries([
  ...widePictures(categories, 'images/mall/categories'),
  ...Object.entries(adverts).map(
    ([name, drawing]) => [`images/mall/categories/advert-${name}`, drawing] as const,
  ),
]);
