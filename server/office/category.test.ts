/*
 * Tests the category editor as the mall, whose number is 0, and as one shop. `ask` picks the login
 * and the variant of a call by that number, the helpers for saving and reading build on it, and
 * `seen` reads the same categories the way buyers do. All tests share one database and find
 * categories by name, so most changes are undone before a test ends. Their order counts too: the
 * deletion test removes "蜜橘", which the test of invalid forms needs.
 */
import { beforeAll, expect, test } from 'vitest';
import './category';
import { openOffice } from './login';
import { findGoods } from '../mall/goods/goods';
import '../mall/goods/category';
import { categoriesOf, categoryNamed, setCategories } from '../mall/goods/shelves';
import '../mall/pages/topic';
import '../mall/seeds/shopGoods';
import { openDatabase, row } from '../base/database';
import { askMall, person } from '../../tests/person';
import { categoryList, shopCategories, type Category } from '@/resources/mall/goods/category';
import {
  flattenCategories,
  categoryRecord,
  categoryTree,
  changeMallCategory,
  deleteCategory,
  linkOptions,
  mallCategories,
  newCategory,
  selectableCategories,
  saveCategory,
  type CategoryForm,
  type CategoryRecord,
  type CatNode,
} from '@/resources/office/category';
import type { OfficeCall } from '@/resources/office/call';

const FRUIT = 3;
let shopToken = '';
let admin: ReturnType<typeof person>;
beforeAll(() => {
  openDatabase();
  shopToken = openOffice(FRUIT);
  admin = person('13800000009');
});

/**
 * Asks as the office of the fruit shop, or with 0 as that of the mall; answers the result, or the message of a refusal.
 */
const ask = <Asked>(mch: number, call: OfficeCall<Asked, unknown>, more: Omit<Asked, 'mch_id'>) => {
  const asked = { ...more, mch_id: mch } as Asked & { mch_id: number };
  // The mall's number 0 is falsy, so it takes the second branch, with the admin's login.
  return mch ? askMall(call.shop, asked, shopToken) : admin.askMall(call.mall, asked);
};

/**
 * Fields that aren't given come from `newCategory`. A form with the id of a record changes that
 * category, and one with the id 0 adds a new one.
 */
const save = (mch: number, form: Partial<CategoryForm>) =>
  ask(mch, saveCategory, { form: { ...newCategory(), ...form } });
const treeOf = async (mch: number): Promise<CatNode[]> => (await ask(mch, categoryTree, {})).list;
const recordOf = async (mch: number, id: number): Promise<CategoryRecord> =>
  (await ask(mch, categoryRecord, { id })).detail;
/**
 * Answers 0 for an unknown name. As a `parent_id`, 0 would mean the top level.
 */
const idOf = async (mch: number, name: string) =>
  flattenCategories(await treeOf(mch)).find(({ label }) => label === name)?.value ?? 0;
const seen = async (mch: number): Promise<Category[]> =>
  (mch
    ? await askMall(shopCategories, { mch_id: String(mch), cat_id: 0 })
    : await askMall(categoryList, { cat_id: '', select_cat_id: '' })
  ).list;

test.each([0, FRUIT])('a category saved by office %i shows at once, in its order', async (mch) => {
  const picture = '/images/mall/cats/bone.png';
  const looks = { pic_url: picture, big_pic_url: picture, advert_pic: picture };
  expect(await save(mch, { name: '试吃', sort: 1, ...looks })).toBe('保存成功');
  // Saved later, but its `sort` of 0 puts it before "试吃" with 1. Equal numbers are ordered by id.
  expect(await save(mch, { name: '新到', sort: 0 })).toBe('保存成功');
  const [newest, first] = await seen(mch);
  expect(newest).toMatchObject({ name: '新到', pic_url: '' });
  // No link was given for the advert, so it leads to the category's own page.
  expect(first).toMatchObject({ name: '试吃', ...looks, advert_url: first!.page_url });

  const record = await recordOf(mch, first!.id);
  expect(record).toMatchObject({ level: 1, parent_id: 0, parents: [], sort: 1, status: '1', is_show: 1 });
  // Sends the whole record back, as the form does. The id stays the same, and the `sort` of 2000
  // moves the category to the end.
  expect(await save(mch, { ...record, name: '试吃区', sort: 2000 })).toBe('保存成功');
  expect((await seen(mch)).at(-1)).toMatchObject({ id: first!.id, name: '试吃区' });

  for (const { id } of [newest!, first!]) expect(await ask(mch, deleteCategory, { id })).toBe('删除成功');
  expect((await seen(mch)).map(({ name }) => name)).not.toContain('试吃区');
});

