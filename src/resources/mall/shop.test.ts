/*
 * Checks how `readStatus` merges the records of the mall and its merchants into one status and the
 * names of closed shops.
 */
import { expect, test } from 'vitest';
import { readStatus, type ShopStatus } from './shop';

const shop = (mch_id: number, name: string, is_open = 1, auto_open_text = ''): ShopStatus => ({
  ...{ mch_id, name, is_open, auto_open_text },
});
const mall = shop(0, '商城');
const closedMall = shop(0, '商城', 2, '八点开门');
const rice = shop(10, '粮油');
const flowers = shop(11, '花坊', 2);
const tea = shop(12, '茶铺', 2, '下周一营业');

// In the last case 0 isn't asked for, so the mall's record is dropped. The open 粮油 comes first, 花坊
// turns the status to 2 without a text, and 茶铺 then fills that in.
test.each([
  ['the mall alone is open', [mall], {}, 1, '', ''],
  ['the mall alone is closed', [closedMall], {}, 2, '', '八点开门'],
  ['one merchant, whatever the mall does', [closedMall, rice], { mch_id: '10' }, 1, '', ''],
  ['one closed merchant', [mall, tea], { mch_id: 12 }, 2, '', '下周一营业'],
  [
    'the mall counts when it is among them',
    [closedMall, rice],
    { mch_list: '[0,10]' },
    2,
    '商城',
    '八点开门',
  ],
  ['and not otherwise', [closedMall, rice], { mch_list: '["10"]' }, 1, '', ''],
  ['several closed', [mall, rice, flowers, tea], { mch_list: '[10,11,12]' }, 2, '花坊、茶铺', '下周一营业'],
])('%s', (_case, records, asked, is_open, closed, auto_open_text) => {
  expect(readStatus(records, asked)).toMatchObject({ status: { is_open, auto_open_text }, closed });
});
