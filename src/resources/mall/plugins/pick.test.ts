/*
 * Checks the sums for sets of any N pieces: what is missing, how the rule reads, and which price
 * applies.
 */
import { expect, test } from 'vitest';
import { chosenPicks, ruleText, missingForSet } from './pick';

// 4 pieces in sets of 3 leave one over, so 2 are missing. Without a usable rule (0 or NaN) the
// answer is 1, even for no pieces.
test.each([
  [0, 3, 0],
  [1, 3, 2],
  [2, 3, 1],
  [3, 3, 0],
  [4, 3, 2],
  [6, 3, 0],
  [0, 0, 1],
  [3, NaN, 1],
])('with %i pieces in sets of %i, %i are missing', (pieces, rule_num, missing) => {
  expect(missingForSet(pieces, rule_num)).toBe(missing);
});

test('a rule without a price leaves it out', () => {
  const rule = { id: 1, rule_num: 3 };
  expect([ruleText({ ...rule, rule_price: '49.00' }), ruleText(rule)]).toEqual(['49元，任选3件', '任选3件']);
});

test('complete sets have a fixed price, single pieces their own', () => {
  const lines = [
    { num: 2, attrs: { price: '19.90' } },
    { num: 1, attrs: { price: '22.80' } },
  ];
  const rule = { rule_price: '49.00', rule_num: 3 };
  // One by one the pieces cost 2 × 1990 + 2280 = 6260 cents; as one full set, 4900.
  expect(chosenPicks(lines, rule)).toMatchObject({ pieces: 3, isWhole: true, single: 62_60, cents: 49_00 });
  expect(chosenPicks(lines.slice(1), rule)).toMatchObject({ missing: 2, isWhole: false, cents: 22_80 });
  // Nothing is missing from an empty choice, yet it isn't whole: that takes at least one piece.
  expect(chosenPicks([], rule)).toMatchObject({ missing: 0, isWhole: false, cents: 0 });
});
