import * as v from 'valibot';
import { goodsOf } from '../goods/goods';
import { emitOrderEvent } from '../orderEvents';
import { saleForbids, refundLines } from './orderPayment';
import {
  countSold,
  findOrder,
  linesOf,
  orderedGoods,
  ownOrder,
  pointsTaken,
  sendCodes,
  shareOfFirst,
  type LineRow,
  type OrderRow,
} from '../orderRecords';
import {
  restartAfterSales,
  finishIfPeriodIsOver,
  extendAfterSales,
  isAfterSalesOver,
  applyDeadlineOf,
  returnPieces,
} from './orderSteps';
import { deliveriesOf } from '../deliveries';
import { addParcel, hasSentParcel, receiveParcels, newWaybillNumber, type NewParcel } from './parcel';
import { activeRefundOf, closeReturned, returnableDeliveries, type RefundRow } from '../refundRecords';
import { notifyBuyerOfReturned, notifyBuyer } from './returned';
import { returnAddressFor, shopOf, type ReturnAddress } from '../goods/shops';
import { storeOf } from '../goods/store';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, run, transaction, update } from '../../base/database';
import { scheduleJob, onJob, timeUntilJob } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { settings } from '../../base/settings';
import { id, list, text, whole } from '../../base/shapes';
import { uploadedPath } from '../../base/upload';
import { phoneReg } from '@/resources/base/checks';
import { refundDoneText, refundPendingText } from '@/resources/mall/orders/order';
import { centsOf, centsText, minuteText, timeChange, timeOf } from '@/resources/base/format';
import type { GoodsType } from '@/resources/mall/goods/goods';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import {
  amountFault,
  applyForRefund,
  APPROVED,
  canWithdraw,
  causes,
  CLOSED,
  couriers,
  EXCHANGE,
  goodsStates,
  isWaybill,
  PENDING,
  REFUND_ONLY,
  REFUND_PICTURES,
  refundable,
  refundDetail,
  refundTypes,
  REFUSED,
  RETURN,
  sendBack,
  withdrawRefund,
  type RefundRecord,
  type RefundType,
} from '@/resources/mall/orders/refund';

// Buyers apply for a refund, a return or an exchange of a line, and the shop's office handles the application.
//
// Fields of an application (`RefundRow`): `is_send` is 1 once the buyer has sent the goods back, or if nothing has to
// be sent. `is_confirm` is 1 once the shop has the goods; in an exchange, once it has also given the buyer another
// piece. The buyer has `asked` for an amount, the office has approved the `price`, and `refunded` was paid back.

/**
 * The latest application for a line, as pages show it. Applications that the buyer has withdrawn are left out: they are
 * closed without a remark of the shop.
 */
export const lastRefundOf = (line: number) =>
  row<RefundRow>(
    `SELECT * FROM mall_refunds WHERE line = ? AND (status <> ${CLOSED} OR merchant_remark <> '') ORDER BY id DESC`,
    line,
  );

/**
 * Whether the buyer can apply for a refund of a line: it was sent and paid, isn't completely refunded, and the
 * after-sales period isn't over.
 */
export const canApplyForRefund = (
  { id, is_send, is_pay, is_sale, cancel_status }: OrderRow,
  { gone, num }: LineRow,
  type: GoodsType,
) => {
  const isOpen = is_send && is_pay && !is_sale && cancel_status !== 1;
  const hasPiecesLeft = gone < num;
  // Codes (`ecard`) can't be returned.
  return Boolean(isOpen && hasPiecesLeft && type !== 'ecard') && !saleForbids(id, 'returns');
};

const lineOfRefund = ({ order_id, line }: RefundRow) => linesOf(order_id).find(({ id }) => id === line)!;

/** Cents paid for a line, without its pieces that were refunded without an application (`gone`). */
const paidOf = ({ paid, gone_paid }: LineRow) => paid - gone_paid;

/** The share of a line that can still be returned; below 1 if only some of its deliveries can. */
function returnableShare(line: LineRow) {
  const { all, returnable } = returnableDeliveries(line);
  return all ? returnable / all : 1;
}
/** The most cents that can be refunded for a line. */
export const maxRefundOf = (line: LineRow) => Math.round(paidOf(line) * returnableShare(line));

