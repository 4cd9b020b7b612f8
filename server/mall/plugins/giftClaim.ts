import * as v from 'valibot';
import { claim, claimable, piecesOf, unclaim } from './giftShares';
import { aside } from '../goods/stock';
import { preview, submit } from '../orders/checkout';
import { orderForm, type OrderedForm } from '../orders/checkoutForm';
import { lineForm, record, shopForm } from '../orders/checkoutLines';
import { sumOf } from '../orderRecords';
import { given } from './prizeSale';
import { addSale, type Sold } from '../sale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, doOnce } from '../../base/answer';
import { list, unread } from '../../base/shapes';
import { claimGift, claimPreview } from '@/resources/mall/plugins/gift';

/** By which somebody claims what they have got: it is paid for, and was put aside with the gift. */
const CLAIM = 'gift_claim';
const usualPrice = ({ lines }: Sold) => sumOf(lines, ({ usual, num }) => usual * num);
addSale(
  {
    sign: 'gift',
    ...given,
    offer: (wanted, { entry }) => wanted.map(() => (entry?.user_order_id ? { cents: 0 } : undefined)),
    stock: aside,
    delivery: (sold) => ({ freight: (usual) => usual(usualPrice(sold)) }),
    uses: ({ entry }, order) => void claim(Number(entry.user_order_id), order),
    frees: unclaim,
    without: ['closeByShop'],
  },
  CLAIM,
);

const { name, mobile } = orderForm.entries;
const contact = v.object({ name, mobile });
const claimForm = v.object({ ...orderForm.entries, address: v.optional(contact) });
type Claimed = v.InferOutput<typeof claimForm>;

/** Goods, kinds and pieces are what the caller has got, whatever a claim says. */
function orderFor(user: AccountRow, { address, ...form }: Claimed): OrderedForm {
  const [entry] = form.list;
  const said = entry?.goods_list ?? [];
  const { take, share, gift } = claimable(user, Number(said[0]?.user_order_id) || 0);
  const goods_list = piecesOf(gift, share).map(({ line, num }, at) => ({
    id: line.goods,
    goods_attr_id: line.attr,
    num,
    cart_id: 0,
    form_id: 0,
    form_data: said[at]?.form_data ?? [],
  }));
  const own = { mch_id: 0, user_coupon_id: 0, use_integral: 0, user_order_id: take.id, goods_list };
  return { ...form, ...address, list: [{ ...entry!, ...own }] };
}

/** Orders what somebody has got, and answers the payment for its way. */
export const claimFor = (user: AccountRow, form: unknown) =>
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
  doOnce(user.id, form_data, () => ({ token: claimFor(user, form_data).no })),
);
