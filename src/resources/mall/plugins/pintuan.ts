import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** How many make a group. */
    people_num: number;
  }
}

/** Cheaper for a group of buyers. */
export const pintuan: SaleEntry = {
  tag: '拼团',
  says: ({ people_num }) => (people_num ? `${people_num}人团` : ''),
  // A paid order waits for its group.
  orders: { waits: ({ is_pay }) => (is_pay ? '拼团中' : '待付款') },
};
