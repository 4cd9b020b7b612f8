import type { Marked, SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** What it costs in points; the points mall itself says it under the next name. */
    integral: number;
    integralMallGoods: { integral_num: number };
    /** The same of one kind, with the word for it. */
    extra: { value: number | string; name: string };
  }
}

/** What goods cost in points, or one kind of them. */
export const pointsFor = ({ extra, integral, integralMallGoods }: Marked) =>
  Number(extra?.value ?? integral ?? integralMallGoods?.integral_num ?? 0);

/** Paid with points. */
export const integralMall: SaleEntry = {
  // What can't be had for points any more has its price in money.
  price: (goods) => (pointsFor(goods) ? `${pointsFor(goods)}积分` : ''),
  linePrice: ({ custom_currency, total_original_price }) =>
    Number(total_original_price) ? undefined : custom_currency?.join('+'),
  canKeep: true,
};
