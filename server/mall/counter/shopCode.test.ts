import { beforeAll, expect, test } from 'vitest';
import { findShopCode } from './shopCode';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accounts';
import { openDatabase } from '../../base/database';
import { codeMeaning } from '@/resources/mall/posters/poster';
import { shopCode } from '@/resources/mall/counter/counterPay';

beforeAll(openDatabase);

async function codeOf(phone: string, price: string, is_clerk_enter: 0 | 1) {
  const told = await person(phone).askMall(shopCode, { price, is_clerk_enter });
  if (typeof told === 'string') return told;
  const token = new URL(told.qr_code.file_path).searchParams.get('scene')!;
  const { path, data } = (await askMall(codeMeaning, { token })).detail;
  expect(path).toBe('plugins/scan_code/index/index');
  return findShopCode(data.code);
}

test.each([
  ['a clerk', demo.clerk, '', 1, { mch: 0, name: '邻里商城 滨江花园店', price: null }],
  ['a merchant', demo.merchant, '8.00', 1, { mch: 3, name: '橙子家果铺', price: 8_00 }],
  ['the mall’s office', demo.admin, '0.01', 0, { mch: 0, price: 1 }],
] as const)('%s has a code for their own shop, the same each time', async (_, phone, price, enter, code) => {
  const first = await codeOf(phone, price, enter);
  expect(first).toMatchObject(code);
  expect(await codeOf(phone, price, enter)).toEqual(first);
});

test('others have none, and sums that nobody can pay are refused', async () => {
  expect(await codeOf(demo.resident, '', 1)).toBe('您没有收款权限');
  for (const phone of [demo.clerk, demo.merchant]) expect(await codeOf(phone, '', 0)).toBe('您没有收款权限');
  for (const price of ['0', '0.00', '-5', '0.001', 'x', '1e3'])
    expect(await codeOf(demo.clerk, price, 1)).toBe('金额应大于0，最多两位小数');
});