/** The points that are returned with a refund of `price` cents: the same share of the points as of the money. */
function pointsFor(line: LineRow, price: number) {
  const [allPoints, paid] = [pointsTaken(line), paidOf(line)];
  const pointsOfRefundedPieces = shareOfFirst(line, allPoints, line.gone);
  const pointsLeft = allPoints - pointsOfRefundedPieces;
  return Math.round(pointsLeft * (paid ? price / paid : returnableShare(line)));
}

/** Tells the buyer where the money went, and how many points were returned. */
function refundedText(refund: RefundRow) {
  const { pay_type } = findOrder(refund.order_id)!;
  const points = pointsFor(lineOfRefund(refund), refund.price);
  return [refund.refunded && refundDoneText({ pay_type }), points && `${points}积分已退回`]
    .filter(Boolean)
    .join('，');
}

/** Tells the buyer how the goods get back to the shop: by post, with a rider, or by bringing them to the store. */
function returnHint({ order_id }: RefundRow) {
  const { send_type, store } = findOrder(order_id)!;
  if (send_type === 'express') return '商家收到商品后会尽快处理';
  if (send_type === 'city') return '骑手会联系您上门取回商品';
  return `请把商品带回${storeOf(store)?.name ?? '门店'}`;
}

/**
 * Whether the shop has received the goods of an exchange by post, and now has to send another piece.
 *
 * - Without a waybill number of the buyer, `is_send` is only set by `receiveReturn`: the shop has the goods.
 * - With a number, the parcel may still be on its way: the office notes its receipt when it sends the other piece.
 */
export const isAwaitingExchange = ({ order_id, type, is_send, is_confirm, express_no }: RefundRow) =>
  type === EXCHANGE && is_send && !is_confirm && !express_no && findOrder(order_id)!.send_type === 'express';

/** Until when the buyer has to send the goods back: "2026-12-24 08:05前"; empty if there is no limit. */
function sendBackDeadline({ id }: RefundRow) {
  const left = timeUntilJob(RETURN_LAPSES, id);
  return left ? `${minuteText(timeChange(Date.now() + left))}前` : '';
}

/** The status of an application, and its next step. */
export function stateOf(refund: RefundRow): [status_text: string, hint_text: string] {
  const { type, status, is_send, is_confirm, is_refund, merchant_remark } = refund;
  if (status === PENDING) return ['待商家审核', '商家会尽快处理，请耐心等待'];
  if (status === REFUSED) return ['商家已拒绝', merchant_remark];
  if (status === CLOSED) return [merchant_remark ? '已关闭' : '已撤销', merchant_remark];
  if (!is_send) {
    // The page has little room, so the year is left out.
    const until = sendBackDeadline(refund).slice('2026-'.length);
    return ['待寄回商品', `请${until && `在${until}`}寄回，并填写快递单号`];
  }
  if (is_refund) return ['退款成功', refundedText(refund)];
  if (type === EXCHANGE && is_confirm) return ['换货成功', '商家已为您更换商品'];
  if (isAwaitingExchange(refund)) return ['待商家发货', '商家已收到商品，会尽快寄出换货商品'];
  return type !== REFUND_ONLY && !is_confirm
    ? ['待商家收货', returnHint(refund)]
    : ['待退款', refundPendingText(findOrder(refund.order_id)!)];
}

/** An application as the app shows it. */
export function shownRefund(refund: RefundRow): RefundRecord {
  const order = findOrder(refund.order_id)!;
  const line = linesOf(order.id).find(({ id }) => id === refund.line)!;
  const goods_info = orderedGoods(line);
  const [status_text, hint] = stateOf(refund);
  const { id, type, status, is_send, is_confirm, is_refund, remark, mobile, merchant_remark } = refund;
  // If the application was refused or closed, the hint already has the shop's remark.
  const remarkText = status === APPROVED && merchant_remark && `商家留言：${merchant_remark}`;
  const hint_text = [hint, remarkText].filter(Boolean).join('。');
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
    // 1: a buyer who withdraws this application can't send another one.
    is_last: !isFirst(refund) && isAfterSalesOver(order.id) ? 1 : 0,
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
    send_type: sendCodes[order.send_type],
    refund_price: centsText(refund.asked),
    reality_refund_price: centsText(refund.refunded),
    ...(refund.back_to ? (JSON.parse(refund.back_to) as ReturnAddress) : returnAddressFor(order.mch)),
    refund_data: { goods_status: refund.goods_status, cause: refund.cause },
    pic_list: JSON.parse(refund.pic_list) as string[],
    goods_info,
    detail: [{ id: line.id, goods_info }],
  };
}

