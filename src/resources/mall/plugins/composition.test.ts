/*
 * Checks how a bundle's lowest price, name and pictures are derived from its goods.
 */
import { expect, test } from 'vitest';
import { lowestBundlePrice, shownBundle } from './composition';

test('a bundle costs all of its goods, or the first with the cheapest of the others', () => {
  const goods = [7700, 2990, 2890];
  // In cents: the fixed bundle adds up to 13580, while the free one takes only 2890 of the others,
  // which makes 10590.
  expect([lowestBundlePrice(1, goods), lowestBundlePrice(2, goods)]).toEqual([
    7700 + 2990 + 2890,
    7700 + 2890,
  ]);
});

test('a bundle without name and pictures gets those of its goods', () => {
  const goods = (id: number, name: string) => ({
    id,
    goods_id: id,
    name,
    cover_pic: `/${id}.png`,
    min_price: '9.00',
    max_price: '9.00',
  });
  const bundle = {
    id: 1,
    type: 2 as const,
    min_composition_price: '15.00',
    host_list: [goods(1, '水杯')],
    goods_list: [goods(2, '杯刷')],
  };
  const { card, goods: all } = shownBundle(bundle);
  expect(card).toMatchObject({ name: '水杯＋杯刷', cover_pic_list: ['/1.png', '/2.png'] });
  // The main goods come from `host_list` and stay in front of the others.
  expect(all.map(({ id }) => id)).toEqual([1, 2]);
  expect(shownBundle({ ...bundle, name: '喝水套餐' }).card.name).toBe('喝水套餐');
});
