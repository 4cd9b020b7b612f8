/*
 * Checks a shop's own page, following a shop, and what happens across the mall when a shop closes
 * and opens again. The tests go through the same calls as the app and look into the tables only
 * for counts and payment states. They share one database, so each test that follows a shop uses
 * accounts of its own and compares with the state it found. The last test opens the shop again
 * after closing it.
 */
import { beforeAll, expect, test } from 'vitest';
import './config';
import './storePage';
import './template';
import { newBuyer, often, stock } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { officeOf, returnAddressFor } from '../goods/shops';
import { ownServer } from '../../base/answer';
import { openDatabase, row } from '../../base/database';
import { addToMallCart } from '@/resources/mall/orders/cart';
import { favouriteShops } from '@/resources/mall/people/favourite';
import { goodsList } from '@/resources/mall/goods/goods';
import { mallStatus } from '@/resources/mall/pages/shop';
import {
  followStore,
  unfollowStore,
  storeBar,
  storePage,
  type StoreProfile,
} from '@/resources/mall/pages/storePage';
import { pageTemplate, settingsOf, type DiyItem, type DiyPage } from '@/resources/mall/pages/template';

beforeAll(openDatabase);

const [GRAIN, FLOWERS, FRUIT] = [1, 2, 3];
/**
 * `mch_id` is unknown here and cast below, which lets a test send any value as the shop's id.
 */
const ask = (mch_id: unknown, token = ''): Promise<{ data: DiyItem[]; mch: StoreProfile }> =>
  askMall(storePage, { mch_id: mch_id as string }, token);
/**
 * Sends the request straight to the server's routes and gives the JSON of the answer, also when it
 * is a refusal.
 */
const setShop = async (said: string) => (await ownServer.request(`/local/shop?${said}`)).json();

test('each shop shows only its own goods, and together they use every type of page part', async () => {
  // Collects the types of parts over all three shops, since no single shop has to use every one.
  const kinds = new Set<string>();
  for (const shop of [GRAIN, FLOWERS, FRUIT]) {
    const { data, mch } = await ask(shop);
    expect(mch).toMatchObject({
      mch_id: shop,
      is_favorite: 0,
      latitude: expect.stringMatching(/^\d+\.\d+$/),
    });
    for (const { id, data: part } of data) {
      kinds.add(id);
      if (id !== 'goods') continue;
      // Goods stand either directly in the part or under its categories, and `catList` can be
      // missing.
      const goods = [...part.list, ...(part.catList ?? []).flatMap(({ goodsList }) => goodsList)];
      expect(goods.length).toBeGreaterThan(0);
      expect(new Set(goods.map(({ mch_id }) => mch_id))).toEqual(new Set([shop]));
    }
  }
  // Both lists are sorted because the order in which the types turn up doesn't matter. A new type
  // in the shops' pages has to be added here.
  expect([...kinds].sort()).toEqual(
    [
      'background',
      'search',
      'nav',
      'banner',
      'notice',
      'image-text',
      'link',
      'rubik',
      'video',
      'goods',
      'empty',
      'customer',
      'mch-home',
      'mch-share',
    ].sort(),
  );
});

test('a user follows a shop once, however often the request is sent', async () => {
  const [me, neighbour] = [person('13900000081'), person('13900000082')];
  const followers = () =>
    row<{ count: number }>('SELECT count(*) AS count FROM mall_shop_favourites WHERE mch = ?', FRUIT)!.count;
  const state = async (who: typeof me) => (await who.askMall(storePage, { mch_id: FRUIT })).mch.is_favorite;
  const before = followers();
  expect(await askMall(followStore, { mch_id: FRUIT })).toBe('请先登录');
  // The set shrinks equal answers to one, so every repeated request has to succeed with the same
  // message.
  expect(new Set(await often(() => me.askMall(followStore, { mch_id: FRUIT })))).toEqual(
    new Set(['关注成功']),
  );
  expect([followers(), await state(me), await state(neighbour)]).toEqual([before + 1, 1, 0]);
  expect((await me.askMall(favouriteShops, { page: 1, size: 10 })).list).toMatchObject([{ mch_id: FRUIT }]);
  // The neighbour never followed the shop and `me` leaves it twice. All three get the same answer,
  // and the count only returns to where it began.
  for (const who of [neighbour, me, me])
    expect(await who.askMall(unfollowStore, { mch_id: FRUIT })).toBe('已取消关注');
  expect([followers(), await state(me)]).toEqual([before, 0]);
});

