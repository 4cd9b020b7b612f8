import { openPage } from '@/core/pages';
import { ask } from '@/core/request';
import { orderedText, type MallOrder, type OrderLine, type PageLink } from '@/resources/mall/orders/order';
import type { OfficeCall } from '@/resources/office/call';
import { orderForMall, orderForShop } from '@/resources/office/order';
import { uploadPicture } from '@/resources/office/upload';
import { store } from '@/store';

type RequestOptions = Parameters<typeof ask>[2];

/** Sends a request for an office: that of the shop `mch_id`, or the mall's own if that is 0. */
export const askOffice = <Asked, Told>(
  mch_id: number,
  call: OfficeCall<Asked, Told>,
  asked?: Asked,
  options?: RequestOptions,
) =>
  mch_id
    ? ask(call.shop, { ...asked, mch_id } as Asked & { mch_id: number }, options)
    : ask(call.mall, asked as Asked, options);

/**
 * Uploads a picture for an office, and returns its address. Some malls don't accept uploads with a shop's own login. So
 * users who are also logged in to the mall itself upload it there. The empty `id`: the picture belongs to no order.
 */
export const uploadOfficePicture = async (mch_id: number, file: string, options?: RequestOptions) =>
  (await askOffice(store.user.hasLogin ? 0 : mch_id, uploadPicture, { file, id: '' }, options)).url;

/** Loads an order for its office. */
export const loadOfficeOrder = async (mch_id: number, id: number) =>
  mch_id
    ? (await ask(orderForShop, { mch_id, id })).detail
    : (await ask(orderForMall, { order_id: id })).order;

/** The subject of questions about an order or a refund: "周小满 彩虹风筝等3件" */
export const buyerAndGoods = (
  { name, nickname }: Pick<MallOrder, 'name'> & { nickname?: string },
  lines: OrderLine[],
) => [name || nickname, orderedText({ detail: lines })].filter(Boolean).join(' ');

/**
 * The page with the addresses to which buyers send goods back. It is the page of a user's own address book; its
 * parameters make it show return addresses, none of which can be the default. `manual_btn_bg` belongs to the page's
 * address, but this app doesn't read it.
 */
export const returnAddressPage = (mch_id: number): PageLink => [
  'pages/address/address',
  { manual_btn_bg: 'admin', is_hide_default_btn: 1, is_refund_address: 1, ...(mch_id && { mch_id }) },
];

/** The address of a page that the mall's office and a merchant's both have, by its name: "send". */
const pageIn = (mch_id: number, name: string, values: PageLink[1] = {}): PageLink => [
  mch_id ? `plugins/mch/mch/${name}/${name}` : `pages/app_admin/${name}/${name}`,
  { ...values, ...(mch_id && { mch_id }) },
];
/** Opens a page that both offices have: `openInOffice(mch_id, 'send', { id })`. */
export const openInOffice = (mch_id: number, name: string, values?: PageLink[1]) =>
  openPage(...pageIn(mch_id, name, values));

/**
 * Turns the address of a buyer's page about an order into one for the order's office. For the tracking of a parcel
 * offices have a page of their own. All other pages are the buyer's, with parameters that tell which office opens them.
 */
export function officePageOf(mch_id: number, orderId: number, [page, values]: PageLink): PageLink {
  if (page !== 'pages/order/express-detail/express-detail')
    return [page, { ...values, admin: 1, ...(mch_id && { mch_id }) }];
  // The office's page doesn't show the picture.
  const { cover_pic: _, ...parcel } = values;
  return pageIn(mch_id, 'express', { id: orderId, ...parcel });
}
