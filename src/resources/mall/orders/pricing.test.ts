/*
 * Checks `calculatePrice` in two ways: a table of named cases with amounts worked out by hand, and
 * a loop over random orders that checks rules instead of fixed results. The table covers the order
 * of the discounts, their limits and the rounding; the loop covers how discounts are split over
 * the lines. All amounts are whole cents, so `89_00` is 89.00.
 */
import { expect, test } from 'vitest';
import { calculatePrice, type PricingInput, type Priced } from './pricing';

const all = () => true;
/**
 * With `only(0)` and costs of 150_00 twice, just the first 150_00 counts, so the step at 199_00
 * isn't reached although the sum is 300_00.
 */
const only = (line: number) => (at: number) => at === line;
const steps = [
  { from: 199_00, cut: 30_00 },
  { from: 299_00, cut: 60_00 },
];

// Rounding once matters for costs of 33 three times: 99 at 9 tenths is 89.1, rounded to 89, so 10
// comes off. Rounded line by line, it would be only 9.
test.each<[string, PricingInput, Partial<Priced>]>([
  ['nothing comes off', { costs: [89_00, 45_90], freight: 8_00 }, { total: 142_90 }],
  ['the highest step counts', { costs: [300_00], reduction: { steps, appliesTo: all } }, { reduced: 60_00 }],
  ['a step that isn’t reached', { costs: [198_99], reduction: { steps, appliesTo: all } }, { reduced: 0 }],
  [
    'only some lines count for it',
    { costs: [150_00, 150_00], reduction: { steps, appliesTo: only(0) } },
    { reduced: 0 },
  ],
  [
    'the coupon looks at what the reduction has left',
    {
      costs: [200_00],
      reduction: { steps, appliesTo: all },
      coupon: { from: 199_00, cut: 50_00, appliesTo: all },
    },
    { reduced: 30_00, coupon: 0, total: 170_00 },
  ],
  [
    'tenths are rounded once',
    { costs: [33, 33, 33], coupon: { from: 0, tenths: 9, appliesTo: all } },
    { coupon: 10, total: 89 },
  ],
  [
    'tenths come off up to their limit',
    { costs: [150_00, 50_00], coupon: { from: 0, tenths: 8.5, most: 20_00, appliesTo: all } },
    { coupon: 20_00, total: 180_00 },
  ],
  [
    'a coupon never gives money back',
    { costs: [3_00], coupon: { from: 0, cut: 5_00, appliesTo: all }, points: 500, freight: 6_00 },
    { coupon: 3_00, points: 0, total: 6_00 },
  ],
  [
    'a coupon takes no more off than its own goods cost',
    { costs: [3_00, 20_00], coupon: { from: 0, cut: 5_00, appliesTo: only(0) } },
    { coupon: 3_00, total: 20_00 },
  ],
  [
    'points pay for goods, not for freight',
    { costs: [2_00], points: 1000, freight: 6_00 },
    { points: 2_00, total: 6_00 },
  ],
  [
    'nothing takes the price below what was paid before',
    { costs: [50_00], coupon: { from: 0, cut: 25_00, appliesTo: all }, points: 1000, prepaid: 20_00 },
    { coupon: 25_00, points: 5_00, total: 20_00 },
  ],
])('%s', (_case, asked, expected) => {
  // Compares only the fields that a case names.
  expect(calculatePrice(asked)).toMatchObject(expected);
});

test('each line knows its share, the shares add up, and no line falls below nothing', () => {
  const random = (most: number) => Math.floor(Math.random() * most);
  for (let round = 0; round < 300; round++) {
    // One to six lines; a cost can be 0, so free lines are covered too.
    const costs = Array.from({ length: 1 + random(6) }, () => random(120_00));
    const priced = calculatePrice({
      costs,
      reduction: { steps, appliesTo: (line) => line % 2 === 0 },
      coupon: {
        from: random(90_00),
        appliesTo: (line) => line < 3,
        ...(random(2) ? { tenths: 8.5 } : { cut: 20_00 }),
      },
      points: random(3000),
      freight: random(20_00),
    });
    // Whole cents allow an exact comparison: a single cent lost in splitting fails here.
    for (const off of ['reduced', 'coupon', 'points'] as const)
      expect(priced.lines.reduce((sum, line) => sum + line[off], 0)).toBe(priced[off]);
    for (const { cost, reduced, coupon, points, paid } of priced.lines) {
      expect(paid).toBe(cost - reduced - coupon - points);
      expect(Math.min(paid, reduced, coupon, points)).toBeGreaterThanOrEqual(0);
    }
    const { cost, reduced, coupon, points, freight, total } = priced;
    expect(total).toBe(cost - reduced - coupon - points + freight);
  }
});
