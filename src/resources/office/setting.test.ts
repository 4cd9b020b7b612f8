/*
 * Compares the exact messages for a shop's opening hours and phone number, so rewording one in
 * `setting.ts` fails a case here.
 */
import { expect, test } from 'vitest';
import { hoursFault, settingFaults, type ShopSetting } from './setting';

// Only the first fault is reported: "24:30:00" is caught as too late before the check of the
// format, which would refuse it as well.
test.each<[string, string | undefined]>([
  ['', undefined],
  ['08:00:00-12:00:00 12:00:00-24:00:00', undefined],
  ['18:00:00-20:00:00 06:30:00-08:00:00 11:00:00-13:30:30', undefined],
  ['08:00:00-12:00:00 11:59:59-14:00:00', '营业时间段不能重叠'],
  ['13:00:00-14:00:00 08:00:00-20:00:00', '营业时间段不能重叠'],
  ['20:00:00-02:00:00', '营业到第二天的，请分成两个时间段'],
  ['18:00:00-00:00:00', '营业到零点，结束时间请选24:00'],
  ['08:00:00-08:00:00', '结束时间必须晚于起始时间'],
  ['08:00:00-', '请选择时间段'],
  ['08:00:00-24:30:00', '结束时间最晚为24:00'],
  ['01:00:00-02:00:00 03:00:00-04:00:00 05:00:00-06:00:00 07:00:00-08:00:00', '最多设置3个时间段'],
])('open from "%s": %s', (ranges, fault) => {
  // An empty text splits into one empty string, which unfiltered would count as a range without
  // times.
  const list = ranges
    .split(' ')
    .filter(Boolean)
    .map((range) => ({ value: range.split('-') as [string, string] }));
  expect(hoursFault(list)).toBe(fault);
});

const setting = (service_mobile: string) =>
  ({ name: '橙子家', service_mobile, closed_until: '' }) as ShopSetting;
test.each([
  ...['400-810-1234', '95588', '139 0000 0001', '0571 8800 1234', '010-12345678-801'].map((text) => [text]),
  ...['', '12', '1390000001', '13900000001/2', '张三'].map((text) => [text, '请输入正确的联系电话']),
])('a shop can be called at "%s": %s', (text, fault?) => {
  // A valid number yields `false`, while rows without a message expect `undefined`.
  expect(settingFaults(setting(text!), setting('010-7654321')).service_mobile || undefined).toBe(fault);
});
test('a phone number that isn’t changed is never refused', () => {
  const before = setting('0571-88001234转2');
  expect(Object.values(settingFaults(before, before)).some(Boolean)).toBe(false);
});
