/*
 * Tests putting goods into the cart, and the list and number that result, through the same
 * requests that the app sends. The tests share one database and mostly one user, and they change
 * goods for good, so their order matters: the first counts on an empty cart, while later ones
 * compare with the number before.
 */
import { beforeAll, expect, test } from 'vitest';
import './cart';
import { findGoods, goodsForPicker } from '../goods/goods';
import { person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, run } from '../../base/database';
import {
  addToMallCart,
  cartList,
  cartNums,
  deleteFromCart,
  type CartShop,
} from '@/resources/mall/orders/cart';

let me: ReturnType<typeof person>;
// The database has to be open before a person can be made.
beforeAll(() => {
  openDatabase();
  me = person('13900000021');
});

/** Goods that can be put into a cart, without a limit. */
const ORDINARY = `type = 'goods' AND negotiable = 0 AND onShelf = 1 AND subsidised = 0 AND most = 0`;
const first = (where: string) => goodsForPicker(findGoods(where)[0]!.id);
/**
 * Finds goods with at least two kinds that have more than 5 pieces each, so that small numbers
 * never run into the stock.
 */
const inStock = (where: string) =>
  findGoods(where)
    .map(({ id }) => goodsForPicker(id))
    .find(({ attr }) => attr.filter(({ stock }) => stock > 5).length > 1)!;
/**
 * Gives the message of the answer, for refusals as well as for success.
 */
const add = (goods: { id: number }, attr: { id: number }, num: number, who = me) =>
  who.askMall(addToMallCart, { goods_id: goods.id, attr: attr.id, num });
const nums = async () => (await me.askMall(cartNums, undefined)).nums;

test('a refused change leaves the cart as it is', async () => {
  const goods = inStock(ORDINARY);
  const [one, two] = goods.attr.filter(({ stock }) => stock > 5);
  expect(await add(goods, one!, 2)).toBe('加入购物车成功');
  expect(await add(goods, two!, 1)).toBe('加入购物车成功');

  const other = first(`${ORDINARY} AND id <> ${goods.id}`);
  for (const num of [0, -1, 1.5, NaN]) expect(await add(goods, one!, num)).toBe('商品数量有误');
  // The cart has two of them already.
  expect(await add(goods, one!, one!.stock - 1)).toBe('库存不足');
  // The kind belongs to other goods, so it doesn't count as chosen.
  expect(await add(goods, other.attr[0]!, 1)).toBe('请先选规格');
  const refused = {
    "type = 'ecard'": '虚拟商品不允许加入购物车',
    "type = 'form-goods'": '该商品需要预约，不能加入购物车',
    'negotiable = 1': '该商品价格面议，请联系客服',
  };
  for (const [where, reason] of Object.entries(refused)) {
    const goods = first(where);
    expect(await add(goods, goods.attr[0]!, 1)).toBe(reason);
  }
  // The owner's account is a partner, and partners can't buy subsidised goods.
  const subsidised = first('subsidised = 1');
  expect(await add(subsidised, subsidised.attr[0]!, 1, person(demo.owner))).toBe('您暂无权限购买该商品');
  run('UPDATE mall_goods SET shelved = 0 WHERE id = ?', other.id);
  expect(await add(other, other.attr[0]!, 1)).toBe('该商品已下架');
  // Two pieces and one piece from the start; none of the refused requests added to them.
  expect(await nums()).toBe(3);
});

test('the limit for a user counts over all kinds of some goods', async () => {
  const goods = inStock(`${ORDINARY} ORDER BY id DESC`);
  // Set only after the goods are chosen, as `ORDINARY` asks for goods without a limit.
  run('UPDATE mall_goods SET most = 2 WHERE id = ?', goods.id);
  const [one, two] = goods.attr.filter(({ stock }) => stock > 5);
  const before = await nums();
  expect(await add(goods, one!, 1)).toBe('加入购物车成功');
  // One is in the cart, and 1 + 2 is over the limit of 2. One piece of the second kind still fits,
  // and then neither kind can grow.
  expect(await add(goods, two!, 2)).toBe(`每人限购2${goods.unit}`);
  expect(await add(goods, two!, 1)).toBe('加入购物车成功');
  expect(await add(goods, one!, 1)).toBe(`每人限购2${goods.unit}`);
  expect(await nums()).toBe(before + 2);
});

test('goods whose sale hasn’t begun tell how long that takes', async () => {
  const goods = first(`${ORDINARY} ORDER BY id LIMIT 1 OFFSET 20`);
  await add(goods, goods.attr[0]!, 1);
  const line = async () =>
    ((await me.askMall(cartList, undefined)) as { list: CartShop[] }).list
      .flatMap(({ goods_list }) => goods_list)
      .find(({ goods_id }) => goods_id === goods.id);
  expect(await line()).not.toHaveProperty('changes_in');
  run('UPDATE mall_goods SET sellAt = ? WHERE id = ?', Date.now() + 90_000, goods.id);
  // 90,000 ms are 90 seconds. The precision of -1 accepts less than 5 seconds of difference, which
  // covers the time that the test takes.
  expect(await line()).toMatchObject({ invalid: '该商品尚未开售', changes_in: expect.closeTo(90, -1) });
});

// SQLite by default numbers a new row one above the highest id, so deleting the last line would
// free its id for the next one.
test('the id of a deleted line is never used again', async () => {
  const goods = inStock(ORDINARY);
  // A user of its own, so the new line is the only one in the cart.
  const who = person('13900000022');
  const newLine = async () => {
    await add(
      goods,
      goods.attr.find(({ stock }) => stock)!,
      1,
      who,
    );
    const [{ id }] = (await who.askMall(cartList, undefined)).list[0].goods_list;
    await who.askMall(deleteFromCart, { ids: [id] });
    return id as number;
  };
  expect(await newLine()).toBeLessThan(await newLine());
});

test('goods are added once if the answer was lost and the request repeated', async () => {
  const goods = inStock(`${ORDINARY} AND id <> 1`);
  const before = await nums();
  // Both requests carry the same `key`, which marks them as one tap. `add` sends none, so its
  // calls count separately.
  const sent = {
    goods_id: goods.id,
    attr: goods.attr.find(({ stock }) => stock > 5)!.id,
    num: 1,
    key: 'a tap',
  };
  // The second request leaves only after the first is answered, as in a repeat after a lost
  // answer.
  const answers = [await me.askMall(addToMallCart, sent), await me.askMall(addToMallCart, sent)];
  expect(answers).toEqual(['加入购物车成功', '加入购物车成功']);
  expect(await nums()).toBe(before + 1);
});
