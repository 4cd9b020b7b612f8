import { mall } from '../../base/call';
import { centsOf, moneyText } from '../../base/format';
import { priceOf, type GoodsAttr, type GoodsDetail, type MallGoods, type MallPage } from '../goods/goods';
import type { PeriodAsked, PeriodInFull } from '../orders/period';

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** Goods that are delivered several times, in the list of all such goods. */
export interface WeeklyGoods extends Omit<MallGoods, 'sales'> {
  /** The number sold, in words. */
  sales: string;
  /** 1: this user pays the price for members; 0 and 2: the usual price. */
  level_show: 0 | 1 | 2;
  /** "免费" if the goods are free of charge. For all others the list shows `price`. */
  price_content: string;
}

/** A price in lists; above 10,000 yuan in units of ten thousand, without the cents: "1.20w" */
export function listPrice(price: Yuan) {
  const wholeYuan = Math.trunc(Number(price));
  return Number(price) > 10_000 ? `${moneyText(wholeYuan / 10_000)}w` : price;
}

/** A day that a buyer can choose for the first delivery. */
export interface WeeklyBuyDay {
  /** The weekday, with 1 for Monday, or the day of the month. */
  week_key: number;
  /** The day in words: "周一", "5日" */
  week_val: string;
  /** The date of the first delivery if this day is chosen. */
  least_time: string;
}

/** An offer to buy `number` deliveries together. */
export interface WeeklyBuyGroup {
  group_id: number;
  title: string;
  number: number;
  /** The variants in the order of the goods' own `attr`, with other ids, and with the price per delivery. */
  attr: Omit<GoodsAttr, 'stock'>[];
}

export interface WeeklyDetail extends GoodsDetail {
  plugin: {
    /** Seconds until the offer ends; 0 if it has no end, negative if it is over. */
    reset_time: number;
    list: WeeklyBuyDay[];
    /** "每周一次" */
    type: string;
    /** 1: weekly, 2: every two weeks, 3: monthly, 6: on the days of the month in `type_list`; 4 and 5 aren't used. */
    week_type: number;
    type_list: number[];
    /** The mall's word for a delivery; may be empty. */
    week_custom: string;
  };
  groups: WeeklyBuyGroup[];
}

/** Whether the goods can only be picked up. */
export const isPickedUp = ({ goods_marketing: deliveryTexts }: Pick<GoodsDetail, 'goods_marketing'>) =>
  Boolean(deliveryTexts?.pickup && !deliveryTexts.shipping);

/** Up to this number, all days for the first delivery are shown at once; more days have a page of their own. */
export const FEW_DAYS = 7;

/**
 * The variants as an offer of several deliveries has them: `price` is that of one delivery, and `stock` the number of
 * pieces that each delivery can have. Without an offer they are unchanged.
 */
export const variantsInOffer = ({ attr }: Pick<GoodsDetail, 'attr'>, group?: WeeklyBuyGroup) =>
  attr.map((kind, index): GoodsAttr => {
    const offered = group?.attr[index];
    if (!offered) return kind;
    const { price, price_member } = offered;
    return { ...kind, price, price_member, stock: Math.floor(kind.stock / group.number) };
  });

/** The ids with which a variant is ordered in an offer: each offer has its own ids. Without an offer there are none. */
export function idsInOffer(
  { attr }: Pick<GoodsDetail, 'attr'>,
  kind: Pick<GoodsAttr, 'id'>,
  group?: WeeklyBuyGroup,
) {
  const offered = group?.attr[attr.findIndex(({ id }) => id === kind.id)];
  if (!offered) return {};
  const attrs = offered.attr_list.map(({ attr_id, attr_group_id }) => ({ attr_id, attr_group_id }));
  return { id: offered.goods_id, goods_attr_id: offered.id, attrs };
}

/** Whether an offer has a piece in stock for each delivery: of the variant `kind`, or without `kind` of any variant. */
export const isInStockFor = (
  { attr }: Pick<GoodsDetail, 'attr'>,
  { number }: WeeklyBuyGroup,
  kind?: Pick<GoodsAttr, 'id'>,
) => attr.some(({ id, stock }) => stock >= number && (!kind || id === kind.id));

/** The price of all deliveries together: `number` deliveries of `num` pieces each. */
export const subtotal = (
  goods: Pick<GoodsDetail, 'level_show'>,
  kind: GoodsAttr | undefined,
  number: number,
  num: number,
) => moneyText(kind ? (centsOf(priceOf(goods, kind)) * number * num) / 100 : 0);

/** The `week_type` of goods that come on several days of each month. */
export const SEVERAL_PER_MONTH = 6;
/** Up to this number, the rhythm's name lists the days of the month: "每月5、20日". For more it is like "每月8次". */
export const MAX_NAMED_DAYS = 5;

/**
 * Whether the rhythm's name (`type`) tells enough about the delivery days. It doesn't if there are too many days to
 * list them, or if the code `week_type` is missing or above 6.
 */
export const namesAllDays = ({ week_type, type_list }: WeeklyDetail['plugin']) =>
  Boolean(week_type) &&
  (week_type < SEVERAL_PER_MONTH || (week_type === SEVERAL_PER_MONTH && type_list.length <= MAX_NAMED_DAYS));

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

/** Loads one delivery, for the buyer. */
export const periodDetail = mall<PeriodAsked, PeriodInFull>('weekly_buy.express_detail', {
  gone: '订单不存在',
});

/** Postpones a delivery to the end of the order, or undoes that. */
export const delayPeriod = mall<PeriodAsked & { operate: 'delay' | 'cancel' }>('weekly_buy.delay');

/** Whether the order is open: the buyer can still receive and postpone its deliveries. */
const isOpen = ({ order }: PeriodInFull) =>
  // `new_status` above 1: the order is closed. `waits`: the order isn't paid, or the buyer has asked to cancel it. (The
  // column `waits` of the local server has another meaning.)
  order.new_status <= 1 && !order.waits && !order.is_confirm && !order.is_sale;

/** Whether the buyer can confirm the receipt of this delivery. */
export const canReceive = (period: PeriodInFull) =>
  Boolean(period.is_send && !period.is_confirm && isOpen(period));
/** Whether this delivery is still to be sent. */
export const isToCome = (period: PeriodInFull) => !period.is_send && isOpen(period);

/** The state of a delivery as a text. */
export function periodText({ order, is_send, is_confirm, is_delay }: PeriodInFull) {
  if (order.is_sale) return '已完成';
  if (order.new_status > 1) return '已关闭';
  // A postponed delivery isn't sent: another one at the end of the order replaces it. Its text says so only once the
  // buyer has received all others (`order.is_confirm`).
  if (!is_send) return is_delay && order.is_confirm ? '已顺延' : '待发货';
  return is_confirm ? '已收货' : '待收货';
}
