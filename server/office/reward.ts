import { answerAdmin } from './login';
import { cardKinds } from '../mall/people/card';
import { couponKinds, heldCouponText } from '../mall/people/coupon';
import { cardsToGive, couponsToGive, type GivenReward, type RewardKind } from '@/resources/office/reward';

/** The cards that the mall can give together with goods; `id` selects one of them. */
const cards = (id?: number) =>
  cardKinds(id).map(({ id, name, picture: pic_url, uses, count }): RewardKind => ({
    id,
    name,
    pic_url,
    count,
    text: `可用${uses}次`,
  }));

// The text tells for which sale a coupon is valid, as its name may not.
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

/** The rewards that come with goods. `ids` has an id as many times as that reward is given. */
const given = (ids: number[] = [], kinds: typeof cards) =>
  [...new Set(ids)].flatMap((id) =>
    kinds(id).map((kind): GivenReward => ({ ...kind, num: ids.filter((one) => one === id).length })),
  );
export const cardsGiven = (ids?: number[]) => given(ids, cards);
export const couponsGiven = (ids?: number[]) => given(ids, coupons);
