import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The id of the form that the order pays for. */
    diy_form_id?: number;
  }
}

/** Forms of the mall's operator that cost money: when a user sends one, an order pays for it. */
export const diy: SaleEntry = {
  calls: { coupons: 'diy.usable_coupon_list' },
  orders: {
    // The order's page has no part about a delivery.
    isNothingSent: () => true,
    // A button that opens the form with the user's answers.
    buttons: ({ plugin_data: { diy_form_id: id } = {} }) =>
      id ? [['表单详情', ['plugins/diy/detail/detail', { id }]]] : [],
  },
};
