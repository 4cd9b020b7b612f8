import { expect, test } from 'vitest';
import { nextTick, ref } from 'vue';
import { useTicks } from './ticks';

test('ticks outlast a renewal, and go with their rows', async () => {
  const rows = ref([1, 2, 3]);
  const ticks = useTicks(() => rows.value);
  ticks.toggle([3]);
  ticks.toggle([1]);
  expect(ticks.ids).toEqual([1, 3]);
  ticks.toggle();
  expect(ticks.areTicked()).toBe(true);
  ticks.toggle([1, 2]);
  expect(ticks.ids).toEqual([3]);

  ticks.editing = true;
  rows.value = [4, 3];
  await nextTick();
  expect(ticks.ids).toEqual([3]);
  expect(ticks.editing).toBe(true);

  rows.value = [];
  await nextTick();
  expect(ticks.areTicked()).toBe(false);
  expect(ticks.editing).toBe(false);
  rows.value = [3];
  expect(ticks.ids).toEqual([]);
});
