import { mall } from '../../base/call';
import { centsOf, centsText } from '../../base/format';
import type { FormEntry } from '../pages/form';
import type { FormItem } from '../pages/formField';
import { bookedText, type BookedFor } from '../goods/bookedDays';
import type { AttrGroup, AttrOption, GoodsType } from '../goods/goods';
import { isUsual, saleEntry } from '../sale';
import type { StoreRecord } from '../goods/store';
import type { CouponType } from '../people/coupon';
import type { Modules } from '../pages/template';

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** Some pieces of a variant that are about to be ordered. */
export interface SubmitGoodsItem {
  /** The id of the goods. */
  id: number;
  /** The options that make the variant, such as a size and a colour. */
  attrs: { attr_id: number; attr_group_id: number }[];
  /** A copy of `attrs`, for servers that read it under this name. */
  attr?: SubmitGoodsItem['attrs'];
  num: number;
  /** Always 0: an order needs no category. */
  cat_id: 0;
  /** The id of the variant. */
  goods_attr_id: number;
  /** The id of the cart line that they come from. */
  cart_id?: number;
  /** The answers to the goods' own form; `null` if they have none. */
  form_data?: FormEntry[] | null;
}

/** The goods that are ordered from one shop, as other pages pass them to the checkout; sales add their own fields. */
export interface SubmitMchEntry {
  /** 0 for the mall itself. */
  mch_id: number;
  goods_list: SubmitGoodsItem[];
  /** The delivery method, if it was chosen before the checkout. */
  send_type?: SendType;
  store_id?: number;
  remark?: string;
  [ofTheSale: string]: unknown;
}

/** The delivery methods: by a courier company, by a rider of the neighbourhood, or pickup at a store. */
export const sendTypes = { express: '快递', city: '同城配送', offline: '到店自提' } as const;
export type SendType = keyof typeof sendTypes;

/** The goods that are ordered from one shop, with the user's choices for them. */
export interface OrderShopForm extends SubmitMchEntry {
  /** `cart_id` is 0 for goods that don't come from the cart. */
  goods_list: (SubmitGoodsItem & { cart_id: number })[];
  /** Missing until the user has chosen one: meanwhile the server picks it, and the preview tells which. */
  send_type?: SendType;
  /** 0 for the first store. */
  store_id: number;
  /** 0 for no coupon. */
  user_coupon_id: number;
  /** 1: uses the user's points for a discount. */
  use_integral: 0 | 1;
  remark: string;
  order_form: FormEntry[];
  /**
   * The `address_id` of the whole order again; 0 until the user has chosen one. If a rider delivers a part of the
   * order, the server uses the address that the first shop's entry names.
   */
  address_id: number;
}

/** The order as the checkout page sends it. */
export interface OrderForm {
  /** 0 for the default address. */
  address_id: number;
  /** The person who picks up the order; if missing, it is the one in the address. */
  name?: string;
  mobile?: string;
  list: OrderShopForm[];
  /** The idempotency key. It stays the same until the user changes the order, so that the order is created once. */
  key?: string;
  // The values that the page shows. If one of them has changed on the server, the order is refused.
  total_price?: Yuan;
  total_integral?: number;
  /** From `receiverText`. */
  receiver?: string;
  /** From `firstDays`. */
  days?: string;
}

/** A shop's part of a new order, before the user has chosen anything. A missing `mch_id` stands for the mall, 0. */
export const newShopForm = ({ mch_id = 0, ...entry }: SubmitMchEntry): OrderShopForm => ({
  ...entry,
  mch_id,
  goods_list: entry.goods_list.map((line) => ({ cart_id: 0, ...line, attr: line.attrs })),
  store_id: entry.store_id ?? 0,
  user_coupon_id: 0,
  use_integral: 0,
  remark: entry.remark ?? '',
  order_form: [],
  address_id: 0,
});

/** Reads an order that was stored before a reload, possibly by an earlier release of the app. */
export function readStoredForm(stored: string): OrderForm {
  const { address_id = 0, list } = JSON.parse(stored) as OrderForm;
  const addMissingFields = (entry: OrderShopForm) => {
    const defaults = newShopForm(entry);
    return { ...defaults, ...entry, goods_list: defaults.goods_list };
  };
  return { address_id, list: list.map(addMissingFields) };
}