test('buyers see no hidden category and none below it, and goods can not be put into a disabled one', async () => {
  const fruit = await recordOf(0, categoryNamed('水果生鲜'));
  const below = categoryNamed('莓果');
  const names = async () =>
    flattenCategories(selectableCategories(await treeOf(0))).map(({ label }) => label);

  // Hides the category and renames it in one save. The lookup below still uses the old name and
  // must find the same id.
  await save(0, { ...fruit, is_show: 0, name: '鲜果' });
  // Sales and pages of the mall can still use the hidden category.
  expect(categoryNamed('水果生鲜')).toBe(fruit.id);
  expect((await seen(0)).some(({ id }) => id === fruit.id)).toBe(false);
  expect(await names()).toEqual(expect.arrayContaining(['鲜果', '莓果']));

  // `fruit` still holds the old name and `is_show`, so this save also undoes the one above. Now
  // buyers see the category, but goods can't be put into it, nor into "莓果" below it, whose own
  // status hasn't changed.
  await save(0, { ...fruit, status: '0' });
  expect((await seen(0)).some(({ name }) => name === '水果生鲜')).toBe(true);
  expect(await names()).not.toContain('莓果');

  const [goods] = findGoods('mch = ? ORDER BY id LIMIT 1', FRUIT);
  const [tea, juice] = [categoryNamed('茶壶杯子'), categoryNamed('橙汁', FRUIT)];
  const place = (mall: number[], own: number[]) => setCategories(goods!.id, { mall, own }, FRUIT);
  expect(() => place([below], [])).toThrow('所选的分类已停用或删除，请重新选择');
  // The order of these steps matters: the goods enter `below` while it can be chosen, and only
  // then is the category above it disabled.
  await save(0, fruit);
  place([below], [juice]);
  await save(0, { ...fruit, status: '0' });
  // The same `below` that was refused before is accepted now, because the goods are in it already.
  // Naming `tea` twice does no harm either.
  place([below, tea, tea], [juice]);
  expect(categoriesOf(goods!)).toEqual(expect.arrayContaining([below, tea, juice]));
  // Goods can't be put into categories of other shops.
  expect(() => place([juice], [])).toThrow();
  expect(() => place([], [tea])).toThrow();
  expect(() => place([], [categoryNamed('大米', 1)])).toThrow();
  expect(categoriesOf(goods!)).toEqual(expect.arrayContaining([below, tea, juice]));
  // The tests after this one look up "莓果" and expect the category above it to be usable again.
  await save(0, fruit);
});

