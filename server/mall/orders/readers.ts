import { findOrder, ownOrder } from '../orderRecords';
import { officeOf } from '../goods/shops';
import { isAdmin } from '../member';
import type { AccountRow } from '../../base/accountRecords';

/** An order for a user who may read it: its buyer, or an admin if the mall's office runs the shop. */
export function orderToRead(user: AccountRow, id: number) {
  const order = findOrder(id);
  return order && isAdmin(user) && officeOf(order.mch) === 0 ? order : ownOrder(user, id);
}
