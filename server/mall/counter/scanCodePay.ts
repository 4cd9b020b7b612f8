import * as v from 'valibot';
import { addCounterSale, orderAtCounter, counterPaymentOf } from './counterSale';
import { findShopCode } from './shopCode';
import { goodsCalled } from '../goods/goods';
import { shopOf } from '../goods/shops';
import { storeOf } from '../goods/store';
import type { OrderRow } from '../orderRecords';
import { closeOrder } from '../orders/orderSteps';
import {
  unusedCouponsOf,
  giveCoupon,
  couponDiscount as discountIfValid,
  couponForCheckout,
} from '../people/coupon';
import { join } from '../plugins';
import { accountByPhone, demo } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, rows, run, table, transaction } from '../../base/database';
import { id, text } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import {
  counterCoupons,
  counterOf,
  couponDiscount,
  payCounter,
  paymentAmountFault,
  parseAmount,
} from '@/resources/mall/counter/counterPay';

/** Customers scan the store's code at a counter, and pay by themselves. */
const sign = 'scan_code_pay';
const PAGE = '/plugins/scan_code/index/index';

addCounterSale({
  sign,
  // How coupons for this sale are described. `appoint_type` 4: only for payments in a shop.
  coupons: { appoint_type: 4, content: '仅限到店付款', page_url: PAGE },
  // By this type, order pages recognise that nothing is sent.
  orderFields: () => ({ goods_type: sign }),
});
join({
  menu: () => [{ name: '扫码付款', picture: 'scan', page: PAGE, group: 'shops', place: 10 }],
});

// Demo data: two kinds of coupons for payments at a counter. The demo resident has both, and two of the mall's goods
// bring their buyers the smaller one (`award`).
table('', () => {
  const addCoupon = (name: string, yuanOff: number, minYuan: number) =>
    insert('mall_coupons', {
      name,
      off: yuanOff * 100,
      least: minYuan * 100,
      rule: '每次付款限用一张，不找零，不兑换现金。',
      sale: sign,
    });
  const smallCoupon = addCoupon('到店付款券', 3, 20);
  const resident = accountByPhone(demo.resident)!.id;
  for (const coupon of [smallCoupon, addCoupon('到店满减券', 15, 100)]) giveCoupon(resident, coupon);
  for (const name of ['散养鸡蛋', '时令果篮'])
    run(
      `UPDATE mall_goods SET award = json_set(award, '$.coupons', json_array(?)) WHERE id = ?`,
      smallCoupon,
      goodsCalled(name).id,
    );
});

/** The counter where this code hangs. `price` is a fixed amount in cents; null if the customer enters the amount. */
function counterWith(code: string) {
  const counter = findShopCode(code);
  if (!counter) throw new Refusal('收款码不存在，请重新扫码', 404);
  return counter;
}

answerAll(counterOf, v.object({ code: text() }), ({ asked }) => {
  const { store, mch, name, price } = counterWith(asked.code);
  // The shop's own picture shows customers whom they pay.
  const cover_url = shopOf(mch).face.cover_url || storeOf(store)!.cover_url;
  return { shop_name: name, cover_url, price: price ? centsText(price) : '' };
});

/**
 * A user's unpaid orders from counters, and the coupons that the user can use at a counter. Coupons of the unpaid
 * orders are included: if the user chooses one for a new payment, its order is closed.
 */
function unpaidAndCoupons(account: number) {
  // `status` 0: not paid. `cancel_status` 0: not closed.
  const unpaidSql = 'account = ? AND sign = ? AND status = 0 AND cancel_status = 0';
  const unpaid = rows<OrderRow>(`SELECT * FROM mall_orders WHERE ${unpaidSql}`, account, sign);
  const heldCoupons = unusedCouponsOf(
    account,
    unpaid.map(({ id }) => id),
  );
  // Leaves out coupons that aren't valid yet, or need a higher member level: for these `discountIfValid` answers
  // undefined. The list of goods is empty, as a payment at a counter has none.
  const coupons = heldCoupons.filter((coupon) => coupon.sale === sign && discountIfValid(coupon, []));
  return { unpaid, coupons };
}

answer(counterCoupons, v.object({ price: text(20) }), ({ asked, user }) => {
  /** What a coupon takes off the amount that the customer has entered, in cents. */
  const discountOf = (coupon: ReturnType<typeof couponForCheckout>) =>
    couponDiscount(coupon, parseAmount(asked.price));
  const { coupons } = unpaidAndCoupons(user.id);
  return {
    // The best coupon for this amount comes first.
    coupon_list: coupons.map(couponForCheckout).sort((one, other) => discountOf(other) - discountOf(one)),
  };
});

// `total_price` is the amount after the coupon, as the page has shown it: the order is refused if it has changed since.
const paymentForm = v.object({ code: text(), price: text(20), user_coupon_id: id(), total_price: text(20) });
answer(payCounter, paymentForm, ({ asked: { code, price, ...chosen }, user }) => {
  const { store, price: fixedCents } = counterWith(code);
  const fault = !fixedCents && paymentAmountFault(price);
  if (fault) throw new Refusal(fault);
  const cents = fixedCents ?? parseAmount(price);
  return transaction(() => {
    const { unpaid, coupons } = unpaidAndCoupons(user.id);
    const coupon = coupons.find(({ id }) => id === chosen.user_coupon_id);
    // Closes earlier attempts at the same payment, and the unpaid order that still holds the chosen coupon.
    for (const order of unpaid) {
      const earlier = counterPaymentOf(order);
      const isSamePayment = earlier.store === store && earlier.cents === cents;
      const holdsCoupon = order.id === coupon?.used_for;
      if (isSamePayment || holdsCoupon) closeOrder(order.id);
    }
    // No clerk takes part. The page opens the payment by its number (`no`).
    return { token: orderAtCounter(sign, user, { store, cents, clerk: null }, chosen).no };
  });
});
