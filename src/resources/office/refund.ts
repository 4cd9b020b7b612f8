import type { MallOrder, OrderLine, Parcel } from '../mall/order';
import type { RefundRecord } from '../mall/refund';

/** What a buyer asks back, as the office reads it that has to see to it. */
export interface OfficeRefund extends RefundRecord {
  refund_status_cn: string;
  status_cn: string;
  order: Pick<MallOrder, 'name' | 'mobile' | 'send_type'>;
  detailExpress: Parcel[];
  lines?: OrderLine[];
}

/** What the list of requests is asked for. */
export interface RefundSearch {
  num: string;
  keyword: string;
  date_start: string;
  date_end: string;
  page: number;
}
