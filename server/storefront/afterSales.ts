import * as v from 'valibot';
import { returnCouponWithLast } from './coupon';
import { returnedFor } from './exchange';
import { shops } from './goods';
import { find, findLine, linesOf, markRefund, nameOf, orderOf, paidFor, refundStates } from './orderRecords';
import { bought } from './orderSeeds';
import { returnPieces } from './pieces';
import type { AccountRow } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { dueIn, onDue } from '../base/due';
import { pageOf } from '../base/paging';
import { refund } from '../base/payments';
import { settings } from '../base/settings';
import { id, list, sizedPaging, text, unread, whole } from '../base/shapes';
import { uploadedPath } from '../base/upload';
import { tell, words } from '../community/notice';
import { points } from '../recycling/drop';
import { DISTRICT } from '../town/town';
import { daysAgo } from '../base/days';
import { centsText, timeChange, timeOf } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import {
  afterSales,
  afterSalesDetails,
  ANSWERED_WITHIN,
  applyForRefund,
  isOpen,
  refundReasons,
  sendBack,
  withdrawRefund,
  type AfterSales,
} from '@/resources/storefront/afterSales';
import { isPaid, isUnsent, orderStates } from '@/resources/storefront/order';

const { reviewing, returning, returned, agreed, refunded, refused, withdrawn } = refundStates;

/** Only the refund, or the goods as well. */
const GOES_BACK = '2';

interface ApplicationRow {
  id: number;
  /** The order's line. */
  line: number;
  state: number;
  type: '1' | '2';
  refundWay: number;
  refundInstructions: string;
  /** A JSON list of paths. */
  imgs: string;
  createTime: string;
  /** Why it was refused. */
  beiZhu: string;
  courierOrder: string;
  /** How far the order had come. */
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
    // What the demo resident has bought are the first orders.
    bought.forEach(({ refunds = [], days }, at) => {
      const lines = linesOf(at + 1);
      refunds.forEach(({ state, type, why, text = '' }, place) => {
        const line = lines[place]!;
        const createTime = daysAgo(days * 0.6);
        const id = insert('after_sales', {
          line: line.id,
          state,
          type,
          refundWay: why,
          refundInstructions: text,
          imgs: '[]',
          createTime,
          beiZhu: state === refused ? NO_REASON : '',
          originalState: find(line.orderId)!.stage,
          courierOrder: type === GOES_BACK && state >= returned && state < refused ? 'YD5820417736' : '',
        });
        note({ id, line: line.id }, state);
        if (state === refunded) payBack(findApplication(id)!, createTime);
      });
    }),
);

const findApplication = (id: number) => row<ApplicationRow>('SELECT * FROM after_sales WHERE id = ?', id);

function applicationOf(user: AccountRow, id: number) {
  const application = findApplication(id);
  const order = application && find(findLine(application.line)!.orderId);
  if (order?.account !== user.id) throw new Refusal('售后申请不存在', 404);
  return application!;
}

/** An application stands here now. What has come to nothing makes room for another one. */
const note = ({ id, line }: Pick<ApplicationRow, 'id' | 'line'>, state: number) =>
  state === withdrawn || state === refused ? markRefund(line, null, null) : markRefund(line, id, state);

/** The back office takes its steps in its own time. */
function reach({ id, line }: Pick<ApplicationRow, 'id' | 'line'>, state: number) {
  note({ id, line }, state);
  const forOffice: number[] = [reviewing, returned, agreed];
  if (forOffice.includes(state)) dueIn(settings.operatorDelay, 'refund moves on', id);
}

/** Moves an application on, if it still stands where the step begins, and notes what belongs to the step. */
function move(application: ApplicationRow, from: number, to: number, note: Partial<ApplicationRow> = {}) {
  const { beiZhu = application.beiZhu, courierOrder = application.courierOrder } = note;
  return transaction(() => {
    const sql = 'UPDATE after_sales SET state = ?, beiZhu = ?, courierOrder = ? WHERE id = ? AND state = ?';
    const moved = run(sql, to, beiZhu, courierOrder, application.id, from).changes > 0;
    if (moved) reach(application, to);
    return moved;
  });
}

const form = v.object({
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
    const { goodsId, type, imgs, refundInstructions, refundWay } = asked;
    const line = findLine(goodsId);
    const order = orderOf(user, line?.orderId ?? 0);
    if (line!.saleId) throw new Refusal('该商品已申请过售后');
    if (!isPaid(order)) throw new Refusal('该订单无法申请售后');
    if (isUnsent(order) && String(type) === GOES_BACK) throw new Refusal('商品还未发货，请选择仅退款');
    const id = insert('after_sales', {
      line: goodsId,
      state: reviewing,
      type: String(type),
      refundInstructions,
      refundWay,
      originalState: order.stage,
      imgs: JSON.stringify(imgs.filter(uploadedPath)),
      createTime: timeChange(Date.now()),
    });
    reach({ id, line: goodsId }, reviewing);
  }),
);

const NO_REASON = '退款原因为“其他”，但没有说明具体情况';

