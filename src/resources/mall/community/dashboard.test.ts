/*
 * Checks the texts and figures that a captain sees or shares: the share of visitors who bought,
 * profits, the chat message, the poster's cells and the district's name. The functions are called
 * directly with small literal inputs.
 */
import { expect, test } from 'vitest';
import { districtText } from './activity';
import { chainText, joinedRate, profitText } from './dashboard';
import { posterCells } from './poster';

// One of 8 is 12.5%, which rounds up to 13; without visitors the rate is 0 instead of a division
// by zero.
test.each([
  ['0', '0', 0],
  ['8', '1', 13],
  ['3', '3', 100],
])('of %s visitors %s have bought something: %i%%', (log_num, user_num, rate) =>
  expect(joinedRate({ log_num, user_num })).toBe(rate),
);

test.each([
  ['2.1', '¥2.10'],
  [2.1, '¥2.10'],
  [{ min_price: '2.10', max_price: '3.5' }, '¥2.10-3.50'],
])('a profit of %j reads %s', (profit_price, text) => expect(profitText({ profit_price })).toBe(text));

test('the chat message lists the available goods, and the buyers by their first character', () => {
  // Only the first is listed: the second has no stock, and the third is switched off despite its 9
  // pieces.
  const goods = [
    { name: '现摘蜜橘', min_price: '26.90', switch: 1 as const, goods_stock: 3 },
    { name: '五仁酥饼', min_price: '31.00', switch: 1 as const, goods_stock: 0 },
    { name: '散养鸡蛋', min_price: '29.80', switch: 0 as const, goods_stock: 9 },
  ];
  // Orders aren't filtered like the goods, so the eggs still show up here.
  const buyers = [{ name: '赵', goods: [{ name: '散养鸡蛋', num: 2 }] }];
  const activity = { title: '周五鲜货团', end_at: '2026-12-25 20:00:00' };
  expect(chainText(activity, goods, buyers, 'https://a/#/b')).toBe(
    [
      '【周五鲜货团】12-25 20:00结束',
      '· 现摘蜜橘 ¥26.90',
      '',
      '已参团：',
      '1. 赵** 散养鸡蛋×2',
      '',
      '点这里参团：https://a/#/b',
    ].join('\n'),
  );
});

test.each([
  [4, 4, 4],
  [5, 6, 5],
  [8, 6, 6],
])('a poster for %i goods has %i cells, %i with goods', (goods, places, filled) => {
  // The goods are their own indexes, so the first is 0; comparing with `undefined` still counts it
  // as filled.
  const slots = posterCells(Array.from({ length: goods }, (_, at) => at));
  expect([slots.length, slots.filter((one) => one !== undefined).length]).toEqual([places, filled]);
});

test.each([
  ['北京市', '北京市', '东城区', '北京市东城区'],
  ['浙江省', '杭州市', '西湖区', '浙江省杭州市西湖区'],
])('%s, %s, %s', (province, city, district, place) =>
  expect(districtText({ province, city, district })).toBe(place),
);