/** A line of the user's own order, with the order. */
function ownLine(user: AccountRow, id: number) {
  const line = row<LineRow>('SELECT * FROM mall_order_lines WHERE id = ?', id);
  return { order: ownOrder(user, line?.order_id ?? 0), line: line! };
}

/** Refuses an application for a line that can't be returned now, or already has an application. */
function refuseUnlessRefundable({ order, line }: ReturnType<typeof ownLine>) {
  if (activeRefundOf(line.id)) throw new Refusal('该商品已申请过售后');
  if (canApplyForRefund(order, line, goodsOf(line.goods).type)) return;
  const isPartlyDelivered = !order.is_send && deliveriesOf(order.id).some(({ is_send }) => is_send);
  throw new Refusal(
    isPartlyDelivered ? '还有几期没送。收到的有问题，请联系在线客服' : '该商品现在不能申请售后',
  );
}

const byId = v.object({ id: id() });

// What the form for an application shows: the line, and how much can be refunded.
answer(refundable, byId, ({ asked, user }) => {
  const found = ownLine(user, asked.id);
  const is_show_apply_refund = !activeRefundOf(found.line.id);
  if (is_show_apply_refund) refuseUnlessRefundable(found);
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
      refund_price_text: centsText(maxRefundOf(found.line)),
      refund_points: pointsFor(found.line, maxRefundOf(found.line)),
      goods_status_list: goodsStates,
      cause_list: causes,
    },
  };
});

const mobile = v.pipe(
  text(20),
  v.check((value) => !value || phoneReg(value), '联系方式有误，请填写手机号'),
);
/** Fields that an application for a refund and a request to cancel an order have in common. */
export const applicationFields = {
  id: id(),
  remark: text(200),
  mobile,
  pic_list: list(text(), REFUND_PICTURES),
};
/** The paths of the buyer's pictures. Only those uploaded to this server are kept. */
export const uploadedPaths = (pictures: string[]) =>
  pictures.flatMap((picture) => uploadedPath(picture) ?? []);

const applicationForm = v.object({
  ...applicationFields,
  /** From `RETURN` (1) to `REFUND_ONLY` (3); `EXCHANGE` is 2. */
  type: whole('请选择售后类型', RETURN, REFUND_ONLY),
  goods_status: text(20),
  cause: text(100, '请填写原因'),
  refund_price: text(12),
});

answer(applyForRefund, applicationForm, ({ asked: { id: lineId, refund_price, ...asked }, user }) =>
  transaction(() => {
    const found = ownLine(user, lineId);
    refuseUnlessRefundable(found);
    const type = asked.type as RefundType;
    if (type !== EXCHANGE && !causes.includes(asked.cause)) throw new Refusal('请选择退款原因');
    if (type === REFUND_ONLY && !goodsStates.includes(asked.goods_status))
      throw new Refusal('请选择货物状态');
    const maxCents = maxRefundOf(found.line);
    // Goods that were paid with points alone have no amount, but their points can be returned.
    if (type !== EXCHANGE && !maxCents && !pointsFor(found.line, 0))
      throw new Refusal('该商品没有可退的金额，请选择换货');
    const fault = type !== EXCHANGE && amountFault(refund_price, centsText(maxCents));
    if (fault) throw new Refusal(fault);
    const price = type === EXCHANGE ? 0 : centsOf(refund_price);
    const refund = insert('mall_refunds', {
      order_id: found.order.id,
      line: lineId,
      type,
      cause: asked.cause,
      asked: price,
      price,
      goods_status: type === REFUND_ONLY ? asked.goods_status : '',
      remark: asked.remark,
      mobile: asked.mobile,
      pic_list: JSON.stringify(uploadedPaths(asked.pic_list)),
      asked_at: timeChange(Date.now()),
    });
    // 'refund': the shop has to act on the application. The event 'refunded' comes once money was paid back.
    emitOrderEvent('refund', found.order.id, refund);
    return { id: refund };
  }),
);