test('an invalid category is refused with a message, and changes nothing', async () => {
  // Both trees are compared with these at the end, so a refused change that still got stored would
  // show in either office.
  const before = [await treeOf(0), await treeOf(FRUIT)];
  const [top, second, third] = await Promise.all(
    ['当季水果', '柑橘香梨', '蜜橘'].map((name) => idOf(FRUIT, name)),
  );
  // This one is at the second level. `second` brings one level of its own below it, so moving it
  // here would make 2 + 2 = 4 levels, one too many.
  const other = await idOf(FRUIT, '莓果葡萄');
  const record = await recordOf(FRUIT, second!);
  expect(record.parents).toEqual([{ id: top, name: '当季水果', parent_id: 0 }]);

  // A new category below `third` would be at level 3 + 1 = 4. Moving `second` below itself or
  // `third` would also be too deep, but `checkParent` looks for such loops first, so that message
  // appears. Categories of the mall count as missing for a shop, both as the parent and as the
  // category to change.
  const refused: [Partial<CategoryForm>, string][] = [
    [{ name: ' ' }, '分类名称不能为空'],
    [{ name: '太深', parent_id: third }, '分类最多三级'],
    [{ ...record, parent_id: other }, '分类最多三级'],
    [{ ...record, parent_id: second }, '上级分类不能是它自己或它的下级'],
    [{ ...record, parent_id: third }, '上级分类不能是它自己或它的下级'],
    [{ name: '外来', parent_id: categoryNamed('莓果') }, '分类不存在'],
    [{ ...record, id: categoryNamed('莓果') }, '分类不存在'],
    [{ name: '外图', pic_url: 'https://elsewhere.example/a.png' }, '图片无法使用，请重新上传'],
    [{ name: '排序', sort: -1 }, '排序请填写不小于0的整数'],
  ];
  for (const [form, reason] of refused) expect(await save(FRUIT, form)).toBe(reason);
  expect(await ask(FRUIT, deleteCategory, { id: second! })).toBe('请先删除它的下级分类');
  expect(await ask(FRUIT, deleteCategory, { id: categoryNamed('莓果') })).toBe('分类不存在');

  // Merchants can choose from the mall's categories, but not change them.
  const form = { ...newCategory(), name: '夹带' };
  expect(await askMall(changeMallCategory, { mch_id: FRUIT }, shopToken)).toBe(
    '商城的分类由商城管理，不能修改',
  );
  expect(await askMall(mallCategories, { mch_id: FRUIT }, shopToken)).toEqual({ list: before[0] });
  // The login belongs to shop 3, so the number 1 in the request is refused and not silently
  // replaced.
  expect(await askMall(saveCategory.shop, { mch_id: 1, form }, shopToken)).toBe('无权查看其他店铺');
  expect(await person('13900000361').askMall(saveCategory.mall, { mch_id: 0, form })).toBe(
    '您没有商城管理权限',
  );
  expect([await treeOf(0), await treeOf(FRUIT)]).toEqual(before);
});

test('goods of a deleted category move to the one above it', async () => {
  const id = categoryNamed('蜜橘', FRUIT);
  const [goods] = findGoods(`id IN (SELECT goods FROM mall_goods_categories WHERE category = ${id})`);
  // Must already include the category above "蜜橘". Otherwise the goods would gain it by the
  // deletion, and the lists compared at the end would differ.
  const others = categoriesOf(goods!).filter((one) => one !== id);
  expect(await ask(FRUIT, deleteCategory, { id })).toBe('删除成功');
  // Losing a category must not take the goods off the shelf.
  expect(row('SELECT 1 FROM mall_goods WHERE id = ? AND onShelf = 1', goods!.id)).toBeTruthy();
  expect(categoriesOf(goods!).toSorted()).toEqual(others.toSorted());
});

test('an advert can only lead to an existing page, with the parameter that the page needs', async () => {
  const { list } = await admin.askMall(linkOptions, undefined);
  // The `sort` of 0 puts the saved category first, where the check at the end reads it.
  const link = (value: string, advert_params: { key: string; value: string }[]) => ({
    name: '广告',
    sort: 0,
    advert_url: value,
    advert_params,
  });
  const goods = '/pages/goods/goods';
  // The message is the description of the missing parameter, taken from the page's own entry in
  // the list of links.
  expect(await save(0, link(goods, [{ key: 'id', value: '' }]))).toBe('请输入商品编号');
  expect(await save(0, link(goods, [{ key: 'id', value: '99999' }]))).toBe('商品不存在');
  expect(await save(0, link('https://elsewhere.example', []))).toBe('广告链接的页面不存在，请重新选择');
  const [page] = list.diy;
  expect(await save(0, link(page.value, page.params))).toBe('保存成功');
  const params = [{ key: 'page_id', value: '1' }];
  // The form doesn't send `advert_open_type`: `linkOf` adds it from the page that it found.
  expect((await seen(0))[0]).toMatchObject({ advert_open_type: 'navigate', advert_params: params });
  // Only the mall's adverts have links, so a shop's login doesn't open this list.
  expect(await askMall(linkOptions, undefined, shopToken)).toBe('请先登录');
});
