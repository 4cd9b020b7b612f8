import { mall } from '../../base/call';
import { centsOf, centsText, moneyText, timeOf } from '../../base/format';
import { DAY } from '../../base/time';
import type { PaymentTold, Submitted } from '../orders/checkout';
import { priceOf, type GoodsAttr, type GoodsDetail, type MallGoods, type MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** The id of the goods, as `id` may be that of the pre-sale. */
    goods_id: number;
    /** The deposit, and the larger amount that it takes off the price later. */
    deposit: string;
    swell_deposit: string;
    /** `end_prepayment_at` is the end of the time for deposits: "2026-12-24 23:59:59". */
    advanceGoods: { end_prepayment_at: string };
  }
}

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The deposit that the buyer doesn't get back if they cancel: "10.00" */
    lost_deposit?: string;
    /** If the buyer orders again before this time, the deposit still counts: "2026-12-24 23:59" */
    rest_until?: string;
  }
}

/**
 * Pre-sales: buyers pay a deposit now, and the rest once the goods are available. The deposit counts for more than its
 * amount. The payment of the rest is an ordinary order.
 */
export const advance: SaleEntry = {
  tag: '预售',
  listText: ({ deposit, swell_deposit }) =>
    deposit && `定金${Number(deposit)}抵${Number(swell_deposit || deposit)}`,
  // The goods still exist after the sale.
  canBeFavourite: true,
  // In the list of pre-sales `id` is that of the pre-sale, so the page with the goods' video needs `goods_id`.
  video: ({ id, goods_id }) => ({ goods_id: goods_id || id }),
  // "order_submit" orders the deposit, so the checkout page for the rest has other calls.
  calls: { preview: 'advance.tail_preview', submit: 'advance.tail_submit', detail: 'advance.order_detail' },
  orders: {
    // The order's page shows only the total price, not how it is calculated.
    onlyTotal: true,
    cancelWarning({ plugin_data: { lost_deposit, rest_until } }) {
      const lossText = lost_deposit && `定金${moneyText(lost_deposit)}元不退`;
      if (!lossText) return;
      if (!rest_until) return `已过支付尾款的期限，取消后${lossText}`;
      return `取消后请在${rest_until}前重新支付尾款，否则${lossText}`;
    },
    // Only called while the rest isn't paid yet. If the shop cancels the order before it has sent any goods, the
    // deposit is refunded. Later it isn't: then the buyer has refused a parcel that is paid at the door, and can order
    // the rest again.
    depositNote: ({ is_send, detailExpress }) =>
      is_send || detailExpress.length ? undefined : '尾款还没有付，定金会原路退回',
  },
};

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

export interface AdvanceAttr extends GoodsAttr {
  /** The ids of the variant's options, in the order of the spec groups: "3:8" */
  sign_id: string;
  /** The deposit per piece, and the larger amount that it takes off the price. */
  deposit: Yuan;
  swell_deposit: Yuan;
}

export interface AdvanceDetail extends GoodsDetail {
  attr: AdvanceAttr[];
  advanceGoods: {
    /** The id of this pre-sale; the same goods may have others. */
    id: number;
    /** The end of the time for deposits: "2026-12-24 23:59:59" */
    end_prepayment_at: string;
    /** The number of days after that in which the rest has to be paid; -1 for no limit. */
    pay_limit?: number;
  };
  /** The messages that tell the buyer when the rest can be paid. */
  template_message: string[];
}

/** The amounts for `num` pieces: the deposit, what it takes off the price, and the rest to pay. */
export function paymentsOf(goods: Pick<GoodsDetail, 'level_show'>, kind: AdvanceAttr, num = 1) {
  // `swell` is the amount that the deposit takes off the price.
  const [price, swell] = [priceOf(goods, kind), kind.swell_deposit].map(centsOf) as [number, number];
  return {
    deposit: centsText(centsOf(kind.deposit) * num),
    swell: centsText(swell * num),
    rest: centsText(Math.max(0, price - swell) * num),
  };
}

// The `status` of a pre-order, which the app gets as `status_num`.