/** An address of the user, with the fields that an order shows. */
export interface OrderAddress {
  id: number;
  name: string;
  mobile: string;
  address: string;
  /** 1: the address has a position on the map, which riders need. */
  type: 0 | 1;
}

/** The receiver's name, phone number and address in one line. */
export const receiverText = ({ name, mobile, address }: Omit<OrderAddress, 'id' | 'type'>) =>
  [name, mobile, address].join(' ');

/** A line of the checkout page. */
export interface PreviewLine {
  id: number;
  cart_id: number;
  goods_type?: GoodsType;
  name: string;
  cover_pic: string;
  num: number;
  attr_list: Pick<AttrGroup & AttrOption, 'attr_group_name' | 'attr_name'>[];
  /** `select_date` of goods that are booked by the day. */
  goods_attr: {
    id: number;
    pic_url: string;
    select_date?: BookedFor;
  };
  /** Riders don't deliver to the address. */
  address_disabled?: boolean;
  /** Prices in other currencies, in addition to the money: "100积分". */
  custom_currency?: string[];
  total_original_price: Yuan;
  /** Discounts in yuan; negative ones reduce the price. */
  discounts?: { name: string; value: number | string }[];
  /** The goods' own form for buyers. */
  form?: FormItem[];
}

/** Goods that are delivered on several days have a group of options with this name: each option is a first day. */
export const FIRST_DAY = '配送时间';
/** The first days of these lines, joined by commas; empty if there are none. */
export const firstDays = (lines: Partial<Pick<PreviewLine, 'attr_list'>>[]) =>
  lines
    .flatMap(({ attr_list = [] }) => attr_list.filter(({ attr_group_name }) => attr_group_name === FIRST_DAY))
    .map(({ attr_name }) => attr_name)
    .join();

/** The price of one shop's part of an order: its discounts, and the amount to pay. */
export interface OrderSums {
  total_goods_original_price: Yuan;
  member_deduction_price_count: Yuan;
  full_reduce_price: Yuan;
  coupon_discount_price: Yuan;
  integral_deduction_price: Yuan;
  express_price: Yuan;
  /** The amount that was paid in advance. */
  prepaid_price: Yuan;
  total_price: Yuan;
  /** The price in the mall's points, in addition to the money. */
  total_integral?: number;
}

/** One shop's part of an order preview. Amounts that the server leaves out are 0. */
export interface PreviewShop extends Partial<OrderSums> {
  /** The reason why this user has free delivery, if others pay for it. */
  express_text?: string;
  mch_id: number;
  name?: string;
  goods_list: PreviewLine[];
  /** The shop's own form, which every order needs. */
  form?: FormItem[];
  /** An empty `send_type` means that nothing has to be delivered, as with codes. */
  delivery: { send_type: SendType | ''; send_type_list: { value: SendType; name?: string }[] };
  /** The store for the pickup, if that is the delivery method. */
  store?: StoreRecord;
  /** The ids of all stores where the order can be picked up, joined by commas. */
  store_ids?: string;
  /** The address for other delivery methods. Some servers send it as a text: see `OrderPreview`. */
  address?: OrderAddress | string;
  /** "满99减20"; empty without a coupon. */
  coupon_text?: string;
  /** The points that can be used for this part, and their value; sent whether or not the user uses them. */
  integral?: { num: number; price: Yuan };
}

export interface OrderPreview {
  mch_list: PreviewShop[];
  /** The order's address; null if the user has none. Some servers send it as JSON in Base64. */
  address: OrderAddress | string | null;
  /** 0: the order can't be delivered to this address. */
  address_enable: 0 | 1;
  /**
   * Whether riders deliver to the address. `errorCode` 0: they do, 1: they don't, and no other address would help; with
   * any other code the user can choose another address.
   */
  city?: { errorCode: number; error: string };
  total_price?: Yuan;
  total_integral?: number;
}

/** The bundles in a shop's part, if the sale sells bundles and not single goods. */
function bundlesIn(shop: PreviewShop, sale?: string) {
  const bundles = saleEntry(sale)?.bundles?.(shop);
  return bundles?.length ? bundles : undefined;
}

/** The number of pieces ordered from a shop. */
export const piecesIn = (shop: PreviewShop, sale?: string) =>
  (bundlesIn(shop, sale)?.flatMap(({ lines }) => lines) ?? shop.goods_list).reduce(
    (sum, { num }) => sum + num,
    0,
  );

