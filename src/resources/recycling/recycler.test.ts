/*
 * Checks how an application gets its state from its age and the applicant's birth date, which
 * `identity` holds after six leading digits.
 */
import { expect, test, vi } from 'vitest';
import { ACCEPTED, applicationState, isOldEnough, MIN_AGE, REFUSED, WAITING } from './recycler';

test('an application is pending until the office decides, and minors are refused', () => {
  const bornAt = (age: number, days: number) => {
    const born = new Date();
    born.setFullYear(born.getFullYear() - age);
    born.setDate(born.getDate() + days);
    // Two days either side of the birthday outweigh the shift that `toISOString` may cause by
    // using UTC.
    return `110101${born.toISOString().slice(0, 10).replaceAll('-', '')}0021`;
  };
  // Five seconds have passed: less than 60,000 ms, more than 3000.
  const before = Date.now() - 5000;
  expect(applicationState({ at: before, identity: bornAt(MIN_AGE, -2) }, 60_000)).toBe(WAITING);
  expect(applicationState({ at: before, identity: bornAt(MIN_AGE, -2) }, 3000)).toBe(ACCEPTED);
  expect(applicationState({ at: before, identity: bornAt(MIN_AGE, 2) }, 3000)).toBe(REFUSED);
});

test('an applicant comes of age at midnight', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 0, 5) });
  expect(['110101200812240021', '110101200812250021'].map(isOldEnough)).toEqual([true, false]);
  vi.useRealTimers();
});
