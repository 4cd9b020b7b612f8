import { expect, test } from 'vitest';
import { nextCut } from './bargain';

test('whoever is lucky or not, each cuts something, and the last one lands on the floor', () => {
  for (const [all, people] of [
    [50_00, 3],
    [130_00, 20],
    [20, 20],
    [1, 1],
  ] as const)
    for (const chance of [0, 0.5, 0.999, undefined]) {
      let left: number = all;
      for (let to = people; to; to--) {
        const cut = nextCut(left, to, chance ?? Math.random());
        expect(cut).toBeGreaterThan(0);
        left -= cut;
        expect(left).toBeGreaterThanOrEqual(to - 1);
      }
      expect(left).toBe(0);
    }
});
