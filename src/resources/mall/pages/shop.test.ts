/*
 * Checks how shop states are summed up, how the next opening is worded, and how goods become
 * cards. The first two checks run as tables whose rows hold input and expected texts. Rows can
 * share the shop records, because `summarizeStatus` copies a state before it changes it.
 */
import { expect, test } from 'vitest';
import { goodsIn, openingAt, summarizeStatus, type Opening, type ShopRecord, type ShopStatus } from './shop';

const shop = (mch_id: number, name: string, is_open = 1, auto_open_text = ''): ShopStatus => ({
  mch_id,
  name,
  is_open,
  auto_open_text,
});
const mall = shop(0, '商城');
const closedMall = shop(0, '商城', 2, '八点开门');
const rice = shop(10, '粮油');
const flowers = shop(11, '花坊', 2);
const tea = shop(12, '茶铺', 2, '下周一营业');

// The mall's record has to come first in each row: `summarizeStatus` drops the first one unless
// the mall is asked for. In the last row the open 粮油 is the starting point, 花坊 turns the result to
// 2, and its empty text gives way to that of 茶铺.
test.each([
  ['the mall alone is open', [mall], {}, 1, '', ''],
  ['the mall alone is closed', [closedMall], {}, 2, '', '八点开门'],
  ['one merchant, whatever the mall does', [closedMall, rice], { mch_id: '10' }, 1, '', ''],
  ['one closed merchant', [mall, tea], { mch_id: 12 }, 2, '', '下周一营业'],
  ['the mall counts if it was asked for', [closedMall, rice], { mch_list: '[0,10]' }, 2, '商城', '八点开门'],
  ['and not otherwise', [closedMall, rice], { mch_list: '["10"]' }, 1, '', ''],
  ['several closed', [mall, rice, flowers, tea], { mch_list: '[10,11,12]' }, 2, '花坊、茶铺', '下周一营业'],
])('%s', (_case, records, asked, is_open, closed, auto_open_text) => {
  expect(summarizeStatus(records, asked)).toMatchObject({ status: { is_open, auto_open_text }, closed });
});

const day: Opening['hours'] = [
  ['08:00:00', '12:00:00'],
  ['14:30:00', '20:00:00'],
];
// 2026-12-24 is a Thursday.
test.each<[string, Opening['hours'], string, string]>([
  ['24 03:00', [], '', ''],
  ['24 08:00', day, '', ''],
  ['24 07:59', day, '', '今天08:00开始营业'],
  ['24 12:00', day, '', '今天14:30开始营业'],
  ['24 20:00', day, '', '明天08:00开始营业'],
  ['24 09:00', day, '2026-12-24', ''],
  ['24 09:00', day, '2026-12-25', '店主休假，12月25日恢复营业'],
  ['24 09:00', [], '2026-12-28', '店主休假，下周一恢复营业'],
  ['27 23:00', [], '2026-12-28', '店主休假，下周一恢复营业'],
  ['24 09:00', [], '2027-01-03', '店主休假，下周日恢复营业'],
  ['24 09:00', [], '2027-01-04', '店主休假，2027年01月04日恢复营业'],
])('on the %s with the hours %j, on holiday until "%s": "%s"', (at, hours, closed_until, auto_open_text) => {
  // Without a zone the text is read as local time, which `getDay` in `comingDay` also uses. From
  // Thursday the 24th, Monday is 8 - 4 = 4 days ahead, so days 4 to 10 are "下周": January 3 is day
  // 10, January 4 is day 11 and gets its date.
  const now = new Date(`2026-12-${at.replace(' ', 'T')}`);
  const is_open = auto_open_text ? 2 : 1;
  expect(openingAt(now, { hours, closed_until })).toEqual({ is_open, auto_open_text });
});

test('goods of a shop open there, and their name is found in either field', () => {
  const price = '12.00';
  const warehoused = { id: 51, price, goodsWarehouse: { name: '橙花蜂蜜', cover_pic: '/honey.png' } };
  const whole = {
    id: 52,
    price,
    name: '蜂王浆',
    cover_pic: '/jelly.png',
    page_url: '/pages/goods/goods?id=52',
  };
  const goods = [warehoused, whole] as ShopRecord['goods'];
  expect(goodsIn({ mch_id: 3, name: '橙花小店', goods })).toMatchObject([
    { name: '橙花蜂蜜', cover_pic: '/honey.png', page_url: 'plugins/mch/goods/goods', mch_id: 3 },
    { name: '蜂王浆', page_url: '/pages/goods/goods?id=52' },
  ]);
});
