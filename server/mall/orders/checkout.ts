import * as v from 'valibot';
import { heldCouponText, useCoupon } from '../people/coupon';
import { orderForm, OUT_OF_RANGE, priceOrder, type OrderedForm, type Part } from './checkoutForm';
import { bySale, pictureOf, record, type Cost, type Line } from './checkoutLines';
import { itemsOf, readShopForm, shopItems } from './goodsForm';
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

/** The fields of a line's goods that its order stores. */
const infoOf = ({ pick, attr, day, dayPrices, options = attr.attr_list }: Line & Cost) => ({
  name: pick.name,
  cover_pic: pick.cover_pic,
  page_url: pick.page_url,
  attr_list: options.map(({ attr_group_name, attr_name }) => ({ attr_group_name, attr_name })),
  goods_attr: {
    id: attr.id,
    pic_url: pictureOf(pick, attr),
    ...(day && { select_date: { day, data: dayPrices } }),
  },
});

/** The data of the checkout page: what the order would cost, and how the goods can be delivered. */
export function preview(user: AccountRow, form: OrderedForm, sale: string): OrderPreview {
  const { parts, address = null, city, total } = priceOrder(user, form, sale);
  const shownLine = (line: Line & Cost, { way, asks }: Part): PreviewLine => ({
    id: line.goods.id,
    cart_id: line.cart,
    goods_type: line.goods.type,
    num: line.num,
    ...infoOf(line),
    address_disabled: way === 'city' && city.errorCode === OUT_OF_RANGE,
    custom_currency: line.integral ? [`${line.integral}积分`] : [],
    total_original_price: centsText(line.original),
    discounts: line.discounts.map(({ name, cents }) => ({ name, value: cents / 100 })),
    form: asks ? itemsOf(line.goods) : undefined,
    ...saleOf(line.sign).lineFields?.(line),
  });
  const mch_list = parts.map((part): PreviewShop => {
    const { shop, lines, priced, prepaid, coupon, points, ways, way, store } = part;
    const original = sumOf(lines, (line) => line.original);
    const goods_list = lines.map((line) => shownLine(line, part));
    return {
      form: part.asks ? shopItems(shop.mch_id) : undefined,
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
      integral: { num: points, price: centsText(points) },
      total_goods_original_price: centsText(original),
      member_deduction_price_count: centsText(original - priced.cost),
      full_reduce_price: centsText(priced.reduced),
      coupon_discount_price: centsText(priced.coupon),
      integral_deduction_price: centsText(priced.points),
      express_price: centsText(priced.freight),
      express_text: part.free,
      prepaid_price: centsText(sumOf(prepaid, ({ cents }) => cents)),
      total_price: centsText(part.due),
      total_integral: sumOf(lines, (line) => line.integral),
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

/** Refuses an address that was changed after the checkout page had shown it. */
function compareReceiver({ receiver }: OrderedForm, address: PricedOrder['address']) {
  if (receiver && address && receiver !== receiverText(address))
    throw new Refusal('收货地址有变动，请确认后再提交');
}

/**
 * The receiver of one shop's part, with the address to which it is sent or the store where it is picked up. Refuses the
 * order if something of that is missing.
 */
function receiverOf(
  { way, store, lines, to, form: { send_type, store_id } }: Part,
  form: OrderedForm,
  priced: PricedOrder,
) {
  const { address, city } = priced;
  if (send_type && send_type !== way) throw new Refusal('配送方式有变动，请重新选择');
  if (way === 'express' || way === 'city') {
    if (!address) throw new Refusal('请选择收货地址');
    compareReceiver(form, address);
    if (city.errorCode) throw new Refusal(city.error);
    const { name, mobile, address: text, latitude = null, longitude = null, district_id: region } = address;
    return { store: null, name, mobile, address: text, latitude, longitude, region };
  }
  const noAddress = { address: '', latitude: null, longitude: null, region: way ? COUNTY : null };
  const { name, mobile } = to ?? {
    name: form.name ?? address?.name ?? '',
    mobile: form.mobile ?? address?.mobile ?? '',
  };
  if (!way) return { store: null, name, mobile, ...noAddress };
  // The name comes from the address that the page has shown.
  if (!to && !form.name) compareReceiver(form, address);
  const isBooked = lines[0]!.goods.type === 'form-goods';
  const roleText = isBooked ? '预订人' : '提货人';
  if (!store || (store_id && store.id !== store_id))
    throw new Refusal(isBooked ? '请选择使用门店' : '请选择自提门店');
  if (!name) throw new Refusal(`请填写${roleText}姓名`);
  if (!phoneReg(mobile)) throw new Refusal(`请填写正确的${roleText}电话`);
  return { store: store.id, name, mobile, ...noAddress };
}
type PricedOrder = ReturnType<typeof priceOrder>;

/** Stores one shop's order, and takes its goods out of the stock and the cart, its coupon and its points. */
function addOrder(user: AccountRow, part: Part, receiver: ReturnType<typeof receiverOf>) {
  const { shop, form, sold, lines, priced, prepaid, way } = part;
  const sales = bySale(sold);
  const original = sumOf(lines, (line) => line.original);
  const integral = priced.points + sumOf(lines, (line) => line.integral);
  const order = insert('mall_orders', {
    account: user.id,
    mch: shop.mch_id,
    sign: sales.length > 1 ? '' : sales[0]!.sale.sign,
    created_at: timeChange(Date.now()),
    original,
    member: original - priced.cost,
    reduced: priced.reduced,
    coupon: priced.coupon,
    points: priced.points,
    freight: priced.freight,
    total: priced.total,
    integral,
    send_type: way,
    ...receiver,
    remark: form.remark,
    order_form: JSON.stringify(part.asks ? readShopForm(shop.mch_id, form.order_form).entries : []),
    plugin_data: JSON.stringify(Object.assign({}, ...sales.map(({ sale, sold }) => sale.orderData?.(sold)))),
  });
  lines.forEach((line, at) => {
    const { cost, reduced, coupon, points, paid } = priced.lines[at]!;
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
  });
  for (const line of lines) (saleOf(line.sign).stock ?? ordinaryStock).take(line, order);
  for (const { sale, sold: some } of sales) {
    sale.reserve?.(some, order);
    planDeliveries(order, sale.days?.(some) ?? []);
  }
  for (const { payment, cents } of prepaid) insert('mall_order_money', { order_id: order, payment, cents });
  if (part.coupon) useCoupon(part.coupon.id, order);
  // Points that a sale asks for beside money aren't a discount.
  const why = integral > priced.points ? '兑换商品' : '商城订单抵扣';
  if (integral) mallPoints.change(user.id, -integral, why, `order ${order}`);
  closeLater(order);
  return order;
}

/** Places an order for each shop in a form, and opens one payment for all of them. */
export const submit = (user: AccountRow, form: OrderedForm, sale: string) =>
  transaction(() => {
    const priced = priceOrder(user, form, sale);
    const all = priced.parts.flatMap(({ lines }) => lines);
    const integral = sumOf(all, (line) => line.integral);
    // The page sends the sums that it has shown; the server's own orders have none.
    const hasChanged = (shown: string, now: number) => shown && Number(shown) !== now;
    if (hasChanged(form.total_price, priced.total / 100) || hasChanged(form.total_integral, integral))
      throw new Refusal('商品价格有变动，请确认后再提交');
    // The page has shown the first day of delivery by the phone's clock, which may be slow.
    const days = firstDays(all.map((line) => saleOf(line.sign).lineFields?.(line) ?? {}));
    if (days && form.days && form.days !== days) throw new Refusal(`${FIRST_DAY}有变动，请确认后再提交`);
    for (const { shop, form: entry, lines, asks } of priced.parts) {
      if (!asks) continue;
      const fault =
        readShopForm(shop.mch_id, entry.order_form).fault ?? lines.find((line) => line.fault)?.fault;
      if (fault) throw new Refusal(fault);
    }
    const receivers = priced.parts.map((part) => receiverOf(part, form, priced));
    const orders = priced.parts.map((part, at) => addOrder(user, part, receivers[at]!));
    return paymentFor(user.id, orders, priced.total);
  });

const checkoutForm = v.object({ form_data: record(orderForm) });

const signs = new Map<string, string>();
/** The sale by whose rules goods are ordered with the calls of `name`: usually the sale of that name. */
export const signFor = (name: string) => signs.get(name) ?? name;

/**
 * Answers the calls by which goods are ordered in a sale. The calls have the name `sale`; the rules are those that were
 * registered as `sign`.
 */
export function sell(sale: string, sign = sale) {
  const calls = callsOf(sale);
  signs.set(sale, sign);
  answer(calls.preview, checkoutForm, ({ asked, user }) => preview(user, asked.form_data, sign));
  answer(calls.submit, checkoutForm, ({ asked: { form_data }, user }) =>
    doOnce(user.id, form_data, () => ({ token: submit(user, form_data, sign).no })),
  );
}
sell('');
// Bookings by the day are ordinary orders with calls of their own.
sell('form_order', '');
