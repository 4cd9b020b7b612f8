import { expect, test } from 'vitest';
import { seckillPrice } from './miaosha';

test('a seckill price is never above what it promises', () => {
  expect([2990, 12900, 101].map(seckillPrice)).toEqual([2090, 9030, 70]);
});
