import * as v from 'valibot';
import { unusedCouponsOf, couponForCheckout } from '../people/coupon';
import { goodsOf } from '../goods/goods';
import { signFor } from './checkout';
import { priceWith } from './checkoutForm';
import { costsOf, linesFor, recordOrJson, refuseLines, shopForm } from './checkoutLines';
import { mallPlace, shopOf } from '../goods/shops';
import { storesNear, storesWith } from '../goods/store';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll } from '../../base/answer';
import { id, maybe, text } from '../../base/shapes';
import { saleOf } from '../sale';
import { readPosition } from '../../town/places';
import { deliveryRange } from '../people/riderRange';
import { callsOf, deliveryConfig, pickupStores, usableCoupons } from '@/resources/mall/orders/checkout';

// What a buyer can choose from at the checkout: coupons, and stores for pickup; and the area in which riders deliver.

/**
 * `form_data` is one shop's part of the order form, as a record or as JSON text. `is_cant_use_list` 1 asks for the
 * coupons that can't be used.
 */
const couponQuery = v.object({ form_data: recordOrJson(shopForm), is_cant_use_list: id(), sign: text() });
type CouponQuery = v.InferOutput<typeof couponQuery>;
/**
 * The user's coupons that lower the price of one shop's part of an order, the largest discount first; or all others,
 * with `is_cant_use_list`. `sign` is the sale whose rules apply, which can differ from the one in the query.
 */
const couponsFor = (user: AccountRow, { form_data: entry, is_cant_use_list }: CouponQuery, sign: string) => {
  const sold = { user, entry, lines: linesFor(user, entry, sign) };
  // Refuses the request if some of the goods can't be bought.
  refuseLines(sold);
  const costs = costsOf(sold);
  const coupons = unusedCouponsOf(user.id).map((coupon) => ({
    coupon,
    discount: priceWith(sold, costs, coupon).coupon,
  }));
  const found = is_cant_use_list
    ? coupons.filter(({ discount }) => discount <= 0)
    : coupons.filter(({ discount }) => discount > 0);
  return {
    list: found
      .sort((one, other) => other.discount - one.discount)
      .map(({ coupon }) => couponForCheckout(coupon)),
  };
};
answer(usableCoupons, couponQuery, ({ asked, user }) => {
  // The sale whose rules apply: merchants' goods, for example, are ordered as "mch", and sold as ordinary goods.
  const sign = signFor(asked.sign);
  // In some sales, the rules of yet another sale decide on the coupons (`soldAs`).
  return couponsFor(user, asked, saleOf(sign).soldAs?.(asked.form_data) ?? sign);
});
/** Answers a sale's own call for the usable coupons; most sales use the common one. No such sale has a `soldAs`. */
export const offerCoupons = (sale: string) =>
  answer(callsOf(sale).coupons, couponQuery, ({ asked, user }) => couponsFor(user, asked, signFor(sale)));

const storeSearch = v.object({
  goods_id: id(),
  /** The ids of the possible stores, separated by commas; empty for all stores that have the goods. */
  store_ids: maybe(text()),
  latitude: text(),
  longitude: text(),
  keyword: maybe(text()),
});
answerAll(pickupStores, storeSearch, ({ asked: { goods_id, store_ids, keyword, ...position } }) => {
  const from = readPosition(position);
  const possibleIds = store_ids.split(',').map(Number);
  const stores = store_ids
    ? storesNear(from).filter(({ id }) => possibleIds.includes(id))
    : storesWith([goodsOf(goods_id)], from);
  return { list: stores.filter(({ name, address }) => `${name} ${address}`.includes(keyword)) };
});

answerAll(deliveryConfig, () => ({
  config: {
    range: deliveryRange.map(({ latitude: lat, longitude: lng }) => ({ lat, lng })),
    address: mallPlace,
    contact_way: shopOf(0).face.service_mobile,
  },
}));
