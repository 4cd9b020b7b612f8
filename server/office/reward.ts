import { answerAdmin } from './login';
import { cardKinds } from '../mall/people/card';
import { couponKinds, heldCouponText } from '../mall/people/coupon';
import { cardsToGive, couponsToGive, type GivenReward, type RewardKind } from '@/resources/office/reward';

/**
 * The kinds of cards that buyers can get with the mall's goods; with an `id` only that one. `count` is the number of
 * cards left, or -1 if there is no limit.
 */
const cards = (id?: number) =>
  cardKinds(id).map(({ id, name, picture: pic_url, uses, count }): RewardKind => ({
    id,
    name,
    pic_url,
    count,
    text: `可用${uses}次`,
  }));

/**
 * The kinds of coupons that buyers can get with the mall's goods; with an `id` only that one. The `text` is the
 * discount, "满79减10", as a coupon's name may not tell it.
 */
const coupons = (id?: number) =>
  couponKinds(id).map((coupon): RewardKind => ({
    id: coupon.id,
    name: coupon.name,
    pic_url: '',
    count: coupon.count,
    text: heldCouponText(coupon),
  }));

answerAdmin(cardsToGive, () => ({ list: cards() }));
answerAdmin(couponsToGive, () => ({ list: coupons() }));

/**
 * The rewards that come with some goods: each kind once, with its number (`num`). `ids` has the id of a kind as many
 * times as buyers get it.
 */
const rewardsFor = (ids: number[] = [], findKind: typeof cards) =>
  [...new Set(ids)].flatMap((id) =>
    findKind(id).map((kind): GivenReward => ({ ...kind, num: ids.filter((one) => one === id).length })),
  );
export const cardsGiven = (ids?: number[]) => rewardsFor(ids, cards);
export const couponsGiven = (ids?: number[]) => rewardsFor(ids, coupons);
