import { beforeAll, expect, test } from 'vitest';
import '../account/address';
import './pointsGoods';
import { person } from '../../tests/person';
import { pointsServer } from '../base/answer';
import { accountByPhone, demo, newSession } from '../base/accounts';
import { openDatabase, row, run } from '../base/database';
import { points } from '../recycling/drop';

let me: number, token: string, addressid: number;

beforeAll(async () => {
  openDatabase();
  me = accountByPhone(demo.resident)!.id;
  token = newSession(me);
  [{ id: addressid }] = await person(demo.resident).ask('/recycle/address', {});
});

async function ask(path: string, form: object) {
  const headers = { token, 'content-type': 'application/x-www-form-urlencoded' };
  const body = new URLSearchParams(Object.entries(form).map(([name, value]) => [name, String(value)]));
  const answer = await pointsServer.request(`/web/${path}`, { method: 'POST', headers, body: `${body}` });
  const { data, message } = await answer.json();
  return answer.ok ? data : message;
}
const stockOf = (kind: string) =>
  row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', kind)!.stock;

test('an exchange costs what the goods cost, once, whatever the form says', async () => {
  const [goods] = await ask('shoppointsmall/get', { shopname: '毛巾', limit: 1 });
  const [kind] = goods.mallpays;
  const form = { shopuuid: goods.uuid, parmuuid: kind.uuid, addressid, mode: 0, shopnum: 2, shopcost: 1 };
  const order = (change: object = {}) => ask('shoppointsmallorder/insert', { ...form, ...change });
  const [balance, stock] = [points.balance(me), stockOf(kind.uuid)];
  const changes = () => [points.balance(me) - balance, stockOf(kind.uuid) - stock];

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
  await Promise.all(Array.from({ length: 10 }, () => pay({ orderuuid, shopnum: 1, shopjifen: 1 })));
  expect(changes()).toEqual([-2 * kind.pay_integral, -2]);

  const dear = await order();
  run('UPDATE purses SET cents = 1 WHERE kind = ? AND account = ?', 'points', me);
  expect(await pay(dear)).toBe('积分不足');
  expect(stockOf(kind.uuid)).toBe(stock - 2);
});
