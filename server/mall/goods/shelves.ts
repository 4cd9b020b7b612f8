import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import type { Category } from '@/resources/mall/goods/category';

/** A category of goods, of the mall itself or of one of its shops. */
export interface CategoryRow {
  id: number;
  /** The id of its shop; 0 for the mall itself. */
  mch: number;
  /** The id of the category above; null for the top ones. */
  parent: number | null;
  name: string;
  /** Categories with a smaller number come first. */
  sort: number;
  picture: string;
  /** A wide picture, which includes the name. */
  wide: string;
  /** The picture above the category's goods; empty if there is none. */
  advert: string;
  /** The `AdvertLink` of that picture as JSON; empty if it leads to the category's own goods. */
  link: string;
  /** 0: the category is disabled, so that no goods can be put into it. */
  status: 0 | 1;
  /** 0: the category is hidden from shoppers. */
  is_show: 0 | 1;
}

/** The page that a category's picture opens. */
export type AdvertLink = Pick<Category, 'advert_url' | 'advert_open_type' | 'advert_params'>;

// Goods can be in several categories, of the mall and of their shop. Pages and sales find a category by its
// `first_name`, even after it was renamed.
table(
  `CREATE TABLE mall_categories (
    id INTEGER PRIMARY KEY AUTOINCREMENT, mch INTEGER NOT NULL, parent INTEGER REFERENCES mall_categories, name TEXT NOT NULL,
    sort INTEGER NOT NULL DEFAULT 100, picture TEXT NOT NULL, wide TEXT NOT NULL, advert TEXT NOT NULL,
    link TEXT NOT NULL DEFAULT '', status INTEGER NOT NULL DEFAULT 1, is_show INTEGER NOT NULL DEFAULT 1,
    first_name TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX mall_categories_of ON mall_categories (parent);
  CREATE INDEX mall_categories_owned ON mall_categories (mch, parent);
  CREATE TABLE mall_goods_categories (
    category INTEGER NOT NULL REFERENCES mall_categories, goods INTEGER NOT NULL REFERENCES mall_goods,
    PRIMARY KEY (category, goods)
  ) WITHOUT ROWID;
  CREATE INDEX mall_goods_categories_of ON mall_goods_categories (goods);`,
);

/**
 * The enabled categories of a shop. A category below a disabled one counts as disabled, too. `column` is the switch:
 * `is_show` for the categories that shoppers see, or `status` for those that goods can be put into.
 */
const enabledCategories = (mch: number, column: 'is_show' | 'status') =>
  rows<CategoryRow>(
    `WITH RECURSIVE found(id) AS (
       SELECT id FROM mall_categories WHERE mch = ? AND parent IS NULL AND ${column} = 1
       UNION SELECT mall_categories.id FROM mall_categories JOIN found ON parent = found.id WHERE ${column} = 1
     ) SELECT mall_categories.* FROM mall_categories JOIN found USING (id) ORDER BY sort, id`,
    mch,
  );

/** The categories of a shop that shoppers see. */
export const categoriesOwnedBy = (mch: number) => enabledCategories(mch, 'is_show');

/** The id of a category of the mall, or of the shop `mch`, by its first name; 0 if it was deleted. */
export const categoryNamed = (name: string, mch = 0) =>
  row<{ id: number }>(
    'SELECT id FROM mall_categories WHERE mch = ? AND first_name = ? ORDER BY id',
    mch,
    name,
  )?.id ?? 0;

export function addToCategories(goods: number, categories: number[]) {
  for (const category of new Set(categories)) insert('mall_goods_categories', { category, goods });
}

/**
 * Puts goods into these categories of the mall (`mall`) and of their shop (`own`), and takes them out of all others.
 * Disabled categories are refused, unless the goods are in them already.
 */
export function setCategories(goods: number, categories: { mall: number[]; own: number[] }, mch: number) {
  const currentCategories = rows<{ id: number; mch: number }>(
    'SELECT id, mch FROM mall_categories JOIN mall_goods_categories ON id = category WHERE goods = ?',
    goods,
  );
  const refuseDisabled = (chosen: number[], shop: number) => {
    const currentOfShop = currentCategories.filter((category) => category.mch === shop);
    const allowed = new Set([...enabledCategories(shop, 'status'), ...currentOfShop].map(({ id }) => id));
    if (chosen.some((id) => !allowed.has(id))) throw new Refusal('所选的分类已停用或删除，请重新选择');
    return chosen;
  };
  const chosen = [...refuseDisabled(categories.mall, 0), ...(mch ? refuseDisabled(categories.own, mch) : [])];
  transaction(() => {
    run('DELETE FROM mall_goods_categories WHERE goods = ?', goods);
    addToCategories(goods, chosen);
  });
}

/** The ids of a category and all below it. */
export const categoriesBelow = (category: number) =>
  rows<{ id: number }>(
    `WITH RECURSIVE below(id) AS (
       SELECT ? UNION SELECT mall_categories.id FROM mall_categories JOIN below ON parent = below.id
     ) SELECT id FROM below`,
    category,
  ).map(({ id }) => id);

/**
 * The condition in SQL for goods that are in one of these categories, or in a category below one of them. With the id
 * 0, which `categoryNamed` answers for deleted categories, it finds no goods.
 */
export const inCategoriesSql = (...categories: number[]) =>
  `id IN (SELECT goods FROM mall_goods_categories WHERE category IN (${categories.flatMap(categoriesBelow).join()}))`;

/** The ids of the categories that some goods are in, and of all categories above these. */
export const categoriesOf = ({ id }: { id: number }) =>
  rows<{ id: number }>(
    `WITH RECURSIVE above(id) AS (
       SELECT category FROM mall_goods_categories WHERE goods = ?
       UNION SELECT parent FROM mall_categories JOIN above USING (id) WHERE parent IS NOT NULL
     ) SELECT id FROM above`,
    id,
  ).map(({ id }) => id);

/** The names of the mall's own categories that some goods are in. */
export const categoryNamesOf = (goods: number) =>
  rows<{ name: string }>(
    `SELECT name FROM mall_categories JOIN mall_goods_categories ON id = category
     WHERE goods = ? AND mch = 0 ORDER BY id`,
    goods,
  ).map(({ name }) => name);