/** The differences from an ordinary order that change its price. */
interface OrderedAs {
  sale?: string;
  /** The goods are paid for already, as with a gift: only their delivery costs money. */
  given?: boolean;
}

/** The amount to pay for a shop's part; if the server doesn't send it, it is calculated. */
export function shopTotal(shop: PreviewShop, { sale, given }: OrderedAs = {}) {
  const { total_price, goods_list, express_price = '0' } = shop;
  /** The prices of the lines, and their discounts as negative amounts. */
  const lineCosts = () =>
    goods_list.flatMap(({ total_original_price, discounts = [] }) => [
      centsOf(total_original_price),
      ...discounts.map(({ value }) => centsOf(value) || 0),
    ]);
  const costs = given ? [] : (bundlesIn(shop, sale)?.map(({ total }) => centsOf(total)) ?? lineCosts());
  return total_price || centsText(costs.reduce((sum, cents) => sum + cents, centsOf(express_price)));
}
/** The amount to pay for the whole order. */
export const orderTotal = ({ total_price, mch_list }: OrderPreview, orderedAs?: OrderedAs) =>
  total_price || centsText(mch_list.reduce((sum, shop) => sum + centsOf(shopTotal(shop, orderedAs)), 0));

/** Whether the goods are booked by the day: then nothing is delivered or picked up. */
export const isBooked = ({ goods_list }: Pick<PreviewShop, 'goods_list'>) =>
  goods_list.some(
    ({ goods_type, goods_attr }) => goods_type === 'form-goods' || bookedText(goods_attr.select_date),
  );

/** The address of a preview or of a shop's part, in either format. */
export function addressOf({
  address,
}: Partial<Pick<OrderPreview | PreviewShop, 'address'>>): OrderAddress | undefined {
  if (typeof address !== 'string') return address ?? undefined;
  // JSON in Base64. `atob` alone would break Chinese letters.
  const bytes = Uint8Array.from(atob(address), (letter) => letter.charCodeAt(0));
  return JSON.parse(new TextDecoder().decode(bytes)) as OrderAddress;
}

/** The address of the order. A rider needs one with a position on the map, which may only be in the rider's part. */
export function deliveryAddress(preview: OrderPreview) {
  const ridersPart = preview.mch_list.find(({ delivery }) => delivery.send_type === 'city');
  const address = (ridersPart && addressOf(ridersPart)) ?? addressOf(preview);
  const isWithoutPosition = String(address?.type) === '0';
  return ridersPart && isWithoutPosition ? undefined : address;
}

/**
 * The terms that the user agrees to by ordering, by their names for the user. If one of them changes before the order
 * is sent, the page asks the user again.
 */
export function termsOf(preview?: OrderPreview): Record<string, unknown> {
  const address = preview && deliveryAddress(preview);
  return {
    价格: [preview?.total_price, preview?.total_integral],
    [FIRST_DAY]: preview && firstDays(preview.mch_list.flatMap(({ goods_list }) => goods_list)),
    收货地址: address && receiverText(address),
  };
}

/** Sets the address of the whole order, for all delivery methods. */
export const withAddress = ({ id }: Pick<OrderAddress, 'id'>, form: OrderForm): OrderForm => ({
  ...form,
  address_id: id,
  list: form.list.map((entry) => ({ ...entry, address_id: id })),
});

/** An order that was sent; its payment is requested with this token. */
export interface Submitted {
  token: string;
}

/** A coupon of the user, as the checkout page offers it. */
export interface UsableCoupon {
  /** The id of the user's own coupon, not of its kind. */
  id: number;
  /** 1: the price falls to `discount` tenths, 2: it falls by `sub_price` yuan. */
  type: CouponType;
  name: string;
  discount: string;
  sub_price: Yuan;
  coupon_min_price: Yuan;
  /** The maximum discount; empty for no limit. */
  discount_limit: string;
  start_time: string;
  end_time: string;
  /** The member level that is needed to use it; empty for none. */
  level_name: string;
  /** `appoint_type` 1 and 2: for certain goods, 3: for the whole mall, 4: for payments in a shop, 5: for gift cards. */
  coupon_data: { name: string; appoint_type: number };
}

/**
 * The payment of a submitted order. Without an `id` the order is still being processed, and the app asks again.
 * `order_page_url` is the page with the sale's own orders.
 */
