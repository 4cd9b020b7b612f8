import * as v from 'valibot';
import { couponsOf, couponForCheckout } from '../people/coupon';
import { goodsOf } from '../goods/goods';
import { signFor } from './checkout';
import { priceWith } from './checkoutForm';
import { costsOf, linesFor, record, refuseLines, shopForm } from './checkoutLines';
import { mallPlace, shopOf } from '../goods/shops';
import { storesNear, storesWith } from '../goods/store';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll } from '../../base/answer';
import { id, maybe, text } from '../../base/shapes';
import { saleOf } from '../sale';
import { readPosition } from '../../town/places';
import { deliveryRange } from '../people/riderRange';
import { callsOf, deliveryConfig, pickupStores, usableCoupons } from '@/resources/mall/orders/checkout';

const couponQuery = v.object({ form_data: record(shopForm), is_cant_use_list: id(), sign: text() });
type CouponQuery = v.InferOutput<typeof couponQuery>;
/**
 * The user's coupons that take something off an order, the largest discount first. With `is_cant_use_list`, all others.
 */
const couponsFor = (user: AccountRow, { form_data: entry, is_cant_use_list }: CouponQuery, sign: string) => {
  const sold = { user, entry, lines: linesFor(user, entry, sign) };
  refuseLines(sold);
  const costs = costsOf(sold);
  const all = couponsOf(user.id).map((held) => ({ held, worth: priceWith(sold, costs, held).coupon }));
  const found = all.filter(({ worth }) => worth > 0 !== Boolean(is_cant_use_list));
  return {
    list: found.sort((one, other) => other.worth - one.worth).map(({ held }) => couponForCheckout(held)),
  };
};
answer(usableCoupons, couponQuery, ({ asked, user }) => {
  const sign = signFor(asked.sign);
  return couponsFor(user, asked, saleOf(sign).soldAs?.(asked.form_data) ?? sign);
});
/** Answers a sale's own call for the usable coupons; most sales use the common one. */
export const offerCoupons = (sale: string) =>
  answer(callsOf(sale).coupons, couponQuery, ({ asked, user }) => couponsFor(user, asked, signFor(sale)));

const storeSearch = v.object({
  goods_id: id(),
  store_ids: maybe(text()),
  latitude: text(),
  longitude: text(),
  keyword: maybe(text()),
});
answerAll(pickupStores, storeSearch, ({ asked: { goods_id, store_ids, keyword, ...position } }) => {
  const from = readPosition(position);
  const among = store_ids.split(',').map(Number);
  const all = store_ids
    ? storesNear(from).filter(({ id }) => among.includes(id))
    : storesWith([goodsOf(goods_id)], from);
  return { list: all.filter(({ name, address }) => `${name} ${address}`.includes(keyword)) };
});

answerAll(deliveryConfig, () => ({
  config: {
    range: deliveryRange.map(({ latitude: lat, longitude: lng }) => ({ lat, lng })),
    address: mallPlace,
    contact_way: shopOf(0).face.service_mobile,
  },
}));
