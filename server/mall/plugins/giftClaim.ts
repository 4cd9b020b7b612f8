import * as v from 'valibot';
import { markClaimed, findClaimableShare, piecesOf, releaseClaim } from './giftShares';
import { reservedStock } from '../goods/stock';
import { preview, submit } from '../orders/checkout';
import { orderForm, type OrderedForm } from '../orders/checkoutForm';
import { lineForm, recordOrJson, shopForm } from '../orders/checkoutLines';
import { sumOf } from '../orderRecords';
import { giveaway } from './prizeSale';
import { addSale, type Sold } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, doOnce } from '../../base/answer';
import { list, unread } from '../../base/shapes';
import { claimGift, claimPreview } from '@/resources/mall/plugins/gift';

/**
 * The orders by which receivers have their part of a gift delivered. The giver has paid for the goods, and their pieces
 * are reserved: the receiver only pays the freight.
 *
 * A gift is divided into shares. Each user who takes part has a record (`take`), which names the share that they got.
 * In an order form, `user_order_id` is the id of the receiver's `take`.
 */
const CLAIM = 'gift_claim';
/** The value of the goods, which decides on the freight. */
const usualPrice = ({ lines }: Sold) => sumOf(lines, ({ usual, num }) => usual * num);
// The sale `gift` has two sets of rules: givers order by those in gift.ts, receivers by these.
addSale(
  {
    sign: 'gift',
    // No discounts apply, and none of the usual conditions for buying.
    ...giveaway,
    // The goods are free for orders that name the receiver's `take`. All others aren't in this sale.
    offer: (wanted, { entry }) => wanted.map(() => (entry?.user_order_id ? { cents: 0 } : undefined)),
    // The order takes no pieces out of the stock: the giver's order has done that.
    stock: reservedStock,
    // The usual freight for goods of this value, though the receiver doesn't pay for them.
    delivery: (sold) => ({ freight: (usualFreight) => usualFreight(usualPrice(sold)) }),
    reserve: ({ entry }, order) => void markClaimed(Number(entry.user_order_id), order),
    release: releaseClaim,
    // The shop can't cancel these orders.
    without: ['closeByShop'],
  },
  CLAIM,
);

const { name, mobile } = orderForm.entries;
const contact = v.object({ name, mobile });
/** The order form of a claim. `address` is the person who receives the goods; a preview doesn't need it. */
const claimForm = v.object({ ...orderForm.entries, address: v.optional(contact) });
type ClaimForm = v.InferOutput<typeof claimForm>;

/**
 * Converts a claim to an ordinary order form. Goods and pieces come from the receiver's share, never from the request.
 */
function orderFormFor(user: AccountRow, { address, ...form }: ClaimForm): OrderedForm {
  const [requestedShop] = form.list;
  const requestedLines = requestedShop?.goods_list ?? [];
  // Refuses the order if the user can't claim this share, or has claimed it already.
  const { take, share, gift } = findClaimableShare(user, Number(requestedLines[0]?.user_order_id) || 0);
  const goods_list = piecesOf(gift, share).map(({ line, num }, index) => ({
    id: line.goods,
    goods_attr_id: line.attr,
    num,
    cart_id: 0,
    form_id: 0,
    // The app sends back the lines of the preview, which are in the order of `piecesOf`.
    form_data: requestedLines[index]?.form_data ?? [],
  }));
  // `mch_id` 0: only the mall's own goods can be gifts. The other zeros: neither a coupon nor points apply.
  const fixedFields = { mch_id: 0, user_coupon_id: 0, use_integral: 0, user_order_id: take.id, goods_list };
  return { ...form, ...address, list: [{ ...requestedShop!, ...fixedFields }] };
}

/**
 * Orders the delivery of a receiver's share, and answers the payment for the freight. Validates the form, as demo data
 * call this function without a request.
 */
export const orderClaim = (user: AccountRow, form: unknown) =>
  submit(user, orderFormFor(user, v.parse(claimForm, form)), CLAIM);

/** The shops' parts of a form, with the further fields that one of the two calls requires. */
const shopFormsWith = (fields: v.ObjectEntries) => list(v.looseObject({ ...shopForm.entries, ...fields }));

const previewForm = v.object({ ...claimForm.entries, list: shopFormsWith({ distance: unread }) });
answer(claimPreview, v.object({ form_data: recordOrJson(previewForm) }), ({ asked, user }) =>
  preview(user, orderFormFor(user, asked.form_data), CLAIM),
);

/** A line with the receiver's answers to the form of the goods. */
const answeredLine = v.looseObject({ ...lineForm.entries, form_data: list(v.unknown()) });
const submittedForm = v.object({
  ...claimForm.entries,
  address: contact,
  list: shopFormsWith({ goods_list: list(answeredLine) }),
});
// `doOnce` reads the idempotency key from the form: a form that is sent again places no second order.
answer(claimGift, v.object({ form_data: recordOrJson(submittedForm) }), ({ asked: { form_data }, user }) =>
  doOnce(user.id, form_data, () => ({ token: orderClaim(user, form_data).no })),
);
