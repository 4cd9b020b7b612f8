import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** What it costs in points. */
    integral: number;
  }
}

/** Paid with points. */
export const integralMall: SaleEntry = {
  // What can't be had for points any more has its price in money.
  price: ({ integral = 0 }) => (Number(integral) ? `${Number(integral)}积分` : ''),
  linePrice: ({ custom_currency, total_original_price }) =>
    Number(total_original_price) ? undefined : custom_currency.join('+'),
  canKeep: true,
};