export const findRefund = (id: number) => row<RefundRow>('SELECT * FROM mall_refunds WHERE id = ?', id);

function ownRefund(user: AccountRow, id: number) {
  const refund = findRefund(id);
  if (findOrder(refund?.order_id ?? 0)?.account !== user.id) throw new Refusal('售后申请不存在', 404);
  return refund!;
}

answer(refundDetail, byId, ({ asked, user }) => ({ detail: shownRefund(ownRefund(user, asked.id)) }));

/** Changes an open application if it meets a condition in SQL; answers whether it did. */
const updateIf = (id: number, condition: string, changes: Partial<RefundRow>) =>
  update('mall_refunds', { ...changes }, `id = ? AND ended = 0 AND ${condition}`, id) > 0;

const PENDING_SQL = `status = ${PENDING}`;
const TO_SEND_BACK_SQL = `status = ${APPROVED} AND is_send = 0`;

/** Whether this is the first application for its line. */
const isFirst = ({ line, id }: RefundRow) =>
  !row('SELECT 1 FROM mall_refunds WHERE line = ? AND id < ?', line, id);

/** Closes an application without refund or exchange, if it meets a condition in SQL; answers whether it did. */
function closeWithoutRefund(
  id: number,
  condition: string,
  status: typeof REFUSED | typeof CLOSED,
  merchant_remark = '',
) {
  const refund = findRefund(id);
  if (!refund || !updateIf(id, condition, { status, ended: 1, merchant_remark })) return false;
  const wasReturnApproved = refund.type !== REFUND_ONLY && refund.status === APPROVED;
  // The first application for a line halts the after-sales period, which is now extended by that time. Later ones
  // don't: else an order could be kept open for ever.
  if (isFirst(refund)) extendAfterSales(refund.order_id, timeOf(refund.asked_at));
  // The shop may already have the goods, and must not keep the money, too. So the buyer can apply again for at least a
  // day, which `extendAfterSales` always leaves.
  else if (wasReturnApproved) extendAfterSales(refund.order_id, Date.now());
  // The after-sales period may have run out meanwhile: then this finishes the order.
  else finishIfPeriodIsOver(refund.order_id);
  return true;
}

answer(withdrawRefund, byId, ({ asked: { id }, user }) =>
  transaction(() => {
    const refund = ownRefund(user, id);
    if (canWithdraw(refund) && closeWithoutRefund(id, PENDING_SQL, CLOSED)) return;
    // The application may be withdrawn already, by a request whose answer was lost: a repeated one isn't refused.
    if (refund.status !== CLOSED) throw new Refusal('商家已处理，无法撤销');
  }),
);

answer(couriers, () => ({ list: courierCompanies.map((name) => ({ name })) }));

const returnParcel = v.object({
  id: id(),
  express: text(40, '请选择快递公司'),
  express_no: v.pipe(text(40, '请填写快递单号'), v.check(isWaybill, '快递单号有误')),
});
// The buyer has sent the goods back, and enters the number of the parcel.
answer(sendBack, returnParcel, ({ asked: { id, express, express_no }, user }) =>
  transaction(() => {
    const { order_id, express_no: storedNumber } = ownRefund(user, id);
    if (!courierCompanies.includes(express)) throw new Refusal('请选择快递公司');
    // Buyers easily enter the number of the parcel in which the goods came, as its label is still on the box.
    if (hasSentParcel(order_id, express_no)) throw new Refusal('这是商品寄来时的单号，请填写您寄回的单号');
    if (!updateIf(id, TO_SEND_BACK_SQL, { is_send: 1, express, express_no })) {
      // The number may be stored already, by a request whose answer was lost: a repeated one isn't refused.
      if (storedNumber === express_no) return;
      throw new Refusal('该申请现在不能填写快递单号');
    }
    // `back`: the parcel goes to the shop. So it delivers no lines of the order (`[]`).
    addParcel(order_id, [], { refund: id, express, express_no, back: 1 });
    emitOrderEvent('refund', order_id, id);
  }),
);

/** Tells the buyer how their application stands, with a link to it. The text `how` follows the name of the goods. */
function notifyApplicant(refund: RefundRow, how: string) {
  const { id, order_id } = refund;
  const { name } = orderedGoods(lineOfRefund(refund));
  notifyBuyer(order_id, how, `/pages/order/refund-detail/refund-detail?id=${id}`, name);
}

