import { mall } from '../../base/call';
import { centsOf } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';
import { DAY } from '../../base/time';

declare module '../sale' {
  interface SaleMarks {
    /** `rule_num` pieces cost `rule_price` together. */
    rule_price: string;
    rule_num: number;
  }
}

/** Sets of any N pieces at a fixed price. */
export const pick: SaleEntry = {
  tag: 'N元任选',
  says: ({ rule_price, rule_num, unit }) =>
    rule_num ? `${rule_price ? `${Number(rule_price)}元` : ''}任选${rule_num}${unit || '件'}` : '',
  // As a favourite: the goods still exist after the sale.
  canKeep: true,
};

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** The rule of an activity: `rule_num` pieces of its goods make a set, which costs `rule_price`. */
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
  /** The activity for which they were chosen. */
  pick_activity_id: number;
  attrs: Pick<GoodsAttr, 'id' | 'price' | 'stock'> & { attr: GoodsAttr['attr_list'] };
  name?: string;
  cover_pic?: string;
  page_url?: string;
  unit?: string;
  /** The reason why they can't be bought; empty if they can. */
  invalid?: string;
}

/** The user's cart for sets, including lines from earlier activities, and the running activity. */
export interface PickCart extends Partial<Omit<PickActivity, 'id'>> {
  list: PickLine[];
  pick_activity_id?: number;
  /** Seconds until the next activity starts. */
  activity_time?: number;
}
export const pickCart = mall<void, PickCart>('pick.list', { method: 'GET' });

/** Adds goods to the cart for sets; `attr` is the variant's id. */
export const addToPicks = mall<
  { goods_id: number; attr: number; num: number; pick_activity_id: number },
  string
>('pick.add', { method: 'GET', worded: true, once: true, about: ({ attr }) => attr });

/** Sets the number of pieces of these lines. */
export const editPicks = mall<{
  list: (Pick<PickLine, 'id' | 'goods_id' | 'num'> & { attr: number })[];
}>('pick.edit', { lasting: true });

export const deletePicks = mall<{ cart_id_list: number[] }>('pick.delete');

/** The number of pieces that are missing to complete the last set. Without a rule a set is never complete. */
export function missingForSet(pieces: number, rule_num: number) {
  if (!(rule_num > 0)) return 1;
  return pieces % rule_num && rule_num - (pieces % rule_num);
}

type Priced = Pick<PickLine, 'num'> & { attrs: Pick<GoodsAttr, 'price'> };

/** The chosen lines: the number of pieces, their price one by one, and the price to pay, in cents. */
export function chosenPicks(lines: Priced[], { rule_price, rule_num = 0 }: Partial<PickActivity>) {
  const pieces = lines.reduce((sum, { num }) => sum + num, 0);
  const single = lines.reduce((sum, { num, attrs }) => sum + centsOf(attrs.price) * num, 0);
  // The price of sets only applies if no piece is left over.
  const missing = missingForSet(pieces, rule_num);
  const isComplete = pieces > 0 && !missing;
  const sets = isComplete && rule_price ? (pieces / rule_num) * centsOf(rule_price) : single;
  // A set never costs more than its pieces one by one.
  const cents = Math.min(sets, single);
  return { pieces, missing, isWhole: isComplete, single, cents };
}

/** The duration of an activity. */
export const PICK_LASTS = 28 * DAY;
