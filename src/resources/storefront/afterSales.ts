import type { StorefrontOrderLine } from './order';
import { own, type Found, type PageAsked } from '../base/call';
import type { Tone } from '../base/status';
import { DAY } from '../base/time';

/** The reasons for a refund; a reason's code is its position, counted from 1. */
export const refundReasons = [
  '空包裹',
  '质量问题',
  '外观/型号/参数等与商品描述不符合',
  '货物破损与拒收',
  '其他',
];

/** How long the shop has to answer an application. */
export const ANSWER_PERIOD = 3 * DAY;

/** An application for the refund of one line of an order. */
export interface AfterSales {
  id: number;
  /**
   * "1": the shop has to answer, "2": the buyer has to send the goods back, "3": the shop has to check them, "4": the
   * refund is pending, "5": refunded, "6": refused, "7": withdrawn.
   */
  orderState: string;
  /** "1": refund only, "2": the goods are returned as well. */
  type: '1' | '2';
  /** 1: the order was paid with money, 2: with points. */
  way: number | string;
  num: number | string;
  /** In yuan, or in points if the order was paid with points. */
  refundMoney: number | string;
  /** The code of the reason, see `refundReasons`. */
  refundWay: string;
  /** The buyer's explanation. */
  refundInstructions: string;
  createTime: string;
  /** The seller's reason for refusing. */
  beiZhu: string;
  /** The waybill number of the returned goods. */
  courierOrder: string;
  /** The receiver and address for returned goods; `receiptQu` is the district. */
  receiptName: string;
  receiptPhone: string;
  receiptQu?: string;
  receiptAddress: string;
  /** The id of the order's line, and the order's state before the application: both are sent back to withdraw it. */
  downId: number;
  originalState: number;
  /** The time that the seller has left to answer, in milliseconds. */
  time?: number | string | null;
  shopId: number;
  shopName: string;
  /** The goods of the order's line: a single record, in spite of the name. */
  porderGoodsEntityList: Pick<
    StorefrontOrderLine,
    'goodsImg' | 'goodsName' | 'goodsProperties' | 'goodsPrice'
  >;
}

/** How the state of an application is shown. */
interface RefundLook {
  text: string;
  tone: Tone;
}

/** By the codes of `orderState`, see `AfterSales`. */
const looks: Record<string, RefundLook> = {
  1: { text: '待商家审核中', tone: 'waiting' },
  2: { text: '待买家发货', tone: 'waiting' },
  3: { text: '待商家处理', tone: 'waiting' },
  4: { text: '待退款', tone: 'waiting' },
  5: { text: '退款成功', tone: 'done' },
  6: { text: '申请驳回', tone: 'refused' },
};
/** Withdrawn applications ("7") have no entry in `looks`: they are closed. */
export const refundLook = ({ orderState }: Pick<AfterSales, 'orderState'>): RefundLook =>
  looks[orderState] ?? { text: '已关闭', tone: 'ended' };

/** Whether the buyer can still withdraw the application: neither the goods nor the money are on their way. */
export const canWithdraw = ({ orderState }: Pick<AfterSales, 'orderState'>) =>
  ['1', '2'].includes(orderState);

export interface AfterSalesForm {
  imgs: string[];
  /** 1: refund only, 2: the goods are returned as well. */
  type: 1 | 2;
  /** The code of the reason, see `refundReasons`. */
  refundWay: number;
  refundMoney: number;
  num: number;
  /** The buyer's explanation. */
  refundInstructions: string;
  /** The id of the order's line, in spite of the name; `downId` in `AfterSales`. */
  goodsId: number;
  /** The phone number and name of the order's receiver. */
  phone: string;
  people: string;
}

export const applyForRefund = own<AfterSalesForm>('/afterSales/addAfterSales', {
  once: true,
  about: ({ goodsId }) => goodsId,
});

/** The user's applications, newest first. Some servers identify the user by the `token` in the body. */
export const afterSales = own<PageAsked & { token: string | null }, Found<AfterSales>>(
  '/afterSales/getAteAfterSales?page=:page&size=:size',
);

export const afterSalesDetails = own<{ id: number | string }, AfterSales>('/afterSales/getDetails?id=:id', {
  gone: '售后申请不存在',
});

/** Reports that the buyer has sent the goods back, with their waybill number: the shop has to check them (3). */
export const sendBack = own<{ id: number; orderState: 3; courierOrder: string }>(
  '/afterSales/updateAfterSales',
);

/** Withdraws an application. */
export const withdrawRefund =
  own<Pick<AfterSales, 'id' | 'downId' | 'originalState'>>('/afterSales/delAfterSales');
