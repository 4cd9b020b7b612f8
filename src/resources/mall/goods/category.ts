import { mall } from '../../base/call';
import type { MallGoods } from './goods';

/** A category of goods, with the categories below it in `child`. */
export interface Category {
  id: number;
  name: string;
  /** Whether this category is selected at first. */
  active: boolean;
  child: Category[];
  /** The page with its goods. */
  page_url: string;
  pic_url: string;
  /** A wide picture that includes the name. */
  big_pic_url: string;
  /** A banner above the category's goods, with a link; empty if there is none. */
  advert_pic: string;
  /** The way to open the link's page, such as "navigate". */
  advert_open_type: string;
  /** The parameters of the link's page; some servers send the list as JSON text. */
  advert_params: { key: string; value: string }[] | string;
  advert_url: string;
}

/** The path to a category, from the first level down; empty if it doesn't exist. */
export function pathTo(list: Category[], id: number): Category[] {
  for (const category of list) {
    if (category.id === id) return [category];
    const below = pathTo(category.child, id);
    if (below.length) return [category, ...below];
  }
  return [];
}

/** The lowest categories below this one: only they contain goods. */
export const lowestCategories = (category: Category): Category[] =>
  category.child.length ? category.child.flatMap(lowestCategories) : [category];

const levelsOf = (list: Category[]): number => Math.max(0, ...list.map(({ child }) => 1 + levelsOf(child)));

/**
 * The layout of the page with these categories, as one of the mall's `cat_style` codes: "3" for categories
 * of one level, "4" for two, "7" for three.
 */
export const layoutFor = (list: Category[]) => ['3', '3', '4'][levelsOf(list)] ?? '7';

/**
 * All categories of the mall. One top category is marked as `active`: the one that contains `select_cat_id`, or else
 * `cat_id`, or else the first one. The page `pages/cats/cats` explains both ids.
 */
export const categoryList = mall<{ cat_id: string; select_cat_id: string }, { list: Category[] }>(
  'default.cat_list',
  { method: 'GET' },
);

/** Some goods of a category; `offset` is the position from which the next goods are loaded. */
export interface CategoryGroup {
  id: number;
  goods_list: MallGoods[];
  offset: number;
}

/**
 * Goods from position `offset` of the category `cat_id` on, and then of the next ones in `cat_ids`, a JSON text. After
 * the last goods the list is empty.
 */
export const categoryGoods = mall<
  { cat_ids: string; cat_id: number; offset: number },
  { list: CategoryGroup[] }
>('default.cat_goods', { method: 'GET' });

/**
 * The layout of the page with a merchant's categories, by one of the mall's `cat_style` codes, "1" to "11". The widget
 * `category-layout` explains them.
 */
export const shopCategoryStyle = mall<{ mch_id: string }, { setting: { cat_style: string } }>(
  'mch.cat_style',
  { method: 'GET' },
);

/** All categories of a merchant's shop. */
export const shopCategories = mall<{ mch_id: string; cat_id: 0 }, { list: Category[] }>('mch.cats_list', {
  method: 'GET',
});
