import * as v from 'valibot';
import { categoriesBelow, findGoods, shownGoods } from './goods';
import { answerAll } from '../../base/answer';
import { rows } from '../../base/database';
import { id, list } from '../../base/shapes';
import {
  categoryGoods,
  categoryList,
  pathTo,
  type Category,
  type CategoryGroup,
} from '@/resources/mall/category';

interface CategoryRow {
  id: number;
  parent: number | null;
  name: string;
  picture: string;
}

const PICTURES = '/images/mall/categories';

/** What the mall's operator praises, by the name of the category: the picture and the page that it leads to. */
const adverts: Record<string, [picture: string, route: string, query: Record<string, string>] | undefined> = {
  水果生鲜: ['morning', 'pages/goods/list', { cat_id: '1' }],
  粮油调味: ['hotpot', 'pages/mall-index/mall-index', { page_id: '3' }],
  零食茶饮: ['newyear', 'pages/mall-index/mall-index', { page_id: '1' }],
  厨房好物: ['cooking', 'pages/topic/topic', { id: '6' }],
  绿植花艺: ['flowers', 'pages/topic/topic', { id: '4' }],
};

function advertOf(category: string) {
  const [picture, route, query = {}] = adverts[category] ?? [];
  return {
    advert_pic: picture ? `${PICTURES}/advert-${picture}.png` : '',
    ...{ advert_open_type: 'navigate', advert_url: route ? `/${route}` : '' },
    advert_params: Object.entries(query).map(([key, value]) => ({ key, value })),
  };
}

/** All that is below a category. The wide pictures lie in folders as the categories do. */
function below(all: CategoryRow[], parent: number | null, folder = PICTURES): Category[] {
  return all
    .filter((category) => category.parent === parent)
    .map(({ id, name, picture }) => {
      const wide = `${folder}/${/[^/]+(?=\.png$)/.exec(picture)}`;
      return {
        ...{ id, name, active: false, child: below(all, id, wide) },
        ...{ page_url: `/pages/goods/list?cat_id=${id}`, pic_url: picture, big_pic_url: `${wide}.png` },
        ...advertOf(name),
      };
    });
}

answerAll(categoryList, v.object({ cat_id: id(), select_cat_id: id() }), ({ asked }) => {
  const list = below(rows<CategoryRow>('SELECT * FROM mall_categories ORDER BY id'), null);
  const [first = list[0]] = [asked.select_cat_id, asked.cat_id].flatMap((one) =>
    pathTo(list, one).slice(0, 1),
  );
  if (first) first.active = true;
  return { list };
});

/** As many goods as one answer brings. */
const MOST = 10;

answerAll(
  categoryGoods,
  v.object({ cat_ids: list(id()), cat_id: id(), offset: id() }),
  ({ asked: { cat_ids, cat_id, offset }, user }) => {
    const groups: CategoryGroup[] = [];
    let left = MOST;
    for (const category of cat_ids.slice(Math.max(0, cat_ids.indexOf(cat_id)))) {
      const from = category === cat_id ? Math.max(0, offset) : 0;
      const where = `onShelf = 1 AND category IN (${categoriesBelow(category).join()})`;
      const found = findGoods(`${where} ORDER BY id LIMIT ? OFFSET ?`, left, from);
      if (found.length)
        groups.push({ id: category, goods_list: shownGoods(found, user), offset: from + found.length });
      left -= found.length;
      if (!left) break;
    }
    return { list: groups };
  },
);