/** The back office takes its next step. */
onDue('refund moves on', (reference) => {
  const application = findApplication(Number(reference))!;
  const { state, type, refundWay, refundInstructions } = application;
  if (state === reviewing) {
    const vague = refundReasons[refundWay - 1] === '其他' && !refundInstructions;
    if (vague) {
      move(application, reviewing, refused, { beiZhu: NO_REASON });
      const goesOn = neverLeft(application) ? '，订单继续发货' : '';
      tellAsker(application, `的售后申请被驳回（${NO_REASON}）${goesOn}`);
    } else if (type === GOES_BACK) {
      move(application, reviewing, returning);
      tellAsker(application, '的退货申请已通过，请寄回商品，并填写快递单号');
    } else move(application, reviewing, agreed);
  }
  if (state === returned) move(application, returned, agreed);
  if (state === agreed && move(application, agreed, refunded)) {
    payBack(application);
    const line = findLine(application.line)!;
    const isMoney = find(line.orderId)!.payWay === 1;
    const sum = isMoney ? `${centsText(paidFor(line))}元` : `${paidFor(line)}积分`;
    tellAsker(application, `退款成功，${sum}已退回`);
  }
});

/** Tells the buyer how their application stands, in words that follow the name of the goods. */
function tellAsker({ id, line: of }: ApplicationRow, how: string) {
  const line = findLine(of)!;
  const said = words`您的订单“${nameOf(line)}”${how}。`;
  const page = `/pages/shop/order/refund-order-detail?orderId=${id}`;
  tell(find(line.orderId)!.account, 'system', `${said}<a href="${page}">查看详情</a>`);
}

const neverLeft = ({ originalState }: ApplicationRow) => originalState === orderStates.paid;

/** The line's share of what was paid goes back as it came, and its pieces into the stock, if they are here. */
function payBack(application: ApplicationRow, at?: string) {
  const { line: id, type } = application;
  const line = findLine(id)!;
  const { account, payWay, payment, batch } = find(line.orderId)!;
  if (payWay === 2)
    points.change(account, paidFor(line), returnedFor(nameOf(line)), String(line.orderId), at);
  else refund(payment!, paidFor(line), `line ${id}`);
  if (type === GOES_BACK || neverLeft(application)) {
    returnPieces(line);
    run('UPDATE goods SET trueSold = max(0, trueSold - ?) WHERE id = ?', line.goodsNum, line.goodsId);
  }
  if (!neverLeft(application)) return;
  // There is nothing to comment on, and the order doesn't wait for it.
  run('UPDATE order_lines SET commented = 1 WHERE id = ?', id);
  returnCouponWithLast(batch);
}

const parcel = v.object({ id: id(), courierOrder: text(40, '请填写快递单号'), orderState: unread });
answer(sendBack, parcel, ({ asked: { id, courierOrder }, user }) => {
  const application = applicationOf(user, id);
  // Whoever sends it again may not have heard that it has come through.
  if (!move(application, returning, returned, { courierOrder }) && application.courierOrder !== courierOrder)
    throw new Refusal('该申请现在不能填写快递单号');
});

answer(withdrawRefund, v.object({ id: id(), originalState: unread, downId: unread }), ({ asked, user }) => {
  const application = applicationOf(user, asked.id);
  const done =
    isOpen({ orderState: String(application.state) }) && move(application, application.state, withdrawn);
  if (!done && application.state !== withdrawn) throw new Refusal('商家已处理，无法撤销');
});

function shown(application: ApplicationRow): AfterSales {
  const { id, state, type, refundWay, refundInstructions, createTime, beiZhu, courierOrder } = application;
  const line = findLine(application.line)!;
  const { payWay, shop } = find(line.orderId)!;
  const yuan = (amount: number) => (payWay === 1 ? amount / 100 : amount);
  const { goodsImg, goodsName, goodsProperties, goodsNum: num, price } = line;
  return {
    id,
    type,
    way: payWay,
    num,
    refundMoney: yuan(paidFor(line)),
    refundWay: String(refundWay),
    orderState: String(state),
    refundInstructions,
    createTime,
    beiZhu,
    courierOrder,
    receiptName: `${appName}商城售后`,
    receiptPhone: '010-01234567',
    receiptQu: DISTRICT,
    receiptAddress: '和平路36号',
    downId: line.id,
    originalState: application.originalState,
    time: Math.max(0, timeOf(createTime) + ANSWERED_WITHIN - Date.now()),
    shopId: shop,
    shopName: shops[shop]!,
    porderGoodsEntityList: { goodsImg, goodsName, goodsProperties, goodsPrice: yuan(price) },
  };
}

answer(afterSales, v.object({ ...sizedPaging, token: unread }), ({ asked, user }) => {
  const found = rows<ApplicationRow>(
    `SELECT after_sales.* FROM after_sales JOIN order_lines ON order_lines.id = line JOIN orders ON orders.id = orderId
     WHERE account = ? ORDER BY after_sales.createTime DESC, after_sales.id DESC`,
    user.id,
  );
  const { list, lastPage } = pageOf(found, asked);
  return { list: list.map(shown), lastPage };
});

answer(afterSalesDetails, v.object({ id: id() }), ({ asked, user }) => shown(applicationOf(user, asked.id)));
