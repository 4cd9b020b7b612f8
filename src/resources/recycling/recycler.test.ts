import { expect, test, vi } from 'vitest';
import { ACCEPTED, decision, isOldEnough, LEAST_AGE, REFUSED, WAITING } from './recycler';

test('who has applied waits for the office, which takes nobody under age', () => {
  const bornAt = (age: number, days: number) => {
    const born = new Date();
    born.setFullYear(born.getFullYear() - age);
    born.setDate(born.getDate() + days);
    return `110101${born.toISOString().slice(0, 10).replaceAll('-', '')}0021`;
  };
  const before = Date.now() - 5000;
  expect(decision({ at: before, identity: bornAt(LEAST_AGE, -2) }, 60_000)).toBe(WAITING);
  expect(decision({ at: before, identity: bornAt(LEAST_AGE, -2) }, 3000)).toBe(ACCEPTED);
  expect(decision({ at: before, identity: bornAt(LEAST_AGE, 2) }, 3000)).toBe(REFUSED);
});

test('whoever comes of age today has done so from midnight on', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 0, 5) });
  expect(['110101200812240021', '110101200812250021'].map(isOldEnough)).toEqual([true, false]);
  vi.useRealTimers();
});
