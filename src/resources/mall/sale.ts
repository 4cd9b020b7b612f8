/** The sales that goods can stand in, by the sign that their records carry. */
export type Sign = keyof typeof tags;

/** What stands before the name of goods of a sale. */
const tags = {
  pintuan: '拼团',
  miaosha: '秒杀',
  pick: 'N元任选',
  advance: '预售',
  bargain: '砍价',
  gift: '社交送礼',
  flash_sale: '限时抢购',
  exchange: '礼品卡',
  wholesale: '商品批发',
  step: '步数宝',
  weekly_buy: '周期购',
  lottery: '抽奖',
  booking: '预约',
  composition: '套餐组合',
  integral_mall: '',
  mch: '',
};

/** Page templates write some signs with a hyphen: "flash-sale". */
export const saleTag = (sign = '') => tags[sign.replaceAll('-', '_') as Sign] ?? '';

/** What the sales say of their goods in lists. */
export interface SaleMarks {
  /** Seconds until the sale's end; below 0 it is over. */
  end_prepayment_time: number;
  /** Periodic purchase: "每周一次" */
  type_name: string;
  /** Group buy: how many make a group. */
  people_num: number;
  /** Pre-sale: the deposit, and what it counts for. */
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
