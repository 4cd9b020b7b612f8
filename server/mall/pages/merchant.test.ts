/*
 * Runs the calls of a merchant's shop, and the mall calls that touch its goods, against one
 * database that is opened and filled once for the whole run. Each test makes its own buyer, so
 * carts, footprints and orders don't mix, but shops and goods are shared, and a change to them has
 * to be undone. A refused call doesn't throw here: `askMall` and `preview` give the message of the
 * refusal, which is compared as a plain string.
 */
import { beforeAll, expect, test } from 'vitest';
import './merchant';
import { findGoods } from '../goods/goods';
import { storesNear } from '../goods/store';
import { newBuyer, ours, rice, fillShelves, stock } from '../../../tests/mallBuyer';
import { openDatabase, rows, run } from '../../base/database';
import { addToMallCart } from '@/resources/mall/orders/cart';
import { addMallFavourite, favouriteGoods } from '@/resources/mall/people/favourite';
import { footprints } from '@/resources/mall/people/foot';
import { goodsDetail, goodsList, type MallGoods } from '@/resources/mall/goods/goods';
import {
  merchantAbout,
  merchantDetail,
  ALL_GOODS,
  merchantGoods,
  merchantGoodsDetail,
  type MerchantInFull,
} from '@/resources/mall/pages/merchant';
import { codeMeaning, posterCallsOf } from '@/resources/mall/posters/poster';

beforeAll(() => {
  openDatabase();
  fillShelves();
});

/**
 * Ids of two shops. Goods of the mall itself have 0 as their shop.
 */
const [RICE, FRUIT] = [1, 3];
/**
 * Both coordinates at zero count as an unknown position, so the answer then has no distance.
 */
const nowhere = { latitude: 0, longitude: 0 };

test('a shop shows its figures, and its distance if the user’s position is known', async () => {
  const me = await newBuyer();
  // `place` is spread last, so its coordinates replace those of `nowhere`.
  const tell = (place: object): Promise<MerchantInFull> =>
    me.askMall(merchantDetail, { id: FRUIT, ...nowhere, ...place });
  const { detail } = await tell({});
  // Includes goods that are off the shelf: their sold pieces still count, while `goods_count`
  // takes only those on it.
  const all = findGoods('mch = ?', FRUIT);
  expect(detail).toMatchObject({
    id: FRUIT,
    name: '橙子家果铺',
    is_favorite: 0,
    goods_count: all.filter(({ onShelf }) => onShelf).length,
    order_goods_count: all.reduce((sum, { sold }) => sum + sold, 0),
  });
  expect(detail.distance).toBeUndefined();
  // A step of 0.01 degrees of latitude is about 1.11 km anywhere, hence "1.1km". `Number` is
  // needed because the latitude is a string, to which `+` would append. The call measures to the
  // position in the shop's profile, so the first store has to lie there too.
  const { latitude, longitude } = storesNear(undefined, FRUIT)[0]!;
  expect((await tell({ latitude: Number(latitude) + 0.01, longitude })).detail.distance).toBe('1.1km');
});

test('goods can only be opened in their own shop, and not in a closed one', async () => {
  const me = await newBuyer();
  const [pears] = findGoods("instr(name, '雪花香梨')");
  const goods_id = pears!.id;
  // Returns the promises without awaiting them, so that `calls` below can spread them among its
  // own.
  const asked = (mch_id: number) => [
    me.askMall(merchantGoodsDetail, { id: goods_id, mch_id }),
    me.askMall(posterCallsOf('mch').config, { goods_id, mch_id }),
  ];
  const [page, poster] = await Promise.all(asked(FRUIT));
  expect(page.detail).toMatchObject({ id: goods_id, mch_id: FRUIT });
  expect(poster.info).toMatchObject({ goods_name: pears!.name, price: '¥22.00' });
  // The code on the poster carries a token, which leads back to the user who asked for the poster.
  const token = new URL(poster.info.qrcode_url).searchParams.get('scene')!;
  expect((await me.askMall(codeMeaning, { token })).detail.data).toMatchObject({ user_id: me.id });
  // The shop exists and is open, so `checkGoods` gets past `shopToVisit` and refuses because the
  // goods belong to shop 3, not 1.
  expect(await Promise.all(asked(RICE))).toEqual(['商品不存在', '商品不存在']);
  // The same pears under a false shop id: the order must refuse them as the page and the poster
  // do.
  const kind = stock('雪花香梨', 22_00);
  expect(await me.preview([me.shop({ ...kind, mch: RICE }, 1)], {}, 'mch')).toBe('商品不存在');

  const calls = (mch_id: number) =>
    Promise.all([
      ...asked(mch_id),
      me.askMall(merchantDetail, { id: mch_id, ...nowhere }),
      me.askMall(merchantGoods, { mch_id, page: 1, size: 10 }),
      me.askMall(merchantAbout, { mch_id }),
    ]);
  // A set of five equal answers has one member, so this fails if even one call answers
  // differently. The message is about the shop, as it is looked up before its goods.
  expect(new Set(await calls(99))).toEqual(new Set(['店铺不存在']));
  run('UPDATE mall_shops SET shut = 1 WHERE id = ?', FRUIT);
  expect(new Set(await calls(FRUIT))).toEqual(new Set(['橙子家果铺已关闭']));
  // The last test orders pears from this shop, so it has to be open again.
  run('UPDATE mall_shops SET shut = 0 WHERE id = ?', FRUIT);
});

