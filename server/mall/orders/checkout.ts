import * as v from 'valibot';
import { heldCouponText, useCoupon } from '../people/coupon';
import { orderForm, OUT_OF_RANGE, priceOrder, type OrderedForm, type ShopPart } from './checkoutForm';
import { bySale, pictureOf, recordOrJson, type Cost, type Line } from './checkoutLines';
import { itemsOf, readShopForm, shopFormFields } from './goodsForm';
import { planDeliveries } from '../deliveries';
import { paymentFor } from './orderPayment';
import { sumOf } from '../orderRecords';
import { closeLater } from './orderSteps';
import { wayName } from '../goods/shops';
import { ordinaryStock } from '../goods/stock';
import { saleOf } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, doOnce, Refusal } from '../../base/answer';
import { insert, run, transaction } from '../../base/database';
import { mallPoints } from '../../base/payments';
import { COUNTY } from '../../town/town';
import { phoneReg } from '@/resources/base/checks';
import { centsText, timeChange } from '@/resources/base/format';
import {
  callsOf,
  FIRST_DAY,
  firstDays,
  receiverText,
  type OrderPreview,
  type PreviewLine,
  type PreviewShop,
} from '@/resources/mall/orders/checkout';
import type { PricedLine } from '@/resources/mall/orders/pricing';

/**
 * The name, pictures and options of a line's goods: what the checkout page shows, and the order stores. `day` has the
 * booked days, if the goods are booked by the day. `options` are usually those of the kind; some sales have their own.
 */
const infoOf = ({ pick: goods, attr: kind, day, dayPrices, options = kind.attr_list }: Line & Cost) => ({
  name: goods.name,
  cover_pic: goods.cover_pic,
  page_url: goods.page_url,
  attr_list: options.map(({ attr_group_name, attr_name }) => ({ attr_group_name, attr_name })),
  goods_attr: {
    id: kind.id,
    pic_url: pictureOf(goods, kind),
    ...(day && { select_date: { day, data: dayPrices } }),
  },
});

/** What the checkout page shows: the price of the order, and how the goods can be delivered. */
export function preview(user: AccountRow, form: OrderedForm, sale: string): OrderPreview {
  // `city` tells whether a rider can deliver to the address: its `errorCode` is 0 if one can, or doesn't have to.
  const { parts, address = null, city, total } = priceOrder(user, form, sale);
  const shownLine = (line: Line & Cost, { way, showsForms }: ShopPart): PreviewLine => ({
    id: line.goods.id,
    cart_id: line.cart,
    goods_type: line.goods.type,
    num: line.num,
    ...infoOf(line),
    address_disabled: way === 'city' && city.errorCode === OUT_OF_RANGE,
    custom_currency: line.integral ? [`${line.integral}积分`] : [],
    total_original_price: centsText(line.original),
    discounts: line.discounts.map(({ name, cents }) => ({ name, value: cents / 100 })),
    form: showsForms ? itemsOf(line.goods) : undefined,
    ...saleOf(line.sign).lineFields?.(line),
  });
  const mch_list = parts.map((part): PreviewShop => {
    // `prepaid` are payments that were made before the order, such as a deposit.
    const { shop, lines, priced, prepaid, coupon, points, ways, way, store } = part;
    const original = sumOf(lines, (line) => line.original);
    const memberDiscount = original - priced.cost;
    const goods_list = lines.map((line) => shownLine(line, part));
    return {
      form: part.showsForms ? shopFormFields(shop.mch_id) : undefined,
      mch_id: shop.mch_id,
      name: shop.name,
      goods_list,
      delivery: {
        send_type: way,
        send_type_list: ways.map((value) => ({ value, name: wayName(value, lines[0]!.goods.type) })),
      },
      ...(way === 'offline'
        ? { store, store_ids: part.stores.map(({ id }) => id).join() }
        : { address: address ?? undefined }),
      coupon_text: coupon ? heldCouponText(coupon) : '',
      // The points that the user can spend on this order: each is worth a cent.
      integral: { num: points, price: centsText(points) },
      total_goods_original_price: centsText(original),
      member_deduction_price_count: centsText(memberDiscount),
      full_reduce_price: centsText(priced.reduced),
      coupon_discount_price: centsText(priced.coupon),
      integral_deduction_price: centsText(priced.points),
      express_price: centsText(priced.freight),
      express_text: part.freeReason,
      prepaid_price: centsText(sumOf(prepaid, ({ cents }) => cents)),
      total_price: centsText(part.due),
      total_integral: sumOf(lines, (line) => line.integral),
      // The fields that sales add. `part.sold` has the lines without prices; `bySale` groups them by sale.
      ...Object.assign(
        {},
        ...bySale(part.sold).map(({ sale, sold }) => sale.previewFields?.(sold, goods_list)),
      ),
    };
  });
  return {
    mch_list,
    address,
    address_enable: city.errorCode ? 0 : 1,
    city,
    total_price: centsText(total),
    total_integral: sumOf(mch_list, ({ total_integral = 0 }) => total_integral),
  };
}

