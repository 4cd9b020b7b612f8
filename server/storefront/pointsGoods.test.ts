/*
 * Buys goods for sorting points through the routes of `pointsServer`, and checks what this does to
 * the balance, the stock, the buyer's notices and the limit per buyer. An order is made first and
 * paid by a second request; tests change the database in between to see that payment checks again.
 * The database is opened once, so changes carry over from one test to the next.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../account/address';
import './pointsGoods';
import { officeWorks } from '../../tests/buyer';
import { newBuyer, stock } from '../../tests/mallBuyer';
import { person } from '../../tests/person';
import { pointsServer } from '../base/answer';
import { accountByPhone, demo, newSession } from '../base/accountRecords';
import { openDatabase, row, run } from '../base/database';
import { points } from '../recycling/drop';
import { myNotices, type Notice } from '@/resources/community/notice';

let me: number, token: string, addressid: number;

beforeAll(async () => {
  openDatabase();
  me = accountByPhone(demo.resident)!.id;
  token = newSession(me);
  [{ id: addressid }] = await person(demo.resident).ask('/recycle/address', {});
});

afterEach(() => void vi.useRealTimers());

/** Further fields that the app always sends. */
const alwaysSent: Record<string, object> = {
  'shoppointsmall/get': { limit: 100 },
  'shoppointsmallorder/insert': { mode: 0, shopcost: 1 },
  'shoppointsmallorder/integralpay': { parmuuid: '', shopnum: 1, shopjifen: 1 },
};
/**
 * Answers `data` on success but the refusal's `message` otherwise, so that a test can compare
 * either of them directly. Fields in `asked` override those in `alwaysSent`.
 */
async function ask(path: string, asked: object, as = token) {
  const form = { ...alwaysSent[path], ...asked };
  const headers = { token: as, 'content-type': 'application/x-www-form-urlencoded' };
  const body = new URLSearchParams(Object.entries(form).map(([name, value]) => [name, String(value)]));
  const answer = await pointsServer.request(`/web/${path}`, { method: 'POST', headers, body: `${body}` });
  const { data, message } = await answer.json();
  return answer.ok ? data : message;
}
const stockOf = (kind: string) =>
  row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', kind)!.stock;

test('goods for points cost their real price, once, whatever price the form has', async () => {
  const [goods] = await ask('shoppointsmall/get', { shopname: '毛巾', limit: 1 });
  const [kind] = goods.mallpays;
  const form = { shopuuid: goods.uuid, parmuuid: kind.uuid, addressid, mode: 0, shopnum: 2, shopcost: 1 };
  const order = (change: object = {}) => ask('shoppointsmallorder/insert', { ...form, ...change });
  const [balance, stock] = [points.balance(me), stockOf(kind.uuid)];
  const changes = () => [points.balance(me) - balance, stockOf(kind.uuid) - stock];

  // Each case changes one field of a valid form. `stock + 1` must stay within the 999 pieces that
  // the form allows, or the refusal would be about the number.
  for (const [change, reason] of [
    [{ shopnum: 0 }, '商品数量有误'],
    [{ shopnum: 1.5 }, '商品数量有误'],
    [{ shopnum: stock + 1 }, '商品库存不足'],
    [{ parmuuid: '' }, '请选择规格'],
    [{ addressid: 0 }, '请添加地址'],
  ] as const)
    expect(await order(change)).toBe(reason);

  const { orderuuid } = await order();
  const pay = (asked: object) => ask('shoppointsmallorder/integralpay', asked);
  // The first payment marks the order as paid and the others return early, so only 2 pieces and
  // their points go.
  await Promise.all(Array.from({ length: 10 }, () => pay({ orderuuid })));
  expect(changes()).toEqual([-2 * kind.pay_integral, -2]);
  const sent = async () => {
    const { list } = await person(demo.resident).ask(myNotices.path, { page: 1, size: 100 });
    return (list as Notice[]).flatMap(({ content }) => /毛巾.*已发货，快递单号VN\d{12}/.exec(content) ?? []);
  };
  expect(await sent()).toEqual([]);
  officeWorks(3);
  expect(await sent()).toHaveLength(1);

  // Ordering already needs enough points, so the purse is cut to 1 only afterwards. Payment takes
  // the pieces before the points, so the unchanged stock shows that the transaction was rolled
  // back.
  const dear = await order();
  run('UPDATE purses SET cents = 1 WHERE kind = ? AND account = ?', 'points', me);
  expect(await pay(dear)).toBe('分类积分不足');
  expect(stockOf(kind.uuid)).toBe(stock - 2);
});

test('an option that was removed after the order is refused, and costs no points', async () => {
  const all = await ask('shoppointsmall/get', {});
  // With a second option the goods stay on sale, so the refusal is about the option and not about
  // the goods.
  const goods = all.find(({ mallpays }: { mallpays: unknown[] }) => mallpays.length > 1);
  const [kind] = goods.mallpays;
  const form = { shopuuid: goods.uuid, parmuuid: kind.uuid, addressid, shopnum: 1 };
  // The first test left 1 in this purse, too little to place an order.
  points.change(me, 10_000, '投放');
  const ordered = await ask('shoppointsmallorder/insert', form);
  const balance = points.balance(me);
  run(`UPDATE mall_attrs SET gone = '[]' WHERE id = ?`, kind.uuid);
  expect(await ask('shoppointsmallorder/integralpay', ordered)).toBe('该规格已下架');
  expect(points.balance(me)).toBe(balance);
});

test('goods that also cost money are not offered, as this shop takes only points', async () => {
  expect(await ask('shoppointsmall/get', { shopname: '双耳搪瓷汤锅' })).toEqual([]);
});

test('the limit per buyer counts purchases in all shops together', async () => {
  const buyer = await newBuyer();
  const as = newSession(buyer.id);
  points.change(buyer.id, 5000, '投放');
  const paper = stock('竹浆卷纸', 10_00);
  // Stock is checked before the limit, so there must be enough for the limit to be what refuses 3
  // pieces.
  run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', paper.id);
  const [{ id: address }] = await person(demo.resident).ask('/recycle/address', {});
  // An order needs an address of the buyer's own account. The resident loses this one for the
  // tests that follow.
  run('UPDATE addresses SET account = ? WHERE id = ?', buyer.id, address);
  const [goods] = await ask('shoppointsmall/get', { shopname: '竹浆卷纸' }, as);
  const order = (shopnum: number) =>
    ask(
      'shoppointsmallorder/insert',
      { shopuuid: goods.uuid, parmuuid: paper.id, addressid: address, shopnum },
      as,
    );
  const pay = ({ orderuuid }: { orderuuid: string }) =>
    ask('shoppointsmallorder/integralpay', { orderuuid }, as);

  const limit = '每人限购2提';
  expect(await order(3)).toBe(limit);
  // Unpaid orders don't count towards the limit of 2, so both are accepted. Once the first is
  // paid, 1 + 2 = 3 is too many, for paying the second as well as for a new order.
  const [first, second] = [await order(1), await order(2)];
  await pay(first);
  expect([await pay(second), await order(2)]).toEqual([limit, limit]);
  expect(await buyer.submit([buyer.shop(paper, 2)])).toContain(limit);
  // This piece from the mall brings the total to 2, so that afterwards even a single one is
  // refused.
  expect(await buyer.submit([buyer.shop(paper, 1)])).toHaveProperty('token');
  expect([await order(1), await buyer.submit([buyer.shop(paper, 1)], {}, 'integral_mall')]).toEqual([
    limit,
    expect.stringContaining(limit),
  ]);
});
