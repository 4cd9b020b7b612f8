/*
 * Draws the pictures of the mall's home pages as SVG bodies and gathers them in one record keyed
 * by paths such as images/mall/home/to-fresh. Two makers do most of the work: festival starts from
 * a theme's colour, entrance from a named soft tint and a list of things. Both get their ground
 * from hillsOf, hand the same hills to land and standing, and write the words last. The record is
 * filled while the module loads, so the constants that the makers read must stand above it. Other
 * picture modules borrow entrance for their own banners.
 */
import {
  bannerSky,
  colours,
  cutout,
  land,
  standing,
  tints,
  type Drawing,
  type Hill,
  type Thing,
} from './compose';
import { words } from './words';
import { themes } from '../server/mall/pages/themes';

/**
 * The far hill's colour comes first and the near one's second, the order in which hillsOf unpacks
 * the pair.
 */
const golden = ['#FFC368', '#F5A94A'] as const;

/** Two hills over the lower edge, the second before the first. */
const hillsOf = (
  width: number,
  height: number,
  top: number,
  [far, near]: readonly [string, string],
): Hill[] => [
  { x: width * 0.62, top, rx: width * 0.62, ry: height * 0.6, colour: far },
  { x: width * 0.9, top: top + height * 0.07, rx: width * 0.5, ry: height * 0.5, colour: near },
];

/**
 * The cord starts at the upper edge and the lantern is centred on it, hence the shift by half its
 * size. The lantern begins 6% of its size above the cord's end, so the two overlap and no gap
 * shows: at size 62 that is about 3.7.
 */
const hung = (x: number, length: number, size: number) =>
  `<path d="M${x} 0V${length}" stroke="#F2C078" stroke-width="3"/>
  <g transform="translate(${x - size / 2} ${length - size * 0.06})">${cutout('red-paper-lantern', size).body}</g>`;

/** White words on the theme's own ground, and the festival on golden hills. */
function festival(
  [width, height, ground]: readonly [width: number, height: number, ground: number],
  [title, at]: [title: string, at: number],
  line: string,
  theme: string,
): Drawing {
  // For 686 by 288 with the ground at 234, the far hill is centred at x 425 with its top at 234,
  // and the near one at x 617 with its top at about 254.
  const hills = hillsOf(width, height, ground, golden);
  // Each channel is cut to three quarters, so #FF8040 becomes #bf6030. That works on six hex
  // digits after the sign; a short form such as #FFF would leave the last channel without digits
  // and give NaN.
  const [ink] = [theme].map(darker);
  // The places below are meant for a width of 686. On the picture 750 wide this adds 64 to each of
  // them, so lanterns and gifts keep their distance from the right edge.
  const right = width - 686;
  // What comes later covers what came before: sky, pale disc, lanterns, hills with their things,
  // then words. The cords follow the height: at 288 they are 12 and 20 long, at 400 they are 124
  // and 76. The words stay outside the clipped group.
  return {
    width,
    height,
    body: `<clipPath id="card"><rect width="${width}" height="${height}"/></clipPath><g clip-path="url(#card)">
      ${bannerSky(width, height, [ink!, theme])}
      <circle cx="${width - 140}" cy="${ground - 60}" r="150" fill="#FFF" opacity=".12"/>
      ${hung(408 + right, height - 276, 62)}${hung(640 + right, (height - 276) * 0.5 + 14, 52)}
      ${land(hills)}${standing(hills, [
        ['pine-decoration', 632 + right, 96],
        ['wrapped-gift', 536 + right, 142],
        ['tangerine', 440 + right, 66],
        ['tangerine', 396 + right, 48],
        ['red-envelope', 616 + right, 56],
      ])}</g>
      ${words(title, at, 48, 700)}${words(line, at + 46, 28, 400)}`,
  };
}

