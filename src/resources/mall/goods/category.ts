import { mall } from '../../base/call';
import type { MallGoods } from './goods';

export interface Category {
  id: number;
  name: string;
  /** Where somebody begins. */
  active: boolean;
  child: Category[];
  /** The page with its goods. */
  page_url: string;
  pic_url: string;
  /** Wide, with the name in it. */
  big_pic_url: string;
  /** Stands above what the category holds, and is a link; empty without one. */
  advert_pic: string;
  advert_open_type: string;
  advert_params: { key: string; value: string }[] | string;
  advert_url: string;
}

/** The way down to a category, from the first level on; empty when it isn't there. */
export function pathTo(list: Category[], id: number): Category[] {
  for (const category of list) {
    if (category.id === id) return [category];
    const below = pathTo(category.child, id);
    if (below.length) return [category, ...below];
  }
  return [];
}

/** The categories at the lower end, in which the goods stand. */
export const lowest = (category: Category): Category[] =>
  category.child.length ? category.child.flatMap(lowest) : [category];

const levelsOf = (list: Category[]): number => Math.max(0, ...list.map(({ child }) => 1 + levelsOf(child)));

/** The layout that shows each level with its pictures. */
export const layoutFor = (list: Category[]) => ['3', '3', '4'][levelsOf(list)] ?? '7';

export const categoryList = mall<{ cat_id: string; select_cat_id: string }, { list: Category[] }>(
  'default.cat_list',
  { method: 'GET' },
);

/** Some goods of a category, and where the next ones begin. */
export interface CategoryGroup {
  id: number;
  goods_list: MallGoods[];
  offset: number;
}

/** Goes on at `offset` of `cat_id`, then with the next of `cat_ids`, which is a JSON text. An empty list is the end. */
export const categoryGoods = mall<
  { cat_ids: string; cat_id: number; offset: number },
  { list: CategoryGroup[] }
>('default.cat_goods', { method: 'GET' });

/** How a merchant's store lays out its categories: a number as text. */
export const shopCategoryStyle = mall<{ mch_id: string }, { setting: { cat_style: string } }>(
  'mch.cat_style',
  { method: 'GET' },
);

export const shopCategories = mall<{ mch_id: string; cat_id: 0 }, { list: Category[] }>('mch.cats_list', {
  method: 'GET',
});
