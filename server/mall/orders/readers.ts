import { findOrder, orderOf } from '../orderRecords';
import { officeOf } from '../goods/shops';
import { isAdmin } from '../member';
import type { AccountRow } from '../../base/accountRecords';

/** An order for who may read it: its buyer, and who runs the mall, as far as the mall's office sees to it. */
export function orderToRead(user: AccountRow, id: number) {
  const order = findOrder(id);
  return order && isAdmin(user) && officeOf(order.mch) === 0 ? order : orderOf(user, id);
}
