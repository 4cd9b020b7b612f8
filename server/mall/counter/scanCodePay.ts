import * as v from 'valibot';
import { addCounterSale, orderAtCounter, counterPaymentOf } from './counterSale';
import { findShopCode } from './shopCode';
import { goodsCalled } from '../goods/goods';
import { shopOf } from '../goods/shops';
import { storeOf } from '../goods/store';
import type { OrderRow } from '../orderRecords';
import { closeOrder } from '../orders/orderSteps';
import { couponsOf, giveCoupon, offBy as discountOf, couponForCheckout } from '../people/coupon';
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
  sumFault,
  parseAmount,
} from '@/resources/mall/counter/counterPay';

/** Customers scan the store's code at a counter, and pay by themselves. */
const sign = 'scan_code_pay';
const PAGE = '/plugins/scan_code/index/index';

addCounterSale({
  sign,
  coupons: { appoint_type: 4, content: '仅限到店付款', page_url: PAGE },
  orderFields: () => ({ goods_type: sign }),
});
join({
  menu: () => [{ name: '扫码付款', picture: 'scan', page: PAGE, group: 'shops', place: 10 }],
});

table('', () => {
  const add = (name: string, off: number, least: number) =>
    insert('mall_coupons', {
      name,
      off: off * 100,
      least: least * 100,
      rule: '每次付款限用一张，不找零，不兑换现金。',
      sale: sign,
    });
  const small = add('到店付款券', 3, 20);
  const resident = accountByPhone(demo.resident)!.id;
  for (const coupon of [small, add('到店满减券', 15, 100)]) giveCoupon(resident, coupon);
  for (const name of ['散养鸡蛋', '时令果篮'])
    run(
      `UPDATE mall_goods SET award = json_set(award, '$.coupons', json_array(?)) WHERE id = ?`,
      small,
      goodsCalled(name).id,
    );
});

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
 * orders are included: such an order is closed when the user pays anew.
 */
function unpaidAndCoupons(account: number) {
  const isUnpaid = 'account = ? AND sign = ? AND status = 0 AND cancel_status = 0';
  const unpaid = rows<OrderRow>(`SELECT * FROM mall_orders WHERE ${isUnpaid}`, account, sign);
  const held = couponsOf(
    account,
    unpaid.map(({ id }) => id),
  );
  return { unpaid, coupons: held.filter((coupon) => coupon.sale === sign && discountOf(coupon, [])) };
}

answer(counterCoupons, v.object({ price: text(20) }), ({ asked, user }) => {
  const discount = (coupon: ReturnType<typeof couponForCheckout>) =>
    couponDiscount(coupon, parseAmount(asked.price));
  const { coupons } = unpaidAndCoupons(user.id);
  return {
    coupon_list: coupons.map(couponForCheckout).sort((one, other) => discount(other) - discount(one)),
  };
});

const paymentForm = v.object({ code: text(), price: text(20), user_coupon_id: id(), total_price: text(20) });
answer(payCounter, paymentForm, ({ asked: { code, price, ...chosen }, user }) => {
  const { store, price: fixedCents } = counterWith(code);
  const fault = !fixedCents && sumFault(price);
  if (fault) throw new Refusal(fault);
  const cents = fixedCents ?? parseAmount(price);
  return transaction(() => {
    const { unpaid, coupons } = unpaidAndCoupons(user.id);
    const coupon = coupons.find(({ id }) => id === chosen.user_coupon_id);
    // If the customer starts the same payment again, the earlier one is closed, and its coupon can be used again.
    for (const order of unpaid) {
      const taken = counterPaymentOf(order);
      const isSame = taken.store === store && taken.cents === cents;
      if (isSame || order.id === coupon?.used_for) closeOrder(order.id);
    }
    return { token: orderAtCounter(sign, user, { store, cents, clerk: null }, chosen).no };
  });
});
