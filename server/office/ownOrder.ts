import type { Officer } from './login';
import { officeOf } from '../mall/goods/shops';
import { findOrder } from '../mall/orderRecords';
import { saleOf } from '../mall/sale';
import { Refusal } from '../base/answer';

/**
 * An order that belongs to the officer's office; all others are refused as missing. The mall's office (0) also handles
 * the orders of shops that are closed or have no owner.
 */
export function orderFor({ mch }: Pick<Officer, 'mch'>, id: number) {
  const order = findOrder(id);
  if (!order || officeOf(order.mch) !== mch) throw new Refusal('订单不存在', 404);
  return order;
}

/**
 * An order with several deliveries, and its sale's functions that show, postpone and stop deliveries for the office.
 */
export function periodicOrder(officer: Pick<Officer, 'mch'>, id: number) {
  const order = orderFor(officer, id);
  const { periods } = saleOf(order.sign);
  if (!periods) throw new Refusal('订单不存在', 404);
  return { order, ...periods };
}
