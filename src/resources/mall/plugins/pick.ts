import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    rule_price: string;
    rule_num: number;
  }
}

/** Any N for one price. */
export const pick: SaleEntry = {
  tag: 'N元任选',
  says: ({ rule_price, rule_num, unit }) =>
    rule_num ? `${Number(rule_price)}元任选${rule_num}${unit || '件'}` : '',
  canKeep: true,
};