/** A quarter nearer to black: the colour in which the theme writes. */
const darker = (colour: string) =>
  `#${[1, 3, 5]
    .map((at) =>
      Math.round(parseInt(colour.slice(at, at + 2), 16) * 0.75)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;

/**
 * Wall, far hill, near hill, in that order, since entrance unpacks them by position. The keys are
 * also the tint names that entrance accepts, so a new row is enough to offer a new tint.
 */
const soft = {
  orange: [tints.orange, '#FFE0B0', '#FFD08A'],
  green: [tints.green, '#C2EBD2', '#A6DFBE'],
  blue: [tints.blue, '#C6D9FD', '#AFC9FA'],
  pink: [tints.pink, '#FFD3E1', '#FBBFD2'],
  violet: [tints.violet, '#DCD2FD', '#CBBDF9'],
} as const;

/** An entrance: dark words at the upper left, things on the ground. */
export function entrance(
  [width, height, ground]: readonly [width: number, height: number, ground: number],
  tint: keyof typeof soft,
  [title, line]: [title: string, line: string],
  things: Thing[],
): Drawing {
  const [wall, far, near] = soft[tint];
  // Things carry a place across and a size but no height, so standing must get the very hills that
  // land draws; with others the things would float or sink.
  const hills = hillsOf(width, height, ground, [far, near]);
  // Tiles 333 wide get a title of 34 and a line of 26; cards 560 or 686 wide get 44 and 28, set
  // lower. A width of exactly 400 counts as narrow.
  const isWide = width > 400;
  return {
    width,
    height,
    body: `<clipPath id="card"><rect width="${width}" height="${height}"/></clipPath><g clip-path="url(#card)">
      <rect width="${width}" height="${height}" fill="${wall}"/>${land(hills)}${standing(hills, things)}</g>
      ${words(title, isWide ? 106 : 62, isWide ? 44 : 34, 700, colours.ink, isWide ? 36 : 28)}
      ${words(line, isWide ? 152 : 102, isWide ? 28 : 26, 400, colours.ink2, isWide ? 36 : 28)}`,
  };
}

/** The size of a thing among others that lead into the mall and its sales. */
const ICON = 56;
/**
 * The key becomes the file name after to-, and the value names the cutout: fresh gives to-fresh
 * with a red apple. Renaming a key therefore moves a picture.
 */
const entries = {
  fresh: 'red-apple',
  pantry: 'cooked-rice',
  kitchen: 'shallow-pan-of-food',
  home: 'couch-and-lamp',
  plants: 'potted-plant',
  snacks: 'cookie',
  family: 'teddy-bear',
  cleaning: 'lotion-bottle',
  quick: 'shopping-cart',
  reduce: 'money-bag',
  'flash-sale': 'high-voltage',
  seckill: 'alarm-clock',
  'pre-sale': 'spiral-calendar',
};

/**
 * Width, height and the top of the far hill, as entrance expects them. Here 36 of the 170 are left
 * below that top.
 */
const tile = [333, 170, 134] as const;
/** Over a form. */
const head = [686, 212, 168] as const;

/**
 * Each theme adds two festivals, one 686 by 288 and one 750 by 400, both in the colour held second
 * in its entry. A later key would replace an equal earlier one without notice.
 */
const drawings: Record<string, Drawing> = {
  ...Object.fromEntries(Object.entries(entries).map(([name, thing]) => [`to-${name}`, cutout(thing, ICON)])),
  ...Object.fromEntries(
    Object.entries(themes).flatMap(([theme, [, colour]]) => [
      [`festival-${theme}`, festival([686, 288, 234], ['邻里年货节', 100], '楼下备好，今晚到家', colour)],
      [
        `season-${theme}`,
        festival([750, 400, 306], ['邻里年货节', 228], '1月15日前下单，除夕前都送到', colour),
      ],
    ]),
  ),
  'banner-hotpot': entrance(
    [686, 288, 216],
    'orange',
    ['今晚吃暖锅', '配菜洗好切好，送到家'],
    [
      ['leafy-green', 424, 78],
      ['pot-of-food', 524, 136],
      ['carrot', 618, 66],
    ],
  ),
  'banner-morning': entrance(
    [686, 288, 216],
    'green',
    ['清晨到店的水果', '中午前下单，下午送上门'],
    [
      ['grapes', 424, 76],
      ['full-basket', 530, 140],
      ['watermelon', 628, 74],
    ],
  ),
  'cube-hotpot': entrance(
    [333, 360, 276],
    'orange',
    ['冬日暖锅', '配菜洗好切好送到家'],
    [
      ['leafy-green', 84, 80],
      ['brown-mushroom', 296, 52],
      ['pot-of-food', 180, 142],
      ['carrot', 258, 58],
    ],
  ),
  'cube-deals': entrance(tile, 'pink', ['今日特惠', '每天十款'], [['alarm-clock', 266, 104]]),
  'cube-topics': entrance(tile, 'green', ['快乐小厨', '邻居的菜谱'], [['cooking', 262, 104]]),
  'cube-winter': entrance(tile, 'blue', ['冬日暖物', '出门不怕冷'], [['scarf', 266, 100]]),
  'cube-guide': entrance(tile, 'violet', ['新邻居指南', '搬来先看看'], [['house-with-garden', 266, 100]]),
  'cube-forms': entrance(tile, 'orange', ['邻里服务台', '借客厅、报名'], [['memo', 268, 100]]),
  'form-room': entrance(
    head,
    'orange',
    ['邻里客厅', '按天借用，聚会上课都合适'],
    [
      ['couch-and-lamp', 530, 130],
      ['potted-plant', 630, 70],
    ],
  ),
  'form-course': entrance(
    head,
    'violet',
    ['周末陶艺课', '做一只自己的杯子'],
    [
      ['amphora', 540, 120],
      ['teacup-without-handle', 630, 66],
    ],
  ),
  'form-furniture': entrance(
    head,
    'blue',
    ['旧家具上门搬运', '两位师傅，搬下楼也送到家'],
    [
      ['delivery-truck', 540, 130],
      ['package', 636, 62],
    ],
  ),
  'form-cats': entrance(
    head,
    'pink',
    ['给流浪猫添把粮', '二十元，够一只猫吃十天'],
    [
      ['cat', 540, 128],
      ['canned-food', 630, 66],
    ],
  ),
  'form-opinion': entrance(
    head,
    'green',
    ['给小区提意见', '三天内回复'],
    [
      ['speech-balloon', 540, 110],
      ['memo', 630, 74],
    ],
  ),
  'form-trip': entrance(
    head,
    'green',
    ['秋天的郊游', '周日早上八点，南门集合'],
    [
      ['deciduous-tree', 540, 130],
      ['maple-leaf', 630, 62],
    ],
  ),
  'year-parents': entrance(tile, 'pink', ['送长辈', '果篮最体面'], [['full-basket', 262, 108]]),
  'year-table': entrance(tile, 'orange', ['摆上桌', '坚果和糖'], [['jar:peanuts', 268, 104]]),
  'year-flowers': entrance(tile, 'green', ['添新绿', '年宵花开了'], [['hyacinth', 268, 106]]),
  'year-clothes': entrance(tile, 'violet', ['穿新衣', '暖和又精神'], [['coat', 266, 104]]),
  'hotpot-table': entrance(
    [686, 480, 350],
    'orange',
    ['点一点，放进锅里', '菜和虾都是今天到店的'],
    [
      ['leafy-green', 118, 130],
      ['pot-of-food', 334, 236],
      ['shrimp', 560, 136],
    ],
  ),
  'popup-gift': entrance(
    [560, 680, 500],
    'pink',
    ['年货礼篮到了', '六样装满一桌，送到爸妈家'],
    [
      ['pine-decoration', 470, 150],
      ['wrapped-gift', 290, 270],
      ['tangerine', 112, 110],
      ['red-envelope', 410, 110],
    ],
  ),
};

/** What the pages of the mall show that its operator has put together. */
export const mallHomePictures = Object.fromEntries(
  Object.entries(drawings).map(([name, drawing]) => [`images/mall/home/${name}`, drawing]),
);
