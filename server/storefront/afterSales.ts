import * as v from 'valibot';
import { returnCouponAfterLast } from './coupon';
import { returnedFor } from './exchange';
import { shops } from './goods';
import {
  findOrder,
  findLine,
  isForPoints,
  linesOf,
  markRefund,
  nameOf,
  ownOrder,
  paidFor,
  refundStates,
} from './orderRecords';
import { orderSeeds, WITH_RETURN } from './orderSeeds';
import { returnPieces } from './pieces';
import type { AccountRow } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { pageOf } from '../base/paging';
import { refund } from '../base/payments';
import { settings } from '../base/settings';
import { id, list, sizedPaging, text, unread, whole } from '../base/shapes';
import { uploadedPath } from '../base/upload';
import { notify, noticeHtml } from '../community/notice';
import { points } from '../recycling/drop';
import { DISTRICT } from '../town/town';
import { daysAgo } from '../base/days';
import { centsText, timeChange, timeOf } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import {
  afterSales,
  afterSalesDetails,
  ANSWER_PERIOD,
  applyForRefund,
  canWithdraw,
  refundReasons,
  sendBack,
  withdrawRefund,
  type AfterSales,
} from '@/resources/storefront/afterSales';
import { isRefundable, isUnsent, orderStates } from '@/resources/storefront/order';

// `returning`: the buyer has to send the goods back. `returned`: they have done so.
const { reviewing, returning, returned, agreed, refunded, refused, withdrawn } = refundStates;

interface ApplicationRow {
  id: number;
  /** The order's line. */
  line: number;
  /** One of `refundStates`. */
  state: number;
  /** '1': only the money is refunded. '2' (`WITH_RETURN`): the buyer also sends the goods back. */
  type: '1' | '2';
  /** The number of the reason in `refundReasons`, counted from 1. */
  refundWay: number;
  /** The buyer's explanation. */
  refundInstructions: string;
  /** A JSON list of paths. */
  imgs: string;
  createTime: string;
  /** The office's reason for refusing the application. */
  beiZhu: string;
  /** The waybill number of the returned goods. */
  courierOrder: string;
  /** The order's `stage` at the time of the application. */
  originalState: number;
}

table(
  `CREATE TABLE after_sales (
    id INTEGER PRIMARY KEY, line INTEGER NOT NULL REFERENCES order_lines, state INTEGER NOT NULL, type TEXT NOT NULL,
    refundWay INTEGER NOT NULL, refundInstructions TEXT NOT NULL, imgs TEXT NOT NULL, createTime TEXT NOT NULL,
    beiZhu TEXT NOT NULL DEFAULT '', courierOrder TEXT NOT NULL DEFAULT '', originalState INTEGER NOT NULL
  );
  CREATE INDEX after_sales_of ON after_sales (line);`,
  () =>
    // The orders of `orderSeeds` were added first: the first one has the id 1.
    orderSeeds.forEach(({ refunds = [], days }, orderIndex) => {
      const lines = linesOf(orderIndex + 1);
      refunds.forEach(({ state: stateName, type, reason, text = '' }, lineIndex) => {
        const state = refundStates[stateName];
        const line = lines[lineIndex]!;
        // The state is `returned`, or one of those that follow: `agreed` and `refunded`.
        const isSentBack = type === WITH_RETURN && state >= returned && state < refused;
        // The application came some time after the order, which is `days` old.
        const createTime = daysAgo(days * 0.6);
        const id = insert('after_sales', {
          line: line.id,
          state,
          type,
          refundWay: reason,
          refundInstructions: text,
          imgs: '[]',
          createTime,
          beiZhu: state === refused ? NO_REASON : '',
          originalState: findOrder(line.orderId)!.stage,
          courierOrder: isSentBack ? 'YD5820417736' : '',
        });
        noteOnLine({ id, line: line.id }, state);
        if (state === refunded) payBack(findApplication(id)!, createTime);
      });
    }),
);

const findApplication = (id: number) => row<ApplicationRow>('SELECT * FROM after_sales WHERE id = ?', id);

/** The application with this id; refuses the request if it isn't the user's. */
function applicationOf(user: AccountRow, id: number) {
  const application = findApplication(id);
  const order = application && findOrder(findLine(application.line)!.orderId);
  if (order?.account !== user.id) throw new Refusal('售后申请不存在', 404);
  return application!;
}

/**
 * Stores an application's state with its order line. A withdrawn or refused application is removed from the line, so
 * that the buyer can apply again.
 */
const noteOnLine = ({ id, line }: Pick<ApplicationRow, 'id' | 'line'>, state: number) =>
  state === withdrawn || state === refused ? markRefund(line, null, null) : markRefund(line, id, state);

