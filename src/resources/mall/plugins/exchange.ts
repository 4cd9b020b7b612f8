import { isWithoutDelivery } from '../orders/parcel';
import type { SaleEntry } from '../sale';

declare module '../orders/order' {
  interface MallOrder {
    /** The code of the gift card that was bought, or of the one that was exchanged for the goods. */
    exchange_code?: { code: string };
  }
}

/** A row with the code in the details of an order. */
const codeRow: NonNullable<SaleEntry['orders']>['detailsRows'] = ({ exchange_code }) => [
  ['兑换码', exchange_code?.code],
];

/** Gift cards: their codes can be exchanged for goods and other rewards. */
export const exchange: SaleEntry = {
  tag: '礼品卡',
  // The poster is drawn by the call for ordinary goods.
  calls: { poster: 'poster.goods' },
  orders: {
    detailsRows: codeRow,
    // In some malls orders for exchanged goods have the sign of gift cards, too, but those goods are delivered.
    isNothingSent: isWithoutDelivery,
    // A button that opens the bought gift card.
    buttons: ({ exchange_code, ...order }) =>
      exchange_code && isWithoutDelivery(order)
        ? [['查看礼品卡', ['plugins/exchange/gift/gift', { ...exchange_code }]]]
        : [],
  },
};

/** The goods that users get for a code; they are ordered by separate calls. */
export const exchangeClaim: SaleEntry = {
  calls: { preview: 'exchange.exchange_preview', submit: 'exchange.exchange_submit' },
  // The coupons for these orders are requested under the sign of the gift cards.
  couponSign: 'exchange',
  orders: { detailsRows: codeRow },
};
