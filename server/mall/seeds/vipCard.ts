import { LAUNDRY, STUDY } from './cards';
import { CARD_DISCOUNT } from '@/resources/mall/plugins/vipCardDetail';

/** A kind of the paid member card (超级会员卡), with which some goods cost less. */
interface CardSeed {
  title: string;
  /** The price in yuan. */
  price: number;
  /** The days for which the card is valid. */
  days: number;
  content: string;
  /** The coupons that come with the card: their names and numbers. */
  coupons: Record<string, number>;
  /** The ids of the voucher cards that come with the card, for services in the neighbourhood. */
  cards: number[];
}

/**
 * Coupons that only come with the card: the name, the discount and the minimum order, both in yuan, and the days for
 * which the coupon is valid.
 */
export const cardCoupons = [
  ['会员卡专享券', 10, 79, 90],
  ['会员卡生鲜券', 6, 39, 30],
] as const;
const [[GENERAL_COUPON], [FRESH_FOOD_COUPON]] = cardCoupons;

export const memberCards: CardSeed[] = [
  {
    title: '年卡',
    price: 99,
    days: 365,
    coupons: { [GENERAL_COUPON]: 4, [FRESH_FOOD_COUPON]: 2 },
    cards: [STUDY, LAUNDRY],
    content: `一整年指定商品享${CARD_DISCOUNT}折。`,
  },
  {
    title: '季卡',
    price: 36,
    days: 90,
    coupons: { [GENERAL_COUPON]: 2, [FRESH_FOOD_COUPON]: 1 },
    cards: [STUDY],
    content: '一季一买，换季囤货正好。',
  },
  {
    title: '月卡',
    price: 15,
    days: 30,
    coupons: { [GENERAL_COUPON]: 1 },
    cards: [],
    content: '先用一个月，看看适不适合您。',
  },
];

/** The categories in which the mall's own goods are cheaper with the card. */
export const cardCategories = ['零食茶饮', '厨房好物', '家居布艺', '冬日暖物'];
