/*
 * Checks the arithmetic of successive cuts, in cents, and how a bargain's state is completed from
 * the remaining time, the cuts and the user's own actions when the server leaves fields out.
 */
import { expect, test } from 'vitest';
import { bargainInFull, nextCut, type BargainProgress } from './bargain';

test('each user cuts off something, and the last one reaches the lowest price', () => {
  for (const [all, people] of [
    [50_00, 3],
    [130_00, 20],
    [20, 20],
    [1, 1],
  ] as const)
    for (const chance of [0, 0.5, 0.999, undefined]) {
      let left: number = all;
      for (let to = people; to; to--) {
        // `??` keeps a chance of 0, which `||` would replace by a random one.
        const cut = nextCut(left, to, chance ?? Math.random());
        expect(cut).toBeGreaterThan(0);
        left -= cut;
        // The other `to - 1` users need a cent each. With 20 cents for 20 users, every cut is
        // therefore capped at 20 - 19 = 1.
        expect(left).toBeGreaterThanOrEqual(to - 1);
      }
      expect(left).toBe(0);
    }
});

test('missing fields of a bargain follow from its time and the user’s actions', () => {
  const told = (more: object, ...cuts: number[]) =>
    ({ reset_time: 60, list: cuts.map((id) => ({ id })), ...more }) as BargainProgress;
  const stands = (
    one: BargainProgress,
    is_mine: 0 | 1,
    done: { hasCut?: boolean; hasBegun?: boolean } = {},
  ) => {
    const { status, has_cut } = bargainInFull([one], { is_mine, hasCut: false, hasBegun: false, ...done });
    return [status, has_cut];
  };
  expect(stands(told({}), 1)).toEqual([0, 0]);
  expect(stands(told({ reset_time: 0 }, 1), 0)).toEqual([2, 0]);
  expect(stands(told({}, 1), 0)).toEqual([0, 0]);
  expect(stands(told({}, 1), 0, { hasCut: true })).toEqual([0, 1]);
  expect(stands(told({}, 1), 1)).toEqual([0, 1]);
  expect(stands(told({}, 1), 1, { hasBegun: true })).toEqual([0, 0]);
  // Fields that the server does send are used.
  expect(stands(told({ status: 1, has_cut: 0 }, 1), 1, { hasCut: true })).toEqual([1, 0]);

  // Cut 2 is on both pages; the merged list keeps it once, at its first position.
  const pages = [told({}, 4, 3, 2), told({}, 2, 1)];
  const { list } = bargainInFull(pages, { is_mine: 1, hasCut: true, hasBegun: false });
  expect(list.map(({ id }) => id)).toEqual([4, 3, 2, 1]);
});
