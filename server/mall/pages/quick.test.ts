/*
 * Checks the quick shop, where a request states how many pieces of each kind the cart should hold
 * instead of how many to add. One user and two goods, picked from the shelves at the start, serve
 * most tests, and the cart is emptied before each. `set` sends the counts, and `counts` reads them
 * back from the listed goods, so the tests see what the app would show.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './quick';
import { goodsForPicker } from '../goods/goods';
import { person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, run } from '../../base/database';
import { addToMallCart } from '@/resources/mall/orders/cart';
import { quickCart, quickGoods, quickIndex, type QuickGoods } from '@/resources/mall/pages/quick';

type Person = ReturnType<typeof person>;
type Answer<T> = Promise<T>;

/** All goods in a user's quick shop. */
async function shelves(who: Person) {
  const { cats_list } = await (who.askMall(quickIndex, undefined) as Answer<{ cats_list: { id: number }[] }>);
  const all: QuickGoods[] = [];
  // Pages are asked for until one comes back empty. `found` starts at 1 so that the first page is
  // always fetched.
  for (const { id } of cats_list)
    for (let page = 1, found = 1; found; page++) {
      const asked = { page, cat_id: id, is_sell_well: 0 } as const;
      const { list } = await (who.askMall(quickGoods, asked) as Answer<{ list: QuickGoods[] }>);
      all.push(...list);
      found = list.length;
    }
  return all;
}

let me: Person;
let one: QuickGoods;
let other: QuickGoods;
beforeAll(async () => {
  openDatabase();
  me = person('13900000031');
  // Without a purchase limit and with more than 5 in stock, the counts up to 3 used below are not
  // refused by accident.
  const free = ({ attr, limit_buy }: QuickGoods) => !limit_buy?.status && attr[0]!.stock > 5;
  const all = await shelves(me);
  // `one` needs two kinds in stock, as the tests move pieces between them; `other` has no kinds to
  // choose from.
  one = all.find((goods) => goods.use_attr && free(goods) && goods.attr[1]!.stock > 5)!;
  other = all.find((goods) => !goods.use_attr && free(goods))!;
});
beforeEach(() => void run('DELETE FROM mall_cart'));

/**
 * Gives each call of `set` a key of its own, since a request with a known key is taken for a
 * repeat and changes nothing.
 */
let keys = 0;
/** Sets the counts of some goods' kinds: [goods, num, which kind]. */
const set = (lines: [QuickGoods, number, number?][], key = `test ${++keys}`) =>
  me.askMall(quickCart, {
    key,
    list: lines.map(([goods, num, kind = 0]) => ({ goods_id: goods.id, attr: goods.attr[kind]!.id, num })),
  });
/**
 * `total_num` covers all kinds of the goods: 2 of one kind and 1 of another give 3.
 */
const counts = async () => {
  const all = await shelves(me);
  return [one, other].map(({ id }) => all.find((goods) => goods.id === id)!.total_num);
};

test.each([demo.resident, demo.owner])(
  'all goods in the quick shop of %s can be put into the cart',
  async (phone) => {
    const who = person(phone);
    const all = await shelves(who);
    expect(all.length).toBeGreaterThan(20);
    for (const { id, attr } of all) {
      const had = attr.find(({ stock }) => stock > 0);
      // Goods with no kind in stock are skipped: `answer` stays undefined and counts as a success
      // below. The id is compared too, so that a failure names the goods.
      const answer = had && (await who.askMall(addToMallCart, { goods_id: id, attr: had.id, num: 1 }));
      expect([id, answer ?? '加入购物车成功']).toEqual([id, '加入购物车成功']);
    }
  },
);

test('the number sent is the number in the cart, however often it is sent', async () => {
  await set([
    [one, 2, 0],
    [one, 1, 1],
    [other, 3],
  ]);
  // Sent again under a new key, 3 stays 3 and doesn't become 6.
  await set([[other, 3]]);
  expect(await counts()).toEqual([3, 3]);
  await set([
    [one, 0, 0],
    [other, 0],
  ]);
  await set([[other, 0]]);
  expect(await counts()).toEqual([1, 0]);
});

test('a request that is repeated because its answer was lost doesn’t undo later changes', async () => {
  await set([[other, 3]], 'lost');
  await set([[other, 1]]);
  // The repeated key must not bring back the 3, so the later count of 1 stands.
  await set([[other, 3]], 'lost');
  expect(await counts()).toEqual([0, 1]);
});

test('either all lines of a request are stored or none', async () => {
  // This 1 must survive both refusals: the 2 in the next request is valid by itself but falls with
  // the line of 9999.
  await set([[one, 1]]);
  expect(
    await set([
      [one, 2],
      [other, 9999],
    ]),
  ).toBe('库存不足');
  expect(await set([[one, -1]])).toBe('商品数量有误');
  expect(await counts()).toEqual([1, 0]);
});

test('fewer pieces are never refused, and make room for another kind', async () => {
  run('UPDATE mall_goods SET most = 3 WHERE id = ?', one.id);
  await set([[one, 3]]);
  // 3 of the first kind and 1 of the second make 4, over the limit of 3 for the goods as a whole.
  expect(await set([[one, 1, 1]])).toBe(goodsForPicker(one.id).limit_buy.text);
  // The added piece comes before the reduction, so a check line by line would see 4. Only the
  // outcome counts: 1 + 2 = 3.
  await set([
    [one, 1, 1],
    [one, 2],
  ]);
  expect(await counts()).toEqual([3, 0]);

  run('UPDATE mall_goods SET shelved = 0 WHERE id = ?', one.id);
  // Off the shelf, going from 1 to 2 is refused, but lowering the other kind from 2 to 1 still
  // works, which leaves 1 + 1 = 2.
  expect(await set([[one, 2, 1]])).toBe('该商品已下架');
  await set([[one, 1]]);
  // Comes before `counts`, which looks for the goods among those the quick shop lists.
  run('UPDATE mall_goods SET shelved = 1, most = 0 WHERE id = ?', one.id);
  expect(await counts()).toEqual([2, 0]);
});
