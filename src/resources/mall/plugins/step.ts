import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** The price in the currency that users earn by walking, and its name. */
    currency: number;
    currency_name: string;
  }
}

/** Goods that are paid with the currency that users earn by walking. */
export const step: SaleEntry = {
  tag: '步数宝',
  price: ({ currency = 0, currency_name }) => `${Number(currency)}${currency_name || '活力币'}`,
};
