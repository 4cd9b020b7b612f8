/*
 * Asks for the mall's pages as different people and checks the parts that come back filled with
 * data. `page` fetches one page, `settingsOf` picks a part of it by type, and the tests compare
 * that part with the database, with other answers or with the same page at another time. All tests
 * share one database and one setting for the type of home, so what a test changes stays for those
 * below it. The last test shuts the shops and takes the goods off the shelves, so it has to stay
 * last.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { findGoods } from '../goods/goods';
import './goodsPage';
import './template';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { ownServer } from '../../base/answer';
import { openDatabase, run } from '../../base/database';
import { receiveShownCoupon } from '@/resources/mall/people/coupon';
import { goodsDetail, type GoodsDetail, type MallGoods } from '@/resources/mall/goods/goods';
import { moduleShops, type ShopRecord } from '@/resources/mall/pages/shop';
import { pageTemplate, settingsOf, type DiyPage } from '@/resources/mall/pages/template';

/**
 * The glob gives functions that load the modules, not the modules themselves. They are awaited
 * before the database opens, so that whatever they register on import is there by then.
 */
const sales = import.meta.glob('../plugins/*.ts');
beforeAll(async () => {
  for (const load of Object.values(sales)) await load();
  openDatabase();
});
afterEach(() => void vi.useRealTimers());

type Asker = { askMall: ReturnType<typeof person>['askMall'] };
const visitor: Asker = { askMall };
/**
 * Without `page_id` the field is left out of the request altogether, which differs from sending 0.
 * A refusal comes back as plain text without `home_pages`, so tests that expect one call `askMall`
 * themselves.
 */
const page = async (page_id?: number, who = visitor, place = {}): Promise<DiyPage> =>
  (await who.askMall(pageTemplate, { ...(page_id !== undefined && { page_id }), ...place })).home_pages;
/**
 * Ids of the operator's pages: page 2 has both timed sales, page 4 the map.
 */
const DEALS = 2;
const GUIDE = 4;

test('prices, the right to buy and coupons are those of the user who asks', async () => {
  const find = async (who: Asker, id: number) => {
    const { catList } = settingsOf(await page(0, who), 'goods')!;
    return catList!.flatMap(({ goodsList }) => goodsList).find((goods) => goods.id === id);
  };
  // These goods must also be among the six best sellers of a tab on the home page, as `find` only
  // sees what the page lists.
  const [best] = findGoods('member = 1 AND subsidised = 1 ORDER BY sold DESC');
  expect(await find(visitor, best!.id)).toMatchObject({ is_level: 0, buy_goods_auth: true });
  expect(await find(person(demo.recycler), best!.id)).toMatchObject({ is_level: 1 });
  expect(await find(person(demo.owner), best!.id)).toMatchObject({ buy_goods_auth: false });

  const [me, neighbour] = [person('13900000071'), person('13900000072')];
  const coupons = async (who: Asker) => settingsOf(await page(0, who), 'coupon')!.coupon_list;
  const { id: coupon_id } = (await coupons(me))[0]!;
  expect(await me.askMall(receiveShownCoupon, { coupon_id })).toEqual({ rest: 0 });
  expect(await me.askMall(receiveShownCoupon, { coupon_id })).toBe('您已领取过该优惠券');
  // Receiving the coupon marks it for that account alone: the neighbour and the visitor still get
  // 0.
  for (const [who, is_receive] of [[me, 1] as const, [neighbour, 0] as const, [visitor, 0] as const])
    expect((await coupons(who))[0]).toMatchObject({ id: coupon_id, is_receive });
});

test('a sale is followed by the next one in time, with its goods and prices', async () => {
  // Only `Date` is faked. Real timers keep running, so a request that waits for one can't hang.
  vi.useFakeTimers({ toFake: ['Date'] });
  const at = async (day: number, hours: number, minutes = 0) => {
    vi.setSystemTime(new Date(2026, 11, day, hours, minutes));
    const deals = await page(DEALS);
    return { flash: settingsOf(deals, 'flash-sale')!, hourly: settingsOf(deals, 'miaosha')! };
  };
  const detail = async ({ id }: MallGoods): Promise<GoodsDetail> =>
    (await visitor.askMall(goodsDetail, { id })).goods;
  const ids = ({ list }: { list: MallGoods[] }) => list.map(({ id }) => id);

  // Half an hour before midnight, when the day's flash sale and the sale of the 23rd hour both
  // end.
  const evening = await at(24, 23, 30);
  expect(evening.flash).toMatchObject({
    activity: { end_at: '2026-12-25 00:00:00' },
    next_activity: { start_at: '2026-12-25 00:00:00' },
  });
  expect(evening.hourly).toMatchObject({ open_date: '2026-12-24', open_time: 23 });
  // `date_time` counts seconds and `getTime` milliseconds.
  expect(evening.hourly.date_time! * 1000).toBe(new Date(2026, 11, 25).getTime());
  for (const goods of [...evening.flash.list, ...evening.hourly.list]) {
    expect(Number(goods.price)).toBeLessThan(Number(goods.original_price));
    // From 23:30 to midnight: 30 × 60 = 1800 seconds.
    expect(goods.end_prepayment_time).toBe(1800);
    expect(goods.original_price).toBe((await detail(goods)).price);
  }

  // Exactly at midnight the next sales already run, so the end of a sale no longer belongs to it.
  const morning = await at(25, 0);
  expect(morning.flash.activity!.end_at).toBe('2026-12-26 00:00:00');
  expect(morning.hourly).toMatchObject({ open_date: '2026-12-25', open_time: 0 });
  for (const sale of ['flash', 'hourly'] as const) {
    expect(morning[sale].list.length).toBeGreaterThan(3);
    // Keeps the ids that both sales have: no goods may be in two sales in a row.
    expect(ids(morning[sale]).filter((id) => ids(evening[sale]).includes(id))).toEqual([]);
  }
  // The clock now stands at midnight, so these goods from the evening are no longer on sale. Their
  // next sale starts when the morning's ends, on 26 December.
  expect((await detail(evening.flash.list[0]!)).plugin_extra?.flash_sale).toMatchObject({
    time_status: 1,
    start_at: morning.flash.activity!.end_at,
  });
});

