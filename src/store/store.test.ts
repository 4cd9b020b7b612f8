/*
 * Checks layout heights and late configuration fields on the shared `store` object, whose state
 * carries over from one case to the next.
 */
import { expect, test } from 'vitest';
import { computed } from 'vue';
import { store } from '.';
import { checkIphone } from './iphone';

// 34 px on a width of 390 give 34 * 750 / 390 = 65.4, rounded to 65; the bar is then 175 units
// high.
test.each([
  [34, 390, 65, true],
  [0, 360, 0, false],
])('an inset of %i px on a phone %i px wide is %i units', (bottomInset, windowWidth, units, notched) => {
  store.iphone.setIphone({ bottomInset, windowWidth });
  expect([store.iphone.getBotHeight, checkIphone()]).toEqual([110 + units, notched]);
});

test('screens see what the mall has added to its configuration', () => {
  const config = store.mallConfig as typeof store.mallConfig & { sign_in?: { days: number } };
  const days = computed(() => config.sign_in?.days);
  // This read has to come before the first `mutSetConfig`: the computed value caches undefined,
  // and must notice a field that is added later.
  expect(days.value).toBeUndefined();
  config.mutSetConfig({ sign_in: { days: 7 } } as object);
  expect(days.value).toBe(7);
  config.mutSetConfig({ sign_in: { days: 30 } } as object);
  expect(days.value).toBe(30);
});