/** Notes an application's new state with its order line, and schedules the next step if the back office has to act. */
function enterState({ id, line }: Pick<ApplicationRow, 'id' | 'line'>, state: number) {
  noteOnLine({ id, line }, state);
  const statesWithOfficeStep: number[] = [reviewing, returned, agreed];
  if (statesWithOfficeStep.includes(state)) scheduleJob(settings.operatorDelay, 'refund moves on', id);
}

/**
 * Changes an application's state, if it is still `from`; answers whether it was. `details` are stored as well: the
 * office's reason for a refusal (`beiZhu`), or the waybill number of returned goods (`courierOrder`).
 */
function moveApplication(
  application: ApplicationRow,
  from: number,
  to: number,
  details: Partial<Pick<ApplicationRow, 'beiZhu' | 'courierOrder'>> = {},
) {
  const { beiZhu = application.beiZhu, courierOrder = application.courierOrder } = details;
  return transaction(() => {
    const sql = 'UPDATE after_sales SET state = ?, beiZhu = ?, courierOrder = ? WHERE id = ? AND state = ?';
    const moved = run(sql, to, beiZhu, courierOrder, application.id, from).changes > 0;
    if (moved) enterState(application, to);
    return moved;
  });
}

const form = v.object({
  /** The id of the order's line. */
  goodsId: id(),
  type: whole('请选择退款类型', 1, 2),
  refundInstructions: text(200),
  refundWay: whole('请选择退款原因', 1, refundReasons.length),
  imgs: list(text(), 3),
  refundMoney: unread,
  num: unread,
  phone: unread,
  people: unread,
});

answer(applyForRefund, form, ({ asked, user }) =>
  transaction(() => {
    const { goodsId: lineId, type, imgs, refundInstructions, refundWay } = asked;
    const line = findLine(lineId);
    // Refuses orders of other users, and the id 0 of an unknown line.
    const order = ownOrder(user, line?.orderId ?? 0);
    const hasApplication = line!.saleId;
    if (hasApplication) throw new Refusal('该商品已申请过售后');
    if (!isRefundable(order)) throw new Refusal('该订单无法申请售后');
    if (isUnsent(order) && String(type) === WITH_RETURN) throw new Refusal('商品还未发货，请选择仅退款');
    const id = insert('after_sales', {
      line: lineId,
      state: reviewing,
      type: String(type),
      refundInstructions,
      refundWay,
      originalState: order.stage,
      // Leaves out addresses of anything but files that were uploaded here.
      imgs: JSON.stringify(imgs.filter(uploadedPath)),
      createTime: timeChange(Date.now()),
    });
    enterState({ id, line: lineId }, reviewing);
  }),
);

/** Why the simulated office refuses an application: the buyer has chosen the reason "other", and explained nothing. */
const NO_REASON = '退款原因为“其他”，但没有说明具体情况';

/**
 * Takes the next step of the simulated back office: it decides on the application, checks returned goods, or refunds.
 * Each run takes one step: `state` is the state before it. `enterState` schedules the next run.
 */
onJob('refund moves on', (reference) => {
  const application = findApplication(Number(reference))!;
  const { state, type, refundWay, refundInstructions } = application;
  if (state === reviewing) {
    const hasNoReason = refundReasons[refundWay - 1] === '其他' && !refundInstructions;
    if (hasNoReason) {
      moveApplication(application, reviewing, refused, { beiZhu: NO_REASON });
      const shippingText = wasUnsent(application) ? '，订单继续发货' : '';
      notifyBuyer(application, `的售后申请被驳回（${NO_REASON}）${shippingText}`);
    } else if (type === WITH_RETURN) {
      moveApplication(application, reviewing, returning);
      notifyBuyer(application, '的退货申请已通过，请寄回商品，并填写快递单号');
    } else moveApplication(application, reviewing, agreed);
  }
  if (state === returned) moveApplication(application, returned, agreed);
  if (state === agreed && moveApplication(application, agreed, refunded)) {
    payBack(application);
    const line = findLine(application.line)!;
    const sum = isForPoints(findOrder(line.orderId)!)
      ? `${paidFor(line)}积分`
      : `${centsText(paidFor(line))}元`;
    notifyBuyer(application, `退款成功，${sum}已退回`);
  }
});

/** Notifies the buyer of an application's progress: `news` continues the sentence after the name of the goods. */
function notifyBuyer({ id, line: lineId }: ApplicationRow, news: string) {
  const line = findLine(lineId)!;
  const sentence = noticeHtml`您的订单“${nameOf(line)}”${news}。`;
  const page = `/pages/shop/order/refund-order-detail?orderId=${id}`;
  notify(findOrder(line.orderId)!.account, 'system', `${sentence}<a href="${page}">查看详情</a>`);
}