test('a merchant’s goods always link to the page with their shop', async () => {
  const me = await newBuyer();
  const page_url = `/plugins/mch/goods/goods?id=${rice.goods}&mch_id=${rice.mch}`;
  // The next calls put the rice in each place that is read below: the cart, the favourites, the
  // footprints (left by opening the goods page) and an order.
  await me.askMall(addToMallCart, { goods_id: rice.goods, attr: rice.id, num: 1 });
  await me.askMall(addMallFavourite, { goods_id: rice.goods });
  await me.askMall(merchantGoodsDetail, { id: rice.goods, mch_id: rice.mch });
  await me.pay(await me.order([me.shop(rice, 1)], {}, 'mch'));
  const all = { page: 1, size: 100 };
  const shown: { page_url?: string }[] = [
    (await me.askMall(goodsDetail, { id: rice.goods })).goods,
    (await me.cart())[0]!.goods_list[0]!,
    (await me.askMall(favouriteGoods, { ...all, cat_id: 0, status_type: 0 })).list[0],
    (await me.askMall(footprints, { ...all, start: '', end: '' })).list[0].goods[0],
    (await me.detail()).detail[0]!.goods_info,
  ];
  const ofShop = { ...all, ...ALL_GOODS, mch_id: rice.mch };
  for (const call of [goodsList, merchantGoods]) {
    const { list } = (await me.askMall(call, ofShop)) as { list: MallGoods[] };
    // `every` also holds for an empty list, but then `find` yields undefined and reading
    // `page_url` at the end throws.
    expect(list.every(({ mch_id }) => mch_id === rice.mch)).toBe(true);
    shown.push(list.find(({ id }) => id === rice.goods)!);
  }
  expect(shown.map((one) => one.page_url)).toEqual(shown.map(() => page_url));
});

test('a cart with goods of two shops and of the mall becomes three orders with one payment', async () => {
  const me = await newBuyer();
  const pears = stock('雪花香梨', 22_00);
  for (const { goods, id } of [ours, rice, pears])
    await me.askMall(addToMallCart, { goods_id: goods, attr: id, num: 1 });
  const cart = await me.cart();
  // 0 stands for the mall's own goods. The default sort compares as strings, which is right for
  // ids of one digit.
  expect(cart.map(({ mch_id }) => mch_id).sort()).toEqual([0, RICE, FRUIT]);
  const entries = [ours, rice, pears].map((kind) => me.shop(kind, 1));
  const { mch_list, total_price } = await me.preview(entries);
  // Each shop has its own freight, and its part costs the same as when ordered from its own page.
  for (const [at, shop] of mch_list.entries())
    expect((await me.preview([entries[at]!], {}, 'mch')).mch_list[0]).toEqual(shop);
  await me.pay(await me.order(entries, { total_price }));
  // The buyer is new, so these are all of their orders; one `pay` must have set `is_pay` on all
  // three.
  const orders = rows('SELECT mch, is_pay FROM mall_orders WHERE account = ? ORDER BY mch', me.id);
  expect(orders).toEqual([0, RICE, FRUIT].map((mch) => ({ mch, is_pay: 1 })));
});
