/*
 * Runs the random division at both extremes of luck and with real randomness, checking what must
 * hold for every result.
 */
import { expect, test } from 'vitest';
import { divideRandomly } from './fxhb';

/**
 * Stays just below 1, as Math.random does, so shares can reach their maximum.
 */
const luck = { none: () => 0, 'all that there is': () => 1 - Number.EPSILON, some: Math.random };

test.each(Object.entries(luck))(
  'with %s of the luck each user gets a cent or more, and the shares add up',
  (_, of) => {
    for (const [total, people] of [
      [3, 3],
      [4, 3],
      [1800, 3],
      [3000, 5],
      [100, 99],
    ] as const) {
      const shares = divideRandomly(total, people, of);
      expect(shares).toHaveLength(people);
      expect(Math.min(...shares)).toBeGreaterThan(0);
      expect(shares.reduce((sum, share) => sum + share)).toBe(total);
    }
  },
);
