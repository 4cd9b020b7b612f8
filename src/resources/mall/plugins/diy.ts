import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The form that was paid for. */
    diy_form_id?: number;
  }
}

/** Forms that cost something. */
export const diy: SaleEntry = {
  calls: { coupons: 'diy.usable_coupon_list' },
  orders: {
    isNothingSent: () => true,
    ways: ({ plugin_data: { diy_form_id: id } = {} }) =>
      id ? [['表单详情', ['plugins/diy/detail/detail', { id }]]] : [],
  },
};
