import { LAUNDRY, STUDY } from './cards';
import { CARD_DISCOUNT } from '@/resources/mall/plugins/vipCardDetail';

interface CardSeed {
  title: string;
  /** In yuan. */
  price: number;
  days: number;
  content: string;
  /** How many of each coupon come with it, by their names. */
  coupons: Record<string, number>;
  /** The cards that do. */
  cards: number[];
}

/** What only comes with the card: the name, how much it takes off, from which sum on, and for how many days. */
export const cardCoupons = [
  ['会员卡专享券', 10, 79, 90],
  ['会员卡生鲜券', 6, 39, 30],
] as const;
const [[USUAL], [FRESH]] = cardCoupons;

export const memberCards: CardSeed[] = [
  {
    title: '年卡',
    price: 99,
    days: 365,
    coupons: { [USUAL]: 4, [FRESH]: 2 },
    cards: [STUDY, LAUNDRY],
    content: `一整年指定商品享${CARD_DISCOUNT}折。`,
  },
  {
    title: '季卡',
    price: 36,
    days: 90,
    coupons: { [USUAL]: 2, [FRESH]: 1 },
    cards: [STUDY],
    content: '一季一买，换季囤货正好。',
  },
  {
    title: '月卡',
    price: 15,
    days: 30,
    coupons: { [USUAL]: 1 },
    cards: [],
    content: '先用一个月，看看适不适合您。',
  },
];

/** All that the mall itself sells in them costs less with the card. */
export const cardCategories = ['零食茶饮', '厨房好物', '家居布艺', '冬日暖物'];
