import * as v from 'valibot';
import { isFollowed } from '../people/favourite';
import { findGoods, shownGoods } from '../goods/goods';
import { categoriesOwnedBy, inCategoriesSql } from '../goods/shelves';
import { IN_STOCK_SQL, shopToVisit, type Shop } from '../goods/shops';
import { storesNear } from '../goods/store';
import { firstPage, storePages } from '../seeds/storePages';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll } from '../../base/answer';
import { id } from '../../base/shapes';
import { hoursText } from '@/resources/mall/pages/shop';
import { storeBar, storePage, type StoreProfile } from '@/resources/mall/pages/storePage';
import type { GoodsModule } from '@/resources/mall/pages/template';

/** The profile of a shop, for the pages about it. `face` is how the shop describes itself. */
export function storeProfileOf({ mch_id, name, face, opening }: Shop, user?: AccountRow): StoreProfile {
  // The address is that of the shop's first store. Without a position (`undefined`) stores aren't sorted by distance.
  const [store] = storesNear(undefined, mch_id);
  const { address = '', latitude = '', longitude = '', mobile = '' } = store ?? {};
  return {
    mch_id,
    name,
    ...face,
    place: face.place || address, // the everyday name of the location
    address,
    latitude,
    longitude,
    mobile: face.service_mobile || mobile,
    hours: hoursText(opening.hours),
    is_favorite: isFollowed(mch_id, user) ? 1 : 0,
  };
}

/** Finds a shop's own goods, for its home page. */
export interface Shelves {
  /** The best-selling goods, at most `most`. */
  best(most: number): Pick<GoodsModule, 'list'>;
  /** The best-selling goods of all categories, under the title `bestTitle`, followed by those of each category. */
  sorted(bestTitle: string): Pick<GoodsModule, 'list' | 'showCat' | 'catList'>;
}

function shelvesOf(shop: number, user?: AccountRow): Shelves {
  const bestOf = (where: string, most: number) =>
    shownGoods(
      findGoods(`${IN_STOCK_SQL} AND mch = ? AND ${where} ORDER BY sold DESC, id LIMIT ?`, shop, most),
      user,
    );
  return {
    best: (most) => ({ list: bestOf('TRUE', most) }),
    sorted(bestTitle) {
      // The shop's categories of the first level become tabs, if they have goods.
      const list = bestOf('TRUE', 10);
      const catList = categoriesOwnedBy(shop)
        .filter(({ parent }) => parent === null)
        .map(({ id, name }) => ({ menuName: name, goodsList: bestOf(inCategoriesSql(id), 10) }))
        .filter(({ goodsList }) => goodsList.length);
      return { list, showCat: true, catList: [{ menuName: bestTitle, goodsList: list }, ...catList] };
    },
  };
}

/** The design of a shop's home page and tab bar; new shops all have the same (`firstPage`). */
const designOf = (shop: number) => storePages[shop] ?? firstPage;

answerAll(storePage, v.object({ mch_id: id() }), ({ asked, user }) => {
  // Refuses a closed shop, and counts the user's visit.
  const shop = shopToVisit(asked.mch_id, user);
  const profile = storeProfileOf(shop, user);
  return { data: designOf(shop.mch_id).parts(shelvesOf(shop.mch_id, user), profile), mch: profile };
});

// Only `storePage` counts visits: this call doesn't pass the user on.
answerAll(storeBar, v.object({ mch_id: id() }), ({ asked }) => ({
  navbar: designOf(shopToVisit(asked.mch_id).mch_id).bar,
}));
