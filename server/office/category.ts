import * as v from 'valibot';
import { GOODS_PAGE, linksNow } from './links';
import { answerAdmin, answerOffice, answerShop } from './login';
import { goodsOf } from '../mall/goods/goods';
import '../mall/people/coupon';
import { categoriesBelow, type CategoryRow } from '../mall/goods/shelves';
import { readJson, Refusal } from '../base/answer';
import { insert, row, rows, run, transaction, update } from '../base/database';
import { id, list, maybe, text, unread, whole } from '../base/shapes';
import { localPicturePath } from '../base/upload';
import {
  categoryRecord,
  categoryTree,
  changeMallCategory,
  deleteCategory,
  leadsTo,
  LEVELS,
  linkOptions,
  mallCategories,
  saveCategory,
  type CategoryRecord,
  type CatNode,
} from '@/resources/office/category';

/** All categories of a merchant's shop, or of the mall (0). */
const categoriesOfShop = (mch: number) =>
  rows<CategoryRow>('SELECT * FROM mall_categories WHERE mch = ? ORDER BY sort, id', mch);

/** The tree of the categories below the one with the id `root`; without it, the whole tree. */
function treeOf(categories: CategoryRow[], root: number | null = null): CatNode[] {
  return categories
    .filter(({ parent }) => parent === root)
    .map(({ id, name, status, is_show }) => {
      const children = treeOf(categories, id);
      return { label: name, value: id, status, is_show, ...(children.length && { children }) };
    });
}

/** A category by its id; those of other offices are refused as missing. */
function categoryOf(mch: number, id: number) {
  const category = row<CategoryRow>('SELECT * FROM mall_categories WHERE id = ? AND mch = ?', id, mch);
  if (!category) throw new Refusal('分类不存在', 404);
  return category;
}

/** The categories above a category, from the top level down. */
const parentsOf = (mch: number, { parent }: Pick<CategoryRow, 'parent'>): CategoryRow[] => {
  if (!parent) return [];
  const directParent = categoryOf(mch, parent);
  return [...parentsOf(mch, directParent), directParent];
};

/** A category as its form shows it. */
function recordOf(mch: number, id: number): CategoryRecord {
  const category = categoryOf(mch, id);
  const { name, sort, picture, wide, advert, link, status, is_show, parent } = category;
  const parents = parentsOf(mch, category);
  return {
    id,
    level: parents.length + 1,
    name,
    sort,
    pic_url: picture,
    big_pic_url: wide,
    advert_pic: advert,
    advert_url: '',
    advert_open_type: '',
    advert_params: [],
    // Replaces the three empty fields above, if the advert has a link.
    ...(link && JSON.parse(link)),
    status: String(status),
    is_show,
    parent_id: parent ?? 0,
    parents: parents.map(({ id, name, parent }) => ({ id, name, parent_id: parent ?? 0 })),
  };
}

/** The number of levels of a category with all that is below it. */
const levelsOf = ({ children = [] }: Pick<CatNode, 'children'>): number =>
  1 + Math.max(0, ...children.map(levelsOf));

/**
 * Refuses to put the category `id` below `parent` if the tree would get too many levels, or if `parent` is that
 * category itself or below it. The `id` of a new category is 0, and so is the `parent` of one at the top level.
 */
function checkParent(mch: number, id: number, parent: number) {
  if (!parent) return;
  // `categoriesBelow` includes the category itself.
  if (id && categoriesBelow(id).includes(parent)) throw new Refusal('上级分类不能是它自己或它的下级');
  const children = id ? treeOf(categoriesOfShop(mch), id) : [];
  const levels = parentsOf(mch, { parent }).length + levelsOf({ children });
  if (levels > LEVELS.length) throw new Refusal('分类最多三级');
}

