import type { Officer } from './login';
import { officeOf } from '../mall/goods/shops';
import { findOrder } from '../mall/orderRecords';
import { Refusal } from '../base/answer';

/** An order that the office of this person has to see to; those of others aren't there. */
export function orderFor({ mch }: Pick<Officer, 'mch'>, id: number) {
  const order = findOrder(id);
  if (!order || officeOf(order.mch) !== mch) throw new Refusal('订单不存在', 404);
  return order;
}
