import type { GoodsAttr, GoodsToPick, MallGoods } from './goods';
import { priceOf } from './goods';

/** "5" for "5.00": points, deposits and rates need no cents. */
export const short = (yuan: string | number) => String(Number(yuan));

type Asked = Pick<MallGoods, 'price' | 'is_negotiable' | 'sign' | 'integral' | 'currency' | 'currency_name'>;

/** What is asked for goods in a list: in money, in points or steps with some money on top, or what stands there instead. */
export function priceContent(goods: Asked, negotiable = '价格面议') {
  if (goods.is_negotiable === 1) return negotiable;
  const money = Number(goods.price) > 0 ? `+${goods.price}元` : '';
  if (goods.sign === 'integral_mall') return `${short(goods.integral ?? 0)}积分${money}`;
  if (goods.sign === 'step') return `${short(goods.currency ?? 0)}${goods.currency_name || '活力币'}${money}`;
  return `¥${goods.price}`;
}

/** "¥25.00", or "¥25.00-39.00" where the kinds cost more or less. */
export const rangeText = (least: string, most: string) => `¥${least}${least === most ? '' : `-${most}`}`;

/** What this person pays for the chosen kind, or for all of them as long as none is chosen. */
export function askedFor(goods: GoodsToPick, attr?: GoodsAttr) {
  if (attr) return `¥${priceOf(goods, attr)}`;
  return goods.level_show === 1
    ? rangeText(goods.price_member_min, goods.price_member_max)
    : rangeText(goods.price_min, goods.price_max);
}