/** Whether the goods weren't shipped yet when the buyer applied for the refund. */
const wasUnsent = ({ originalState }: ApplicationRow) => originalState === orderStates.paid;

/**
 * Refunds what was paid for the application's line, in points or money. Its pieces return to the stock if the buyer has
 * sent them back, or if they were never sent. Demo data are dated back to `at`.
 */
function payBack(application: ApplicationRow, at?: string) {
  const { line: lineId, type } = application;
  const line = findLine(lineId)!;
  const order = findOrder(line.orderId)!;
  const { account, payment, batch } = order;
  if (isForPoints(order))
    // `returnedFor` is the text in the user's log of points.
    points.change(account, paidFor(line), returnedFor(nameOf(line)), String(line.orderId), at);
  // `refund` pays only once for the same reference, here the line.
  else refund(payment!, paidFor(line), `line ${lineId}`);
  if (type === WITH_RETURN || wasUnsent(application)) {
    returnPieces(line);
    run('UPDATE goods SET trueSold = max(0, trueSold - ?) WHERE id = ?', line.goodsNum, line.goodsId);
  }
  // Once goods were sent, the buyer doesn't get the coupon back.
  if (!wasUnsent(application)) return;
  // An order is done once all its lines have comments. Goods that were never sent can't get any, so their line is
  // marked as commented.
  run('UPDATE order_lines SET commented = 1 WHERE id = ?', lineId);
  // The coupon is for all orders that were submitted together (`batch`), and comes back once none of them is left.
  returnCouponAfterLast(batch);
}

/** The waybill number of the goods that a buyer sends back. */
const returnForm = v.object({ id: id(), courierOrder: text(40, '请填写快递单号'), orderState: unread });
answer(sendBack, returnForm, ({ asked: { id, courierOrder }, user }) => {
  const application = applicationOf(user, id);
  const isStored = moveApplication(application, returning, returned, { courierOrder });
  // The same number may be sent again if the answer to the first request was lost.
  const isRepeated = application.courierOrder === courierOrder;
  if (!isStored && !isRepeated) throw new Refusal('该申请现在不能填写快递单号');
});

answer(withdrawRefund, v.object({ id: id(), originalState: unread, downId: unread }), ({ asked, user }) => {
  const application = applicationOf(user, asked.id);
  const isWithdrawn =
    canWithdraw({ orderState: String(application.state) }) &&
    moveApplication(application, application.state, withdrawn);
  // A repeated request succeeds, as the answer to the first one may have been lost.
  if (!isWithdrawn && application.state !== withdrawn) throw new Refusal('商家已处理，无法撤销');
});

/** An application as the app gets it; the comments at `AfterSales` explain the fields. */
function shownApplication(application: ApplicationRow): AfterSales {
  const { id, state, type, refundWay, refundInstructions, createTime, beiZhu, courierOrder } = application;
  const line = findLine(application.line)!;
  const order = findOrder(line.orderId)!;
  const { payWay, shop } = order;
  const yuanOrPoints = (amount: number) => (isForPoints(order) ? amount : amount / 100);
  const { goodsImg, goodsName, goodsProperties, goodsNum: num, price } = line;
  return {
    id,
    type,
    way: payWay,
    num,
    refundMoney: yuanOrPoints(paidFor(line)),
    refundWay: String(refundWay),
    orderState: String(state),
    refundInstructions,
    createTime,
    beiZhu,
    courierOrder,
    // The receiver and the address for returned goods.
    receiptName: `${appName}商城售后`,
    receiptPhone: '010-01234567',
    receiptQu: DISTRICT,
    receiptAddress: '和平路36号',
    downId: line.id,
    originalState: application.originalState,
    // The milliseconds that the shop has left to answer.
    time: Math.max(0, timeOf(createTime) + ANSWER_PERIOD - Date.now()),
    shopId: shop,
    shopName: shops[shop]!,
    porderGoodsEntityList: { goodsImg, goodsName, goodsProperties, goodsPrice: yuanOrPoints(price) },
  };
}

answer(afterSales, v.object({ ...sizedPaging, token: unread }), ({ asked, user }) => {
  const found = rows<ApplicationRow>(
    `SELECT after_sales.* FROM after_sales JOIN order_lines ON order_lines.id = line JOIN orders ON orders.id = orderId
     WHERE account = ? ORDER BY after_sales.createTime DESC, after_sales.id DESC`,
    user.id,
  );
  const { list, lastPage } = pageOf(found, asked);
  return { list: list.map(shownApplication), lastPage };
});

answer(afterSalesDetails, v.object({ id: id() }), ({ asked, user }) =>
  shownApplication(applicationOf(user, asked.id)),
);
