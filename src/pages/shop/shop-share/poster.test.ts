/*
 * Expects a title in two lines of six characters; a comma may hang as the seventh, and overflow
 * ends in "…".
 */
import { expect, test } from 'vitest';
import { inTwoLines } from './poster';

const fits = (line: string) => line.length <= 6;

test.each([
  ['手编藤篮', '手编藤篮', ''],
  ['手编藤篮野餐收纳', '手编藤篮野餐', '收纳'],
  ['手编藤篮野餐，收纳两用', '手编藤篮野餐，', '收纳两用'],
  ['手编藤篮野餐收纳两用提着', '手编藤篮野餐', '收纳两用提着'],
  ['手编藤篮野餐收纳两用提着就能出门', '手编藤篮野餐', '收纳两用提…'],
])('%s', (title, ...lines) => expect(inTwoLines(title, fits)).toEqual(lines));
