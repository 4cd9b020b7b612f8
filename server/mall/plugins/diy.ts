import { sell } from '../orders/checkout';
import { offerCoupons } from '../orders/checkoutChoices';
import {
  chosenOptions,
  confirmSubmission,
  definitionOf,
  findSubmission,
  pageOf,
  takeOptions,
  type SubmissionRow,
} from '../pages/form';
import { reservedStock } from '../goods/stock';
import { join } from '../plugins';
import { ALL_DISCOUNTS, type Buyer } from '../sale';
import { Refusal } from '../../base/answer';
import { row, run } from '../../base/database';
import { timeOf } from '@/resources/base/format';
import { isOn } from '@/resources/mall/pages/formField';
import type { FormButton } from '@/resources/mall/pages/formPrice';

/**
 * The sale `diy`, for paid forms. A form that an operator has put onto a page can have a price, such as a registration
 * fee. A user who fills it in creates a submission. It is ordered like goods, and takes effect once it is paid.
 */

/** The submission that a buyer is about to order, if it is their own. The order form's field `form_id` has its id. */
const submissionToOrder = ({ entry, user }: Buyer) => {
  const found = findSubmission(Number(entry?.form_id));
  return found && found.account === user?.id ? found : undefined;
};
/** The submission of a stored order. */
const orderedSubmission = (order: number) =>
  row<SubmissionRow>('SELECT * FROM mall_submissions WHERE order_id = ?', order)!;

/** The form for which these goods stand; undefined for ordinary goods. */
const formOf = (goods: number) =>
  row<{ form: number }>('SELECT form FROM mall_form_goods WHERE goods = ?', goods)?.form;

/** The settings of a form's button, such as the time until which the form can be sent. */
const buttonOf = (form: number) =>
  // The page with the form doesn't matter here, so its id is 0.
  definitionOf(form, 0).list.find(({ id }) => id === 'button')!.data as FormButton;

join({
  // Each paid form has goods that stand for it, so that it can be ordered. Lists and offices don't show them.
  orderOnlyTable: 'mall_form_goods',
  // Adds a link to these goods in lists, the same for all users. They have no page of their own: it leads to the page
  // with the form.
  marks: () => (goods) => {
    // Goods on the shelf are ordinary goods, and never stand for a form.
    const form = goods.onShelf ? undefined : formOf(goods.id);
    return form ? { page_url: `/pages/mall-index/mall-index?page_id=${pageOf(form)}` } : {};
  },
  sale: {
    sign: 'diy',
    // The user has chosen the number of pieces in the form, so the checkout doesn't decide it.
    num: (buyer) => submissionToOrder(buyer)?.pieces,
    // None of these conditions for buying goods applies.
    replaces: ['on the shelf', 'start of sale', 'least', 'most'],
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false },
    without: ['returns', 'reviews'],
    whyNot(sold) {
      const submission = submissionToOrder(sold);
      const [line] = sold.lines;
      if (!submission || sold.lines.length > 1 || formOf(line!.goods.id) !== submission.form)
        return '表单不存在，请重新填写';
      const { time_status, time_at } = buttonOf(submission.form);
      const isOver = isOn(time_status) && timeOf(time_at) < Date.now();
      if (isOver) return '活动已结束';
      // `counts` 1: the submission is paid.
      const wasOrdered = submission.counts || submission.order_id;
      if (wasOrdered) return '表单已提交，请到我的订单付款';
    },
    offer(wanted, buyer) {
      const submission = submissionToOrder(buyer);
      return wanted.map(
        () =>
          submission && {
            cents: submission.cents,
            // The price is the one that the user saw on sending the form, even if it has changed since.
            agreed: true,
            // The option and the days that the user has chosen in the form.
            options: chosenOptions(submission),
            // `reserve` checks whether the form has that many pieces left.
            left: submission.pieces,
          },
      );
    },
    delivery: () => ({ ways: [], freight: 0 }),
    reserve(sold, order) {
      const submission = submissionToOrder(sold)!;
      if (!takeOptions(submission, submission.pieces)) throw new Refusal('库存不足');
      run('UPDATE mall_submissions SET order_id = ? WHERE id = ?', order, submission.id);
    },
    release(order) {
      const submission = orderedSubmission(order);
      // Returns the pieces.
      takeOptions(submission, -submission.pieces);
      run('UPDATE mall_submissions SET order_id = NULL WHERE id = ?', submission.id);
    },
    // The goods have no stock of their own: `reserve` takes the pieces of the form's options.
    stock: reservedStock,
    paid: ({ id }) => void confirmSubmission(orderedSubmission(id).id),
    orderData: (sold) => ({ diy_form_id: submissionToOrder(sold)!.id }),
    resultPage: (payment) => `/plugins/diy/form-success?token=${payment}`,
  },
});
sell('diy');
// The checkout page asks for the usable coupons of paid forms by a call of its own.
offerCoupons('diy');
