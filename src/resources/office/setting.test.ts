import { expect, test } from 'vitest';
import { hoursFault } from './setting';

test.each<[string, string | undefined]>([
  ['', undefined],
  ['08:00:00-12:00:00 12:00:00-24:00:00', undefined],
  ['18:00:00-20:00:00 06:30:00-08:00:00 11:00:00-13:30:30', undefined],
  ['08:00:00-12:00:00 11:59:59-14:00:00', '营业时间段不能重叠'],
  ['13:00:00-14:00:00 08:00:00-20:00:00', '营业时间段不能重叠'],
  ['20:00:00-02:00:00', '结束时间必须晚于起始时间'],
  ['08:00:00-08:00:00', '结束时间必须晚于起始时间'],
  ['08:00:00-', '请选择时间段'],
  ['08:00:00-24:30:00', '请选择时间段'],
  ['01:00:00-02:00:00 03:00:00-04:00:00 05:00:00-06:00:00 07:00:00-08:00:00', '最多设置3个时间段'],
])('open from "%s": %s', (ranges, fault) => {
  const list = ranges
    .split(' ')
    .filter(Boolean)
    .map((range) => ({ value: range.split('-') as [string, string] }));
  expect(hoursFault(list)).toBe(fault);
});
