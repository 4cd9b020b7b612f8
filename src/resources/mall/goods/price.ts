import { moneyText } from '../../base/format';
import type { GoodsAttr, GoodsToPick, MallGoods } from './goods';
import { isMemberPrice, priceRange, priceOf, priceWithCard } from './goods';
import { saleEntry, type Marked } from '../sale';

/** "5" for "5.00", and "5.5" for "5.50": for points, deposits and rates. */
export const withoutCents = (yuan: string | number) => String(Number(yuan));

/** A price with its currency: "¥25.90". A text in place of a price stays as it is. */
export const yuanText = (price?: string | number | null) =>
  /^\p{L}/u.test(moneyText(price)) ? moneyText(price) : `¥${moneyText(price)}`;

/** The fields of goods that decide the text of their price, with those that a sale adds (`Marked`). */
type Priced = Pick<MallGoods, 'price' | 'is_negotiable' | 'sign'> & Marked;

/** The price text of sales that are free of charge. */
export const FREE = '免费';

/** The text for goods whose price buyers have to ask for; `ownText` is the mall's own. */
export const priceOnRequestText = (ownText?: string) => ownText || '价格面议';

/**
 * The price of goods in a list: in money ("¥9.90"), or in a sale's own currency plus money ("800积分+9.90元"). Goods
 * whose price buyers have to ask for have a text instead; `textOnRequest` is the mall's own.
 */
export function priceContent(goods: Priced, textOnRequest?: string) {
  if (goods.is_negotiable === 1) return priceOnRequestText(textOnRequest);
  const priceInSale = saleEntry(goods.sign)?.price?.(goods);
  // Some lists have the price in `goods`.
  const price = goods.price || goods.goods?.price;
  if (!priceInSale) return yuanText(price);
  return Number(price) > 0 && priceInSale !== FREE ? `${priceInSale}+${moneyText(price!)}元` : priceInSale;
}

/** A total in the mall's points, money or both: "800积分+9.90元". */
export const sumText = (price: string, integral = 0) =>
  integral ? `${integral}积分${Number(price) > 0 ? `+${moneyText(price)}元` : ''}` : yuanText(price);

/** A price range: "¥25.00", or "¥25.00-39.00" if the prices of the variants differ. */
export const priceRangeText = (lowest: string, highest: string) =>
  yuanText(lowest) + (Number(lowest) === Number(highest) ? '' : `-${moneyText(highest)}`);

/** The price of the chosen variant for this user, or the range of all variants if none is chosen yet. */
export function chosenPriceText(goods: GoodsToPick, attr?: GoodsAttr) {
  const { price: priceInSaleOf, priceFrom } = saleEntry(goods.sign) ?? {};
  // The sale has a currency of its own: the price is that of the variant, or of the cheapest one.
  if (priceInSaleOf?.({ ...goods, ...attr })) return priceContent({ ...goods, ...attr });
  if (attr) return yuanText(priceOf(goods, attr));
  // The range for members, if this user is one; `priceWithCard` also takes off the discount of the paid card.
  const [lowest, highest] = priceRange(goods, isMemberPrice(goods));
  // The sale shows the lowest price with a text after it, such as "/期起".
  if (priceFrom) return `${yuanText(priceWithCard(goods, lowest))}${priceFrom}`;
  return priceRangeText(priceWithCard(goods, lowest), priceWithCard(goods, highest));
}
