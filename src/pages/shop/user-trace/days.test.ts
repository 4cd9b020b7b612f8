/*
 * Checks day names against a fixed today, 2026-10-10, so results don't depend on the clock; only
 * 2025 shows its year.
 */
import { expect, test } from 'vitest';
import { dayName } from './days';

test('a day is called as briefly as it stays clear', () => {
  const names = ['2026-10-10', '2026-10-01', '2026-03-02', '2026-03-20', '2025-10-10'].map((day) =>
    dayName(day, '2026-10-10'),
  );
  expect(names).toEqual(['今日', '10月1日', '3月2日', '3月20日', '2025年10月10日']);
});
