import { mall } from '../../base/call';
import { centsOf, centsText, moneyText, timeOf } from '../../base/format';
import { DAY } from '../../base/time';
import type { PaymentTold, Submitted } from '../orders/checkout';
import { priceOf, type GoodsAttr, type GoodsDetail, type MallGoods, type MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** The goods that are sold. */
    goods_id: number;
    /** What is paid now, and what that counts for later. */
    deposit: string;
    swell_deposit: string;
    /** `end_prepayment_at`: until then deposits are taken, "2026-12-24 23:59:59". */
    advanceGoods: { end_prepayment_at: string };
  }
}

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The deposit that nobody gets back any more who calls it off: "10.00" */
    lost_deposit?: string;
    /** It is theirs once more if they order the rest anew until then: "2026-12-24 23:59" */
    rest_until?: string;
  }
}

/** A deposit is paid now, and counts for more with the rest, once the goods are there: that is an ordinary order. */
export const advance: SaleEntry = {
  tag: '预售',
  says: ({ deposit, swell_deposit }) =>
    deposit && `定金${Number(deposit)}抵${Number(swell_deposit || deposit)}`,
  canKeep: true,
  video: ({ id, goods_id }) => ({ goods_id: goods_id || id }),
  // What is ordered is the deposit; the checkout page has the rest.
  calls: { preview: 'advance.tail_preview', submit: 'advance.tail_submit', detail: 'advance.order_detail' },
  orders: {
    onlyTotal: true,
    loses({ plugin_data: { lost_deposit, rest_until } }) {
      const isLost = lost_deposit && `定金${moneyText(lost_deposit)}元不退`;
      if (!isLost) return;
      if (!rest_until) return `已过支付尾款的期限，取消后${isLost}`;
      return `取消后请在${rest_until}前重新支付尾款，否则${isLost}`;
    },
    // What has left can come back from the door: then the rest can still be paid.
    unpaid: ({ is_send, detailExpress }) =>
      is_send || detailExpress.length ? undefined : '尾款还没有付，定金会原路退回',
  },
};

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

export interface AdvanceAttr extends GoodsAttr {
  /** The ids of its options, in the order of the groups: "3:8" */
  sign_id: string;
  /** What a piece costs now, and what that counts for later. */
  deposit: Yuan;
  swell_deposit: Yuan;
}

export interface AdvanceDetail extends GoodsDetail {
  attr: AdvanceAttr[];
  advanceGoods: {
    /** Each time that they are sold in advance has its own. */
    id: number;
    /** Until then deposits are taken: "2026-12-24 23:59:59" */
    end_prepayment_at: string;
    /** So many days later the rest has to be paid; -1 for whenever one likes. */
    pay_limit?: number;
  };
  /** By which the mall says that the rest can be paid. */
  template_message: string[];
}

/** What is paid for some pieces now, what that counts for, and what is left to pay later. */
export function stepsOf(goods: Pick<GoodsDetail, 'level_show'>, kind: AdvanceAttr, num = 1) {
  const [price, swell] = [priceOf(goods, kind), kind.swell_deposit].map(centsOf) as [number, number];
  return {
    deposit: centsText(centsOf(kind.deposit) * num),
    swell: centsText(swell * num),
    rest: centsText(Math.max(0, price - swell) * num),
  };
}

/** How a pre-sale order stands. */
export const advanceStates = {
  1: '待付定金',
  2: '已付定金',
  3: '待付尾款',
  4: '已付尾款',
  5: '已关闭',
  9: '已失效',
} as const;
export type AdvanceState = keyof typeof advanceStates;

export interface AdvanceOrder {
  id: number;
  advance_no: string;
  status_num: AdvanceState;
  goods_id: number;
  mch_id: number;
  goods: { goodsWarehouse: { cover_pic: string; name: string } };
  /** The chosen options. */
  attr_name: string;
  goods_num: number;
  /** Of one piece; all other amounts are of all pieces. */
  goodsAttr: { id: number; price: Yuan };
  deposit: Yuan;
  swell_deposit: Yuan;
  is_pay: 0 | 1;
  tail_money: Yuan;
  end_prepayment_at: string;
  pay_limit: number;
  /** Seconds until the clock moves it on; 0 where it never does. Some servers leave that to the two above. */
  rest_time?: number;
  /** The order for the rest; 0 as long as there is none. */
  order_id: number;
  /** Of that order; 2: it is paid at the door. */
  pay_type: 1 | 2 | 3;
}

/** The milliseconds that are left to pay what is due; 0 without an end. */
export function timeToPay({ rest_time, status_num, end_prepayment_at, pay_limit }: AdvanceOrder) {
  if (rest_time !== undefined) return rest_time * 1000;
  const isRest = status_num === 3;
  if (!isRest && status_num !== 1) return 0;
  if (isRest && pay_limit < 0) return 0;
  return Math.max(0, timeOf(end_prepayment_at) + (isRest ? pay_limit * DAY : 0) - Date.now());
}

export const advanceBanner = mall<void, { list: { pic_url: string; page_url: string }[] }>('advance.banner', {
  method: 'GET',
});
/** What deposits can be paid for; a keyword narrows it. */
export const advanceGoods = mall<{ keyword?: string; page: number; size?: number }, MallPage<MallGoods>>(
  'advance.goods',
  { method: 'GET' },
);
/** Others, for whoever looks at these. */
export const otherAdvanceGoods = mall<{ goods_id: number | string }, { list: MallGoods[] }>(
  'advance.goods_list',
  { method: 'GET' },
);
export const advanceDetail = mall<{ id: number | string }, { detail: AdvanceDetail }>('advance.detail', {
  gone: { detail: '商品不存在' },
  method: 'GET',
});

/** Takes the pieces; the deposit for them is to be paid. */
export const orderInAdvance = mall<
  { goods_id: number; goods_attr_id: number; goods_num: string; advance_goods_id: number },
  Submitted
>('advance.order_submit', { once: true });
export const depositPayment = mall<Submitted, PaymentTold>('advance.pay_data');
/** Opens a new payment for a deposit that is still to be paid. */
export const payDeposit = mall<{ id: number }, { id: number }>('advance.deposit_pay');

/** The caller's, the newest first; without a state all of them. */
export const advanceOrders = mall<
  { status_num?: AdvanceState | 0; keyword?: string; page: number; size?: number },
  MallPage<AdvanceOrder>
>('advance.order_list', { method: 'GET' });