// The office's steps follow. Each answers whether it was still to be done: another clerk, or the simulated office, may
// have done it before.
//
// - An application: `approveRefund` or `refuseRefund`; `cancelRefund` ends an approved one.
// - Then `payRefund` for a refund only, or `receiveReturn` and `payRefund` for a return.
// - For an exchange `exchangePiece`. If the buyer has entered no waybill number, `receiveReturn` can come before it.

/**
 * Approves an application. Goods that came by post are sent back to the office's return address with the id `address`;
 * 0 is the first one.
 */
export const approveRefund = (id: number, { address = 0, merchant_remark = '' } = {}) =>
  transaction(() => {
    const { order_id, type } = findRefund(id)!;
    const { send_type, mch } = findOrder(order_id)!;
    const isToSendBack = type !== REFUND_ONLY && send_type === 'express';
    const back_to = isToSendBack ? JSON.stringify(returnAddressFor(mch, address)) : '';
    const changes = { status: APPROVED, is_send: isToSendBack ? 0 : 1, back_to, merchant_remark } as const;
    if (!updateIf(id, PENDING_SQL, changes)) return false;
    if (isToSendBack) scheduleJob(settings.afterSales, RETURN_LAPSES, id);
    else emitOrderEvent('refund', order_id, id);
    // For a refund without a return, the buyer is only told when the money comes.
    if (type !== REFUND_ONLY) notifyOfApproval(findRefund(id)!);
    return true;
  });

/** Tells the buyer that a return or an exchange was approved, and what to do next. */
function notifyOfApproval(refund: RefundRow) {
  const { type, is_send, merchant_remark } = refund;
  const nextStep = is_send ? returnHint(refund) : `请在${sendBackDeadline(refund)}寄回商品，并填写快递单号`;
  const remark = merchant_remark && `。商家留言：${merchant_remark}`;
  notifyApplicant(refund, `的${type === EXCHANGE ? '换货' : '退货'}申请已通过，${nextStep}${remark}`);
}

/** Closes an application, and tells the buyer why, and until when they can apply again. */
function closeAndNotify(id: number, condition: string, status: typeof REFUSED | typeof CLOSED, why: string) {
  if (!closeWithoutRefund(id, condition, status, why)) return false;
  const refund = findRefund(id)!;
  const deadline = applyDeadlineOf(refund.order_id);
  const applyAgainHint = deadline && `。${deadline}前可以再次申请`;
  notifyApplicant(refund, `的售后申请${status === REFUSED ? '被拒绝' : '已关闭'}（${why}）${applyAgainHint}`);
  return true;
}

/** Closes an approved return after a while if the buyer doesn't send the goods back. */
const RETURN_LAPSES = 'mall return lapses';
onJob(
  RETURN_LAPSES,
  (id) => void closeAndNotify(Number(id), TO_SEND_BACK_SQL, CLOSED, '没有在期限内寄回商品并填写快递单号'),
);

export const refuseRefund = (id: number, why: string) =>
  transaction(() => closeAndNotify(id, PENDING_SQL, REFUSED, why));

/** Closes an approved application, for example because the buyer has sent back nothing, or other goods. */
export const cancelRefund = (id: number, why: string) =>
  transaction(() => closeAndNotify(id, `status = ${APPROVED}`, CLOSED, why));

const SENT_BACK_SQL = `status = ${APPROVED} AND is_send = 1 AND is_confirm = 0`;

/**
 * Notes that the office has received returned goods, whether or not the buyer has entered the number of the parcel.
 * After that the office refunds the money (`payRefund`) or sends another piece (`exchangePiece`).
 */
export const receiveReturn = (id: number) =>
  transaction(() => {
    const { order_id } = findRefund(id)!;
    const returnToReceiveSql = `type = ${RETURN} AND status = ${APPROVED} AND is_confirm = 0`;
    const exchangeToReceiveSql = `type = ${EXCHANGE} AND ${TO_SEND_BACK_SQL}`;
    const hasChanged =
      updateIf(id, returnToReceiveSql, { is_send: 1, is_confirm: 1 }) ||
      updateIf(id, exchangeToReceiveSql, { is_send: 1 });
    if (!hasChanged) return false;
    receiveParcels(order_id, id);
    emitOrderEvent('refund', order_id, id);
    return true;
  });