test('a page is found by its id; without one, the home is sent', async () => {
  const home = '邻里商城';
  for (const [page_id, title] of [
    [undefined, home],
    ['', home],
    ['0', home],
    ['abc', home],
    ['2', '今日特惠'],
  ])
    expect((await page(page_id as never)).title).toBe(title);
  // A number without a page is refused, whereas text that isn't a number leads to the home.
  for (const page_id of [-1, 99, 1e9])
    expect(await visitor.askMall(pageTemplate, { page_id })).toBe('页面不存在');
});

test('a tile is left out with its category, and the others share the row', async () => {
  const tiles = async () => {
    const { navs } = await page();
    // Gives the number of icons for a `nav`, the tiles and their style for a `rubik`, and nothing
    // for other parts.
    return navs[0]!.template.data.flatMap((item): (string | number)[] => {
      if (item.id === 'nav') return [item.data.navs.length];
      return item.id === 'rubik' ? [`${item.data.list.length} in style ${item.data.style}`] : [];
    });
  };
  expect(await tiles()).toEqual([10, '3 in style 3', '4 in style 4']);
  run("UPDATE mall_categories SET first_name = '' WHERE first_name IN ('冬日暖物', '家居布艺')");
  // One icon is gone, and the second row has three tiles instead of four, so it takes the style
  // for three.
  expect(await tiles()).toEqual([9, '3 in style 3', '3 in style 3']);
});

test('stores are sorted by their distance from the user’s position', async () => {
  const nearest = async (place: object) => settingsOf(await page(0, visitor, place), 'store')!.list[0]!;
  expect((await nearest({})).distance).toBe('');
  // Neither value is usable, as latitudes end at 90. The answer is the same as without a position.
  expect((await nearest({ longitude: 'here', latitude: '91' })).distance).toBe('');
  const { longitude, latitude } = await nearest({});
  // Standing at a store's own coordinates puts that store first, at no distance.
  expect(await nearest({ longitude, latitude })).toMatchObject({ longitude, distance: '0m' });
});

test('the operator can choose a home with open shops only, each with its own goods', async () => {
  const choose = (type: string) => ownServer.request(`/local/home?type=${type}`);
  const template = () => visitor.askMall(pageTemplate, { page_id: 0 });
  await choose('mall');
  expect(await template()).toMatchObject({ type: 'mall', home_pages: [{ key: 'mch' }] });
  const asked = { type: 'mall', key: 'mch', page_id: 0, index: 0, longitude: 0, latitude: 0 } as const;
  const shops = (await visitor.askMall(moduleShops, asked)) as ShopRecord[];
  expect(shops.map(({ name }) => name)).toEqual(['邻里商城', '邻里粮油', '橙子家果铺']);
  // The comparison of sets also fails for a shop without goods, as its set would be empty.
  for (const { mch_id, goods } of shops)
    expect(new Set(goods.map((one) => one.mch_id))).toEqual(new Set([mch_id]));
  // The type of home is kept in a variable of the server, not in the database. The next test needs
  // the home made of parts again.
  await choose('diy');
  expect(await template()).toMatchObject({ type: 'diy' });
});

test('a mall without stores and goods has neither a map nor empty sections', async () => {
  // Headings are listed by their title, as they all have the id `link` and only some of them
  // should disappear.
  const parts = async (page_id: number) =>
    (await page(page_id)).navs[0]!.template.data.map((item) =>
      item.id === 'link' ? item.data.title : item.id,
    );
  const [home, guide] = [await parts(0), await parts(GUIDE)];
  // Makes sure that there is a map to lose; otherwise its absence below would prove nothing.
  expect(guide).toContain('map');
  run('UPDATE mall_shops SET shut = 1');
  run('UPDATE mall_goods SET shelved = 0');
  const headings = ['街坊都在买', '附近门店', '街坊开的店', '离您最近的门店'];
  const gone = [...headings, 'goods', 'store', 'mch', 'map'];
  // The expected parts are the earlier ones without those in `gone`, so the rest must stay
  // complete and in order.
  const left = (before: string[]) => before.filter((part) => !gone.includes(part));
  expect([await parts(0), await parts(GUIDE)]).toEqual([left(home), left(guide)]);
});
