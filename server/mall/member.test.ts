/*
 * Checks how a member's level follows from finished orders, refunds and levels given by hand, and
 * what it does to prices. Purchases of one article bring the spending to exact amounts, while a
 * sack of rice shows the resulting price. The database is opened once for all tests, so each
 * starts with a new buyer who has spent nothing.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './people/memberCenter';
import { raiseLevel, levelOf } from './member';
import { linesOf } from './orderRecords';
import { closeByShop, finishOrder, handOver } from './orders/orderSteps';
import { approveRefund, completeRefund } from './orders/refund';
import { fillShelves, newBuyer, ours, rice, unwanted, type MallBuyer } from '../../tests/mallBuyer';
import { person } from '../../tests/person';
import { demo, mergeAccounts } from '../base/accountRecords';
import { openDatabase, run } from '../base/database';
import { mallMoney } from '../base/payments';
import { addToMallCart } from '@/resources/mall/orders/cart';
import { goodsDetail, goodsList, priceOf, type MallGoods } from '@/resources/mall/goods/goods';
import { memberCenter, type MemberCenter } from '@/resources/mall/people/member';
import { applyForRefund } from '@/resources/mall/orders/refund';

let me: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  run('UPDATE mall_goods SET member = 1 WHERE id = ?', rice.goods);
  me = await newBuyer();
});

/** Buys something for `cents`, and picks it up. */
async function buy(cents: number) {
  // The price is set to the wanted amount and the balance raised by the same, so the order costs
  // exactly `cents`; with pickup no freight is added.
  run('UPDATE mall_attrs SET price = ? WHERE id = ?', cents, ours.id);
  mallMoney.change(me.id, cents, '余额充值');
  await me.pay(await me.order([me.shop(ours, 1, { send_type: 'offline' })]));
  expect(handOver(me.last())).toBe(true);
}

/**
 * Takes yuan as text, unlike `buy`, which takes cents. It refunds the latest order, which must
 * have been handed over but not yet finished.
 */
async function giveBack(refund_price: string) {
  const what = { id: linesOf(me.last())[0]!.id, type: 3, goods_status: '已收到货' } as const;
  const { id } = await me.askMall(applyForRefund, { ...what, refund_price, ...unwanted });
  approveRefund(id);
  completeRefund(id);
}

/** The prices of a sack of rice on all pages that show it; a single one if they agree. */
async function riceCosts() {
  const { goods } = await me.askMall(goodsDetail, { id: rice.goods });
  const { list } = await me.askMall(goodsList, { page: 1, size: 1, keyword: goods.name });
  const [shown] = list as MallGoods[];
  const [line] = (await me.cart()).flatMap(({ goods_list }) => goods_list);
  const entry = me.shop(rice, 1, { send_type: 'offline' });
  const { total_price } = await me.preview([entry]);
  // Needs the rice in the cart already. If the pages disagree, the text lists each different
  // price, such as "60.00,58.80", and the comparison fails.
  const all = [
    shown!.is_level ? shown!.level_price : shown!.price,
    priceOf(goods, goods.attr[0]),
    total_price,
  ];
  return [...new Set([...all, line!.price])].join();
}
const center = (): Promise<MemberCenter> => me.askMall(memberCenter, undefined);

test('orders that aren’t refunded raise the level, which makes the next order cheaper', async () => {
  await me.askMall(addToMallCart, { goods_id: rice.goods, attr: rice.id, num: 1 });
  expect([levelOf(me), await riceCosts()]).toEqual([0, '60.00']);
  await buy(499_99);
  finishOrder(me.last());
  expect([levelOf(me), await riceCosts()]).toEqual([0, '60.00']);
  // Orders count after the after-sales period, less their refunds.
  await buy(500_01);
  expect(levelOf(me)).toBe(0);
  // 499.99 + 500.01 − 0.01 makes 999.99: enough for level 1, but one cent short of level 2.
  await giveBack('0.01');
  finishOrder(me.last());
  expect([levelOf(me), await riceCosts()]).toEqual([1, '58.80']);
  expect(await center()).toMatchObject({ level_name: '银卡会员', consumption_money: '999.99' });
  // Level 1 takes 2% off: 60.00 − 1.20 = 58.80. This order is never finished, so it doesn't add to
  // the spending.
  await me.order([me.shop(rice, 1, { send_type: 'offline' })]);
  expect(await me.detail()).toMatchObject({ total_pay_price: '58.80', member_deduction_price_count: '1.20' });

  // The missing cent brings the spending to 1000.00 and the rice to 57.00, 5% off.
  await buy(1);
  finishOrder(me.last());
  expect([levelOf(me), await riceCosts()]).toEqual([2, '57.00']);
});

test('a level that was given stays, whatever is bought or refunded', async () => {
  raiseLevel(me.id, 1);
  await buy(1000_00);
  finishOrder(me.last());
  expect(levelOf(me)).toBe(2);
  // Closing the order takes back the level it earned, 2, but not the given level 1 beneath it.
  closeByShop(me.last(), '金额输错了');
  expect(levelOf(me)).toBe(1);
  raiseLevel(me.id, 3);
  // Giving a lower level afterwards changes nothing.
  raiseLevel(me.id, 2);
  expect(levelOf(me)).toBe(3);

  const other = await newBuyer();
  raiseLevel(other.id, 1);
  // The account that remains, `other`, gets the higher of the two given levels.
  mergeAccounts(me.id, other.id);
  expect(levelOf(other)).toBe(3);
});

test('a user who has bought nothing sees all levels, and what the first one takes', async () => {
  me = { ...me, ...person(demo.owner) };
  const { list, ...mine } = await center();
  expect(mine).toMatchObject({
    member_level: 0,
    level_name: '普通会员',
    consumption_money: '0.00',
    coupon: [],
  });
  expect(list).toHaveLength(5);
});
