import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import type { Category } from '@/resources/mall/goods/category';

/** A category of the mall, or of one of its shops. */
export interface CategoryRow {
  id: number;
  /** Whose it is; 0 stands for the mall itself. */
  mch: number;
  parent: number | null;
  name: string;
  /** Smaller ones stand first. */
  sort: number;
  picture: string;
  /** The same where there is room, with the name in it. */
  wide: string;
  /** Stands above what it holds; empty without one. */
  advert: string;
  /** An `AdvertLink` as JSON; empty where it leads to the category's own goods. */
  link: string;
  /** 0: no goods can be put into it. */
  status: 0 | 1;
  /** 0: shoppers don't see it. */
  is_show: 0 | 1;
}

export type AdvertLink = Pick<Category, 'advert_url' | 'advert_open_type' | 'advert_params'>;

// Goods stand in as many categories as one would look for them in, of the mall and of their shop. Pages and sales that
// were planned with a category know it by `first_name`, whatever it is called now.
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

/** Those of a shop, or with 0 of the mall, that are switched on; one that isn't takes along what is below it. */
const switchedOn = (mch: number, by: 'is_show' | 'status') =>
  rows<CategoryRow>(
    `WITH RECURSIVE found(id) AS (
       SELECT id FROM mall_categories WHERE mch = ? AND parent IS NULL AND ${by} = 1
       UNION SELECT mall_categories.id FROM mall_categories JOIN found ON parent = found.id WHERE ${by} = 1
     ) SELECT mall_categories.* FROM mall_categories JOIN found USING (id) ORDER BY sort, id`,
    mch,
  );

/** The categories that shoppers see. */
export const categoriesOwnedBy = (mch: number) => switchedOn(mch, 'is_show');

/** A category of the mall, or one of a shop, by its first name; 0 once it has been deleted. */
export const categoryNamed = (name: string, mch = 0) =>
  row<{ id: number }>(
    'SELECT id FROM mall_categories WHERE mch = ? AND first_name = ? ORDER BY id',
    mch,
    name,
  )?.id ?? 0;

export function shelve(goods: number, categories: number[]) {
  for (const category of new Set(categories)) insert('mall_goods_categories', { category, goods });
}

/**
 * Puts some goods into these categories of the mall and of their shop, and out of all others. Where they stand already
 * they can stay, also when nothing else comes in any more.
 */
export function placeIn(goods: number, categories: { mall: number[]; own: number[] }, mch: number) {
  const before = rows<{ id: number; mch: number }>(
    'SELECT id, mch FROM mall_categories JOIN mall_goods_categories ON id = category WHERE goods = ?',
    goods,
  );
  const check = (chosen: number[], of: number) => {
    const free = new Set(
      [...switchedOn(of, 'status'), ...before.filter((one) => one.mch === of)].map(({ id }) => id),
    );
    if (chosen.some((id) => !free.has(id))) throw new Refusal('所选的分类已停用或删除，请重新选择');
    return chosen;
  };
  const chosen = [...check(categories.mall, 0), ...(mch ? check(categories.own, mch) : [])];
  transaction(() => {
    run('DELETE FROM mall_goods_categories WHERE goods = ?', goods);
    shelve(goods, chosen);
  });
}

/** A category with all that is below it. */
export const categoriesBelow = (category: number) =>
  rows<{ id: number }>(
    `WITH RECURSIVE below(id) AS (
       SELECT ? UNION SELECT mall_categories.id FROM mall_categories JOIN below ON parent = below.id
     ) SELECT id FROM below`,
    category,
  ).map(({ id }) => id);

/** The condition for goods that stand in one of some categories, or below. */
export const standIn = (...categories: number[]) =>
  `id IN (SELECT goods FROM mall_goods_categories WHERE category IN (${categories.flatMap(categoriesBelow).join()}))`;

/** The categories that some goods stand in, and those above. */
export const categoriesOf = ({ id }: { id: number }) =>
  rows<{ id: number }>(
    `WITH RECURSIVE above(id) AS (
       SELECT category FROM mall_goods_categories WHERE goods = ?
       UNION SELECT parent FROM mall_categories JOIN above USING (id) WHERE parent IS NOT NULL
     ) SELECT id FROM above`,
    id,
  ).map(({ id }) => id);

/** What the mall calls them. */
export const namesOf = (goods: number) =>
  rows<{ name: string }>(
    `SELECT name FROM mall_categories JOIN mall_goods_categories ON id = category
     WHERE goods = ? AND mch = 0 ORDER BY id`,
    goods,
  ).map(({ name }) => name);
