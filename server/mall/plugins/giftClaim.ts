import * as v from 'valibot';
import { markClaimed, claimable, piecesOf, releaseClaim } from './giftShares';
import { reservedStock } from '../goods/stock';
import { preview, submit } from '../orders/checkout';
import { orderForm, type OrderedForm } from '../orders/checkoutForm';
import { lineForm, record, shopForm } from '../orders/checkoutLines';
import { sumOf } from '../orderRecords';
import { giveaway } from './prizeSale';
import { addSale, type Sold } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, doOnce } from '../../base/answer';
import { list, unread } from '../../base/shapes';
import { claimGift, claimPreview } from '@/resources/mall/plugins/gift';

/**
 * The orders by which receivers have their part of a gift delivered. The goods are paid for and reserved already: the
 * receiver pays the freight alone.
 */
const CLAIM = 'gift_claim';
const usualPrice = ({ lines }: Sold) => sumOf(lines, ({ usual, num }) => usual * num);
addSale(
  {
    sign: 'gift',
    ...giveaway,
    offer: (wanted, { entry }) => wanted.map(() => (entry?.user_order_id ? { cents: 0 } : undefined)),
    stock: reservedStock,
    delivery: (sold) => ({ freight: (usual) => usual(usualPrice(sold)) }),
    reserve: ({ entry }, order) => void markClaimed(Number(entry.user_order_id), order),
    release: releaseClaim,
    without: ['closeByShop'],
  },
  CLAIM,
);

const { name, mobile } = orderForm.entries;
const contact = v.object({ name, mobile });
const claimForm = v.object({ ...orderForm.entries, address: v.optional(contact) });
type ClaimForm = v.InferOutput<typeof claimForm>;

/** The order form of a claim. Goods and pieces are taken from the receiver's share, never from the request. */
function orderFor(user: AccountRow, { address, ...form }: ClaimForm): OrderedForm {
  const [entry] = form.list;
  const requested = entry?.goods_list ?? [];
  const { take, share, gift } = claimable(user, Number(requested[0]?.user_order_id) || 0);
  const goods_list = piecesOf(gift, share).map(({ line, num }, at) => ({
    id: line.goods,
    goods_attr_id: line.attr,
    num,
    cart_id: 0,
    form_id: 0,
    form_data: requested[at]?.form_data ?? [],
  }));
  const own = { mch_id: 0, user_coupon_id: 0, use_integral: 0, user_order_id: take.id, goods_list };
  return { ...form, ...address, list: [{ ...entry!, ...own }] };
}

/** Orders the delivery of a receiver's share, and answers the payment for the freight. */
export const orderClaim = (user: AccountRow, form: unknown) =>
  submit(user, orderFor(user, v.parse(claimForm, form)), CLAIM);

const entriesOf = (more: v.ObjectEntries) => list(v.looseObject({ ...shopForm.entries, ...more }));
const toPrice = v.object({ ...claimForm.entries, list: entriesOf({ distance: unread }) });
answer(claimPreview, v.object({ form_data: record(toPrice) }), ({ asked, user }) =>
  preview(user, orderFor(user, asked.form_data), CLAIM),
);
const answered = v.looseObject({ ...lineForm.entries, form_data: list(v.unknown()) });
const toOrder = v.object({
  ...claimForm.entries,
  address: contact,
  list: entriesOf({ goods_list: list(answered) }),
});
answer(claimGift, v.object({ form_data: record(toOrder) }), ({ asked: { form_data }, user }) =>
  doOnce(user.id, form_data, () => ({ token: orderClaim(user, form_data).no })),
);
