import * as v from 'valibot';
import { answerOffice, type Officer } from './login';
import { orderFor } from './ownOrder';
import { clerksAt, handsOverAt } from '../mall/orders/clerks';
import { handOverBy, confirmPaymentBy } from '../mall/counter/clerkOrder';
import { OF_OFFICE_SQL } from '../mall/goods/shops';
import { Refusal } from '../base/answer';
import { row } from '../base/database';
import { mallPageOf } from '../base/paging';
import { id, maybe, paging, text } from '../base/shapes';
import { affirmPayFor, handOverFor, storeClerks } from '@/resources/office/clerk';

const PAGE_SIZE = 20;

/** The clerks of a store: the office can hand over an order, or take money for it, in the name of one of them. */
answerOffice(
  storeClerks,
  v.object({ store_id: id(), page: paging.page }),
  ({ asked: { store_id, page }, user }) => {
    // The mall's office also has the stores of shops that are closed or have no owner.
    if (!row(`SELECT 1 FROM mall_stores WHERE id = ? AND ${OF_OFFICE_SQL}`, store_id, user.mch))
      throw new Refusal('门店不存在', 404);
    const { list, pagination } = mallPageOf(clerksAt(store_id), { page, size: PAGE_SIZE });
    return {
      list: list.map(({ id, name, headerimg }) => ({
        user_id: id,
        nickname: name,
        avatar: headerimg ?? '',
      })),
      pagination: { ...pagination, pageSize: PAGE_SIZE },
    };
  },
);

/** The id of an order of the officer's office. Refuses a clerk who may not hand over orders at the order's store. */
function orderIdForClerk(user: Officer, order_id: number, clerk_id: number) {
  const { id, store } = orderFor(user, order_id);
  // Only orders that are picked up have a store. For others the next step is refused, with its own message.
  if (store && !handsOverAt({ id: clerk_id }, store)) throw new Refusal('请选择该门店的核销员');
  return id;
}
const orderAndClerk = { order_id: id(), clerk_id: id() };

// `user` is the officer who confirms the payment: neither the officer nor the clerk may be the buyer. A handover has no
// such rule, as the order is paid by then.
answerOffice(affirmPayFor, v.object(orderAndClerk), ({ asked: { order_id, clerk_id }, user }) =>
  confirmPaymentBy(orderIdForClerk(user, order_id, clerk_id), clerk_id, user.id),
);

// The app also sends `action_type` and `plugin`, which this server doesn't need. `week_number` is the number of the
// delivery, if the order has several.
const handoverForm = v.object({
  ...orderAndClerk,
  action_type: id(),
  clerk_remark: text(200),
  plugin: text(40),
  week_number: maybe(id()),
});
answerOffice(
  handOverFor,
  handoverForm,
  ({ asked: { order_id, clerk_id, clerk_remark, week_number }, user }) =>
    handOverBy(
      orderIdForClerk(user, order_id, clerk_id),
      { clerk: clerk_id, remark: clerk_remark },
      week_number,
    ),
);
