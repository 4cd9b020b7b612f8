import { mall } from '../../base/call';
import { centsOf } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';
import { DAY } from '../../base/time';

declare module '../sale' {
  interface SaleMarks {
    rule_price: string;
    rule_num: number;
  }
}

/** Any N for one price. */
export const pick: SaleEntry = {
  tag: 'N元任选',
  says: ({ rule_price, rule_num, unit }) =>
    rule_num ? `${rule_price ? `${Number(rule_price)}元` : ''}任选${rule_num}${unit || '件'}` : '',
  canKeep: true,
};

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** So many pieces of its goods make a set, which has one price. */
export interface PickActivity {
  id: number;
  rule_price?: Yuan;
  rule_num: number;
}

/** "49元，任选3件", or where nobody says the price "任选3件" */
export const ruleText = ({ rule_price, rule_num }: PickActivity) =>
  `${rule_price ? `${Number(rule_price)}元，` : ''}任选${rule_num}件`;

/** The activity that runs, with a page of its goods. */
export interface PickIndex extends MallPage<MallGoods> {
  activity: PickActivity;
  title: string;
  /** Rich text. */
  rule: string;
  bg_url: string;
  /** The colours of the strip that says the rule. */
  form: { bg: { color: string }; text: { color: string } };
}

export const pickIndex = mall<{ page?: number; size?: number; keyword?: string }, PickIndex>(
  'pick.goods_list',
  { method: 'GET' },
);

export interface PickGoods {
  detail: GoodsDetail;
  /** The one that runs, whether or not these goods are in it. */
  activity?: PickActivity;
  /** Others that make a set with them. */
  list: MallGoods[];
  /** 1: the goods are in the activity that runs. */
  activity_status: 0 | 1;
  /** For so many seconds. */
  activity_time?: number;
}
export const pickGoods = mall<{ id: number | string }, PickGoods>('pick.goods', {
  gone: '商品不存在',
  method: 'GET',
});

/** Pieces of a kind that somebody has put aside for a set. */
export interface PickLine {
  id: number;
  goods_id: number;
  attr_id: number;
  num: number;
  /** The one that they were put aside for. */
  pick_activity_id: number;
  attrs: Pick<GoodsAttr, 'id' | 'price' | 'stock'> & { attr: GoodsAttr['attr_list'] };
  name?: string;
  cover_pic?: string;
  page_url?: string;
  unit?: string;
  /** Why they can't be bought, in words; empty when they can. */
  invalid?: string;
}

/** What somebody has put aside, also for earlier activities; and the one that runs. */
export interface PickCart extends Partial<Omit<PickActivity, 'id'>> {
  list: PickLine[];
  pick_activity_id?: number;
  /** The seconds until another one begins. */
  activity_time?: number;
}
export const pickCart = mall<void, PickCart>('pick.list', { method: 'GET' });

/** `attr` is the id of a kind of these goods. */
export const addToPicks = mall<
  { goods_id: number; attr: number; num: number; pick_activity_id: number },
  string
>('pick.add', { method: 'GET', worded: true, once: true, about: ({ attr }) => attr });

/** So many pieces lie on these lines from now on. */
export const editPicks = mall<{
  list: (Pick<PickLine, 'id' | 'goods_id' | 'num'> & { attr: number })[];
}>('pick.edit', { lasting: true });

export const deletePicks = mall<{ cart_id_list: number[] }>('pick.delete');

/** How many pieces are missing until all sets are whole. Of an activity without a rule no set ever is. */
export function stillNeed(pieces: number, rule_num: number) {
  if (!(rule_num > 0)) return 1;
  return pieces % rule_num && rule_num - (pieces % rule_num);
}

type Priced = Pick<PickLine, 'num'> & { attrs: Pick<GoodsAttr, 'price'> };

/** What is chosen: its pieces, what they cost one by one, and as whole sets. In cents. */
export function chosenPicks(lines: Priced[], { rule_price, rule_num = 0 }: Partial<PickActivity>) {
  const pieces = lines.reduce((sum, { num }) => sum + num, 0);
  const single = lines.reduce((sum, { num, attrs }) => sum + centsOf(attrs.price) * num, 0);
  const missing = stillNeed(pieces, rule_num);
  const isWhole = pieces > 0 && !missing;
  const sets = isWhole && rule_price ? (pieces / rule_num) * centsOf(rule_price) : single;
  // Cheap pieces are never dearer for being in a set.
  const cents = Math.min(sets, single);
  return { pieces, missing, isWhole, single, cents };
}

/** How long each activity goes on. */
export const PICK_LASTS = 28 * DAY;
