/*
 * Tests which code a clerk, a merchant or the mall's office gets for a counter, and follows it as
 * a scan does: from the picture's address to a token, from the token to a page with its data, and
 * on to the stored row. The tests run in order on one database, so what one of them changes stays
 * for the next.
 */
import { beforeAll, expect, test } from 'vitest';
import { storesServedBy } from '../orders/clerks';
import { findShopCode } from './shopCode';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, run } from '../../base/database';
import { codeMeaning } from '@/resources/mall/posters/poster';
import { shopCode, chooseCounterStore } from '@/resources/mall/counter/counterPay';

beforeAll(openDatabase);

/**
 * Answers how far the request got: the refusal's text, the stores to choose from while none is
 * chosen, or the row behind the code.
 */
async function codeOf(phone: string, price: string, is_clerk_enter: 0 | 1) {
  const answer = await person(phone).askMall(shopCode, { price, is_clerk_enter });
  if (typeof answer === 'string') return answer;
  if (!answer.qr_code) return answer.place;
  const token = new URL(answer.qr_code.file_path).searchParams.get('scene')!;
  const { path, data } = (await askMall(codeMeaning, { token })).detail;
  expect(path).toBe('plugins/scan_code/index/index');
  return findShopCode(data.code);
}

test.each([
  ['a clerk', demo.clerk, '', 1, { mch: 0, name: '邻里商城 滨江花园店', price: null }],
  ['a merchant', demo.merchant, '8.00', 1, { mch: 3, name: '橙子家果铺', price: 8_00 }],
] as const)('%s has a code for their own shop, the same each time', async (_, phone, price, enter, code) => {
  const first = await codeOf(phone, price, enter);
  expect(first).toMatchObject(code);
  // The text of a new code is random, so equal rows mean that the stored one was found again.
  expect(await codeOf(phone, price, enter)).toEqual(first);
});

test('users who aren’t clerks have no code, and invalid amounts are refused', async () => {
  expect(await codeOf(demo.resident, '', 1)).toBe('您没有收款权限');
  for (const phone of [demo.clerk, demo.merchant]) expect(await codeOf(phone, '', 0)).toBe('您没有收款权限');
  for (const price of ['0', '0.00', '-5', '0.001', 'x', '1e3'])
    expect(await codeOf(demo.clerk, price, 1)).toBe('金额应大于0，最多两位小数');
});

test('an owner of several stores gets the code of the chosen one, until they choose another', async () => {
  run('UPDATE mall_shops SET owner = ? WHERE id = 1', person(demo.merchant).id);
  for (const [phone, enter] of [
    [demo.merchant, 1],
    [demo.admin, 0],
  ] as const) {
    const who = person(phone);
    // From the office (`enter` 0), the server offers only stores with `mch` 0.
    const stores = storesServedBy(who).filter(({ mch }) => enter || !mch);
    expect(stores.length).toBeGreaterThan(1);
    expect(await codeOf(phone, '', enter)).toEqual({ choice: stores.map(({ id, name }) => ({ id, name })) });
    // Goes from the last store to the first, so that the choice has to decide, not the order of
    // the list.
    for (const { id: store_id, name } of [...stores].reverse()) {
      await who.askMall(chooseCounterStore, { store_id });
      for (const price of ['', '0.01']) expect(await codeOf(phone, price, enter)).toMatchObject({ name });
    }
  }
  const store_id = storesServedBy(person(demo.clerk))[0]!.id;
  expect(await person(demo.merchant).askMall(chooseCounterStore, { store_id })).toBe(
    '您没有该门店的收款权限',
  );
});
