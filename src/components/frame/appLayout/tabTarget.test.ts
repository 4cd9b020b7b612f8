import { expect, test } from 'vitest';
import { isTabTarget } from './tabTarget';

const navs = [{ url: '/pages/mall-index/mall-index' }, { url: '/pages/cats/cats?cat_id=3' }];

test.each([
  ['/pages/mall-index/mall-index', 1001, true],
  ['/pages/cats/cats', 1001, false],
  ['/pages/cats/cats?cat_id=3', 1007, true],
  ['/pages/cats/cats?cat_id=3&appid=wx1', 1001, true],
  ['/pages/cats/cats?cat_id=3&appid=wx1', 1007, false],
  ['/pages/mall-index/mall-index?gdt_vid=9', 1048, true],
])('%s under scene %i is a tab of the mall: %s', (address, scene, expected) => {
  expect(isTabTarget(address, navs, scene)).toBe(expected);
  expect(isTabTarget(address, undefined, scene)).toBe(false);
});
