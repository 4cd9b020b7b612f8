import * as v from 'valibot';
import { answerOffice, type Officer } from './login';
import { orderFor } from './ownOrder';
import { clerksAt, handsOverAt } from '../mall/orders/clerks';
import { handOverBy, confirmPaymentBy } from '../mall/counter/clerkOrder';
import { OF_OFFICE_SQL } from '../mall/goods/shops';
import { Refusal } from '../base/answer';
import { row } from '../base/database';
import { mallPageOf } from '../base/paging';
import { id, maybe, pagesOf, text } from '../base/shapes';
import { affirmPayFor, handOverFor, storeClerks } from '@/resources/office/clerk';

/** The clerks of a store: the office can hand over an order, or take money for it, in the name of one of them. */
answerOffice(
  storeClerks,
  v.object({ store_id: id(), page: pagesOf(20).page }),
  ({ asked: { store_id, page }, user }) => {
    if (!row(`SELECT 1 FROM mall_stores WHERE id = ? AND ${OF_OFFICE_SQL}`, store_id, user.mch))
      throw new Refusal('门店不存在', 404);
    const pageSize = 20;
    const { list, pagination } = mallPageOf(clerksAt(store_id), { page, size: pageSize });
    return {
      list: list.map(({ id, name, headerimg }) => ({
        user_id: id,
        nickname: name,
        avatar: headerimg ?? '',
      })),
      pagination: { ...pagination, pageSize },
    };
  },
);

/** The id of an order of this office. Refuses clerks who don't hand over orders at its store. */
function checkClerk(user: Officer, order_id: number, clerk_id: number) {
  const { id, store } = orderFor(user, order_id);
  if (store && !handsOverAt({ id: clerk_id }, store)) throw new Refusal('请选择该门店的核销员');
  return id;
}
const ofClerk = { order_id: id(), clerk_id: id() };

answerOffice(affirmPayFor, v.object(ofClerk), ({ asked: { order_id, clerk_id }, user }) =>
  confirmPaymentBy(checkClerk(user, order_id, clerk_id), clerk_id, user.id),
);

const handoverForm = v.object({
  ...ofClerk,
  action_type: id(),
  clerk_remark: text(200),
  plugin: text(40),
  week_number: maybe(id()),
});
answerOffice(
  handOverFor,
  handoverForm,
  ({ asked: { order_id, clerk_id, clerk_remark, week_number }, user }) =>
    handOverBy(checkClerk(user, order_id, clerk_id), { clerk: clerk_id, remark: clerk_remark }, week_number),
);
