import { mall } from '../../base/call';
import { centsOf, moneyText } from '../../base/format';
import { priceOf, type GoodsAttr, type GoodsDetail, type MallGoods, type MallPage } from '../goods/goods';
import type { PeriodAsked, PeriodInFull } from '../orders/period';

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** Some goods in the list of all that come several times. */
export interface WeeklyGoods extends Omit<MallGoods, 'sales'> {
  /** In words. */
  sales: string;
  level_show: 0 | 1 | 2;
  price_content: string;
}

/** A price of a list: from ten thousand on it is told in such, without the cents. "1.20w" */
export function listPrice(price: Yuan) {
  const whole = Math.trunc(Number(price));
  return Number(price) > 10_000 ? `${moneyText(whole / 10_000)}w` : price;
}

/** A day on which deliveries can begin. */
export interface WeeklyBuyDay {
  /** Of the week from 1 for Monday; or of the month. */
  week_key: number;
  week_val: string;
  /** The first delivery then. */
  least_time: string;
}

/** So many periods for one price. */
export interface WeeklyBuyGroup {
  group_id: number;
  title: string;
  number: number;
  /** The goods' kinds in their order, as they are ordered here; each with the price of one period. */
  attr: Omit<GoodsAttr, 'stock'>[];
}

export interface WeeklyDetail extends GoodsDetail {
  plugin: {
    /** Seconds until the offer ends; 0 without an end, and below it once that is over. */
    reset_time: number;
    list: WeeklyBuyDay[];
    /** "每周一次" */
    type: string;
    /** 1: each week. 2: every other week. 3: each month. 6: on the days of `type_list`. */
    week_type: number;
    type_list: number[];
    /** What periods are called here; may be empty. */
    week_custom: string;
  };
  groups: WeeklyBuyGroup[];
}

/** Nobody brings them: the mall says where they are picked up, and no other way. */
export const isPickedUp = ({ goods_marketing: way }: Pick<GoodsDetail, 'goods_marketing'>) =>
  Boolean(way?.pickup && !way.shipping);

/** With up to this many days to choose from, all of them show at once; more have a page of their own. */
export const FEW_DAYS = 7;

/** The kinds as one buys them for all periods of a group: at the price of one, and as many as are there for all. */
export const kindsIn = ({ attr }: Pick<GoodsDetail, 'attr'>, group?: WeeklyBuyGroup) =>
  attr.map((kind, at): GoodsAttr => {
    const of = group?.attr[at];
    if (!of) return kind;
    const { price, price_member } = of;
    return { ...kind, price, price_member, stock: Math.floor(kind.stock / group.number) };
  });

/** How a line names a kind: each group has its own numbers, and may have goods of its own. */
export function orderedIn(
  { attr }: Pick<GoodsDetail, 'attr'>,
  kind: Pick<GoodsAttr, 'id'>,
  group?: WeeklyBuyGroup,
) {
  const of = group?.attr[attr.findIndex(({ id }) => id === kind.id)];
  if (!of) return {};
  const attrs = of.attr_list.map(({ attr_id, attr_group_id }) => ({ attr_id, attr_group_id }));
  return { id: of.goods_id, goods_attr_id: of.id, attrs };
}

/** Whether a piece for each period of a group is left: of a kind, or of any. */
export const isThereFor = (
  { attr }: Pick<GoodsDetail, 'attr'>,
  { number }: WeeklyBuyGroup,
  kind?: Pick<GoodsAttr, 'id'>,
) => attr.some(({ id, stock }) => stock >= number && (!kind || id === kind.id));

/** What all periods cost together. */
export const subtotal = (
  goods: Pick<GoodsDetail, 'level_show'>,
  kind: GoodsAttr | undefined,
  number: number,
  num: number,
) => moneyText(kind ? (centsOf(priceOf(goods, kind)) * number * num) / 100 : 0);

/** The rhythm's name says when all of it comes; of many days of the month it doesn't. */
export const tellsAll = ({ week_type, type_list }: WeeklyDetail['plugin']) =>
  Boolean(week_type) && (week_type < 6 || (week_type === 6 && type_list.length < 6));

export const weeklyIndex = mall<
  { page: number; size?: number },
  MallPage<WeeklyGoods> & { banner: string; pagination: { pageSize: number } }
>('weekly_buy.index', { method: 'GET' });

export const weeklyDetail = mall<{ goods_id: number | string }, { goods: WeeklyDetail }>(
  'weekly_buy.detail',
  { gone: { goods: '商品不存在' }, method: 'GET' },
);

/** `rule` is rich text. */
export const weeklyRules = mall<void, { rule: string }>('weekly_buy.config', { method: 'GET' });

/** One delivery, for its buyer. */
export const periodDetail = mall<PeriodAsked, PeriodInFull>('weekly_buy.express_detail', {
  gone: '订单不存在',
});

/** Puts a period off to the end, or takes that back. */
export const delayPeriod = mall<PeriodAsked & { operate: 'delay' | 'cancel' }>('weekly_buy.delay');

/** The order goes on: periods can be received, and put off. */
const isOpen = ({ order }: PeriodInFull) =>
  order.new_status < 2 && !order.waits && !order.is_confirm && !order.is_sale;

export const canReceive = (period: PeriodInFull) =>
  Boolean(period.is_send && !period.is_confirm && isOpen(period));
export const isToCome = (period: PeriodInFull) => !period.is_send && isOpen(period);

/** How a period stands, in a word. */
export function periodText({ order, is_send, is_confirm, is_delay }: PeriodInFull) {
  if (order.is_sale) return '已完成';
  if (order.new_status > 1) return '已关闭';
  if (!is_send) return is_delay && order.is_confirm ? '已顺延' : '待发货';
  return is_confirm ? '已收货' : '待收货';
}