/** Refuses the order if its address was changed after the checkout page had shown it (`receiver`). */
function refuseChangedReceiver({ receiver }: OrderedForm, address: PricedOrder['address']) {
  if (receiver && address && receiver !== receiverText(address))
    throw new Refusal('收货地址有变动，请确认后再提交');
}

/**
 * Who receives one shop's part of an order, and where: at an address, or at a store. Refuses the order if the name, the
 * phone number or the place is missing.
 */
function receiverOf(
  { way, store, lines, knownReceiver, form: { send_type, store_id } }: ShopPart,
  form: OrderedForm,
  priced: PricedOrder,
) {
  const { address, city } = priced;
  // The chosen way of delivery isn't possible any more.
  if (send_type && send_type !== way) throw new Refusal('配送方式有变动，请重新选择');
  if (way === 'express' || way === 'city') {
    if (!address) throw new Refusal('请选择收货地址');
    refuseChangedReceiver(form, address);
    if (city.errorCode) throw new Refusal(city.error);
    const { name, mobile, address: text, latitude = null, longitude = null, district_id: region } = address;
    return { store: null, name, mobile, address: text, latitude, longitude, region };
  }
  // `region` is the county of the store where the order is picked up.
  const noAddress = { address: '', latitude: null, longitude: null, region: way ? COUNTY : null };
  // Some sales have asked for the receiver before the checkout.
  const { name, mobile } = knownReceiver ?? {
    name: form.name ?? address?.name ?? '',
    mobile: form.mobile ?? address?.mobile ?? '',
  };
  // Digital codes aren't delivered, so there is no `way`.
  if (!way) return { store: null, name, mobile, ...noAddress };
  // The user hasn't typed a name, so it comes from the address that the page has shown.
  if (!knownReceiver && !form.name) refuseChangedReceiver(form, address);
  const isBooked = lines[0]!.goods.type === 'form-goods';
  const roleText = isBooked ? '预订人' : '提货人';
  if (!store || (store_id && store.id !== store_id))
    throw new Refusal(isBooked ? '请选择使用门店' : '请选择自提门店');
  if (!name) throw new Refusal(`请填写${roleText}姓名`);
  if (!phoneReg(mobile)) throw new Refusal(`请填写正确的${roleText}电话`);
  return { store: store.id, name, mobile, ...noAddress };
}
type PricedOrder = ReturnType<typeof priceOrder>;

/** Stores a line of an order with its price, and takes it out of the cart. */
function addOrderLine(order: number, line: ShopPart['lines'][number], price: PricedLine) {
  const { cost, reduced, coupon, points, paid } = price;
  insert('mall_order_lines', {
    order_id: order,
    sign: line.sign,
    own: JSON.stringify(line.own),
    goods: line.goods.id,
    attr: line.attr.id,
    num: line.num,
    goods_info: JSON.stringify(infoOf(line)),
    cost,
    reduced,
    coupon,
    points,
    paid,
    integral: line.integral,
    form_id: line.form_id,
    form_data: JSON.stringify(line.form_data),
  });
  // The user may have added more pieces to the line on another phone: those stay in the cart.
  const keepRest = 'UPDATE mall_cart SET num = num - ? WHERE id = ? AND num > ?';
  if (line.cart && !run(keepRest, line.num, line.cart, line.num).changes)
    run('DELETE FROM mall_cart WHERE id = ?', line.cart);
}

/**
 * Stores the order from one shop. Takes the goods out of the stock and the cart, and uses up the coupon and the points.
 */
