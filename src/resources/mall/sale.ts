/** What the sales say of their goods in lists. */
export interface SaleMarks {
  /** Seconds until the sale's end; below 0 it is over. */
  end_prepayment_time: number;
  /** Periodic purchase: "每周一次" */
  type_name: string;
  /** Group buy: how many make a group. */
  people_num: number;
  /** Pre-sale: the goods that are sold, the deposit, and what it counts for. */
  goods_id: number;
  deposit: string;
  swell_deposit: string;
  /** N for one price. */
  rule_price: string;
  rule_num: number;
  /** Flash sale: 1 pays `min_discount` tenths of the price, 2 so much less. */
  discount_type: 1 | 2;
  min_discount: string;
  /** In points, or in what steps have earned. */
  integral: number;
  currency: number;
  currency_name: string;
  /** Bundles: above 0, with a tag and pictures of their own. */
  composition_id: number;
  tag: string;
  cover_pic_list: string[];
}

type Marked = Partial<SaleMarks> & { unit?: string };

interface Sale {
  /** Stands before the name. */
  tag: string;
  /** Its own line, from goods that have what it takes. */
  says?: (goods: Marked) => string | undefined;
}

/** Deposits and rules for several pieces are round: "10.00" is 10. */
const round = (yuan?: string) => Number(yuan ?? 0);

const sales = {
  pintuan: { tag: '拼团', says: ({ people_num }) => (people_num ? `${people_num}人团` : '') },
  miaosha: { tag: '秒杀' },
  pick: {
    tag: 'N元任选',
    says: ({ rule_price, rule_num, unit }) =>
      rule_num ? `${round(rule_price)}元任选${rule_num}${unit || '件'}` : '',
  },
  advance: {
    tag: '预售',
    says: ({ deposit, swell_deposit }) =>
      deposit ? `定金${round(deposit)}抵${round(swell_deposit ?? deposit)}` : '',
  },
  bargain: { tag: '砍价' },
  gift: { tag: '社交送礼' },
  flash_sale: {
    tag: '限时抢购',
    says({ discount_type, min_discount }) {
      if (!min_discount) return '';
      return discount_type === 1 ? `${round(min_discount)}折` : `减${round(min_discount)}元`;
    },
  },
  exchange: { tag: '礼品卡' },
  wholesale: { tag: '商品批发' },
  step: { tag: '步数宝' },
  weekly_buy: { tag: '周期购', says: ({ type_name }) => type_name },
  lottery: { tag: '抽奖' },
  booking: { tag: '预约' },
  composition: { tag: '套餐组合' },
  integral_mall: { tag: '' },
  mch: { tag: '' },
} satisfies Record<string, Sale>;

/** The sales that goods can stand in, by the sign that their records carry. */
export type Sign = keyof typeof sales;

/** Page templates write some signs with a hyphen: "flash-sale". */
const saleOf = (sign = ''): Sale | undefined => sales[sign.replaceAll('-', '_') as Sign];

/** What stands before the name of a sale's goods. */
export const saleTag = (sign?: string) => saleOf(sign)?.tag ?? '';

/** What the sale itself says of its goods: "3人团", "定金10抵30". */
export const saleLine = (goods: Marked & { sign?: string }) => saleOf(goods.sign)?.says?.(goods) ?? '';

/** How much of the goods is gone, in percent. */
export const soldShare = ({ sales, goods_stock }: { sales: number; goods_stock: number }) =>
  sales ? (sales / (sales + goods_stock)) * 100 : 0;
