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

/** Money travels as text with two decimals. */
type Yuan = string;

/** Some pieces of one kind, on their way to the checkout page. */
export interface SubmitGoodsItem {
  id: number;
  attrs: { attr_id: number; attr_group_id: number }[];
  /** The same, by the name that some servers have for it. */
  attr?: SubmitGoodsItem['attrs'];
  num: number;
  cat_id: 0;
  goods_attr_id: number;
  /** The line of the cart that they come from. */
  cart_id?: number;
  /** What the goods ask was answered; `null` says that they ask nothing. */
  form_data?: FormEntry[] | null;
}

/** What is ordered of one shop; a sale adds keys of its own. */
export interface SubmitMchEntry {
  /** 0 stands for the mall itself. */
  mch_id: number;
  goods_list: SubmitGoodsItem[];
  /** Where it has been chosen before. */
  send_type?: SendType;
  store_id?: number;
  remark?: string;
  [ofTheSale: string]: unknown;
}

/** By post, by a rider of the neighbourhood, or to be picked up at a store. */
export const sendTypes = { express: '快递', city: '同城配送', offline: '到店自提' } as const;
export type SendType = keyof typeof sendTypes;

/** What is ordered of one shop, with what the person has chosen for it. */
export interface OrderShopForm extends SubmitMchEntry {
  goods_list: (SubmitGoodsItem & { cart_id: number })[];
  /** Missing as long as nobody has chosen: the preview says which way it takes. */
  send_type?: SendType;
  /** 0 for the first that there is. */
  store_id: number;
  /** 0 for none. */
  user_coupon_id: number;
  use_integral: 0 | 1;
  remark: string;
  order_form: FormEntry[];
  /** Of the first shop: the located address, which holds for the whole order once a rider brings some of it. */
  address_id: number;
}

/** All that the checkout page sends. */
export interface OrderForm {
  /** 0 for the default address. */
  address_id: number;
  /** Who picks it up; without them it is who the address names. */
  name?: string;
  mobile?: string;
  list: OrderShopForm[];
  /** The same for as long as the person hasn't changed anything: an order is made once for each. */
  key?: string;
  /** What the page shows: where that isn't true any more, nothing is ordered. */
  total_price?: Yuan;
  total_integral?: number;
  receiver?: string;
  days?: string;
}