/** The deposit isn't paid yet. */
export const DEPOSIT_DUE = 1;
/** The deposit is paid, but the time for deposits isn't over: the rest can't be paid yet. */
export const DEPOSIT_PAID = 2;
/** The rest can be paid. */
export const REST_DUE = 3;
export const REST_PAID = 4;
/** The deposit wasn't paid in time, or all was paid back. */
export const CLOSED = 5;
/** The rest wasn't paid in time: the buyer has lost the deposit. */
export const FORFEITED = 9;

/** The states of a pre-sale order, by their codes. */
export const advanceStates = {
  1: '待付定金',
  2: '已付定金',
  3: '待付尾款',
  4: '已付尾款',
  5: '已关闭',
  9: '已失效',
} as const;
export type AdvanceState = keyof typeof advanceStates;

/** A pre-sale order: the deposit for some goods, and the state of the later payment. */
export interface AdvanceOrder {
  id: number;
  advance_no: string;
  status_num: AdvanceState;
  goods_id: number;
  mch_id: number;
  goods: { goodsWarehouse: { cover_pic: string; name: string } };
  /** The name of the variant. */
  attr_name: string;
  goods_num: number;
  /** The price is per piece; all other amounts are for all pieces. */
  goodsAttr: { id: number; price: Yuan };
  deposit: Yuan;
  swell_deposit: Yuan;
  /** 1: the deposit is paid. */
  is_pay: 0 | 1;
  /** The rest to pay. */
  tail_money: Yuan;
  /** `end_prepayment_at` and `pay_limit` are those of `AdvanceDetail`. */
  end_prepayment_at: string;
  pay_limit: number;
  /**
   * Seconds until the current payment is due, or until the rest can be paid; 0 if there is no such time. Some servers
   * leave it out: then the two fields above tell it.
   */
  rest_time?: number;
  /** The id of the order for the rest; 0 if there is none yet. */
  order_id: number;
  /** How the order for the rest is paid; 2: on delivery. */
  pay_type: 1 | 2 | 3;
}

/** `rest_time` in milliseconds. If it is missing, the time until a payment is due; 0 without a deadline. */
export function timeToPay({ rest_time, status_num, end_prepayment_at, pay_limit }: AdvanceOrder) {
  if (rest_time !== undefined) return rest_time * 1000;
  const isDepositDue = status_num === DEPOSIT_DUE;
  const isRestDue = status_num === REST_DUE;
  if (!isRestDue && !isDepositDue) return 0;
  if (isRestDue && pay_limit < 0) return 0;
  return Math.max(0, timeOf(end_prepayment_at) + (isRestDue ? pay_limit * DAY : 0) - Date.now());
}

export const advanceBanner = mall<void, { list: { pic_url: string; page_url: string }[] }>('advance.banner', {
  method: 'GET',
});
/** Goods in pre-sales, filtered by a keyword if there is one. */
export const advanceGoods = mall<{ keyword?: string; page: number; size?: number }, MallPage<MallGoods>>(
  'advance.goods',
  { method: 'GET' },
);
/** Other goods in pre-sales, for the page of some goods. */
export const otherAdvanceGoods = mall<{ goods_id: number | string }, { list: MallGoods[] }>(
  'advance.goods_list',
  { method: 'GET' },
);
export const advanceDetail = mall<{ id: number | string }, { detail: AdvanceDetail }>('advance.detail', {
  gone: { detail: '商品不存在' },
  method: 'GET',
});

/** Orders goods in a pre-sale; the deposit is still to be paid. */
export const orderInAdvance = mall<
  { goods_id: number; goods_attr_id: number; goods_num: string; advance_goods_id: number },
  Submitted
>('advance.order_submit', { once: true });
/** Prepares the payment of the deposit, for the ticket of `orderInAdvance`. */
export const depositPayment = mall<Submitted, PaymentTold>('advance.pay_data');
/** Creates a new payment for a deposit that isn't paid yet, and answers the payment's id. */
export const payDeposit = mall<{ id: number }, { id: number }>('advance.deposit_pay');

/** The user's pre-sale orders, newest first; `status_num` filters them by state, 0 shows all. */
export const advanceOrders = mall<
  { status_num?: AdvanceState | 0; keyword?: string; page: number; size?: number },
  MallPage<AdvanceOrder>
>('advance.order_list', { method: 'GET' });