/** The address of a picture, or an empty text. `localPicturePath` answers undefined for pictures from elsewhere. */
const picture = v.pipe(
  text(500),
  v.transform((address) => address && localPicturePath(address)),
  v.string('图片无法使用，请重新上传'),
);
/** The form of a category, which is sent as JSON text. */
const form = v.pipe(
  v.string(),
  v.transform(readJson),
  v.object({
    id: maybe(id()),
    parent_id: id(),
    name: text(20, '分类名称不能为空'),
    sort: whole('排序请填写不小于0的整数'),
    pic_url: picture,
    big_pic_url: picture,
    advert_pic: picture,
    advert_url: text(500),
    advert_params: list(v.object({ key: text(), value: text() })),
    status: whole('状态有误', 0, 1), // 0: no goods can be put into it
    is_show: whole('状态有误', 0, 1), // 0: shoppers don't see it
  }),
);
type Form = v.InferOutput<typeof form>;

/** The link of an advert as it is stored; empty if the advert leads to the category's own goods. */
function linkOf({ advert_url, advert_params }: Form) {
  if (!advert_url) return '';
  const link = { advert_url, advert_params };
  const page = Object.values(linksNow())
    .flat()
    .find((option) => leadsTo(option, link));
  if (!page) throw new Refusal('广告链接的页面不存在，请重新选择');
  const missing = page.params?.find(
    ({ key, is_required }) => is_required && !advert_params.find((one) => one.key === key)?.value,
  );
  if (missing) throw new Refusal(missing.desc);
  // `goodsOf` refuses goods that don't exist.
  if (advert_url === GOODS_PAGE) goodsOf(Number(advert_params[0]!.value));
  return JSON.stringify({ ...link, advert_open_type: page.open_type });
}

function save(mch: number, asked: Form) {
  const { id, parent_id, name, sort, status, is_show } = asked;
  // `categoryOf` refuses a category of another office.
  if (id) categoryOf(mch, id);
  checkParent(mch, id, parent_id);
  const record = {
    parent: parent_id || null,
    name,
    sort,
    status,
    is_show,
    picture: asked.pic_url,
    wide: asked.big_pic_url,
    advert: asked.advert_pic,
    // Only the mall's adverts have a link: those of a shop lead to its own goods.
    ...(!mch && { link: linkOf(asked) }),
  };
  if (!id) return insert('mall_categories', { ...record, mch });
  update('mall_categories', record, 'id = ?', id);
}

/** The login identifies the shop, so `mch_id` isn't read. */
const shopField = { mch_id: unread };
answerOffice(categoryTree, v.object(shopField), ({ user }) => ({
  list: treeOf(categoriesOfShop(user.mch)),
}));

answerOffice(categoryRecord, v.object({ ...shopField, id: id() }), ({ asked, user }) => ({
  detail: recordOf(user.mch, asked.id),
}));
answerOffice(saveCategory, v.object({ ...shopField, form }), ({ asked, user }) => {
  transaction(() => save(user.mch, asked.form));
  return '保存成功';
});

/** The mall's categories, for merchants who choose one for their goods. With an `id` also that category's record. */
answerShop(mallCategories, v.object({ id: maybe(id()) }), ({ asked: { id } }) => ({
  list: treeOf(categoriesOfShop(0)),
  ...(id && { detail: recordOf(0, id) }),
}));
// Merchants' offices read the mall's categories at this address by GET; a change by POST is refused.
answerShop(changeMallCategory, () => {
  throw new Refusal('商城的分类由商城管理，不能修改', 403);
});

answerOffice(deleteCategory, v.object({ ...shopField, id: id() }), ({ asked: { id }, user }) =>
  transaction(() => {
    const { parent } = categoryOf(user.mch, id);
    const hasChildren = categoriesBelow(id).some((below) => below !== id);
    if (hasChildren) throw new Refusal('请先删除它的下级分类');
    if (row('SELECT 1 FROM mall_coupons WHERE category = ?', id))
      throw new Refusal('有优惠券只能用于这个分类，不能删除');
    // The goods move to the category above, so that its coupons and sales still apply to them. `OR IGNORE` skips those
    // that are in it already.
    if (parent) run('UPDATE OR IGNORE mall_goods_categories SET category = ? WHERE category = ?', parent, id);
    run('DELETE FROM mall_goods_categories WHERE category = ?', id);
    run('DELETE FROM mall_categories WHERE id = ?', id);
    return '删除成功';
  }),
);

/** The pages that an advert can lead to. */
answerAdmin(linkOptions, () => ({ list: linksNow() }));