/** What is ordered of a shop, before anything is chosen. Servers that leave out what is 0 haven't told the mall's own number. */
export const unchosen = ({ mch_id = 0, ...entry }: SubmitMchEntry): OrderShopForm => ({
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

/** What a reload finds again; an earlier release of the app may have written it. */
export function takenUp(text: string): OrderForm {
  const { address_id = 0, list } = JSON.parse(text) as OrderForm;
  const whole = (entry: OrderShopForm) => {
    const usual = unchosen(entry);
    return { ...usual, ...entry, goods_list: usual.goods_list };
  };
  return { address_id, list: list.map(whole) };
}

/** An address of the mall's book, as far as an order shows it. */
export interface OrderAddress {
  id: number;
  name: string;
  mobile: string;
  address: string;
  /** 1: it has a place on the map, as a rider needs. */
  type: 0 | 1;
}

/** Who gets it and where, as the page shows it. */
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
  /** The address lies where no rider goes. */
  address_disabled?: boolean;
  /** What is paid beside the money: "100积分". */
  custom_currency?: string[];
  total_original_price: Yuan;
  /** In yuan; below 0 it is a reduction. */
  discounts?: { name: string; value: number | string }[];
  /** What the goods ask whoever buys them. */
  form?: FormItem[];
}

/** Among the options of what comes on several days this one names the first. */
export const FIRST_DAY = '配送时间';
export const firstDays = (lines: Partial<Pick<PreviewLine, 'attr_list'>>[]) =>
  lines
    .flatMap(({ attr_list = [] }) => attr_list.filter(({ attr_group_name }) => attr_group_name === FIRST_DAY))
    .map(({ attr_name }) => attr_name)
    .join();

/** What one shop's part of an order comes to: what comes off, and what is left to pay. */
export interface OrderSums {
  total_goods_original_price: Yuan;
  member_deduction_price_count: Yuan;
  full_reduce_price: Yuan;
  coupon_discount_price: Yuan;
  integral_deduction_price: Yuan;
  express_price: Yuan;
  /** What was paid before it was ordered. */
  prepaid_price: Yuan;
  total_price: Yuan;
  /** The mall's points that are asked beside that. */
  total_integral?: number;
}

/** Sums that a server leaves out are nothing that comes off. */
export interface PreviewShop extends Partial<OrderSums> {
  /** Why it is brought to this person for nothing, where others pay for that. */
  express_text?: string;
  mch_id: number;
  name?: string;
  goods_list: PreviewLine[];
  /** What the shop asks with every order. */
  form?: FormItem[];
  /** Without a way there is nothing to hand over, as with codes. */
  delivery: { send_type: SendType | ''; send_type_list: { value: SendType; name?: string }[] };
  /** Where it can be picked up, if that is chosen. */
  store?: StoreRecord;
  /** The ids of all stores that there are for it then, separated by commas. */
  store_ids?: string;
  /** Where it goes otherwise; some servers send it as text, as that of the whole order. */
  address?: OrderAddress | string;
  /** "满99减20"; empty without one. */
  coupon_text?: string;
  /** The points that can be used here, whether or not they are, and what they take off. */
  integral?: { num: number; price: Yuan };
}

export interface OrderPreview {
  mch_list: PreviewShop[];
  /** Some servers send it as the Base64 form of its JSON text; nothing for whoever has none. */
  address: OrderAddress | string | null;
  /** 0: this order can't go there. */
  address_enable: 0 | 1;
  /** Whether a rider finds the way; 0 for yes. With 1 no other address would help. */
  city?: { errorCode: number; error: string };
  total_price?: Yuan;
  total_integral?: number;
}

/** What is sold together, where the sale has that in place of single goods. */
function bundlesIn(shop: PreviewShop, sale?: string) {
  const bundles = saleEntry(sale)?.bundles?.(shop);
  return bundles?.length ? bundles : undefined;
}

/** How many pieces of a shop are ordered. */
export const piecesIn = (shop: PreviewShop, sale?: string) =>
  (bundlesIn(shop, sale)?.flatMap(({ lines }) => lines) ?? shop.goods_list).reduce(
    (sum, { num }) => sum + num,
    0,
  );

/** How something is ordered that may cost less than its goods. */
interface OrderedAs {
  sale?: string;
  /** It is paid for, and costs only its way. */
  given?: boolean;
}

/** What is left to pay for a shop's part; a server may leave that to be added up. */
export function dueFor(shop: PreviewShop, { sale, given }: OrderedAs = {}) {
  const { total_price, goods_list, express_price = '0' } = shop;
  const ofLines = () =>
    goods_list.flatMap(({ total_original_price, discounts = [] }) => [
      centsOf(total_original_price),
      ...discounts.map(({ value }) => centsOf(value) || 0),
    ]);
  const costs = given ? [] : (bundlesIn(shop, sale)?.map(({ total }) => centsOf(total)) ?? ofLines());
  return total_price || centsText(costs.reduce((sum, cents) => sum + cents, centsOf(express_price)));
}
/** The same for all of them. */
export const totalDue = ({ total_price, mch_list }: OrderPreview, as?: OrderedAs) =>
  total_price || centsText(mch_list.reduce((sum, shop) => sum + centsOf(dueFor(shop, as)), 0));

/** It is booked, and nothing is sent or picked up. */
export const isBooked = ({ goods_list }: Pick<PreviewShop, 'goods_list'>) =>
  goods_list.some(
    ({ goods_type, goods_attr }) => goods_type === 'form-goods' || bookedText(goods_attr.select_date),
  );

/** The address of a preview, or of a shop's part in it, however it was sent. */
export function addressOf({
  address,
}: Partial<Pick<OrderPreview | PreviewShop, 'address'>>): OrderAddress | undefined {
  if (typeof address !== 'string') return address ?? undefined;
  const bytes = Uint8Array.from(atob(address), (letter) => letter.charCodeAt(0));
  return JSON.parse(new TextDecoder().decode(bytes)) as OrderAddress;
}

/** Where an order goes. A rider needs a place on the map, which may stand with what is brought that way alone. */
export function goalOf(preview: OrderPreview) {
  const byRider = preview.mch_list.find(({ delivery }) => delivery.send_type === 'city');
  const goal = (byRider && addressOf(byRider)) ?? addressOf(preview);
  return byRider && String(goal?.type) === '0' ? undefined : goal;
}

/** What somebody says yes to by ordering. */
export function termsOf(told?: OrderPreview): Record<string, unknown> {
  const goal = told && goalOf(told);
  return {
    价格: [told?.total_price, told?.total_integral],
    [FIRST_DAY]: told && firstDays(told.mch_list.flatMap(({ goods_list }) => goods_list)),
    收货地址: goal && receiverText(goal),
  };
}

/** All of an order goes to one address, whoever brings it. */
export const sentTo = ({ id }: Pick<OrderAddress, 'id'>, form: OrderForm): OrderForm => ({
  ...form,
  address_id: id,
  list: form.list.map((entry) => ({ ...entry, address_id: id })),
});

/** What has been ordered, until its payment is there. */
export interface Submitted {
  token: string;
}

/** A coupon that the person holds, as the checkout page offers it. */
export interface UsableCoupon {
  /** Theirs, and not the kind's. */
  id: number;
  type: CouponType;
  name: string;
  discount: string;
  sub_price: Yuan;
  coupon_min_price: Yuan;
  /** The most that it takes off; empty without a limit. */
  discount_limit: string;
  start_time: string;
  end_time: string;
  /** The level of the mall from which on it can be used; empty for all. */
  level_name: string;
  /** 3: for the whole mall. 5: a gift card. Others hold for some goods. */
  coupon_data: { name: string; appoint_type: number };
}

/**
 * The payment of what was submitted; without an `id` it isn't ready yet, and is asked for again. `order_page_url` is
 * where a sale shows its own orders.
 */
export interface PaymentTold {
  id?: number;
  order_page_url?: string;
  /** `false`: whoever has paid sees that page at once, and no result. */
  show_pay_result?: boolean;
  /** Tells whoever has paid what comes of it, in place of the mall's own result. */
  result_page_url?: string;
  [ofTheSale: string]: unknown;
}

interface CouponsAsked {
  form_data: OrderShopForm;
  /** 1 asks for all others. */
  is_cant_use_list: 0 | 1;
  /** See `couponSign`. */
  sign: string;
}

/** By which coupons are asked for in a sale; what is booked by the day is ordinary goods, and so is what merchants sell. */
export const couponSign = (sale = '') =>
  isUsual(sale) || sale === 'form_order' ? '' : (saleEntry(sale)?.couponSign ?? sale);

/**
 * The calls of the checkout page. Those of a sale begin with its name, unless its entry has others: "SALE.order_preview". The name stands in links: no other call is one.
 */
export function callsOf(name = '') {
  const sale = /^\w*$/.test(name) ? name : '';
  const { calls = {} } = saleEntry(sale) ?? {};
  const usual = { '': 'order.', form_order: 'order.form_order_' }[sale] ?? `${sale}.order_`;
  return {
    preview: mall<{ form_data: OrderForm }, OrderPreview>(calls.preview ?? `${usual}preview`, {
      like: 'order.preview',
    }),
    submit: mall<{ form_data: OrderForm }, Submitted>(calls.submit ?? `${usual}submit`, {
      like: 'order.submit',
    }),
    payment: mall<Submitted, PaymentTold>(calls.payment ?? 'order.pay_data', {
      like: 'order.pay_data',
    }),
    /** What the person can use for what is ordered of one shop, the best one first. */
    coupons: mall<CouponsAsked, { list: UsableCoupon[] }>(calls.coupons ?? 'order.usable_coupon_list', {
      like: 'order.coupons',
    }),
  };
}
export const { payment: payData, coupons: usableCoupons } = callsOf();

interface StoresAsked {
  goods_id: number;
  /** Those of the order, where a sale has fewer or others. */
  store_ids?: string;
  latitude: number | string;
  longitude: number | string;
  keyword?: string;
}

/** The stores where some goods can be picked up, the nearest first; the position is in wgs84. */
export const pickupStores = mall<StoresAsked, { list: StoreRecord[] }>('order.store_list', { method: 'GET' });

/** Where riders go, and whom to ask about it. */
export interface DeliveryConfig {
  range: { lat: number; lng: number }[];
  address: { latitude: number; longitude: number };
  contact_way: string;
}
export const deliveryConfig = mall<void, { config: DeliveryConfig }>('order.delivery');

/** What a payment has brought. */
export interface PayResult {
  total_pay_price: Yuan;
  /** The store where it was paid, if that was all, and when. */
  paid_to?: string;
  /** Chances in a game of prizes. */
  pay_send_data?: { give_type: string; send_num: number; send_bg: string; send_text_color: string };
  send_data?: { send_integral_num: number; send_balance: Yuan };
  user_coupon_list: {
    type: CouponType;
    discount: string;
    sub_price: Yuan;
    name: string;
    min_price: Yuan;
    discount_limit: string;
    /** 4: for paying in a shop. */
    appoint_type: number;
  }[];
  card_list: { pic_url: string; name: string }[];
  rubik_data?: Modules['rubik'];
  /** The person may become a distributor, and on what condition. */
  shareCheck: boolean;
  becomeCondition: string;
  /** Takes the place of the order list. */
  order_page_url?: string;
}
export const payResult = mall<{ payment_order_union_id: number | string }, PayResult>('order.pay_result', {
  method: 'GET',
});

/** How many kinds can be ordered at once: each is looked up and priced on its own, and keeps others waiting. */
export const MOST_LINES = 100;
