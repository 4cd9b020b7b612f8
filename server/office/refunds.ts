/*
 * Reads one page of an office's refund requests with a single query and turns each row into the
 * entry that the office sees. An empty keyword matches all orders; otherwise the order number must
 * contain it. Pages count from 1 and have ten rows, so page 3 skips 20.
 */
import type { Officer } from './login';
import { ofOffice } from '../mall/goods/shops';
import { findOrder } from '../mall/orders/orderRecords';
import { shownRefund } from '../mall/orders/refund';
import type { RefundRow } from '../mall/orders/refundRecords';
import { rows } from '../base/database';
import type { OfficeRefund, RefundSearch } from '@/resources/office/refund';

/** The requests that an office has to see to, newest first. */
export const refundsFor = ({ mch }: Pick<Officer, 'mch'>, { page, keyword }: RefundSearch) => ({
  list: rows<RefundRow>(
    `SELECT mall_refunds.* FROM mall_refunds JOIN mall_orders ON mall_orders.id = order_id
     WHERE ${ofOffice} AND (? = '' OR instr(no, ?)) ORDER BY asked_at DESC, 1 DESC LIMIT ? OFFSET ?`,
    ...[mch, keyword, keyword, 10, (page - 1) * 10],
  ).map((refund): OfficeRefund => {
    const { name, mobile } = findOrder(refund.order_id)!;
    const shown = shownRefund(refund);
    // Both status fields of the entry get this same text.
    const status_cn = shown.status_text;
    return {
      ...{ ...shown, refund_status_cn: status_cn, status_cn, detailExpress: [] },
      order: { name, mobile, send_type: shown.send_type },
    };
  }),
});
