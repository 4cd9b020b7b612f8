import type { Officer } from './login';
import { officeOf } from '../mall/goods/shops';
import { findOrder } from '../mall/orderRecords';
import { saleOf } from '../mall/sale';
import { Refusal } from '../base/answer';

/** An order that the office of this person has to see to; those of others aren't there. */
export function orderFor({ mch }: Pick<Officer, 'mch'>, id: number) {
  const order = findOrder(id);
  if (!order || officeOf(order.mch) !== mch) throw new Refusal('订单不存在', 404);
  return order;
}

/** The same of one that comes several times, with what its sale does for the office then. */
export function periodic(officer: Pick<Officer, 'mch'>, id: number) {
  const order = orderFor(officer, id);
  const { periods } = saleOf(order.sign);
  if (!periods) throw new Refusal('订单不存在', 404);
  return { order, ...periods };
}