test('an unknown shop is refused with a message', async () => {
  // The last value starts with the number of a real shop, so it must be refused as a whole and not
  // read as 3.
  for (const mch_id of [0, 99, -1, 1.5, 'abc', '', '3 OR 1=1'])
    for (const call of [storePage, storeBar])
      expect(await askMall(call, { mch_id }), String(mch_id)).toBe('店铺不存在');
  expect(await person('13900000083').askMall(followStore, { mch_id: 99 })).toBe('店铺不存在');
  expect(await askMall(mallStatus, { mch_id_list: [99] })).toBe('店铺不存在');
  expect(await setShop('id=0&shut=1')).toMatchObject({ message: '店铺不存在' });
});

test('a shop that the mall closes disappears and sells nothing, and is back unchanged when it opens again', async () => {
  const me = await newBuyer();
  const kind = stock('雪花香梨', 22_00);
  const entry = [me.shop(kind, 1)];
  await me.askMall(addToMallCart, { goods_id: kind.goods, attr: kind.id, num: 1 });
  await me.askMall(followStore, { mch_id: FRUIT });
  // One order stays unpaid and the next is paid before the shop closes, because closing treats
  // them differently: the first can't be paid any more, and the second goes on under the mall's
  // office.
  const unpaid = await me.order(entry);
  await me.pay(await me.order([me.shop(kind, 1, { send_type: 'offline' })]));
  const pickup = me.last();

  const home = async (): Promise<DiyPage> => (await me.askMall(pageTemplate, { page_id: 0 })).home_pages;
  // Gathers every place where a buyer meets the shop, so that the same view can be compared while
  // it is open, closed and open again.
  const seen = async () => ({
    listed: (await me.askMall(goodsList, { mch_id: FRUIT, page: 1, size: 10 } as never)).list.length > 0,
    atHome: settingsOf(await home(), 'mch')!.mch_list.some(({ mch_id }) => mch_id === FRUIT),
    near: JSON.stringify(settingsOf(await home(), 'store')).includes('橙子家'),
    followed: (await me.askMall(favouriteShops, { page: 1, size: 10 })).list.length,
    among: (await me.askMall(mallStatus, { mch_id_list: [GRAIN, FRUIT] })).length,
    inCart: (await me.cart())[0]!.goods_list[0]!.invalid,
  });
  const open = await seen();
  // `among` is 3 here and 2 after the closing: the closed shop's entry drops out and the others
  // remain.
  expect(open).toMatchObject({ listed: true, atHome: true, followed: 1, among: 3, inCart: '' });

  expect(await setShop(`id=${FRUIT}&shut=1&cat_style=5`)).toMatchObject({ shut: 1, cat_style: '5' });
  const closed = '橙子家果铺已关闭';
  expect(await seen()).toEqual({
    listed: false,
    atHome: false,
    near: false,
    followed: 0,
    among: 2,
    inCart: `${closed}，不能购买`,
  });
  for (const call of [storePage, storeBar]) expect(await me.askMall(call, { mch_id: FRUIT })).toBe(closed);
  // Among other shops a closed one is just left out, but asking for it alone is refused with the
  // message.
  expect(await me.askMall(mallStatus, { mch_id_list: [FRUIT] })).toBe(closed);
  expect([await me.preview(entry), await me.submit(entry)]).toEqual(Array(2).fill(`${closed}，不能购买`));
  expect(await me.pay(unpaid)).toBe(`${closed}，请取消这家店的订单`);

  // The mall's office takes over the shop's paid orders.
  expect((await me.detail(pickup)).store).toMatchObject({ name: expect.stringContaining('橙子家') });
  // Office 0 is the mall's own, which also takes the returns while the shop is closed.
  expect([officeOf(FRUIT), returnAddressFor(FRUIT).refund_name]).toEqual([0, '邻里商城售后']);

  await setShop(`id=${FRUIT}&shut=0`);
  expect([officeOf(FRUIT), returnAddressFor(FRUIT).refund_name]).toEqual([FRUIT, '']);
  // Equal to the first view in every field: closing only hides the shop, and the cart line and the
  // follower are still there.
  expect(await seen()).toEqual(open);
  await me.pay(unpaid);
  // The smallest `is_pay` is 1 only if no order of this buyer is left unpaid, including the one
  // that was refused during the closing.
  expect(row('SELECT min(is_pay) AS paid FROM mall_orders WHERE account = ?', me.id)).toEqual({ paid: 1 });
});
