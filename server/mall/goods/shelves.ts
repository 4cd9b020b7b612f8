import { insert, row, rows, table } from '../../base/database';

/** A category of the mall, or of one of its shops. */
export interface CategoryRow {
  id: number;
  /** Whose it is; 0 stands for the mall itself. */
  mch: number;
  parent: number | null;
  name: string;
  picture: string;
  /** The same where there is room, with the name in it. */
  wide: string;
  /** Stands above what it holds; empty without one. */
  advert: string;
  /** The page that it leads to; without one it is that of the category's goods. */
  link: string;
}

// Goods stand in as many categories as one would look for them in, of the mall and of their shop.
table(
  `CREATE TABLE mall_categories (
    id INTEGER PRIMARY KEY, mch INTEGER NOT NULL, parent INTEGER REFERENCES mall_categories, name TEXT NOT NULL,
    picture TEXT NOT NULL, wide TEXT NOT NULL, advert TEXT NOT NULL, link TEXT NOT NULL
  );
  CREATE INDEX mall_categories_of ON mall_categories (parent);
  CREATE INDEX mall_categories_owned ON mall_categories (mch, parent);
  CREATE TABLE mall_goods_categories (
    category INTEGER NOT NULL REFERENCES mall_categories, goods INTEGER NOT NULL REFERENCES mall_goods,
    PRIMARY KEY (category, goods)
  ) WITHOUT ROWID;
  CREATE INDEX mall_goods_categories_of ON mall_goods_categories (goods);`,
);

export const categoriesOwnedBy = (mch: number) =>
  rows<CategoryRow>('SELECT * FROM mall_categories WHERE mch = ? ORDER BY id', mch);

/** A category of the mall by its name, or one of a shop. */
export const categoryNamed = (name: string, mch = 0) =>
  row<{ id: number }>('SELECT id FROM mall_categories WHERE mch = ? AND name = ? ORDER BY id', mch, name)!.id;

export function shelve(goods: number, categories: number[]) {
  for (const category of new Set(categories)) insert('mall_goods_categories', { category, goods });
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