/**
 * Notes that the office has received goods to be exchanged, and has given the buyer another piece. `parcel` has the new
 * piece if the order was sent by post.
 */
export const exchangePiece = (id: number, parcel: NewParcel = {}) =>
  transaction(() => {
    const { order_id } = findRefund(id)!;
    const { express = '', express_no = '', content = '' } = parcel;
    const sent = { merchant_express: express, merchant_express_no: express_no };
    const changes = { is_confirm: 1, ended: 1, ...sent, merchant_express_content: content } as const;
    if (!updateIf(id, `type = ${EXCHANGE} AND ${SENT_BACK_SQL}`, changes)) return false;
    receiveParcels(order_id, id);
    if (express_no || content) addParcel(order_id, [], { refund: id, ...parcel });
    restartAfterSales(order_id);
    return true;
  });

/**
 * Refunds `price` cents for an approved application, after the office has received any goods to be returned. The caller
 * has checked that this isn't more than `maxRefundOf` the line.
 */
export const payRefund = (id: number, price = findRefund(id)!.price, merchant_remark = '') =>
  transaction(() => {
    const toPaySql = `status = ${APPROVED} AND (
      type = ${REFUND_ONLY} OR (type = ${RETURN} AND is_confirm = 1)
    )`;
    // An earlier remark stays if there is no new one.
    const remark = merchant_remark && { merchant_remark };
    if (!updateIf(id, toPaySql, { is_refund: 1, ended: 1, price, ...remark })) return false;
    const refund = findRefund(id)!;
    returnMoney(refund, findOrder(refund.order_id)!);
    // Finishes the order if its after-sales period has run out meanwhile.
    finishIfPeriodIsOver(refund.order_id);
    return true;
  });

/**
 * Takes the office's remaining steps for an approved application: exchanges the piece, or receives the goods and
 * refunds the money. Does nothing until the buyer has sent the goods back.
 */
export const completeRefund = (id: number) =>
  transaction(() => {
    const { type, order_id, is_send } = findRefund(id)!;
    if (!is_send) return;
    const isByPost = findOrder(order_id)!.send_type === 'express';
    if (type === EXCHANGE)
      exchangePiece(id, isByPost ? { express: courierCompanies[0]!, express_no: newWaybillNumber() } : {});
    else {
      receiveReturn(id);
      payRefund(id);
    }
  });

/**
 * The number of pieces returned: applications don't tell it, so it follows from the cents that the buyer `asked` for.
 * The `price` that is refunded wouldn't do, as the office may have lowered it.
 */
function piecesFor(line: LineRow, asked: number) {
  const [pieces, mostCents] = [line.num - line.gone, maxRefundOf(line)];
  return mostCents ? Math.max(1, Math.round((pieces * asked) / mostCents)) : pieces;
}

/** Refunds the money and points of an application; the freight isn't refunded. */
function returnMoney(refund: RefundRow, order: OrderRow) {
  const { id, type, asked, price, cause } = refund;
  const line = lineOfRefund(refund);
  const paid = paidOf(line);
  const refundedShare = paid ? price / paid : returnableShare(line);
  const points = pointsFor(line, price);
  if (points) mallPoints.change(order.account, points, '商城订单退款退回', `order ${order.id}`);
  // `deducted`: what the buyer has lost of the refund, for rewards of the purchase that are spent already. `cents`: all
  // that the buyer gets, with the `refunded` part of the price.
  const { refunded, cents, deducted } = refundLines(order, [line], price, `refund ${id}`, refundedShare);
  const pieces = type === RETURN ? piecesFor(line, asked) : 0;
  run('UPDATE mall_refunds SET refunded = ?, pieces = ? WHERE id = ?', refunded, pieces, id);
  if (pieces) {
    returnPieces(line, pieces);
    countSold(line, -pieces);
  }
  // Marks the order as returned if all of its goods or all of its money went back.
  closeReturned(order.id);
  emitOrderEvent('refunded', order.id);
  notifyBuyerOfReturned(
    order.id,
    `退款成功（${cause}）`,
    { cents, points, deducted },
    orderedGoods(line).name,
  );
}
