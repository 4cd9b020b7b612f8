import * as v from 'valibot';
import { answerAdmin, answerEither, answerOffice, answerShop } from './login';
import { orderFor, periodicOrder } from './ownOrder';
import { answersOf } from '../mall/orders/goodsForm';
import { officeOf } from '../mall/goods/shops';
import { deliveriesOf, nextDelivery } from '../mall/deliveries';
import { riders, services } from '../mall/orders/simulatedOffice';
import { orderShownToOthers } from '../mall/orders/order';
import { linesOf, type OrderRow } from '../mall/orderRecords';
import { changeParcel, sendLines } from '../mall/orders/orderSteps';
import {
  findTrace,
  linesToSend,
  newWaybillNumber,
  OTHERWISE,
  shopPlace,
  type NewParcel,
} from '../mall/orders/parcel';
import { Refusal } from '../base/answer';
import { insert, row, table, transaction } from '../base/database';
import { id, list, maybe, text, unread, whole } from '../base/shapes';
import { kilometres } from '../town/places';
import { centsText, dateText } from '@/resources/base/format';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import { isWaybill } from '@/resources/mall/orders/refund';
import {
  carriers,
  deliverers,
  delivererText,
  drawWaybill,
  lineFormForOffice,
  parcelsForOffice,
  deliveryForOffice,
  sendForMall,
  sendForShop,
  traceForOffice,
  type Deliverer,
} from '@/resources/office/sending';

// Merchants and the mall's operator send orders from their offices. `answerAdmin` answers calls of the mall's office,
// `answerShop` those of merchants' offices. `answerOffice` and `answerEither` answer calls of both: with `answerOffice`
// each office has an address of its own for the call, with `answerEither` both use the same.

// The waybill numbers (`no`) that courier companies (`express`) have given. `content` has the ids of what the parcel is
// for: lines of the order, the delivery and the refund request. For the same content a company gives the same number,
// however often the office asks.
table(
  `CREATE TABLE mall_waybills (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, content TEXT NOT NULL,
    express TEXT NOT NULL, no TEXT NOT NULL, UNIQUE (order_id, content, express)
  );`,
);

answerOffice(carriers, () => ({ list: courierCompanies.map((name) => ({ name })) }));

answerAdmin(deliverers, () => ({
  list: riders.map(({ id, name }) => ({ id, name })),
  city_service_list: services.map(({ id, name }) => ({ id, name, service_type: '第三方' })),
}));

// How a parcel is sent: the values of `send_type` of a parcel, and of `is_express` in a request. `OTHERWISE` (2)
// is a way that the office describes or, within the town, a rider of the mall.
/** By a courier company; within the town, by a delivery service. */
const BY_SERVICE = 1;

const company = v.pipe(text(40), v.picklist(courierCompanies, '请选择快递公司'));
const lineIdList = list(id());

const waybillRequest = v.object({
  order_id: id(),
  order_detail_ids: lineIdList,
  express: company,
  code: text(40), // not used
  order_refund_id: maybe(id()),
});
/** Gets a waybill number from a courier company. */
answerOffice(
  drawWaybill,
  waybillRequest,
  ({ asked: { order_id, order_detail_ids, express, order_refund_id }, user }) =>
    transaction(() => {
      const order = orderFor(user, order_id);
      const linesInParcel = linesOf(order.id).filter((line) => order_detail_ids.includes(line.id));
      if (!linesInParcel.length) throw new Refusal('请选择发货商品');
      const lineIds = linesInParcel.map((line) => line.id);
      const content = [lineIds, nextDelivery(order.id)?.id ?? 0, order_refund_id].join(';');
      const known = row<{ id: number; no: string }>(
        'SELECT id, no FROM mall_waybills WHERE order_id = ? AND content = ? AND express = ?',
        order.id,
        content,
        express,
      );
      const no = known?.no ?? newWaybillNumber();
      const waybillId = known?.id ?? insert('mall_waybills', { order_id: order.id, content, express, no });
      return { Order: { LogisticCode: no }, express_single: { id: waybillId } };
    }),
);

