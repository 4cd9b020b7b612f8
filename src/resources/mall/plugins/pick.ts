import { mall } from '../../base/call';
import { centsOf } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';
import { DAY } from '../../base/time';

declare module '../sale' {
  /** Fields of the sale's goods in lists. */
  interface SaleMarks {
    /** `rule_num` pieces cost `rule_price` together. */
    rule_price: string;
    rule_num: number;
  }
}

/** Buyers put together sets of any N pieces, each set at a fixed price. */
export const pick: SaleEntry = {
  tag: 'N元任选',
  listText: ({ rule_price, rule_num, unit }) =>
    rule_num ? `${rule_price ? `${Number(rule_price)}元` : ''}任选${rule_num}${unit || '件'}` : '',
  // The goods still exist after the sale.
  canBeFavourite: true,
};

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** One period of the sale, with its rule: `rule_num` pieces of its goods make a set, which costs `rule_price`. */
export interface PickActivity {
  id: number;
  rule_price?: Yuan;
  rule_num: number;
}

/** The rule as a text: "49元，任选3件", or "任选3件" if the price isn't known. */
export const ruleText = ({ rule_price, rule_num }: PickActivity) =>
  `${rule_price ? `${Number(rule_price)}元，` : ''}任选${rule_num}件`;

/** The running activity, and a page of its goods. */
export interface PickIndex extends MallPage<MallGoods> {
  activity: PickActivity;
  title: string;
  /** Rich text. */
  rule: string;
  bg_url: string;
  /** The colours of the strip with the rule. */
  form: { bg: { color: string }; text: { color: string } };
}

export const pickIndex = mall<{ page?: number; size?: number; keyword?: string }, PickIndex>(
  'pick.goods_list',
  { method: 'GET' },
);

export interface PickGoods {
  detail: GoodsDetail;
  /** The running activity, even if these goods aren't part of it. */
  activity?: PickActivity;
  /** Other goods for the same set. */
  list: MallGoods[];
  /** 1: the goods are part of the running activity. */
  activity_status: 0 | 1;
  /** Seconds until the activity ends. */
  activity_time?: number;
}
export const pickGoods = mall<{ id: number | string }, PickGoods>('pick.goods', {
  gone: '商品不存在',
  method: 'GET',
});

/** A line of the cart for sets: some pieces of one variant. */
export interface PickLine {
  id: number;
  goods_id: number;
  attr_id: number;
  num: number;
  /** The activity that was running when the user chose these pieces; later they can't be bought any more. */
  pick_activity_id: number;
  attrs: Pick<GoodsAttr, 'id' | 'price' | 'stock'> & { attr: GoodsAttr['attr_list'] };
  name?: string;
  cover_pic?: string;
  page_url?: string;
  unit?: string;
  /** The reason why these pieces can't be bought; empty if they can. */
  invalid?: string;
}

/** The user's cart for sets, including lines from earlier activities, and the running activity. */
export interface PickCart extends Partial<Omit<PickActivity, 'id'>> {
  list: PickLine[];
  pick_activity_id?: number;
  /** Seconds until the running activity ends. */
  activity_time?: number;
}
export const pickCart = mall<void, PickCart>('pick.list', { method: 'GET' });

/** Adds goods to the cart for sets; `attr` is the variant's id. The mall expects GET here, too. */
export const addToPicks = mall<
  { goods_id: number; attr: number; num: number; pick_activity_id: number },
  string
>('pick.add', { method: 'GET', worded: true, once: true, about: ({ attr }) => attr });

/** Changes the quantities of lines in the cart for sets; `attr` is the variant's id. */
export const editPicks = mall<{
  list: (Pick<PickLine, 'id' | 'goods_id' | 'num'> & { attr: number })[];
}>('pick.edit', { lasting: true });

export const deletePicks = mall<{ cart_id_list: number[] }>('pick.delete');

/** The number of pieces that are missing to complete the last set; 0 if all sets are complete. */
export function missingForSet(pieces: number, rule_num: number) {
  // If the rule isn't known, no set counts as complete: any number above 0 says so.
  if (!(rule_num > 0)) return 1;
  const piecesInLastSet = pieces % rule_num;
  return piecesInLastSet && rule_num - piecesInLastSet;
}

type PricedLine = Pick<PickLine, 'num'> & { attrs: Pick<GoodsAttr, 'price'> };

/**
 * Sums up the chosen lines: the number of pieces, how many are `missing` for complete sets, whether there are only
 * complete sets (`isWhole`), and two prices in cents. `single` is the price of all pieces one by one, `cents` the price
 * to pay.
 */
export function chosenPicks(lines: PricedLine[], { rule_price, rule_num = 0 }: Partial<PickActivity>) {
  const pieces = lines.reduce((sum, { num }) => sum + num, 0);
  const single = lines.reduce((sum, { num, attrs }) => sum + centsOf(attrs.price) * num, 0);
  // The price of sets only applies if no piece is left over.
  const missing = missingForSet(pieces, rule_num);
  const isWhole = pieces > 0 && !missing;
  const priceInSets = isWhole && rule_price ? (pieces / rule_num) * centsOf(rule_price) : single;
  // A set never costs more than its pieces one by one.
  const cents = Math.min(priceInSets, single);
  return { pieces, missing, isWhole, single, cents };
}

/** The duration of an activity. */
export const PICK_LASTS = 28 * DAY;
