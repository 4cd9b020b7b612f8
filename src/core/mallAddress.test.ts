import { expect, test } from 'vitest';
import { callAt, mallAddress, tellingCalls } from './mallAddress';
import { mall } from '@/resources/base/call';
import { inviteActivity } from '@/resources/mall/plugins/fission';

test('a page whose address anybody can write only has things told, whatever that says', () => {
  const asked = { activity_id: 7, invite_user_id: 0, is_open: 1 as const };
  const address = mallAddress(inviteActivity, asked);
  const told = callAt(address, tellingCalls.rules, asked);
  expect(told.call.path).toBe(inviteActivity.path);
  expect(told.asked).toEqual({ _mall_id: expect.any(String), activity_id: 7, invite_user_id: 0 });
  const other = mallAddress(mall('fission.unite'));
  expect(() => callAt(other, tellingCalls.rules)).toThrow('页面地址有误');
  expect(() => callAt(address, tellingCalls.rules, { r: 'api/fission/unite' })).toThrow('页面地址有误');
});
