/*
 * Checks when a shop sells and which ways of delivery it offers. The tests change the shop's rows
 * in the database directly, then ask as a new buyer would. Both look at what is shown and at
 * whether an order is refused.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../pages/config';
import { newBuyer, stock } from '../../../tests/mallBuyer';
import { openDatabase, run } from '../../base/database';
import { HOUR } from '@/resources/base/time';
import { mallStatus } from '@/resources/mall/pages/shop';

beforeAll(openDatabase);
// The first test leaves `Date` faked, so the real clock has to come back even if that test fails.
afterEach(() => void vi.useRealTimers());

const RICE = 1;

test('a shop only sells in its opening hours, and tells when it opens again', async () => {
  const me = await newBuyer();
  const kind = stock('当季新米', 60_00);
  const opening = { hours: [['08:00:00', '20:00:00']], closed_until: '' };
  run('UPDATE mall_shops SET opening = ? WHERE id = ?', JSON.stringify(opening), RICE);

  // Only `Date` is faked: real timers keep running while requests are awaited.
  const at = (hour: number) =>
    vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(hour, 0, 0, 0) });
  const status = async () => (await me.askMall(mallStatus, { mch_id_list: [RICE] }))[1];
  at(19);
  expect(await status()).toMatchObject({ mch_id: RICE, is_open: 1, auto_open_text: '' });
  const form = [me.shop(kind, 1)];
  await me.preview(form);
  // 20:00 itself already counts as closed, and 08:00, twelve hours later, as open. The form
  // previewed at 19:00 is submitted unchanged both times.
  at(20);
  expect(await status()).toMatchObject({ is_open: 2, auto_open_text: '明天08:00开始营业' });
  expect(await me.submit(form)).toBe('邻里粮油已打烊，暂时不能购买。明天08:00开始营业');
  vi.setSystemTime(Date.now() + 12 * HOUR);
  expect(await status()).toMatchObject({ is_open: 1 });
  expect(await me.submit(form)).toMatchObject({ token: expect.anything() });
});

test('pickup isn’t offered for a shop without a store', async () => {
  const me = await newBuyer();
  const kind = stock('高山脐橙', 20_00);
  const ways = async () =>
    (await me.preview([me.shop(kind, 1)])).mch_list[0]!.delivery.send_type_list.map(({ value }) => value);
  const before = await ways();
  expect(before).toContain('offline');
  run('UPDATE mall_stores SET mch = 99 WHERE mch = ?', kind.mch);
  expect(await ways()).toEqual(before.filter((way) => way !== 'offline'));
  // Pickup is now the only way chosen for these goods, so without a store none is left.
  run("UPDATE mall_goods SET ways = 'offline' WHERE id = ?", kind.goods);
  for (const ask of [me.preview, me.submit]) expect(await ask([me.shop(kind, 1)])).toMatch('目前没有门店');
});
