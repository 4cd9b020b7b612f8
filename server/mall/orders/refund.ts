import * as v from 'valibot';
import { goodsOf } from '../goods/goods';
import { tell } from '../orderEvents';
import { isWithout, payBack } from './orderPayment';
import {
  countSold,
  findOrder,
  linesOf,
  orderedGoods,
  orderOf,
  partOf,
  type LineRow,
  type OrderRow,
} from '../orderRecords';
import { beginAnew, finishInTime, goOn, isTimeOver, lastToAsk, returnPieces } from './orderSteps';
import { deliveriesOf } from '../deliveries';
import { addParcel, hasBrought, receiveParcels, waybill, type NewParcel } from './parcel';
import { closeReturned, refundOf, returnableOf, type RefundRow } from '../refundRecords';
import { tellBuyer, tellHow } from './returned';
import { returnAddressFor, shopOf, type BackTo } from '../goods/shops';
import { storeOf } from '../goods/store';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, run, transaction, update } from '../../base/database';
import { dueIn, onDue, timeUntil } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { settings } from '../../base/settings';
import { id, list, text, whole } from '../../base/shapes';
import { uploadedPath } from '../../base/upload';
import { phoneReg } from '@/resources/base/checks';
import { backText, toComeBackText } from '@/resources/mall/orders/order';
import { centsOf, centsText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import type { GoodsType } from '@/resources/mall/goods/goods';
import { companies } from '@/resources/mall/orders/parcel';
import {
  amountFault,
  applyForRefund,
  canWithdraw,
  causes,
  couriers,
  goodsStates,
  isWaybill,
  refundable,
  refundDetail,
  REFUND_PICTURES,
  refundTypes,
  sendBack,
  withdrawRefund,
  type RefundRecord,
  type RefundType,
} from '@/resources/mall/orders/refund';

/** What pages say of a line: how the last application stands that its buyer hasn't withdrawn. */
export const lastRefundOf = (line: number) =>
  row<RefundRow>(
    `SELECT * FROM mall_refunds WHERE line = ? AND (status <> 4 OR merchant_remark <> '') ORDER BY id DESC`,
    line,
  );

/**
 * Something can be asked back of what has come: of what was paid at the door once it is paid, and not of what was never
 * sent, as it has gone back.
 */
export const canApply = (
  { id, is_send, is_pay, is_sale, cancel_status }: OrderRow,
  { gone, num }: LineRow,
  type: GoodsType,
) =>
  Boolean(is_send && is_pay && !is_sale && cancel_status !== 1 && gone < num && type !== 'ecard') &&
  !isWithout(id, 'returns');

const lineOfRefund = ({ order_id, line }: RefundRow) => linesOf(order_id).find(({ id }) => id === line)!;

/** What is still paid for a line. */
const paidOf = ({ paid, gone_paid }: LineRow) => paid - gone_paid;

/** The part of that for which something can still be asked back. */
function shareOf(line: LineRow) {
  const { all, some } = returnableOf(line);
  return all ? some / all : 1;
}
export const mostFor = (line: LineRow) => Math.round(paidOf(line) * shareOf(line));

/** The points that somebody gets back with so much of the money. */
function pointsFor(line: LineRow, price: number) {
  const [all, paid] = [line.points + line.integral, paidOf(line)];
  return Math.round((all - partOf(line, all, line.gone)) * (paid ? price / paid : shareOf(line)));
}

function whatCameBack(refund: RefundRow) {
  const { pay_type } = findOrder(refund.order_id)!;
  const points = pointsFor(lineOfRefund(refund), refund.price);
  return [refund.refunded && backText({ pay_type }), points && `${points}积分已退回`]
    .filter(Boolean)
    .join('，');
}

/** What wasn't sent isn't sent back. */
function howItGoesBack({ order_id }: RefundRow) {
  const { send_type, store } = findOrder(order_id)!;
  if (send_type === 'express') return '商家收到商品后会尽快处理';
  if (send_type === 'city') return '骑手会联系您上门取回商品';
  return `请把商品带回${storeOf(store)?.name ?? '门店'}`;
}

/** The office has what is to be exchanged, though its buyer hasn't said by which parcel. */
export const isTakenIn = ({ order_id, type, is_send, is_confirm, express_no }: RefundRow) =>
  type === 2 && is_send && !is_confirm && !express_no && findOrder(order_id)!.send_type === 'express';

/** Until when the goods have to be on their way back: "2026-12-24 08:05前"; empty where that never ends. */
function untilSent({ id }: RefundRow) {
  const left = timeUntil(LAPSES, id);
  return left ? `${minuteText(timeChange(Date.now() + left))}前` : '';
}

/** How an application stands, and what comes next. */
export function stateOf(refund: RefundRow): [status_text: string, hint_text: string] {
  const { type, status, is_send, is_confirm, is_refund, merchant_remark } = refund;
  if (status === 1) return ['待商家审核', '商家会尽快处理，请耐心等待'];
  if (status === 3) return ['商家已拒绝', merchant_remark];
  if (status === 4) return [merchant_remark ? '已关闭' : '已撤销', merchant_remark];
  if (!is_send) {
    // There is room for two short lines.
    const until = untilSent(refund).slice('2026-'.length);
    return ['待寄回商品', `请${until && `在${until}`}寄回，并填写快递单号`];
  }
  if (is_refund) return ['退款成功', whatCameBack(refund)];
  if (type === 2 && is_confirm) return ['换货成功', '商家已为您更换商品'];
  if (isTakenIn(refund)) return ['待商家发货', '商家已收到商品，会尽快寄出换货商品'];
  return type !== 3 && !is_confirm
    ? ['待商家收货', howItGoesBack(refund)]
    : ['待退款', toComeBackText(findOrder(refund.order_id)!)];
}

export function shownRefund(refund: RefundRow): RefundRecord {
  const order = findOrder(refund.order_id)!;
  const line = linesOf(order.id).find(({ id }) => id === refund.line)!;
  const goods_info = orderedGoods(line);
  const [status_text, hint] = stateOf(refund);
  const { id, type, status, is_send, is_confirm, is_refund, remark, mobile, merchant_remark } = refund;
  // Why it was refused, or has ended, is the hint already.
  const words = status === 2 && merchant_remark && `商家留言：${merchant_remark}`;
  const hint_text = [hint, words].filter(Boolean).join('。');
  return {
    id,
    type,
    status,
    is_send,
    is_confirm,
    is_refund,
    remark,
    mobile,
    merchant_remark,
    is_last: !isFirst(refund) && isTimeOver(order.id) ? 1 : 0,
    order_id: order.id,
    order_no: order.no,
    sign: order.sign,
    is_pay: order.is_pay,
    status_text,
    hint_text,
    refund_type_text: refundTypes[type],
    platform: shopOf(order.mch).name,
    express: refund.express,
    express_no: refund.express_no,
    customer_name: '',
    merchant_express: refund.merchant_express,
    merchant_express_no: refund.merchant_express_no,
    merchant_express_content: refund.merchant_express_content,
    send_type: ({ express: 0, '': 0, offline: 1, city: 2 } as const)[order.send_type],
    refund_price: centsText(refund.asked),
    reality_refund_price: centsText(refund.refunded),
    ...(refund.back_to ? (JSON.parse(refund.back_to) as BackTo) : returnAddressFor(order.mch)),
    refund_data: { goods_status: refund.goods_status, cause: refund.cause },
    pic_list: JSON.parse(refund.pic_list) as string[],
    goods_info,
    detail: [{ id: line.id, goods_info }],
  };
}

/** A line of one's own, with its order. */
function lineOf(user: AccountRow, id: number) {
  const line = row<LineRow>('SELECT * FROM mall_order_lines WHERE id = ?', id);
  return { order: orderOf(user, line?.order_id ?? 0), line: line! };
}

function refuseUnless({ order, line }: ReturnType<typeof lineOf>) {
  if (refundOf(line.id)) throw new Refusal('该商品已申请过售后');
  if (canApply(order, line, goodsOf(line.goods).type)) return;
  const isComing = !order.is_send && deliveriesOf(order.id).some(({ is_send }) => is_send);
  throw new Refusal(isComing ? '还有几期没送。收到的有问题，请联系在线客服' : '该商品现在不能申请售后');
}

const one = v.object({ id: id() });

answer(refundable, one, ({ asked, user }) => {
  const found = lineOf(user, asked.id);
  const is_show_apply_refund = !refundOf(found.line.id);
  if (is_show_apply_refund) refuseUnless(found);
  const refund = lastRefundOf(found.line.id);
  const goods_info = orderedGoods(found.line);
  return {
    detail: {
      is_show_apply_refund,
      ...(refund && { refund: { id: refund.id, status_text: stateOf(refund)[0] } }),
      id: found.line.id,
      goods_info,
      page_url: goods_info.page_url,
      plugin_data: {},
      refund_price_text: centsText(mostFor(found.line)),
      refund_points: pointsFor(found.line, mostFor(found.line)),
      goods_status_list: goodsStates,
      cause_list: causes,
    },
  };
});

const mobile = v.pipe(
  text(20),
  v.check((said) => !said || phoneReg(said), '联系方式有误，请填写手机号'),
);
/** What can be said besides why something is to come back. */
export const explanation = { id: id(), remark: text(200), mobile, pic_list: list(text(), REFUND_PICTURES) };
export const kept = (pictures: string[]) => pictures.flatMap((picture) => uploadedPath(picture) ?? []);

const form = v.object({
  ...explanation,
  type: whole('请选择售后类型', 1, 3),
  goods_status: text(20),
  cause: text(100, '请填写原因'),
  refund_price: text(12),
});

answer(applyForRefund, form, ({ asked: { id: of, refund_price, ...asked }, user }) =>
  transaction(() => {
    const found = lineOf(user, of);
    refuseUnless(found);
    const type = asked.type as RefundType;
    if (type !== 2 && !causes.includes(asked.cause)) throw new Refusal('请选择退款原因');
    if (type === 3 && !goodsStates.includes(asked.goods_status)) throw new Refusal('请选择货物状态');
    const most = mostFor(found.line);
    if (type !== 2 && !most && !pointsFor(found.line, 0))
      throw new Refusal('该商品没有可退的金额，请选择换货');
    const fault = type !== 2 && amountFault(refund_price, centsText(most));
    if (fault) throw new Refusal(fault);
    const price = type === 2 ? 0 : centsOf(refund_price);
    const refund = insert('mall_refunds', {
      order_id: found.order.id,
      line: of,
      type,
      cause: asked.cause,
      asked: price,
      price,
      goods_status: type === 3 ? asked.goods_status : '',
      remark: asked.remark,
      mobile: asked.mobile,
      pic_list: JSON.stringify(kept(asked.pic_list)),
      asked_at: timeChange(Date.now()),
    });
    tell('refund', found.order.id, refund);
    return { id: refund };
  }),
);

export const findRefund = (id: number) => row<RefundRow>('SELECT * FROM mall_refunds WHERE id = ?', id);

function ownRefund(user: AccountRow, id: number) {
  const refund = findRefund(id);
  if (findOrder(refund?.order_id ?? 0)?.account !== user.id) throw new Refusal('售后申请不存在', 404);
  return refund!;
}

answer(refundDetail, one, ({ asked, user }) => ({ detail: shownRefund(ownRefund(user, asked.id)) }));

/** Moves an application on, if it still stands where the step begins. */
const move = (id: number, from: string, changes: Partial<RefundRow>) =>
  update('mall_refunds', { ...changes }, `id = ? AND ended = 0 AND ${from}`, id) > 0;

const waits = 'status = 1';
const comesBack = 'status = 2 AND is_send = 0';

/** Whether nothing was asked back for its line before. */
const isFirst = ({ line, id }: RefundRow) =>
  !row('SELECT 1 FROM mall_refunds WHERE line = ? AND id < ?', line, id);

/**
 * Ends an application without money or another piece. Each line's first one has taken nothing of the time in which one can
 * ask; with all others nobody keeps an order open for ever. Where goods were to come back, they may be there or on their way:
 * their buyer can ask again all the same, or the shop would have them, and the money.
 */
function end(id: number, from: string, status: 3 | 4, merchant_remark = '') {
  if (!move(id, from, { status, ended: 1, merchant_remark })) return false;
  const refund = findRefund(id)!;
  const wasAgreed = refund.type !== 3 && from !== waits;
  if (isFirst(refund)) goOn(refund.order_id, timeOf(refund.asked_at));
  else if (wasAgreed) goOn(refund.order_id, Date.now());
  else finishInTime(refund.order_id);
  return true;
}

answer(withdrawRefund, one, ({ asked: { id }, user }) =>
  transaction(() => {
    const refund = ownRefund(user, id);
    if (canWithdraw(refund) && end(id, waits, 4)) return;
    if (refund.status !== 4) throw new Refusal('商家已处理，无法撤销');
  }),
);

answer(couriers, () => ({ list: companies.map((name) => ({ name })) }));

const parcel = v.object({
  id: id(),
  express: text(40, '请选择快递公司'),
  express_no: v.pipe(text(40, '请填写快递单号'), v.check(isWaybill, '快递单号有误')),
});
answer(sendBack, parcel, ({ asked: { id, express, express_no }, user }) =>
  transaction(() => {
    const { order_id, express_no: known } = ownRefund(user, id);
    if (!companies.includes(express)) throw new Refusal('请选择快递公司');
    // An easy slip: the old label is on the same box, also of a piece that came in exchange.
    if (hasBrought(order_id, express_no)) throw new Refusal('这是商品寄来时的单号，请填写您寄回的单号');
    if (!move(id, comesBack, { is_send: 1, express, express_no })) {
      // Whoever sends it again may not have heard that it has come through.
      if (known === express_no) return;
      throw new Refusal('该申请现在不能填写快递单号');
    }
    addParcel(order_id, [], { refund: id, express, express_no, back: 1 });
    tell('refund', order_id, id);
  }),
);

/** Tells whoever has asked what has become of that, with the way to it. */
function tellAsker({ id, order_id, line: of }: RefundRow, how: string) {
  const line = linesOf(order_id).find((one) => one.id === of)!;
  tellHow(order_id, how, `/pages/order/refund-detail/refund-detail?id=${id}`, orderedGoods(line).name);
}

/**
 * The office's steps. Each answers whether it was its turn: another person may have taken it before, or the simulated
 * office.
 */

/** Agrees to it: what came by post goes back to an address of the office. Nothing is sent back that wasn't sent. */
export const agreeToRefund = (id: number, { address = 0, merchant_remark = '' } = {}) =>
  transaction(() => {
    const { order_id, type } = findRefund(id)!;
    const { send_type, mch } = findOrder(order_id)!;
    const isSent = type !== 3 && send_type === 'express';
    const back_to = isSent ? JSON.stringify(returnAddressFor(mch, address)) : '';
    if (!move(id, waits, { status: 2, is_send: isSent ? 0 : 1, back_to, merchant_remark })) return false;
    if (isSent) dueIn(settings.afterSales, LAPSES, id);
    else tell('refund', order_id, id);
    // Of money alone they hear when it comes.
    if (type !== 3) tellAgreed(findRefund(id)!);
    return true;
  });

function tellAgreed(refund: RefundRow) {
  const { type, is_send, merchant_remark } = refund;
  const goes = is_send ? howItGoesBack(refund) : `请在${untilSent(refund)}寄回商品，并填写快递单号`;
  const said = merchant_remark && `。商家留言：${merchant_remark}`;
  tellAsker(refund, `的${type === 2 ? '换货' : '退货'}申请已通过，${goes}${said}`);
}

/** Ends it for its buyer, who hears why, and until when they can ask again. */
function endForBuyer(id: number, from: string, status: 3 | 4, why: string) {
  if (!end(id, from, status, why)) return false;
  const refund = findRefund(id)!;
  const last = lastToAsk(refund.order_id);
  const again = last && `。${last}前可以再次申请`;
  tellAsker(refund, `的售后申请${status === 3 ? '被拒绝' : '已关闭'}（${why}）${again}`);
  return true;
}

/** What was agreed to doesn't keep an order open for ever. */
const LAPSES = 'mall return lapses';
onDue(LAPSES, (id) => void endForBuyer(Number(id), comesBack, 4, '没有在期限内寄回商品并填写快递单号'));

export const refuseRefund = (id: number, why: string) => transaction(() => endForBuyer(id, waits, 3, why));

/** Nothing came back of what was agreed to, or something else. */
export const cancelRefund = (id: number, why: string) =>
  transaction(() => endForBuyer(id, 'status = 2', 4, why));

const isBack = 'status = 2 AND is_send = 1 AND is_confirm = 0';

/**
 * The office has what came back, whether or not its buyer has said by which parcel. The money follows; another piece is
 * sent by `exchangePiece`.
 */
export const receiveReturn = (id: number) =>
  transaction(() => {
    const { order_id } = findRefund(id)!;
    const isThere =
      move(id, 'type = 1 AND status = 2 AND is_confirm = 0', { is_send: 1, is_confirm: 1 }) ||
      move(id, `type = 2 AND ${comesBack}`, { is_send: 1 });
    if (!isThere) return false;
    receiveParcels(order_id, id);
    tell('refund', order_id, id);
    return true;
  });

/** The office has what is to be exchanged, and gives another piece for it: in a parcel, where the first one came so. */
export const exchangePiece = (id: number, parcel: NewParcel = {}) =>
  transaction(() => {
    const { order_id } = findRefund(id)!;
    const { express = '', express_no = '', content = '' } = parcel;
    const sent = { merchant_express: express, merchant_express_no: express_no };
    const changes = { is_confirm: 1, ended: 1, ...sent, merchant_express_content: content } as const;
    if (!move(id, `type = 2 AND ${isBack}`, changes)) return false;
    receiveParcels(order_id, id);
    if (express_no || content) addParcel(order_id, [], { refund: id, ...parcel });
    beginAnew(order_id);
    return true;
  });

/** The money goes back, once the office has the goods that belong to it; in cents. */
export const payRefund = (id: number, price = findRefund(id)!.price, merchant_remark = '') =>
  transaction(() => {
    const from = 'status = 2 AND (type = 3 OR (type = 1 AND is_confirm = 1))';
    const said = merchant_remark && { merchant_remark };
    if (!move(id, from, { is_refund: 1, ended: 1, price, ...said })) return false;
    const refund = findRefund(id)!;
    returnMoney(refund, findOrder(refund.order_id)!);
    finishInTime(refund.order_id);
    return true;
  });

/** All that is left to do for what was agreed to, once it is the office's turn. */
export const endRefund = (id: number) =>
  transaction(() => {
    const { type, order_id, is_send } = findRefund(id)!;
    if (!is_send) return;
    const isSent = findOrder(order_id)!.send_type === 'express';
    if (type === 2) exchangePiece(id, isSent ? { express: companies[0]!, express_no: waybill() } : {});
    else {
      receiveReturn(id);
      payRefund(id);
    }
  });

/** Nobody says how many pieces come back: as many as money was asked for, whatever the shop has made of that. */
function piecesFor(line: LineRow, asked: number) {
  const [all, most] = [line.num - line.gone, mostFor(line)];
  return most ? Math.max(1, Math.round((all * asked) / most)) : all;
}

/** The line's share of the money and of the points goes back, each as it came; the freight stays. */
function returnMoney({ id, line: of, type, asked, price, cause }: RefundRow, order: OrderRow) {
  const line = linesOf(order.id).find((one) => one.id === of)!;
  const paid = paidOf(line);
  const part = paid ? price / paid : shareOf(line);
  const points = pointsFor(line, price);
  if (points) mallPoints.change(order.account, points, '商城订单退款退回', `order ${order.id}`);
  const { refunded, cents, kept } = payBack(order, [line], price, `refund ${id}`, part);
  const pieces = type === 1 ? piecesFor(line, asked) : 0;
  run('UPDATE mall_refunds SET refunded = ?, pieces = ? WHERE id = ?', refunded, pieces, id);
  if (pieces) {
    returnPieces(line, pieces);
    countSold(line, -pieces);
  }
  closeReturned(order.id);
  tell('refunded', order.id);
  tellBuyer(order.id, `退款成功（${cause}）`, { cents, points, kept }, orderedGoods(line).name);
}
