/*
 * Answers the request for one goods page, joining the shop's own texts with the reward, the
 * coupons, and the kinds and prices for this user. `goodsOf` comes first: it refuses an unknown id
 * before a footprint is left, but still finds deleted goods.
 */
import * as v from 'valibot';
import { cardOffer } from '../people/card';
import { couponGiven, couponsFor } from '../people/coupon';
import { isFavourite } from '../people/favourite';
import { leaveFootprint } from '../people/foot';
import { goodsOf, goodsToPick, type PageText } from './goods';
import { saidOf } from '../plugins';
import { awardOf } from '../people/rewards';
import { waysText } from './shops';
import { answerAll } from '../../base/answer';
import { id } from '../../base/shapes';
import { goodsDetail } from '@/resources/mall/goods';
import { short } from '@/resources/mall/price';

answerAll(goodsDetail, v.object({ id: id() }), ({ asked, user }) => {
  const goods = goodsOf(asked.id);
  if (user) leaveFootprint(user, goods.id, '');
  // `limit` is split off because the answer carries it within `goods_marketing`. The other texts
  // are spread first, so fields of the same name from `goodsToPick` or `saidOf` replace them.
  const { limit, ...page } = JSON.parse(goods.page) as PageText;
  // Points or a balance of 0 become empty texts. The balance is in cents: 1250 reaches `short` as
  // 12.5.
  const { integral = 0, balance = 0, coupons = [], cards = [] } = awardOf(goods.id);
  return {
    goods: {
      ...page,
      goods_marketing: { limit, ...waysText(goods) },
      goods_marketing_award: {
        ...{ integral: integral ? String(integral) : '', balance: balance ? short(balance / 100) : '' },
        ...{ coupon: coupons.map((id) => couponGiven(id).name), card: cards.map((id) => cardOffer(id).name) },
      },
      ...goodsToPick(goods, user),
      ...saidOf(goods),
      is_sales: 1 as const,
      favorite: isFavourite(goods.id, user),
      goods_coupon_center: couponsFor(goods, user),
      ...{ app_share_title: '', app_share_pic: '' },
    },
  };
});
