import { openPage } from '@/core/pages';
import { ask } from '@/core/request';
import { orderedText, type MallOrder, type OrderLine, type Way } from '@/resources/mall/orders/order';
import type { OfficeCall } from '@/resources/office/call';
import { orderForMall, orderForShop } from '@/resources/office/order';
import { keepPicture } from '@/resources/office/upload';
import { store } from '@/store';

type How = Parameters<typeof ask>[2];

/** Asks for the office that somebody works in: that of a shop, or with 0 the mall's own. */
export const askOffice = <Asked, Told>(
  mch_id: number,
  call: OfficeCall<Asked, Told>,
  asked?: Asked,
  how?: How,
) =>
  mch_id
    ? ask(call.shop, { ...asked, mch_id } as Asked & { mch_id: number }, how)
    : ask(call.mall, asked as Asked, how);

/**
 * Keeps a picture for an office, and answers its address. Not every mall does that for a shop's own login: only who has no
 * other uses it.
 */
export const keepIn = async (mch_id: number, file: string, how?: How) =>
  (await askOffice(store.user.hasLogin ? 0 : mch_id, keepPicture, { file, id: '' }, how)).url;

/** An order, as the office reads it that has it. */
export const orderIn = async (mch_id: number, id: number) =>
  mch_id
    ? (await ask(orderForShop, { mch_id, id })).detail
    : (await ask(orderForMall, { order_id: id })).order;

/** Which order, or which refund, a question is about: "周小满 彩虹风筝等3件" */
export const buyerAndGoods = (
  { name, nickname }: Pick<MallOrder, 'name'> & { nickname?: string },
  lines: OrderLine[],
) => [name || nickname, orderedText({ detail: lines })].filter(Boolean).join(' ');

/** Where the addresses are to which buyers send goods back. */
export const returnBook = (mch_id: number): Way => [
  'pages/address/address',
  { manual_btn_bg: 'admin', is_hide_default_btn: 1, is_refund_address: 1, ...(mch_id && { mch_id }) },
];

/** A page that both offices have, by its name. */
const pageIn = (mch_id: number, name: string, values: Way[1] = {}): Way => [
  mch_id ? `plugins/mch/mch/${name}/${name}` : `pages/app_admin/${name}/${name}`,
  { ...values, ...(mch_id && { mch_id }) },
];
export const openInOffice = (mch_id: number, name: string, values?: Way[1]) =>
  openPage(...pageIn(mch_id, name, values));

/** Where a page behind an order is for its office: traces have one of their own there, others are told who reads them. */
export function wayInOffice(mch_id: number, order: number, [page, values]: Way): Way {
  if (page !== 'pages/order/express-detail/express-detail')
    return [page, { ...values, admin: 1, ...(mch_id && { mch_id }) }];
  const { cover_pic: _, ...parcel } = values;
  return pageIn(mch_id, 'express', { id: order, ...parcel });
}