/**
 * The fields in all forms for a parcel. `express_id` is the id of a parcel that was sent before, and is changed now.
 * `week_number` is the number of the delivery, if the order has several.
 */
const parcelFields = {
  order_id: id(),
  express_id: maybe(id()),
  week_number: maybe(id()),
  is_express: whole('请选择发货方式', BY_SERVICE, OTHERWISE),
};
/**
 * The fields of a parcel that goes by a courier company. `customer_name` is the shop's customer number there, for
 * companies that ask for it to show the tracking. `code` is only stored, and sent back by the app when the parcel is
 * changed.
 */
const companyFields = {
  ...parcelFields,
  express: text(40),
  express_no: text(40),
  customer_name: text(40),
  code: text(40),
};

/** For orders with several deliveries: refuses all but the next one. Before its day, that one is refused, too. */
function refuseOtherDeliveries(order: OrderRow, week_number: number) {
  if (!deliveriesOf(order.id).length) return;
  const next = nextDelivery(order.id);
  if (next?.number !== week_number) throw new Refusal('该期商品现在不能发货');
  if (next.day > dateText(new Date())) throw new Refusal(`该期商品预定${next.day}发货`);
}

/** The id of the parcel that is changed, and the number of the delivery that is sent; each is 0 if there is none. */
interface ParcelTarget {
  express_id: number;
  week_number: number;
}
/**
 * Sends a parcel, or changes the one with the id `express_id`, which was sent before. Answers the message for the
 * office.
 */
function send(
  order: OrderRow,
  lineIds: number[],
  parcel: NewParcel,
  { express_id, week_number }: ParcelTarget,
) {
  if (express_id) {
    changeParcel(order.id, express_id, parcel);
    return '修改成功';
  }
  if (!lineIds.length) throw new Refusal('请选择发货商品');
  refuseOtherDeliveries(order, week_number);
  sendLines(order.id, lineIds, parcel);
  return '发货成功';
}

/** A parcel that is sent by a courier company. Refuses an unknown company, and a number that can't be a waybill's. */
function withCompany({ express, express_no, ...more }: NewParcel & { express: string; express_no: string }) {
  if (!courierCompanies.includes(express)) throw new Refusal('请选择快递公司');
  if (!express_no) throw new Refusal('快递单号不得为空');
  if (!isWaybill(express_no)) throw new Refusal('快递单号有误');
  return { send_type: BY_SERVICE, express, express_no, content: '', ...more } satisfies NewParcel;
}

/** Finds a rider or a delivery service by the text that the app shows for it. */
function findDeliverer<T extends Deliverer>(all: readonly T[], shownText: string, missing: string) {
  const found = all.find((one) => delivererText(one) === shownText);
  if (!found) throw new Refusal(missing);
  return found;
}

/**
 * The price that a delivery service asks for an order within the town: a basic fee (`start`), and one for each
 * kilometre. The office is shown this price, and sends `delivery_no` back to accept it. As that contains the price, the
 * server notices if the price has changed meanwhile.
 */
function priceOf(order: OrderRow, { id, name, start, each: perKilometre }: (typeof services)[number]) {
  const buyerPlace = { latitude: order.latitude!, longitude: order.longitude! };
  const fee = start + Math.round(perKilometre * kilometres(shopPlace(order), buyerPlace));
  return { fee: centsText(fee), name, delivery_no: `PS${order.no}${id}${fee}` };
}

/** The forms for a parcel of the mall: with a courier company, in another way, or within the town. */
const shipments = {
  byCompany: v.object({
    ...companyFields,
    order_detail_id: lineIdList,
    merchant_remark: text(200),
    express_content: unread,
    express_single_id: unread,
  }),
  otherwise: v.object({ ...parcelFields, order_detail_id: lineIdList, express_content: text(200) }),
  inTown: v.object({
    ...parcelFields,
    order_detail_id: lineIdList,
    /** The rider, or the delivery service, as the texts that the app shows for them. */
    man: text(60),
    city_service: text(60),
    /** 1: only asks for the price. */
    is_preview: id(),
    delivery_no: text(60),
    words: unread,
  }),
};
/** Chooses the form that was sent. Only the one for the town has the field `man`. */
const shipment = v.lazy((parameters) => {
  const asked = Object(parameters) as { is_express?: unknown };
  if ('man' in asked) return shipments.inTown;
  return Number(asked.is_express) === OTHERWISE ? shipments.otherwise : shipments.byCompany;
});
/**
 * Sends a parcel of the mall. The order decides which form is right: one within the town needs `man`, the form with a
 * courier company has `express`.
 */
