import type { Marked, SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** The price in points. The points mall's own lists have it in `integralMallGoods`. */
    integral: number;
    integralMallGoods: { integral_num: number };
    /** The price of one variant in points, and the word for points. */
    extra: { value: number | string; name: string };
  }
}

/** The price of goods, or of one variant, in points. */
export const pointsFor = ({ extra, integral, integralMallGoods }: Marked) =>
  Number(extra?.value ?? integral ?? integralMallGoods?.integral_num ?? 0);

/** The points mall: goods that are paid with the mall's points. */
export const integralMall: SaleEntry = {
  // Empty for goods that can't be bought with points any more: lists then show their price in money.
  price: (goods) => (pointsFor(goods) ? `${pointsFor(goods)}积分` : ''),
  // On the checkout page, lines without a price in money show their price in points, `custom_currency`: ["100积分"].
  linePrice: ({ custom_currency, total_original_price }) =>
    Number(total_original_price) ? undefined : custom_currency?.join('+'),
  // The goods still exist after the sale.
  canBeFavourite: true,
};
