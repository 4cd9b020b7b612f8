import { findOrder, ownOrder } from '../orderRecords';
import { officeOf } from '../goods/shops';
import { isAdmin } from '../member';
import type { AccountRow } from '../../base/accountRecords';

/**
 * Finds an order for a user who may read it, and refuses all others. Its buyer may, and the mall's admins if the mall's
 * office (0) handles the orders of the shop.
 */
export function orderToRead(user: AccountRow, id: number) {
  const order = findOrder(id);
  const mayReadAsAdmin = order && isAdmin(user) && officeOf(order.mch) === 0;
  return mayReadAsAdmin ? order : ownOrder(user, id);
}
