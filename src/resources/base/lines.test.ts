/*
 * Checks where a title breaks into two lines, and when it ends in "…".
 */
import { expect, test } from 'vitest';
import { wrapText } from './lines';

/**
 * Counts characters instead of measuring width; a seventh can still appear if it is punctuation,
 * which `wrapText` leaves out when measuring.
 */
const fits = (line: string) => line.length <= 6;

test.each([
  ['手编藤篮', '手编藤篮', ''],
  ['手编藤篮野餐收纳', '手编藤篮野餐', '收纳'],
  ['手编藤篮野餐，收纳两用', '手编藤篮野餐，', '收纳两用'],
  ['手编藤篮野餐收纳两用提着', '手编藤篮野餐', '收纳两用提着'],
  ['手编藤篮野餐收纳两用提着就能出门', '手编藤篮野餐', '收纳两用提…'],
  ['手编藤篮野餐！', '手编藤篮野餐！', ''],
  ['手编藤篮野餐篮', '手编藤篮野', '餐篮'],
  ['手编藤篮野餐，篮！', '手编藤篮野', '餐，篮！'],
  ['手编藤篮野，餐', '手编藤篮', '野，餐'],
  ['手编Bag藤篮', '手编Bag', '藤篮'],
  ['手编藤篮Bag', '手编藤篮', 'Bag'],
  ['Christopherson', 'Christ', 'opher…'],
])('%s', (title, ...lines) => expect(wrapText(title, fits)).toEqual(lines));
