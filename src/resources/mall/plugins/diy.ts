import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The id of the form that the order pays for. */
    diy_form_id?: number;
  }
}

/** Operators' forms that cost money. */
export const diy: SaleEntry = {
  calls: { coupons: 'diy.usable_coupon_list' },
  orders: {
    isNothingSent: () => true,
    ways: ({ plugin_data: { diy_form_id: id } = {} }) =>
      id ? [['表单详情', ['plugins/diy/detail/detail', { id }]]] : [],
  },
};
