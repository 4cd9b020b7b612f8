import type { Officer } from './login';
import { officeOf } from '../mall/goods/shops';
import { findOrder } from '../mall/orderRecords';
import { saleOf } from '../mall/sale';
import { Refusal } from '../base/answer';

/** An order that belongs to the officer's office; all others are refused as missing. */
export function orderFor({ mch }: Pick<Officer, 'mch'>, id: number) {
  const order = findOrder(id);
  if (!order || officeOf(order.mch) !== mch) throw new Refusal('订单不存在', 404);
  return order;
}

/** An order with several deliveries, and the functions by which its sale changes these for the office. */
export function periodicOrder(officer: Pick<Officer, 'mch'>, id: number) {
  const order = orderFor(officer, id);
  const { periods } = saleOf(order.sign);
  if (!periods) throw new Refusal('订单不存在', 404);
  return { order, ...periods };
}
