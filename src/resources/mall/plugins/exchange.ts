import type { SaleEntry } from '../sale';

declare module '../order' {
  interface MallOrder {
    exchange_code?: { code: string };
  }
}

/** Gift cards, and the codes on them. */
export const exchange: SaleEntry = {
  tag: '礼品卡',
  orders: { facts: ({ exchange_code }) => [['兑换码', exchange_code?.code]] },
};

/** Goods that a code has brought are ordered by calls of their own. */
export const exchangeClaim: SaleEntry = {
  calls: { preview: 'exchange.exchange_preview', submit: 'exchange.exchange_submit' },
};
