/*
 * Checks which tab `currentEntry` picks for an open page, also when addresses share a route and
 * differ only in their parameters.
 */
import { expect, test } from 'vitest';
import { currentEntry } from './entries';

const list = 'plugins/mch/shop/goods';
const urls = ['/plugins/mch/shop/shop', `/${list}`, `/${list}?cat_id=7`, '/plugins/mch/cat/cat'];

// With `cat_id` 8, entry 2 scores -1 and entry 1, which has no parameters, scores 0 and wins.
test.each([
  ['plugins/mch/shop/shop', { mch_id: '3' }, 0],
  // Which user has shared the link doesn't matter.
  ['plugins/mch/shop/shop', { mch_id: '3', user_id: '12' }, 0],
  [list, { mch_id: '3' }, 1],
  [list, { mch_id: '3', cat_id: '7' }, 2],
  [list, { mch_id: '3', cat_id: '8' }, 1],
  ['plugins/mch/shop/weitao', { mch_id: '3' }, -1],
])('%s %o', (route, query, at) => {
  expect(currentEntry(urls, { route, query: query as Record<string, string> })).toBe(at);
  // Without entries `Math.max()` is -Infinity, which also ends as -1.
  expect(currentEntry([], { route, query: {} })).toBe(-1);
});