function addOrder(user: AccountRow, part: ShopPart, receiver: ReturnType<typeof receiverOf>) {
  // `sold` has the lines without prices, as the functions of sales take them.
  const { shop, form, sold, lines, priced, prepaid, way } = part;
  /** Each sale in which some of the lines are sold, with these lines. */
  const sales = bySale(sold);
  const original = sumOf(lines, (line) => line.original);
  const memberDiscount = original - priced.cost;
  /** All points that the order takes: for a discount, and those that sales ask for beside the money. */
  const integral = priced.points + sumOf(lines, (line) => line.integral);
  const order = insert('mall_orders', {
    account: user.id,
    mch: shop.mch_id,
    // Empty if the lines are from several sales.
    sign: sales.length > 1 ? '' : sales[0]!.sale.sign,
    created_at: timeChange(Date.now()),
    original,
    member: memberDiscount,
    reduced: priced.reduced,
    coupon: priced.coupon,
    points: priced.points,
    freight: priced.freight,
    total: priced.total,
    integral,
    send_type: way,
    ...receiver,
    remark: form.remark,
    order_form: JSON.stringify(part.showsForms ? readShopForm(shop.mch_id, form.order_form).entries : []),
    plugin_data: JSON.stringify(Object.assign({}, ...sales.map(({ sale, sold }) => sale.orderData?.(sold)))),
  });
  lines.forEach((line, index) => addOrderLine(order, line, priced.lines[index]!));
  for (const line of lines) (saleOf(line.sign).stock ?? ordinaryStock).take(line, order);
  for (const { sale, sold: soldInSale } of sales) {
    // What the sale reserves beside the stock, such as a place in a group.
    sale.reserve?.(soldInSale, order);
    // Plans nothing for sales without `days`: their orders come in a single delivery.
    planDeliveries(order, sale.days?.(soldInSale) ?? []);
  }
  for (const { payment, cents } of prepaid) insert('mall_order_money', { order_id: order, payment, cents });
  if (part.coupon) useCoupon(part.coupon.id, order);
  const hasPointsBesideMoney = integral > priced.points;
  const reason = hasPointsBesideMoney ? '兑换商品' : '商城订单抵扣';
  if (integral) mallPoints.change(user.id, -integral, reason, `order ${order}`);
  // Closes the order unless the buyer pays it, or chooses to pay in cash, in time.
  closeLater(order);
  return order;
}

/** Places an order for each shop in a form, and opens one payment for all of them. */
export const submit = (user: AccountRow, form: OrderedForm, sale: string) =>
  transaction(() => {
    const priced = priceOrder(user, form, sale);
    const allLines = priced.parts.flatMap(({ lines }) => lines);
    const integral = sumOf(allLines, (line) => line.integral);
    // The page sends the sums that it has shown. Orders that the server itself places have none.
    const hasChanged = (shown: string, now: number) => shown && Number(shown) !== now;
    if (hasChanged(form.total_price, priced.total / 100) || hasChanged(form.total_integral, integral))
      throw new Refusal('商品价格有变动，请确认后再提交');
    // The page has shown the first day of delivery by the phone's clock, which may be slow.
    const days = firstDays(allLines.map((line) => saleOf(line.sign).lineFields?.(line) ?? {}));
    if (days && form.days && form.days !== days) throw new Refusal(`${FIRST_DAY}有变动，请确认后再提交`);
    // Refuses wrong answers in the forms of the shops and their goods.
    for (const { shop, form: shopPart, lines, showsForms } of priced.parts) {
      if (!showsForms) continue;
      const fault =
        readShopForm(shop.mch_id, shopPart.order_form).fault ?? lines.find((line) => line.fault)?.fault;
      if (fault) throw new Refusal(fault);
    }
    const receivers = priced.parts.map((part) => receiverOf(part, form, priced));
    const orders = priced.parts.map((part, index) => addOrder(user, part, receivers[index]!));
    return paymentFor(user.id, orders, priced.total);
  });

// `recordOrJson`: the form may come as JSON text.
const checkoutForm = v.object({ form_data: recordOrJson(orderForm) });

/** The sales whose rules apply, by the names of the calls with which goods are ordered. */
const signs = new Map<string, string>();
/** The sale whose rules apply to orders by the calls of `name`: usually the sale with that name. */
export const signFor = (name: string) => signs.get(name) ?? name;

/**
 * Opens the checkout of the sale `sign`: answers the calls by which its goods are ordered. The names of the calls begin
 * with `callName`, which is usually equal to `sign`.
 */
export function sell(callName: string, sign = callName) {
  const calls = callsOf(callName);
  signs.set(callName, sign);
  answer(calls.preview, checkoutForm, ({ asked, user }) => preview(user, asked.form_data, sign));
  // The `token` is the number of the payment, by which the app then asks for it. `doOnce` recognises a form
  // that is sent again by its idempotency key: it answers the first token, and places no second order.
  answer(calls.submit, checkoutForm, ({ asked: { form_data }, user }) =>
    doOnce(user.id, form_data, () => ({ token: submit(user, form_data, sign).no })),
  );
}
// Ordinary goods.
sell('');
// Bookings by the day are ordinary orders with calls of their own.
sell('form_order', '');