export interface PaymentTold {
  id?: number;
  order_page_url?: string;
  /** `false`: `order_page_url` opens right after the payment, without a page for the result. */
  show_pay_result?: boolean;
  /** The sale's own page for the result of the payment. */
  result_page_url?: string;
  [ofTheSale: string]: unknown;
}

interface CouponsAsked {
  form_data: OrderShopForm;
  /** 0: the coupons that can be used for this order, 1: those that can't. */
  is_cant_use_list: 0 | 1;
  /** From `couponSign`. */
  sign: string;
}

/** The `sign` that finds a sale's coupons. Goods booked by the day and merchants' goods count as ordinary ones: ''. */
export const couponSign = (sale = '') =>
  isUsual(sale) || sale === 'form_order' ? '' : (saleEntry(sale)?.couponSign ?? sale);

/**
 * The calls of the checkout page. Those of a sale begin with its name ("SALE.order_preview"), unless its entry names
 * others; `like` names the type of the answer, which all sales share. `name` may come from a link, so only plain names
 * are accepted.
 */
export function callsOf(name = '') {
  const sale = /^\w*$/.test(name) ? name : '';
  const { calls = {} } = saleEntry(sale) ?? {};
  // Ordinary goods, and goods that are booked by the day (`form_order`), belong to no sale.
  const usualPrefix = { '': 'order.', form_order: 'order.form_order_' }[sale] ?? `${sale}.order_`;
  return {
    preview: mall<{ form_data: OrderForm }, OrderPreview>(calls.preview ?? `${usualPrefix}preview`, {
      like: 'order.preview',
    }),
    submit: mall<{ form_data: OrderForm }, Submitted>(calls.submit ?? `${usualPrefix}submit`, {
      like: 'order.submit',
    }),
    payment: mall<Submitted, PaymentTold>(calls.payment ?? 'order.pay_data', {
      like: 'order.pay_data',
    }),
    /** The user's coupons for one shop's part of the order, the best first. */
    coupons: mall<CouponsAsked, { list: UsableCoupon[] }>(calls.coupons ?? 'order.usable_coupon_list', {
      like: 'order.coupons',
    }),
  };
}
export const { payment: payData, coupons: usableCoupons } = callsOf();

interface StoresAsked {
  goods_id: number;
  /** The ids of the possible stores, if a sale restricts them. */
  store_ids?: string;
  latitude: number | string;
  longitude: number | string;
  keyword?: string;
}

/** The stores where goods can be picked up, nearest first; the user's position is in wgs84. */
export const pickupStores = mall<StoresAsked, { list: StoreRecord[] }>('order.store_list', { method: 'GET' });

/**
 * The area in which riders deliver, by its corners (`range`), the position of the mall (`address`), and a phone number
 * for questions (`contact_way`).
 */
export interface DeliveryConfig {
  range: { lat: number; lng: number }[];
  address: { latitude: number; longitude: number };
  contact_way: string;
}
export const deliveryConfig = mall<void, { config: DeliveryConfig }>('order.delivery');

/** The result of a payment, with its rewards. */
export interface PayResult {
  total_pay_price: Yuan;
  /** The store and the time, for payments at a counter. */
  paid_to?: string;
  /** `send_num` chances in the prize game `give_type`; `send_bg` is the picture behind this message. */
  pay_send_data?: { give_type: string; send_num: number; send_bg: string; send_text_color: string };
  /** The points and the money that the user gets. */
  send_data?: { send_integral_num: number; send_balance: Yuan };
  /** The coupons and cards that the user gets. */
  user_coupon_list: {
    /** The same codes as in `UsableCoupon`. */
    type: CouponType;
    discount: string;
    sub_price: Yuan;
    name: string;
    min_price: Yuan;
    discount_limit: string;
    /** The same codes as in `UsableCoupon`. */
    appoint_type: number;
  }[];
  card_list: { pic_url: string; name: string }[];
  /** An advertisement: a grid of pictures with links. */
  rubik_data?: Modules['rubik'];
  /** Whether the user can now become a distributor, and the condition that was met. */
  shareCheck: boolean;
  becomeCondition: string;
  /** The page to open in place of the list of orders. */
  order_page_url?: string;
}
/** `payment_order_union_id` is the payment's id, from `PaymentTold`. */
export const payResult = mall<{ payment_order_union_id: number | string }, PayResult>('order.pay_result', {
  method: 'GET',
});

/** The maximum number of lines in an order: the server prices each one by itself, and other users wait meanwhile. */
export const MAX_ORDER_LINES = 100;
