/*
 * Checks commenting on goods and liking comments by sending requests, against a database that is
 * opened once for both tests. Before each test a new buyer orders two SKUs, and the shared
 * variables hold that order for the helpers. Comments are refused until `receive` has run, so each
 * test calls it when it needs the order open to them.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './comment';
import '../account/address';
import { newBuyer, officeWorks, stock, type Buyer } from '../../tests/buyer';
import { openDatabase, row } from '../base/database';
import type { GoodsComment } from '@/resources/storefront/comment';

let me: Buyer;
/** An order with two lines, and the goods of the first line. */
let orderId: number, lines: number[], goodsId: number;
beforeAll(openDatabase);
beforeEach(async () => {
  me = await newBuyer();
  const first = stock(`payWay = '1' AND shop = 1`, 33_33);
  // A larger id keeps the two SKUs apart; with equal ids the object passed to `buy` would have one
  // key and the order one line.
  const second = stock(`payWay = '1' AND shop = 1 AND skus.id > ${first}`, 19_90);
  orderId = (await me.buy({ [first]: 1, [second]: 1 })).id;
  const { orderGoodsEntities } = await me.orderOf(orderId);
  lines = orderGoodsEntities.map(({ id }) => id);
  goodsId = orderGoodsEntities[0]!.goodsId;
});
afterEach(() => void vi.useRealTimers());

const say = (lineId: number, content: string, { ask } = me, level = 5) =>
  ask('/goodsComment/addGoodsComment', [{ content, level, orderId, lineId }]);
const receive = () => {
  officeWorks();
  return me.ask('/pointOrder/receiving', { id: orderId, orderState: '1' });
};
const told = async ({ ask } = me, point = ''): Promise<GoodsComment[]> =>
  (await ask('/goodsComment/getGoodsComment/1/100', { goodsId, point })).list;
const count = () => row<{ count: number }>('SELECT count(*) AS count FROM goods_comments')!.count;

test('each line of a received order gets one comment, by its buyer, and then the order is done', async () => {
  const before = count();
  expect(await say(lines[0]!, '好')).toBe('确认收货后才能评价');
  await receive();
  expect(await say(lines[0]!, '好', await newBuyer())).toBe('订单不存在');
  expect(await say(lines[0]!, '好', me, 6)).toBe('请选择1到5颗星');
  expect(await say(lines[0]!, '好'.repeat(201))).toBe('填写的内容过长');
  expect(count()).toBe(before);

  // The repeats match the stored line, account, stars and text, so they are skipped and still
  // answered with 200. Other text for the same line gets as far as `markCommented` and is refused.
  const answers = await Promise.all(Array.from({ length: 20 }, () => say(lines[0]!, '好')));
  expect(answers.every(({ code }) => code === 200)).toBe(true);
  expect(await say(lines[0]!, '更好')).toBe('该商品已评价');
  expect(count()).toBe(before + 1);
  const waiting = async () => (await me.ask('/goodsComment/getGoods/1/100', { orderState: '3' })).list.length;
  expect([await waiting(), (await me.orderOf(orderId)).orderState]).toEqual([1, 3]);

  await say(lines[1]!, '');
  expect([await waiting(), (await me.orderOf(orderId)).orderState]).toEqual([0, 4]);
});

test('a like counts once a person, and the most liked comment comes first', async () => {
  await receive();
  await say(lines[0]!, '最新的');
  const [latest] = await told();
  expect(latest).toMatchObject({ content: '最新的', point: 0, judge: 'true' });
  // Seeded comments have at most 12 likes (a remainder of 13), so 15 are enough to come first. The
  // loop goes through the neighbours twice, and the second like of each is ignored.
  const neighbours = await Promise.all(Array.from({ length: 15 }, newBuyer));
  for (const { ask } of [...neighbours, ...neighbours])
    await ask('/goodsComment/pointGoodsComment', { id: latest!.id });
  expect((await told(neighbours[0], '1'))[0]).toMatchObject({ content: '最新的', point: 15, judge: 'false' });
  expect((await told())[0]).toMatchObject({ point: 15, judge: 'true' });

  // The second removal finds no row to delete, so 15 falls to 14 and not to 13.
  for (const _twice of [1, 2])
    await neighbours[0]!.ask('/goodsComment/delPointGoodsComment', { id: latest!.id });
  expect((await told(neighbours[0]))[0]).toMatchObject({ point: 14, judge: 'true' });
});
