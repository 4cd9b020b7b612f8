import * as v from 'valibot';
import { findGoods, shownGoods } from './goods';
import { categoriesOwnedBy, inCategoriesSql, type AdvertLink, type CategoryRow } from './shelves';
import { shopToVisit } from './shops';
import { answerAll } from '../../base/answer';
import { id, list, unread } from '../../base/shapes';
import {
  categoryGoods,
  categoryList,
  layoutFor,
  pathTo,
  shopCategories,
  shopCategoryStyle,
  type Category,
  type CategoryGroup,
} from '@/resources/mall/goods/category';

/** The tree of categories below a parent; null for those at the top. */
const childrenOf = (all: CategoryRow[], parent: number | null): Category[] =>
  all
    .filter((category) => category.parent === parent)
    .map(({ id, mch, name, picture, wide: widePicture, advert: banner, link }) => {
      const page_url = `/pages/goods/list?${mch ? `mch_id=${mch}&` : ''}cat_id=${id}`;
      return {
        id,
        name,
        active: false,
        child: childrenOf(all, id),
        page_url,
        pic_url: picture,
        big_pic_url: widePicture,
        advert_pic: banner,
        advert_open_type: 'navigate',
        advert_url: page_url,
        advert_params: [],
        // Some banners have a link of their own.
        ...(link && (JSON.parse(link) as AdvertLink)),
      };
    });

const treeOf = (mch: number) => childrenOf(categoriesOwnedBy(mch), null);

answerAll(categoryList, v.object({ cat_id: id(), select_cat_id: id() }), ({ asked }) => {
  const list = treeOf(0);
  // The page opens at a top category: the one that contains `select_cat_id`, or else `cat_id`, or else the first one.
  const topCategoryAbove = (id: number) => pathTo(list, id).slice(0, 1);
  const opened = [asked.select_cat_id, asked.cat_id].flatMap(topCategoryAbove)[0] ?? list[0];
  if (opened) opened.active = true;
  return { list };
});

/** The maximum number of goods in one answer. */
const MAX_GOODS = 10;

// Answers goods of the categories `cat_ids`, one category after the other. Begins in the category `cat_id`, and leaves
// out its first `offset` goods, which the page already has. If `cat_id` isn't in the list, begins in the first
// category.
answerAll(
  categoryGoods,
  v.object({ cat_ids: list(id()), cat_id: id(), offset: id() }),
  ({ asked: { cat_ids, cat_id, offset }, user }) => {
    const groups: CategoryGroup[] = [];
    let remaining = MAX_GOODS;
    for (const category of cat_ids.slice(Math.max(0, cat_ids.indexOf(cat_id)))) {
      const firstIndex = category === cat_id ? Math.max(0, offset) : 0;
      const where = `onShelf = 1 AND ${inCategoriesSql(category)}`;
      const found = findGoods(`${where} ORDER BY id LIMIT ? OFFSET ?`, remaining, firstIndex);
      if (found.length)
        groups.push({ id: category, goods_list: shownGoods(found, user), offset: firstIndex + found.length });
      remaining -= found.length;
      if (!remaining) break;
    }
    return { list: groups };
  },
);

// The layout that a merchant's shop has chosen, or else the one that suits its categories. `shopToVisit` refuses closed
// shops.
answerAll(shopCategoryStyle, v.object({ mch_id: id() }), ({ asked: { mch_id } }) => ({
  setting: { cat_style: shopToVisit(mch_id).cat_style || layoutFor(treeOf(mch_id)) },
}));
// With the `user`, `shopToVisit` also counts the visit.
answerAll(shopCategories, v.object({ mch_id: id(), cat_id: unread }), ({ asked, user }) => ({
  list: treeOf(shopToVisit(asked.mch_id, user).mch_id),
}));
