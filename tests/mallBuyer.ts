// Loads the parts of the mall's server that an order needs. A test that buys in a sale imports that sale itself.
import '../server/mall/simulatedOffice';
import '../server/mall/orders/cart';
import '../server/mall/orders/order';
import '../server/mall/orders/callOff';
import '../server/mall/orders/checkout';
import '../server/mall/orders/checkoutChoices';
import '../server/mall/orders/recentPurchases';
import '../server/mall/pages/topic';
import '../server/mall/pages/user';
import '../server/mall/pages/goodsPage';
import '../server/mall/pages/search';
import '../server/mall/people/foot';
import '../server/mall/people/favourite';
import '../server/mall/people/balance';
import { person } from './person';
import { insert, row, rows, run } from '../server/base/database';
import { mallMoney, mallPoints } from '../server/base/payments';
import { unusedCouponsOf, giveCoupon } from '../server/mall/people/coupon';
import { findOrder } from '../server/mall/orderRecords';
import { sendNext } from '../server/mall/orders/simulatedOffice';
import { receiveOrder } from '../server/mall/orders/orderSteps';
import { findGoods, goodsForPicker } from '../server/mall/goods/goods';
import type { Position } from '../server/town/town';
import { cartList, type CartShop } from '@/resources/mall/orders/cart';
import {
  callsOf,
  payData,
  payResult,
  type OrderForm,
  type OrderPreview,
  type OrderShopForm,
  type PayResult,
} from '@/resources/mall/orders/checkout';
import { orderDetail, type OrderInFull } from '@/resources/mall/orders/order';
import { payFromBalance } from '@/resources/base/payment';

/** A kind of goods, with a stock of three. */
export interface Kind {
  id: number;
  goods: number;
  mch: number;
}
/** Goods of the mall for 33.33 yuan, and of the rice shop for 60, once `fillShelves` has run. */
export let ours: Kind, rice: Kind;
export function fillShelves() {
  ours = stock('彩虹风筝', 33_33);
  rice = stock('当季新米', 60_00);
}

/** Sets the price, in cents, and a stock of three for the first kind of the goods whose name begins so. */
export function stock(name: string, price: number): Kind {
  const [goods] = findGoods(`instr(name, ?) = 1`, name);
  const { id } = goodsForPicker(goods!.id).attr[0]!;
  run('UPDATE mall_attrs SET price = ?, stock = 3 WHERE id = ?', price, id);
  return { id, goods: goods!.id, mch: goods!.mch };
}
export const left = ({ id }: Kind) =>
  row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', id)!.stock;

let phones = 0;
/**
 * A user who buys in the mall by requests, without the app. Has an address, 500 points, 500 yuan, and a coupon: 10 yuan
 * off orders from 79 yuan.
 */
export async function newBuyer() {
  const phone = `135${String(++phones).padStart(8, '0')}`;
  const me = person(phone);
  mallPoints.change(me.id, 500, '新会员注册赠送');
  mallMoney.change(me.id, 500_00, '余额充值');
  giveCoupon(me.id, row<{ id: number }>(`SELECT id FROM mall_coupons WHERE name = '老邻居感谢券'`)!.id);
  /** Adds an address; `place` is its position on the map. */
  const newAddress = (place?: Position) =>
    insert('mall_addresses', {
      account: me.id,
      name: '林晓梅',
      mobile: phone,
      province_id: 1,
      city_id: 1,
      district_id: 1,
      detail: '2单元1102室',
      address: '滨江花园2单元1102室',
      location: '',
      ...place,
      type: Number(Boolean(place)),
      is_default: Number(!place),
    });
  const address = newAddress();
  const coupon = unusedCouponsOf(me.id)[0]!.id;

  const shop = (kind: Kind, num: unknown, more: object = {}) =>
    ({
      mch_id: kind.mch,
      store_id: 0,
      user_coupon_id: 0,
      use_integral: 0,
      goods_list: [{ id: kind.goods, attrs: [], num, cat_id: 0, cart_id: 0, goods_attr_id: kind.id }],
      remark: '',
      order_form: [],
      address_id: 0,
      ...more,
    }) as unknown as OrderShopForm;
  const form = (list: OrderShopForm[], more: Partial<OrderForm> = {}) => ({
    form_data: { address_id: 0, list, ...more },
  });
  const preview = (list: OrderShopForm[], more?: Partial<OrderForm>, sale = '') =>
    me.askMall(callsOf(sale).preview, form(list, more)) as Promise<OrderPreview>;
  const submit = (list: OrderShopForm[], more?: Partial<OrderForm>, sale = '') =>
    me.askMall(callsOf(sale).submit, form(list, more));
  /** Submits an order, and answers its payment's id. */
  const order = async (list: OrderShopForm[], more?: Partial<OrderForm>, sale = '') => {
    const submitted = await submit(list, more, sale);
    return (await me.askMall(payData, submitted)).id as number;
  };
  const pay = (id: number) => me.askMall(payFromBalance, { id, pay_password: '', is_need_pay_password: 0 });
  const result = (id: number): Promise<PayResult> => me.askMall(payResult, { payment_order_union_id: id });
  const orders = () =>
    rows<{ id: number }>('SELECT id FROM mall_orders WHERE account = ? ORDER BY id', me.id).map(
      ({ id }) => id,
    );
  const last = () => orders().at(-1)!;
  /** An order as its buyer sees it. */
  const detail = async (id = last()): Promise<OrderInFull> => (await me.askMall(orderDetail, { id })).detail;
  const cart = async () => ((await me.askMall(cartList, undefined)) as { list: CartShop[] }).list;
  /** Everything that an order may change: stock, points, money, coupons, orders and the cart. */
  const has = () => ({
    ours: left(ours),
    rice: left(rice),
    points: mallPoints.balance(me.id),
    money: mallMoney.balance(me.id),
    coupons: unusedCouponsOf(me.id).length,
    orders: orders().length,
    cart: rows('SELECT attr, num FROM mall_cart WHERE account = ?', me.id),
  });
  return {
    ...me,
    phone,
    address,
    newAddress,
    coupon,
    shop,
    preview,
    submit,
    order,
    pay,
    result,
    orders,
    last,
    detail,
    cart,
    has,
  };
}
export type MallBuyer = Awaited<ReturnType<typeof newBuyer>>;

/** Closes all shops until this day; a day in the past opens them again. */
export const closeShops = (until = '2099-01-01') =>
  run(`UPDATE mall_shops SET opening = json_set(opening, '$.closed_until', ?)`, until);

/** Ships an order or hands it over, and marks it as received. */
export function deliver(order: number) {
  if (!findOrder(order)!.is_send) sendNext(order);
  receiveOrder(findOrder(order)!);
}

/** A refund request, with its reason. */
export const unwanted = { cause: '不想要了', remark: '', mobile: '', pic_list: [] };

/** Sends the same request 20 times at once, as many fast taps would. Answers all results. */
export const often = <T>(ask: () => Promise<T>) => Promise.all(Array.from({ length: 20 }, ask));
