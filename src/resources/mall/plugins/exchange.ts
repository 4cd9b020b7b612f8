import { isWithoutDelivery } from '../orders/parcel';
import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface MallOrder {
    exchange_code?: { code: string };
  }
}

/** A row with the order's gift card code: either bought with the order, or exchanged for its goods. */
const facts: NonNullable<SaleEntry['orders']>['facts'] = ({ exchange_code }) => [
  ['兑换码', exchange_code?.code],
];

/** Gift cards: their codes can be exchanged for goods and other rewards. */
export const exchange: SaleEntry = {
  tag: '礼品卡',
  calls: { poster: 'poster.goods' },
  orders: {
    facts,
    // In some malls orders for gift cards look the same as those for exchanged goods, except that nothing is delivered.
    isNothingSent: isWithoutDelivery,
    ways: ({ exchange_code, ...order }) =>
      exchange_code && isWithoutDelivery(order)
        ? [['查看礼品卡', ['plugins/exchange/gift/gift', { ...exchange_code }]]]
        : [],
  },
};

/** Goods for which a code was exchanged; they are ordered by separate calls. */
export const exchangeClaim: SaleEntry = {
  calls: { preview: 'exchange.exchange_preview', submit: 'exchange.exchange_submit' },
  couponSign: 'exchange',
  orders: { facts },
};
