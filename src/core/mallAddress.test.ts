/*
 * Checks the round trip from `mallAddress` to `callFromAddress`: an address has to lead back to
 * the same call, a call outside the given pattern has to be refused, and `is_open` has to be gone
 * in each spelling tried here. Nothing is sent, as both functions just build or parse a URL.
 */
import { expect, test } from 'vitest';
import { callFromAddress, mallAddress, readOnlyCalls } from './mallAddress';
import { mall } from '@/resources/base/call';
import { posterCallsOf } from '@/resources/mall/posters/poster';
import { inviteActivity } from '@/resources/mall/plugins/fission';

test('a page whose address anybody can write only has things told, whatever that says', () => {
  const asked = { activity_id: 7, invite_user_id: 0, is_open: 1 as const };
  const alike = { 'is.open': 1, 'is_open[]': 1, ' is_open': 1 };
  const address = mallAddress(inviteActivity, asked);
  const told = callFromAddress(address, readOnlyCalls.rules, { ...asked, ...alike });
  expect(told.call.path).toBe(inviteActivity.path);
  // The ids are numbers because `more` replaces the texts parsed from the URL.
  expect(told.asked).toEqual({ _mall_id: expect.any(String), activity_id: 7, invite_user_id: 0 });
  const other = mallAddress(mall('fission.unite'));
  expect(() => callFromAddress(other, readOnlyCalls.rules)).toThrow('页面地址有误');
  // An `r` in `more` replaces the address's own route, so the pattern has to be tested after
  // merging.
  expect(() => callFromAddress(address, readOnlyCalls.rules, { r: 'api/fission/unite' })).toThrow(
    '页面地址有误',
  );
});

test.each(['', 'mch', 'pintuan'])('the posters of goods can be looked at and designed: %s', (sale) => {
  for (const call of Object.values(posterCallsOf(sale))) {
    const { call: found, asked } = callFromAddress(
      mallAddress(call, { goods_id: 7, mch_id: 3 }),
      readOnlyCalls.posters,
    );
    // Without `more`, the parameters stay texts: 7 comes back as '7'.
    expect([found.path, asked]).toEqual([call.path, expect.objectContaining({ goods_id: '7', mch_id: '3' })]);
  }
});
