/*
 * Checks the goods search and the list of best sellers against the database. The filter cases
 * state each rule a second time as a plain function over the goods on the shelf, and the ids that
 * the search answers must match those, in the same order. All tests read one database, and a few
 * cases depend on the two rows that `beforeAll` changes in it.
 */
import { beforeAll, expect, test } from 'vitest';
import { findGoods, type GoodsWithStock } from '../goods/goods';
import './search';
import { categoriesOf } from '../goods/shelves';
import { askMall } from '../../../tests/person';
import { openDatabase, row, run } from '../../base/database';
import { goodsList, hotGoods, type GoodsFilter, type MallGoods } from '@/resources/mall/goods/goods';

/**
 * Without the `eager` option, the glob gives a function for each path, and a module is imported
 * only when its function is called.
 */
const sales = import.meta.glob('../plugins/*.ts');
beforeAll(async () => {
  for (const load of Object.values(sales)) await load();
  openDatabase();
  // Goods 3 get a `%`, a `_` and a capital T. The search has to take the first two literally, not
  // as wildcards, and ignore the case of the third.
  run(`UPDATE mall_goods SET name = '100%棉 T恤_夏' WHERE id = 3`);
  run(`UPDATE mall_coupons SET goods = 5 WHERE id = (SELECT max(id) FROM mall_coupons WHERE sale = '')`);
});

const find = async (filter: GoodsFilter, page = 1, size = 1000): Promise<MallGoods[]> =>
  (await askMall(goodsList, { page, size, ...filter })).list;
const ids = (list: { id: number }[]) => list.map(({ id }) => id);

const coupon = (which: string) => row<{ id: number }>(`SELECT id FROM mall_coupons WHERE ${which}`)!.id;
const inCategory = (name: string) => (goods: GoodsWithStock) =>
  row(`SELECT 1 FROM mall_categories WHERE name = ? AND id IN (${categoriesOf(goods).join()})`, name);
/**
 * Restates the promotion's condition without using the one in SQL, so that a mistake in either
 * shows as a difference.
 */
const promoted = (goods: GoodsWithStock) =>
  goods.type === 'goods' &&
  !goods.negotiable &&
  (inCategory('冬日暖物')(goods) || inCategory('厨房好物')(goods));

// The filters are functions because this table is built before `beforeAll` runs, when no coupon
// can be looked up yet.
test.each<[string, () => GoodsFilter, (goods: GoodsWithStock) => unknown]>([
  ['a word', () => ({ keyword: '苹果' }), ({ name }) => name.includes('苹果')],
  ['spaces around it', () => ({ keyword: ' 苹果  ' }), ({ name }) => name.includes('苹果')],
  ['words in any order', () => ({ keyword: '夏　100%棉' }), ({ id }) => id === 3],
  ['small letters for large ones', () => ({ keyword: 't恤' }), ({ name }) => /t恤/i.test(name)],
  ['a percent sign', () => ({ keyword: '%' }), ({ name }) => name.includes('%')],
  ['an underline', () => ({ keyword: '_' }), ({ name }) => name.includes('_')],
  ['spaces alone', () => ({ keyword: '  ' }), () => true],
  ['a coupon for all', () => ({ coupon_id: coupon('category IS NULL AND goods IS NULL') }), () => true],
  ['a coupon of a category', () => ({ coupon_id: coupon(`name = '水果生鲜券'`) }), inCategory('水果生鲜')],
  ['a coupon of single goods', () => ({ coupon_id: coupon('goods = 5') }), ({ id }) => id === 5],
  ['the promotion', () => ({ full_reduce: 1 }), promoted],
  ['both', () => ({ full_reduce: 1, keyword: '锅' }), (one) => promoted(one) && one.name.includes('锅')],
  ['a merchant', () => ({ sign: 'mch', mch_id: 1 }), ({ mch }) => mch === 1],
  ['all merchants', () => ({ sign: 'mch' }), ({ mch }) => mch > 0],
])('goods are found by %s', async (_, filter, fits) => {
  const expected = findGoods('onShelf = 1 ORDER BY id').filter(fits);
  // Without this, a rule that fits no goods would pass by comparing two empty lists.
  expect(expected.length).toBeGreaterThan(0);
  expect(ids(await find(filter()))).toEqual(ids(expected));
});

// The search compares names only, and none of these expected parts contains its keyword. So the
// full name has to hold both words.
test.each([
  ['橙子', '高山脐橙'],
  ['橘子', '现摘蜜橘'],
  ['大米', '当季新米'],
  ['红豆', '红小豆'],
  ['樱桃', '车厘子'],
])('the search for %s finds %s', async (keyword, name) => {
  expect((await find({ keyword })).map((one) => one.name)).toContainEqual(expect.stringContaining(name));
});

// Every plain object inherits `toString`, so a careless lookup of a sale by its name would find
// something here.
test.each<GoodsFilter>([{ keyword: '没有这样的' }, { coupon_id: 999 }, { sign: 'toString' }])(
  'the search for %o finds nothing',
  async (filter) => expect(await find(filter)).toEqual([]),
);

// Each function gives a figure that must rise along the list, so descending orders are negated:
// prices 5 and 3 become -5 and -3.
test.each<[GoodsFilter, (goods: MallGoods) => number]>([
  [{ sort: 2, sort_type: -1 }, ({ id }) => -id],
  [{ sort: 3, sort_type: 1 }, ({ price }) => Number(price)],
  [{ sort: 3, sort_type: 0 }, ({ price }) => -Number(price)],
  [{ sort: 4, sort_type: 1 }, ({ sales }) => sales!],
  [{ sort: 4, sort_type: 0 }, ({ sales }) => -sales!],
])('the order %o continues over all pages', async (sorting, by) => {
  const all = await find(sorting);
  // Goods without a fixed price come last in both directions of the price order. They are left out
  // of the figures, and the priced ones must fill the start of the list.
  const isPriced = ({ is_negotiable }: MallGoods) => sorting.sort !== 3 || !is_negotiable;
  const figures = all.filter(isPriced).map(by);
  expect(figures).toEqual([...figures].sort((a, b) => a - b));
  expect(all.slice(0, figures.length).every(isPriced)).toBe(true);
  // Three pages of 7 must equal the first 21 goods of the whole list, with none repeated or
  // skipped.
  const pages = await Promise.all([1, 2, 3].map((page) => find(sorting, page, 7)));
  expect(ids(pages.flat())).toEqual(ids(all.slice(0, 21)));
});

test('the ten best-selling goods are numbered in their order', async () => {
  const { list: hot } = await askMall(hotGoods, undefined);
  expect(hot).toHaveLength(10);
  const [first] = findGoods('onShelf = 1 ORDER BY sold DESC LIMIT 1');
  expect(hot[0]).toMatchObject({ sort: 1, title: first!.name });
});
