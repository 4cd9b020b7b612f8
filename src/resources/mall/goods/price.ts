import { moneyText } from '../../base/format';
import type { GoodsAttr, GoodsToPick, MallGoods } from './goods';
import { isMemberPrice, limitsOf, priceOf, withCard } from './goods';
import { saleEntry, type Marked } from '../sale';

/** "5" for "5.00": points, deposits and rates need no cents. */
export const short = (yuan: string | number) => String(Number(yuan));

/** "¥25.90", however a record writes a price; what is said instead of one stands alone. */
export const yuanText = (price?: string | number | null) =>
  /^\p{L}/u.test(moneyText(price)) ? moneyText(price) : `¥${moneyText(price)}`;

type Asked = Pick<MallGoods, 'price' | 'is_negotiable' | 'sign'> & Marked;

/** What a sale asks where nothing has to be paid. */
export const FREE = '免费';

/** What stands in place of a price that has to be asked for, in the mall's own words where it has some. */
export const onRequest = (words?: string) => words || '价格面议';

/** What is asked for goods in a list: in money, in a sale's own currency with some money on top, or what stands there instead. */
export function priceContent(goods: Asked, negotiable?: string) {
  if (goods.is_negotiable === 1) return onRequest(negotiable);
  const own = saleEntry(goods.sign)?.price?.(goods);
  const price = goods.price || goods.goods?.price;
  if (!own) return yuanText(price);
  return Number(price) > 0 && own !== FREE ? `${own}+${moneyText(price!)}元` : own;
}

/** What all of something costs that may ask for the mall's points, and for money on top: "800积分+9.90元". */
export const sumText = (price: string, integral = 0) =>
  integral ? `${integral}积分${Number(price) > 0 ? `+${moneyText(price)}元` : ''}` : yuanText(price);

/** "¥25.00", or "¥25.00-39.00" where the kinds cost more or less. */
export const rangeText = (least: string, most: string) =>
  yuanText(least) + (Number(least) === Number(most) ? '' : `-${moneyText(most)}`);

/** What this person pays for the chosen kind, or for all of them as long as none is chosen. */
export function askedFor(goods: GoodsToPick, attr?: GoodsAttr) {
  // A currency of its own comes with the price of the kind, or of the cheapest one.
  const { price, priceFrom } = saleEntry(goods.sign) ?? {};
  if (price?.({ ...goods, ...attr })) return priceContent({ ...goods, ...attr });
  if (attr) return yuanText(priceOf(goods, attr));
  const [least, most] = limitsOf(goods, isMemberPrice(goods));
  if (priceFrom) return `${yuanText(withCard(goods, least))}${priceFrom}`;
  return rangeText(withCard(goods, least), withCard(goods, most));
}
