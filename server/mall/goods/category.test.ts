/*
 * Follows the links in the category trees to the goods behind them, so that a tree and the lists
 * it opens are tested together. `treeOf` asks for a shop's tree, and `behind` turns a category's
 * link into a request for goods. Importing `./category` registers the answers for the trees. The
 * tests share one database, so goods that one test puts into more categories stay there for the
 * tests after it.
 */
import { beforeAll, expect, test } from 'vitest';
import './category';
import '../pages/quick';
import '../pages/search';
import { findGoods } from './goods';
import { categoryNamed, addToCategories } from './shelves';
import '../people/favourite';
import '../seeds/shopGoods';
import { askMall, person } from '../../../tests/person';
import { openDatabase, rows } from '../../base/database';
import {
  categoryList,
  lowestCategories,
  shopCategories,
  shopCategoryStyle,
  type Category,
} from '@/resources/mall/goods/category';
import { addMallFavourite, favouriteGoods } from '@/resources/mall/people/favourite';
import { goodsList, type MallGoods } from '@/resources/mall/goods/goods';
import { quickIndex } from '@/resources/mall/pages/quick';

beforeAll(openDatabase);

const namesOf = (list: Category[]): string[] => list.flatMap(({ name, child }) => [name, ...namesOf(child)]);
const treeOf = async (mch_id: number): Promise<Category[]> =>
  (await askMall(shopCategories, { mch_id: String(mch_id), cat_id: 0 })).list;
/** The goods on the page to which a category links. */
const behind = async ({ page_url }: { page_url: string }): Promise<MallGoods[]> => {
  // The link `/pages/goods/list?mch_id=3&cat_id=12` gives `{ mch_id: '3', cat_id: '12' }`. A link
  // without `mch_id` asks for goods of the whole mall.
  const query = Object.fromEntries(new URLSearchParams(page_url.split('?')[1]));
  return (await askMall(goodsList, { page: 1, size: 100, ...query })).list;
};

test.each([
  [1, '6'],
  [2, '1'],
  [3, '7'],
])('each category of shop %i leads to goods of that shop', async (mch, cat_style) => {
  expect(await askMall(shopCategoryStyle, { mch_id: String(mch) })).toEqual({ setting: { cat_style } });
  const tree = await treeOf(mch);
  for (const category of tree.flatMap((one) => [one, ...one.child, ...lowestCategories(one)])) {
    const goods = await behind(category);
    // Has to be checked as well, because `every` is also true for an empty list.
    expect(goods.length, category.name).toBeGreaterThan(0);
    expect(goods.every(({ mch_id }) => mch_id === mch)).toBe(true);
  }
  // A category of another shop: shop 3 borrows one from shop 1, the others borrow from shop 3.
  // Shop and category must both match, so nothing is found.
  const [first] = (await treeOf(mch === 3 ? 1 : 3)) as [Category];
  expect(await behind({ page_url: `?mch_id=${mch}&cat_id=${first.id}` })).toEqual([]);
});

test('the mall shows only its own categories, also for favourites', async () => {
  const [{ list }, { cats_list }] = [
    await askMall(categoryList, { cat_id: '', select_cat_id: '' }),
    await askMall(quickIndex, undefined),
  ];
  const own = rows<{ name: string }>('SELECT name FROM mall_categories WHERE mch = 0').map(
    ({ name }) => name,
  );
  // Sorted, because the tree lists parents before their children while the query has no order.
  // Duplicates survive sorting, so a category that appears twice fails too.
  expect(namesOf(list).sort()).toEqual(own.sort());
  const firsts = list.map(({ name }: Category) => name);
  expect(firsts).toEqual(expect.arrayContaining(cats_list.map(({ name }: { name: string }) => name)));

  const me = person('13900000047');
  const [goods] = findGoods('mch = 3 ORDER BY id LIMIT 1');
  await me.askMall(addMallFavourite, { goods_id: goods!.id });
  const kept = await me.askMall(favouriteGoods, { page: 1, size: 10, cat_id: 0, status_type: 0 });
  expect(kept.cat_list.map(({ name }: { name: string }) => name)).toEqual(['水果生鲜']);
});

test('goods are listed once in each of their categories, and once in those above', async () => {
  const [goods] = findGoods('mch = 3 ORDER BY id LIMIT 1');
  const more = [categoryNamed('茶壶杯子'), categoryNamed('蛋奶水产'), categoryNamed('橙汁', 3)];
  addToCategories(goods!.id, more);
  // The last two weren't added above. They stand higher in the tree, where goods must not be
  // repeated for each category below that has them.
  for (const category of [...more, categoryNamed('水果生鲜'), categoryNamed('厨房好物')]) {
    const found = await behind({ page_url: `?cat_id=${category}` });
    expect(found.filter(({ id }) => id === goods!.id)).toHaveLength(1);
  }
});

test('an unknown shop has no categories', async () => {
  expect(await askMall(shopCategories, { mch_id: '99', cat_id: 0 })).toBe('店铺不存在');
  expect(await askMall(shopCategoryStyle, { mch_id: '99' })).toBe('店铺不存在');
});
