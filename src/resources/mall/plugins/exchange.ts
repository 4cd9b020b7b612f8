import { goesNowhere } from '../orders/parcel';
import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface MallOrder {
    exchange_code?: { code: string };
  }
}

/** The code that was bought with an order, or that has brought its goods. */
const facts: NonNullable<SaleEntry['orders']>['facts'] = ({ exchange_code }) => [
  ['兑换码', exchange_code?.code],
];

/** Gift cards, and the codes on them. */
export const exchange: SaleEntry = {
  tag: '礼品卡',
  calls: { poster: 'poster.goods' },
  orders: {
    facts,
    // Some malls say the same of gift cards and of what their codes have brought.
    isNothingSent: goesNowhere,
    ways: ({ exchange_code, ...order }) =>
      exchange_code && goesNowhere(order)
        ? [['查看礼品卡', ['plugins/exchange/gift/gift', { ...exchange_code }]]]
        : [],
  },
};

/** Goods that a code has brought are ordered by calls of their own. */
export const exchangeClaim: SaleEntry = {
  calls: { preview: 'exchange.exchange_preview', submit: 'exchange.exchange_submit' },
  couponSign: 'exchange',
  orders: { facts },
};
