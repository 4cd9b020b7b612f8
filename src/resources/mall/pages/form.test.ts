/*
 * Checks that an order's lines are grouped by form and answers together.
 */
import { expect, test } from 'vitest';
import { formGroups } from './form';

test('each different answer to a form is a group of its own', () => {
  const line = (id: number, form_id: number, value: string) => ({
    id,
    form_id,
    form_data: [{ key: 'text', label: '绣上的名字', value }],
  });
  const lines = [
    line(1, 7, '小明'),
    line(2, 0, ''),
    line(3, 7, '小红'),
    line(4, 7, '小明'),
    line(5, 9, '小红'),
  ];
  const groups = formGroups(lines);
  expect(groups.map((group) => group.lines.map(({ id }) => id))).toEqual([[1, 4], [3], [5]]);
  expect(groups.map(({ entries }) => entries[0]!.value)).toEqual(['小明', '小红', '小红']);
});
