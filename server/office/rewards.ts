import { answerAdmin } from './login';
import { cardKinds } from '../mall/people/card';
import { couponKinds, heldText } from '../mall/people/coupon';
import { cardsToGive, couponsToGive } from '@/resources/office/reward';

answerAdmin(cardsToGive, () => ({
  list: cardKinds().map(({ id, name, picture: pic_url, uses, count }) => ({
    ...{ id, name, pic_url, count, text: `可用${uses}次` },
  })),
}));

// Some coupons are good in one sale alone, and their names don't say so.
answerAdmin(couponsToGive, () => ({
  list: couponKinds().map((coupon) => ({
    ...{ id: coupon.id, name: coupon.name, pic_url: '', count: coupon.count, text: heldText(coupon) },
  })),
}));
