import * as v from 'valibot';
import { cardOffer } from '../people/card';
import { rewardCoupon, couponsFor } from '../people/coupon';
import { isFavourite } from '../people/favourite';
import { leaveFootprint } from '../people/foot';
import { richText } from '../goods/description';
import { goodsOf, goodsToPick, type PageText, type CompleteGoods, type SaleContext } from '../goods/goods';
import { freeDeliveryReason, goodsPageFields } from '../plugins';
import { awardOf } from '../people/rewards';
import { isSale, saleOf } from '../sale';
import { waysText } from '../goods/shops';
import { noteVisit } from '../goods/visits';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, Refusal } from '../../base/answer';
import { id, maybe, text, unread } from '../../base/shapes';
import { goodsDetail, type GoodsDetail } from '@/resources/mall/goods/goods';
import { withoutCents } from '@/resources/mall/goods/price';
import type { Sign } from '@/resources/mall/sale';

/**
 * The data of a goods page for a user or a visitor; notes the user's visit. `within` is the sale whose page it is: only
 * discounts and coupons that apply in the sale are shown.
 */
export function goodsPageOf(
  id: number,
  user?: AccountRow,
  within: SaleContext = { sign: '' },
): CompleteGoods<GoodsDetail> {
  const { sign } = within;
  const goods = goodsOf(id);
  // Some goods have no goods page, such as the paid member card: they are ordered on a page of their plugin.
  if (goods.page === '{}') throw new Refusal('商品不存在', 404);
  // Adds the goods to the user's history, and the user to the shop's visitors. Deleted goods (`gone`) still have a
  // page, as orders link to it.
  if (user && !goods.gone) {
    leaveFootprint(user, goods.id, sign as Sign | '');
    noteVisit(goods.mch, user);
  }
  const { limit, detail, ...page } = JSON.parse(goods.page) as PageText;
  const { integral = 0, balance = 0, coupons = [], cards = [] } = awardOf(goods.id);
  return {
    ...page,
    detail: richText(detail),
    // The delivery in words. `limit` is the shop's remark on it, such as "冷冻食品，不走快递".
    goods_marketing: { limit, ...waysText(goods, user && freeDeliveryReason(user, [goods])) },
    goods_marketing_award: {
      integral: integral ? String(integral) : '',
      balance: balance ? withoutCents(balance / 100) : '',
      coupon: coupons.map((id) => rewardCoupon(id).name),
      card: cards.map((id) => cardOffer(id).name),
    },
    ...goodsToPick(goods, user, within),
    // The fields that plugins add, such as a coming sale.
    ...goodsPageFields(goods, sign),
    // 1: shows the number of pieces sold.
    is_sales: 1,
    favorite: isFavourite(goods.id, user),
    goods_coupon_center: saleOf(sign).allowedDiscounts.coupon ? couponsFor(goods, user, sign) : [],
    app_share_title: '',
    app_share_pic: '',
    is_video_number: goods.video ? 1 : 0,
  };
}

answerAll(
  goodsDetail,
  v.object({ id: id(), plugin: unread, sign: maybe(text()) }),
  ({ asked: { id, sign }, user }) => ({
    // The page of an unknown sale shows ordinary goods.
    goods: goodsPageOf(id, user, { sign: isSale(sign) ? sign : '' }),
  }),
);
