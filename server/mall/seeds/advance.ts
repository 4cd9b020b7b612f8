/** A kind in a pre-sale, in yuan: the discount for a piece, its deposit, and the sum that the deposit counts for. */
type Kind = [less: number, deposit: number, swell: number];

/**
 * Goods in a pre-sale (预售): buyers pay a deposit first, which counts for more than its amount, and the rest after the
 * deposits have ended.
 */
interface Presale {
  /** The beginning of the goods' name. */
  goods: string;
  /** The number of days until deposits end; below 0 if they have ended. */
  ends: number;
  /** The number of days of the next pre-sale of these goods; 0 if there is none. */
  days: number;
  /** The number of days to pay the rest; -1 for no limit. */
  pay_limit: number;
  /** The goods' kinds in their order; if there are fewer, they are repeated. */
  kinds: Kind[];
}

/** The first seven pre-sales are repeated every week, each ending on another day: so one of them ends every night. */
export const presales: Presale[] = [
  { goods: '年货礼篮', ends: 0, days: 7, pay_limit: 7, kinds: [[0, 10, 30]] },
  {
    goods: '防滑短靴',
    ends: 1,
    days: 7,
    pay_limit: 7,
    kinds: [...Array<Kind>(6).fill([0, 10, 30]), [8, 10, 30], [8, 20, 50]],
  },
  {
    goods: '羊毛围巾手套礼盒',
    ends: 2,
    days: 7,
    pay_limit: 7,
    kinds: [
      [10, 5, 10],
      [0, 10, 20],
      [0, 15, 35],
    ],
  },
  {
    goods: '羊羔绒短外套',
    ends: 3,
    days: 7,
    pay_limit: 10,
    kinds: [
      [0, 20, 50],
      [0, 20, 50],
      [0, 20, 50],
      [0, 30, 70],
    ],
  },
  {
    goods: '抱抱熊',
    ends: 4,
    days: 7,
    pay_limit: 7,
    kinds: [
      [0, 10, 20],
      [0, 20, 40],
      [0, 30, 70],
    ],
  },
  {
    goods: '水洗棉四件套',
    ends: 5,
    days: 7,
    pay_limit: -1,
    kinds: [
      [0, 30, 60],
      [0, 40, 80],
    ],
  },
  {
    goods: '茉莉花茶',
    ends: 6,
    days: 7,
    pay_limit: 15,
    kinds: [
      [0, 10, 15],
      [0, 20, 40],
    ],
  },
  {
    goods: '红富士苹果',
    ends: 8,
    days: 10,
    pay_limit: 3,
    kinds: [
      [0, 5, 8],
      [0, 5, 10],
      [0, 10, 18],
    ],
  },
  {
    goods: '牛皮磨牙骨',
    ends: 9,
    days: 14,
    pay_limit: 7,
    kinds: [
      [0, 5, 7],
      [0, 5, 8],
      [0, 8, 14],
    ],
  },
  {
    goods: '防胀气奶瓶',
    ends: 11,
    days: 14,
    pay_limit: -1,
    kinds: [
      [0, 10, 15],
      [5, 10, 15],
      [5, 15, 25],
    ],
  },
  {
    goods: '抗风长柄伞',
    ends: 13,
    days: 14,
    pay_limit: 7,
    kinds: [
      [0, 10, 16],
      [4, 10, 16],
      [4, 15, 25],
    ],
  },
  { goods: '双耳搪瓷汤锅', ends: -2, days: 0, pay_limit: 30, kinds: [[0, 20, 40]] },
  { goods: '三档升降滑板车', ends: -9, days: 0, pay_limit: -1, kinds: [[0, 30, 60]] },
  { goods: '护眼台灯', ends: -15, days: 0, pay_limit: 7, kinds: [[0, 20, 40]] },
];

/** Pre-orders that the demo resident made `days` days ago; if `paid` is missing, not even the deposit is paid. */
export const orderedInAdvance: { goods: string; num: number; days: number; paid?: 'deposit' | 'all' }[] = [
  { goods: '护眼台灯', num: 1, days: 18, paid: 'deposit' },
  { goods: '三档升降滑板车', num: 1, days: 12, paid: 'all' },
  { goods: '双耳搪瓷汤锅', num: 1, days: 5, paid: 'deposit' },
  { goods: '茉莉花茶', num: 1, days: 3 },
  { goods: '羊羔绒短外套', num: 1, days: 1, paid: 'deposit' },
  { goods: '抱抱熊', num: 2, days: 0 },
];