answerAdmin(sendForMall, shipment, ({ asked, user }) => {
  const order = orderFor(user, asked.order_id);
  const { order_detail_id: lineIds, is_express } = asked;
  const sendParcel = (parcel: NewParcel) => ({ msg: send(order, lineIds, parcel, asked) });
  const isInTown = order.send_type === 'city';
  if (!isInTown) {
    if ('man' in asked) throw new Refusal('请选择快递公司');
    if (!('express' in asked))
      return sendParcel({
        send_type: OTHERWISE,
        express: '',
        express_no: '',
        content: asked.express_content,
        remark: '',
      });
    const { express, express_no, customer_name, code, merchant_remark: remark } = asked;
    return sendParcel(withCompany({ express, express_no, customer_name, code, remark }));
  }
  if (!('man' in asked)) throw new Refusal('请选择配送员');
  if (is_express === OTHERWISE) {
    const { name: city_name, mobile: city_mobile } = findDeliverer(riders, asked.man, '请选择配送员');
    return sendParcel({ send_type: OTHERWISE, city_name, city_mobile });
  }
  const service = findDeliverer(services, asked.city_service, '请选择配送服务');
  if (!lineIds.length) throw new Refusal('请选择发货商品');
  // The app asks twice: first for the price only (`is_preview`), then to send the order at that price.
  const price = priceOf(order, service);
  if (asked.is_preview) return { msg: '', preview_success: 1 as const, ...price };
  if (asked.delivery_no !== price.delivery_no) throw new Refusal('配送价格已变化，请重新确认');
  const [city_name, city_mobile] = service.rider;
  return sendParcel({ send_type: BY_SERVICE, express: service.name, city_name, city_mobile });
});

/** Sends all goods of a merchant's order that are left, by a courier company. `words` is the shop's remark. */
answerShop(sendForShop, v.object({ ...companyFields, words: text(200) }), ({ asked, user }) => {
  const order = orderFor(user, asked.order_id);
  const { express, express_no, customer_name, code, words: remark } = asked;
  const unsentLines = linesToSend(order.id).map((line) => line.id);
  if (!unsentLines.length && !asked.express_id) throw new Refusal('商品已发货');
  return send(order, unsentLines, withCompany({ express, express_no, customer_name, code, remark }), asked);
});

/** `id` is that of the order. */
const parcelToTrace = v.object({
  id: id(),
  express: text(40),
  customer_name: text(40),
  express_no: text(40, '该包裹没有快递单号'),
});
answerEither(traceForOffice, parcelToTrace, ({ asked, user }) => ({
  // Only finds a parcel of the named order, which has to belong to this office.
  express: findTrace(asked, (order) => order.id === asked.id && officeOf(order.mch) === user.mch),
}));

// The parcels of an order, the form that a buyer has filled in, and a single delivery. These calls are for merchants'
// offices: the mall's office uses the buyers' own calls.
answerShop(parcelsForOffice.shop, v.object({ order_id: id() }), ({ asked, user }) => ({
  order: orderShownToOthers(orderFor(user, asked.order_id)),
}));
answerShop(lineFormForOffice.shop, v.object({ order_detail_id: id() }), ({ asked, user }) =>
  answersOf(asked.order_detail_id, (order) => orderFor(user, order)),
);
answerShop(deliveryForOffice.shop, v.object({ order_id: id(), week_number: id() }), ({ asked, user }) => {
  const { order, shown: shownPeriod } = periodicOrder(user, asked.order_id);
  return shownPeriod(order, asked.week_number);
});
