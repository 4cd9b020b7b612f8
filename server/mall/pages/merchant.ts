import * as v from 'valibot';
import '../../community/neighbourSeeds';
import { goodsOf, shownGoods } from '../goods/goods';
import { goodsPageOf } from './goodsPage';
import { goodsFilter, searchGoods } from './search';
import { shopToVisit } from '../goods/shops';
import { storesNear } from '../goods/store';
import { sell } from '../orders/checkout';
import { storeProfileOf } from './storePage';
import { drawPosters } from '../posters/poster';
import { aboutLookOf } from '../seeds/storeAbout';
import { answerAll, Refusal } from '../../base/answer';
import { row, run, table } from '../../base/database';
import { id, sizedPaging, text, unread } from '../../base/shapes';
import { kilometres, readPosition } from '../../town/places';
import { distanceText } from '@/resources/base/distance';
import {
  merchantAbout,
  merchantDetail,
  merchantGoods,
  merchantGoodsDetail,
  type MerchantSetting,
} from '@/resources/mall/pages/merchant';

// Answers the calls for the pages of a merchant's shop: its contacts, its goods, and the text about it.

// Has some of the made-up neighbours, the accounts without a phone number, follow each merchant's shop.
table('', () => {
  run(
    `INSERT OR IGNORE INTO mall_shop_favourites
     SELECT accounts.id, mall_shops.id, ? FROM accounts JOIN mall_shops ON mall_shops.id > 0
     WHERE phone IS NULL AND (accounts.id * 7 + mall_shops.id * 5) % 11 < 7`,
    Date.now(),
  );
});

/** Refuses goods that don't belong to the shop `mch`, and all goods of a closed shop (`shopToVisit`). */
function checkGoods(goods: number, mch: number) {
  shopToVisit(mch);
  if (goodsOf(goods).mch !== mch) throw new Refusal('商品不存在', 404);
}

/** The numbers of a shop's goods on sale, of pieces sold, and of followers. */
const countsOf = (mch: number) =>
  row<{ goods_count: number; order_goods_count: number; favorite_count: number }>(
    `SELECT coalesce(sum(onShelf), 0) AS goods_count, coalesce(sum(sold), 0) AS order_goods_count,
       (SELECT count(*) FROM mall_shop_favourites WHERE mch = ?1) AS favorite_count
     FROM mall_goods WHERE mch = ?1`,
    mch,
  )!;

/** The distance to a place: "300m"; undefined if the user's position is unknown. */
function distanceTo(place: { latitude: string; longitude: string }, from: ReturnType<typeof readPosition>) {
  const position = readPosition(place);
  return from && position && distanceText(kilometres(from, position) * 1000);
}

answerAll(merchantDetail, v.object({ id: id(), latitude: text(), longitude: text() }), ({ asked, user }) => {
  // With the user, this also counts the visit.
  const shop = shopToVisit(asked.id, user);
  const { is_favorite, service_mobile, web_service_url, description, ...profile } = storeProfileOf(
    shop,
    user,
  );
  // Without a position, the stores come in a fixed order.
  const [firstStore] = storesNear(undefined, shop.mch_id);
  // The shop's address and contacts, with the pictures of this store.
  const store = { ...profile, pic_url: firstStore?.pic_url ?? [] };
  // How customers reach the shop: 1 by a chat on the web, 2 by phone, 0 not at all.
  const service_type: MerchantSetting['service_type'] = web_service_url ? 1 : service_mobile ? 2 : 0;
  return {
    detail: {
      id: shop.mch_id,
      name: shop.name,
      description,
      mobile: store.mobile,
      store,
      ...countsOf(shop.mch_id),
      is_favorite,
      distance: distanceTo(store, readPosition(asked)),
    },
    mchSetting: { service_type, web_service_url, web_service_pic: '' },
  };
});

const ofShop = v.object({ id: id(), mch_id: id() });
answerAll(merchantGoodsDetail, ofShop, ({ asked: { id, mch_id }, user }) => {
  checkGoods(id, mch_id);
  return { detail: goodsPageOf(id, user) };
});

/** The `sort` for the newest goods first. The app asks for no other order here, so its fields for that aren't read. */
const NEWEST = 2;
const goodsQuery = {
  ...sizedPaging,
  mch_id: id(),
  cat_id: id(),
  sort: unread,
  sort_type: unread,
  mch_status: unread,
};
answerAll(merchantGoods, v.object(goodsQuery), ({ asked, user }) => {
  const { mch_id } = shopToVisit(asked.mch_id, user);
  // `goodsFilter` adds the filters that this call doesn't have, as empty ones.
  const { list, pagination } = searchGoods({ ...v.parse(goodsFilter, asked), mch_id, sort: NEWEST });
  return { list: shownGoods(list, user), pagination };
});

answerAll(merchantAbout, v.object({ mch_id: id() }), ({ asked, user }) => {
  const shop = shopToVisit(asked.mch_id, user);
  return { ...aboutLookOf(shop.mch_id), mch: storeProfileOf(shop, user) };
});

// Merchants' goods have calls of their own for orders and posters, named "mch". They are no sale: the rules and prices
// are those of ordinary goods, whose sign is empty.
sell('mch', '');
drawPosters('mch', {
  sign: '',
  // The calls also have the shop's id, which `find` gets as `mch`.
  keys: ['mch_id'],
  find(goods, mch = 0) {
    checkGoods(goods, mch);
    // Nothing differs from the usual poster.
    return {};
  },
});
