import * as v from 'valibot';
import { pointsOrdersOf, whyNotSpend } from './integralMall';
import { categoryNamed } from '../goods/shelves';
import { couponRecord, giveCoupon } from '../people/coupon';
import { couponsForPoints } from '../seeds/integralMall';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, table, transaction } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { addPaymentCheck, mallPoints, newPayment, onPaid } from '../../base/payments';
import { id, paging, whole } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import { centsOf, centsText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  exchangeCoupon,
  pointsCoupon,
  pointsCoupons,
  pointsExchanges,
  type CouponExchange,
} from '@/resources/mall/plugins/integralMallIndex';

/**
 * The coupons of the mall's points shop (积分商城), which users buy with points, and the list of all that a user has got
 * there: coupons and goods.
 */

/** A coupon that the points shop sells. */
interface Offer {
  id: number;
  /** The id of the kind of coupon. */
  coupon: number;
  points: number;
  /** In cents, on top of the points. */
  price: number;
}

/** A coupon that an account has bought with points. */
interface Exchange extends Omit<Offer, 'id'> {
  account: number;
}

table(
  `CREATE TABLE mall_points_coupons (
    id INTEGER PRIMARY KEY, coupon INTEGER NOT NULL REFERENCES mall_coupons, points INTEGER NOT NULL,
    price INTEGER NOT NULL
  );
  CREATE TABLE mall_points_exchanges (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
    coupon INTEGER NOT NULL REFERENCES mall_coupons, points INTEGER NOT NULL, price INTEGER NOT NULL, at TEXT NOT NULL
  );
  CREATE INDEX mall_points_exchanges_of ON mall_points_exchanges (account, at);`,
  () => {
    const account = accountByPhone(demo.resident)!.id;
    for (const { name, off, isRate, least, category, had, ...cost } of couponsForPoints) {
      const coupon = insert('mall_coupons', {
        name,
        // "1": reduces the price to `off` tenths (8.5: to 85%). "2": takes `off` cents off; the seeds have yuan.
        type: isRate ? '1' : '2',
        off: isRate ? off : off * 100,
        least: least * 100,
        // The most that a coupon of type "1" takes off.
        most: isRate ? 50_00 : 0,
        category: category ? categoryNamed(category) : null,
      });
      const offer = { coupon, points: cost.points, price: centsOf(cost.price ?? 0) };
      insert('mall_points_coupons', offer);
      // The demo resident has bought some coupons `had` days ago, with points that they were given before.
      if (!had) continue;
      mallPoints.change(account, offer.points, '购物赠送', '', daysAgo(had + 6));
      exchange({ account, ...offer }, -had);
    }
  },
);

/**
 * Takes the points and gives the coupon, as if it were `days` from now: below 0 for exchanges of the past in the seeds.
 * Runs in the caller's transaction.
 */
function exchange({ account, coupon, points, price }: Exchange, days = 0) {
  const at = timeChange(Date.now() + days * DAY);
  const cause = `points ${insert('mall_points_exchanges', { account, coupon, points, price, at })}`;
  mallPoints.change(account, -points, '兑换优惠券', cause, at);
  giveCoupon(account, coupon, days, cause);
}

function offerOf(id: number) {
  const offer = row<Offer>('SELECT * FROM mall_points_coupons WHERE id = ?', id);
  if (!offer) throw new Refusal('该优惠券已不能兑换', 404);
  return offer;
}

const shownOffer = ({ id, coupon, points, price }: Offer, user?: AccountRow) => ({
  id,
  integral_num: points,
  price: centsText(price),
  coupon: couponRecord(coupon, user),
});

answerAll(pointsCoupons, ({ user }) => ({
  list: rows<Offer>('SELECT * FROM mall_points_coupons ORDER BY id').map((offer) => shownOffer(offer, user)),
}));
answerAll(pointsCoupon, v.object({ id: id() }), ({ asked, user }) => ({
  detail: shownOffer(offerOf(asked.id), user),
}));

function requirePoints(account: number, points: number) {
  const reason = whyNotSpend(account, points);
  if (reason) throw new Refusal(reason);
}

/** The kind of the payments for coupons that also cost money. */
const PAYMENT_KIND = 'points coupon';

answer(exchangeCoupon, v.object({ id: id() }), ({ asked, user }) => {
  const { coupon, points, price } = offerOf(asked.id);
  requirePoints(user.id, points);
  if (price)
    return newPayment({
      account: user.id,
      kind: PAYMENT_KIND,
      title: '兑换优惠券',
      amount: price,
      // Once the user has paid, this number of points is taken, even if the offer has changed meanwhile.
      reference: JSON.stringify({ coupon, points }),
    });
  transaction(() => exchange({ account: user.id, coupon, points, price }));
  // No payment is needed.
  return { id: 0 };
});

/** The offer for which a payment was opened. */
const offerIn = (reference: string) => JSON.parse(reference) as Pick<Offer, 'coupon' | 'points'>;
addPaymentCheck(PAYMENT_KIND, ({ account, reference }) => requirePoints(account, offerIn(reference).points));
onPaid(PAYMENT_KIND, ({ account, reference, amount }) =>
  exchange({ account, ...offerIn(reference), price: amount }),
);

answer(
  pointsExchanges,
  v.object({ type: whole('没有这类兑换', 0, 1), ...paging }),
  ({ asked: { type, page, size }, user }) => {
    // `type` 0: exchanges for coupons. 1: for goods.
    if (type) return pointsOrdersOf(user.id, { page, size });
    const { list, pagination } = mallPageOfRows<Offer & { at: string }>(
      { page, size },
      'SELECT * FROM mall_points_exchanges WHERE account = ? ORDER BY at DESC, id DESC',
      user.id,
    );
    return {
      list: list.map((one): CouponExchange => ({
        id: one.id,
        created_at: one.at,
        integralCoupon: shownOffer(one, user),
      })),
      pagination,
    };
  },
);
