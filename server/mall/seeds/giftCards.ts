import { BREAKFAST, FLOWERS, TEA } from './cards';
import type { CodeRewardKind } from '@/resources/mall/plugins/exchangeCodes';
import { CARD_DISCOUNT } from '@/resources/mall/plugins/vipCardDetail';

/**
 * Something that a gift card contains. `num` is the number of pieces, coupons or points, the yuan for the balance, or
 * the days of the paid member card ("svip"). `what` is the beginning of the name of the goods or the coupon, or the id
 * of the voucher card.
 */
export type GiftCardContent = [kind: CodeRewardKind, num: number, what?: string | number];

/** A gift card that the mall sells: whoever gets its code can redeem it for the content. Prices are in yuan. */
export interface GiftCardSeed {
  name: string;
  subtitle: string;
  /** The end of its picture's file name. */
  picture: string;
  price: number;
  sold: number;
  /** The holder chooses one of the contents. */
  pick?: true;
  soldOut?: true;
  /** The most cards that a user can buy. */
  most?: number;
  /** The card isn't sold any more. */
  gone?: true;
  detail: string;
  /** The content. */
  holds: GiftCardContent[];
}

// No card contains as much money and points as it costs: otherwise one card could pay for the next.
export const giftCardSeeds: GiftCardSeed[] = [
  {
    name: '新年围炉礼品卡',
    subtitle: '一口汤锅，加上生鲜券和200积分',
    picture: 'winter',
    price: 139,
    sold: 214,
    detail: `一张卡，一顿热乎乎的团圆饭。
把卡发给家人或者老朋友，收货地址由他们自己填，您不用操心。`,
    holds: [
      ['goods', 1, '双耳搪瓷汤锅'],
      ['integral', 200],
      ['coupon', 1, '暖冬生鲜券'],
    ],
  },
  {
    name: '甜甜下午茶礼品卡',
    subtitle: '曲奇、奶茶，再送100积分',
    picture: 'tea',
    price: 68,
    sold: 386,
    detail: `奶茶可以分五次喝，曲奇寄到家。
送同事、送对门，都是刚刚好的分量。`,
    holds: [
      ['goods', 1, '黄油曲奇铁盒'],
      ['card', 1, TEA],
      ['integral', 100],
    ],
  },
  {
    name: '给妈妈的鲜花礼品卡',
    subtitle: '四周鲜花，外加一瓶蜂蜜',
    picture: 'flowers',
    price: 138,
    sold: 172,
    detail: `每周去花店领一束当季鲜花，连着领四周。
枣花蜂蜜寄到家，早上冲一杯。`,
    holds: [
      ['card', 1, FLOWERS],
      ['goods', 1, '枣花蜂蜜'],
    ],
  },
  {
    name: '三选一好物礼品卡',
    subtitle: '台灯、汤锅、菜刀，喜欢哪个选哪个',
    picture: 'choice',
    price: 118,
    sold: 251,
    pick: true,
    detail: `不知道送什么，就让对方自己挑。
三件好物任选一件，选好以后填写地址，免费送到家。`,
    holds: [
      ['goods', 1, '护眼台灯'],
      ['goods', 1, '双耳搪瓷汤锅'],
      ['goods', 1, '三合钢菜刀'],
    ],
  },
  {
    name: '街坊早餐礼品卡',
    subtitle: '五顿早餐和一点零钱',
    picture: 'breakfast',
    price: 39.9,
    sold: 508,
    detail: `五天的早餐都有着落：一笼小笼包，一杯豆浆。
余额可以在商城买任何东西。`,
    holds: [
      ['card', 1, BREAKFAST],
      ['balance', 5],
    ],
  },
  {
    name: '超级会员体验礼品卡',
    subtitle: '30天会员加一张满减券',
    picture: 'crown',
    price: 19.9,
    sold: 633,
    most: 2,
    detail: `兑换后马上成为超级会员，指定商品享${CARD_DISCOUNT}折。
已经是会员的，有效期会往后延长。`,
    holds: [
      ['svip', 30],
      ['coupon', 1, '邻里满减券'],
    ],
  },
  {
    name: '宝贝成长礼品卡',
    subtitle: '抱抱熊和地图拼图，一起送给小朋友',
    picture: 'child',
    price: 109,
    sold: 147,
    detail: `抱抱熊陪着睡觉，拼图陪着过周末。
两件东西可以一起领，也可以分开领。`,
    holds: [
      ['goods', 1, '抱抱熊'],
      ['goods', 1, '小区地图拼图'],
      ['integral', 50],
    ],
  },
  {
    name: '水果自由礼品卡',
    subtitle: '蜜橘和苹果各一份，再加两张生鲜券',
    picture: 'fruit',
    price: 59,
    sold: 295,
    detail: `当季的蜜橘和苹果，什么时候想吃就什么时候领。
生鲜券在领取后30天内有效。`,
    holds: [
      ['goods', 1, '现摘蜜橘'],
      ['goods', 1, '红富士苹果'],
      ['coupon', 2, '暖冬生鲜券'],
    ],
  },
  {
    name: '好好睡觉礼品卡',
    subtitle: '毛巾、香薰、茶，三选一',
    picture: 'sleep',
    price: 45,
    sold: 88,
    pick: true,
    detail: `忙了一年，该好好歇歇了。
三件里挑一件，免费送到家。`,
    holds: [
      ['goods', 1, '长绒棉毛巾'],
      ['goods', 1, '茉莉花茶'],
      ['goods', 1, '玫瑰手工皂'],
    ],
  },
  {
    name: '新邻居见面礼品卡',
    subtitle: '刚搬来的邻居，送这张就对了',
    picture: 'home',
    price: 88,
    sold: 119,
    detail: `新家总会缺点什么：一把伞，一盆绿植，再加20元余额。
发一条链接，就是一声“欢迎”。`,
    holds: [
      ['goods', 1, '抗风长柄伞'],
      ['goods', 1, '幸福树小盆栽'],
      ['balance', 20],
    ],
  },
  {
    name: '猫咪管家礼品卡',
    subtitle: '冻干小鱼和毛线球',
    picture: 'cat',
    price: 45,
    sold: 67,
    detail: `送给家里有猫的朋友。
冻干小鱼一开袋，猫就到。`,
    holds: [
      ['goods', 1, '冻干小鱼'],
      ['goods', 1, '羊毛线团'],
    ],
  },
  {
    name: '年货大礼包礼品卡',
    subtitle: '六样年货装满一桌，今年的已经送完',
    picture: 'year',
    price: 188,
    sold: 300,
    soldOut: true,
    detail: `六样年货装一篮，再加30元余额。
今年的300张已经全部送出。`,
    holds: [
      ['goods', 1, '年货礼篮'],
      ['balance', 30],
    ],
  },
  {
    name: '去年冬至礼品卡',
    subtitle: '水饺和辣椒酱',
    picture: 'dumpling',
    price: 36,
    sold: 96,
    gone: true,
    detail: '冬至吃水饺，蘸上陈姨的剁椒酱。',
    holds: [
      ['goods', 1, '手工三鲜水饺'],
      ['goods', 1, '三楼陈姨的剁椒酱'],
    ],
  },
];

/**
 * Gift cards that the demo resident bought `days` days ago. `name` is the beginning of the card's name. `redeemed` is
 * the user who has redeemed the card, 'own' for the resident; missing if nobody has. The last card has expired.
 */
export const boughtCards: { name: string; days: number; redeemed?: 'own' | 'neighbour' }[] = [
  { name: '甜甜下午茶', days: 1 },
  { name: '街坊早餐', days: 9, redeemed: 'own' },
  { name: '给妈妈的鲜花', days: 21, redeemed: 'neighbour' },
  { name: '水果自由', days: 33, redeemed: 'neighbour' },
  { name: '宝贝成长', days: 48, redeemed: 'neighbour' },
  { name: '甜甜下午茶', days: 62, redeemed: 'neighbour' },
  { name: '新邻居见面', days: 80, redeemed: 'neighbour' },
  { name: '街坊早餐', days: 104, redeemed: 'neighbour' },
  { name: '猫咪管家', days: 131, redeemed: 'neighbour' },
  { name: '好好睡觉', days: 160, redeemed: 'neighbour' },
  { name: '去年冬至', days: 367 },
];
