import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** What it costs of what walking has earned, and the name of that. */
    currency: number;
    currency_name: string;
  }
}

/** Paid with steps. */
export const step: SaleEntry = {
  tag: '步数宝',
  price: ({ currency = 0, currency_name }) => `${Number(currency)}${currency_name || '活力币'}`,
};
