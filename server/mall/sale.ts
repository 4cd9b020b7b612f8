import type * as v from 'valibot';
import type { HeldCoupon } from './people/coupon';
import type { GoodsRow } from './goods/goods';
import type { Line } from './orders/checkoutLines';
import type { LineRow, OrderRow } from './orderRecords';
import type { AccountRow } from '../base/accountRecords';
import type { PreviewLine, PreviewShop, SendType } from '@/resources/mall/orders/checkout';
import type { MallOrder, SaleOfOrder } from '@/resources/mall/orders/order';
import type { PeriodInFull } from '@/resources/mall/orders/period';
import type { Reduction } from '@/resources/mall/orders/pricing';
import type { SaleMarks } from '@/resources/mall/sale';

/** A sale's own data on a line of a cart or an order, such as the hour of a seckill or the chosen day of delivery. */
export type SaleData = Record<string, unknown>;

/**
 * The buyer, and the fields that the sale's page has sent with the order (`entry`), unchecked. Visitors have neither.
 */
export interface Buyer {
  user?: AccountRow;
  entry?: Record<string, unknown>;
}

/** Pieces of one kind that a buyer wants to order. */
export interface Wanted {
  goods: GoodsRow;
  /** The id of the kind. */
  attr: number;
  num: number;
  /**
   * The price of a piece outside of sales, in cents, without the buyer's discounts. Goods that are booked by the day
   * (`form-goods`) have other prices for their days.
   */
  usual: number;
  /** The sale's own data on the line. */
  own: SaleData;
}

/** A sale's price and limits for `Wanted` pieces. */
export interface Offer {
  /** The price of all these pieces, in cents; with several deliveries (`times`), of all of them together. */
  cents: number;
  /** The price for members, if it isn't the usual percentage of each piece: for instance if some pieces are free. */
  member?: number;
  /** The mall's points that all these pieces cost beside the money. */
  integral?: number;
  /** The number of deliveries, each with all pieces. */
  times?: number;
  /** The price was agreed on before, and holds even if the goods have become cheaper. */
  agreed?: true;
  /** The number of pieces that the sale has left of this kind; it can be lower than the stock. */
  left?: number;
  /**
   * `most`: how many pieces of these goods a user can buy in the sale; `rest`: how many this user still can. The sale
   * also has to name 'most' in `replaces`, so that the shop's own limit doesn't apply.
   */
  limit?: { most: number; rest: number };
  /** The fewest pieces, of all kinds together, that a buyer has to order. */
  least?: number;
  /** When the sale begins. Until then the goods can wait in the cart, and can't be bought. */
  begins?: Date;
  /** When this offer ends or changes. */
  ends?: Date;
  /** The chosen options, if they aren't a kind of the goods, but come from a form of the sale. */
  options?: PreviewLine['attr_list'];
}

/** Which discounts apply beside the sale's own price. */
export interface AllowedDiscounts {
  /** The member price, by the user's level. */
  member: boolean;
  /** The discount of the paid member card. */
  card: boolean;
  /** The mall's promotion for large orders: "满99减20". */
  reduction: boolean;
  /** 'own': only coupons that are for this sale alone. */
  coupon: boolean | 'own' | ((coupon: HeldCoupon) => boolean);
  /** Whether points can be spent to lower the price. */
  points: boolean;
  /** Whether the order can be paid in cash on delivery or pickup. */
  atDoor: boolean;
}

/**
 * The freight in cents; or a function that computes it with `usual`, the mall's own rule. `usual(cents, undiscounted)`
 * answers the freight for goods worth `cents`; `undiscounted` is their price without any discount. For example, four
 * deliveries cost `usual(priceOfOne) * 4`.
 */
export type Freight = number | ((usual: (cents: number, undiscounted?: number) => number) => number);

/** The lines of one shop's order. The functions of a sale only get the lines that are sold in this sale. */
export interface Sold extends Buyer {
  user: AccountRow;
  lines: Line[];
  entry: Record<string, unknown>;
}

/** The usual conditions for buying goods, which a sale can replace by its own. */
type Limit =
  /** The goods are on their shop's shelf. */
  | 'on the shelf'
  /** The shop is open. */
  | 'opening hours'
  /** The goods have a fixed price: buyers needn't ask for it. */
  | 'priced'
  /** The user isn't a partner of the mall, if the goods are subsidised for residents. */
  | 'for everybody'
  /** The goods are already for sale (`sellAt`). */
  | 'start of sale'
  /** The fewest pieces that a user has to buy, and the most that a user can. */
  | 'least'
  | 'most';

/**
 * The rules of a sale. Rules that it doesn't set are those of ordinary goods. Functions that change records are called
 * within a transaction.
 */
export interface Sale {
  /** The sale's name on goods, cart lines and orders. */
  sign: string;
  /**
   * The path of the sale's page for some goods, by their id and their shop's; usually `plugins/SIGN/goods/goods`.
   * `entry` is given if the path is for an order's line.
   */
  pageOf?(goods: number, mch: number, entry?: Buyer['entry']): string;
  /** The sale's fields on its goods in lists, on their page and in the cart. */
  marks?(goods: GoodsRow): Partial<SaleMarks>;
  /** The schema of the sale's own data on a line. */
  own?: v.GenericSchema<unknown, SaleData>;
  /** The number of pieces of a line, if the sale's fields of the order decide it. */
  num?(buyer: Buyer): number | undefined;
  /** The usual conditions that don't apply in the sale. */
  replaces?: Limit[];
  /** Which discounts apply in the sale. */
  allowedDiscounts: AllowedDiscounts;
  /**
   * The name of another sale whose rules decide on the coupons of an order; undefined if this sale's own do. For
   * example, gift cards are bought in `exchange`, but exchanged for goods by the rules of `exchange_claim`: the order's
   * fields (`entry`) tell which it is.
   */
  soldAs?(entry: Record<string, unknown>): string | undefined;
  /**
   * How coupons for this sale alone are described: their type (4: for payments in a shop, 5: for gift cards), what they
   * are good for, and the page where they are used.
   */
  coupons?: { appoint_type: 4 | 5; content: string; page_url: string };

  /**
   * The offers for pieces that are ordered together, in their order; undefined for those that aren't in the sale, or no
   * longer. Lists, pages, cart and checkout all use it.
   */
  offer?(wanted: Wanted[], buyer: Buyer): (Offer | undefined)[];
  /** The reason why the user can't buy these lines together now, as a message. */
  whyNot?(sold: Sold): string | undefined;
  /**
   * The possible ways of delivery, the ids of the stores for pickup, and the freight. `asks: false`: the checkout
   * doesn't show the forms of the shop and the goods. `to` is the receiver, if the sale has asked for one before.
   */
  delivery?(sold: Sold): {
    ways?: SendType[];
    stores?: number[];
    freight?: Freight;
    asks?: false;
    to?: { name: string; mobile: string };
  };
  /**
   * The sale's own discount for large orders, in place of the mall's promotion: 20 yuan off from 99 on, for example.
   */
  reduction?(sold: Sold): Reduction['steps'];
  /**
   * Payments made before the order, such as a deposit, each with the cents that it counts for. They belong to the order
   * once all of it is paid; if it is closed unpaid, they stay with the sale.
   */
  prepaid?(sold: Sold): { payment: number; cents: number }[];

  /** A stock of the sale's own, in place of the mall's: an order takes pieces, and gives them back if it is closed. */
  stock?: { take(line: Line, order: number): void; giveBack(line: LineRow, num: number): void };
  /**
   * What an order reserves beside its stock, and how closing the order releases it; `byShop`: the shop has closed it.
   */
  reserve?(sold: Sold, order: number): void;
  release?(order: number, byShop: boolean): void;

  /**
   * The reason why an order can't be paid any more. Checked before the user chooses how to pay, and when the money
   * arrives, also if the order has been closed meanwhile.
   */
  whyNotPay?(order: OrderRow): string | undefined;
  /** The title of the sale's payments on bills and in the log of the balance. */
  bill?: string;
  /**
   * Is called when an order is paid. Without a result, the order takes effect and can be sent at once. With one, the
   * sale has to call `startOrder` later, or `dropOrder`, which refunds all of the order. Until then the order isn't in
   * effect ('waits'), or is in effect and can't be sent ('stays').
   */
  paid?(order: OrderRow): 'waits' | 'stays' | void;
  /** The days of delivery, if there are several. */
  days?(sold: Sold): string[];
  /** The refusal if a buyer wants to cancel an order too late. `isSettled` of the app's `SaleEntry` decides that. */
  settled?: string;
  /**
   * The sale's orders are mere payments, such as at a shop's counter: nothing is sent or returned. An office can cancel
   * them until they are finished.
   */
  isOnlyMoney?: true;
  /** Actions that the sale's orders don't have; `callOff` is the buyer's request to cancel an order. */
  without?: ('callOff' | 'closeByShop' | 'returns' | 'reviews')[];
  /** The sale itself finishes its orders, by `finishOrder`. */
  finishesItself?: true;

  /** The sale's fields on the checkout page, beside those of its lines. */
  previewFields?(sold: Sold, lines: PreviewLine[]): Partial<PreviewShop>;
  /**
   * The only reward that buying in the sale brings. If missing, it brings all: points, gifts and commission.
   * 'commission': for sales in which an order already makes the next one cheaper. 'nothing': for goods that can pay for
   * further orders, such as gift cards.
   */
  rewards?: 'commission' | 'nothing';

  /** The sale's fields of a line on the checkout page. */
  lineFields?(line: Line): Partial<PreviewLine>;
  /** The data of the sale that an order stores, and the fields that pages show of them. */
  orderData?(sold: Sold): Record<string, unknown>;
  orderFields?(order: OrderRow): OrderFields;
  /** These fields for the shop's office, which sees more than the buyer; `buyerFields` are those of `orderFields`. */
  officeFields?(order: OrderRow, buyerFields: SaleOfOrder): SaleOfOrder;
  /**
   * How the office shows, postpones (`delay`) and stops the deliveries of an order that has several. With `operate`
   * 'cancel', `delay` undoes a postponement.
   */
  periods?: {
    shown(order: OrderRow, number: number): PeriodInFull;
    delay(order: number, number: number, operate: 'delay' | 'cancel'): void;
    stop(order: number): void;
  };
  /** The sale's own page with its orders: users get there after a payment, in place of the mall's order list. */
  page?: string;
  /** The page that tells whether a payment has succeeded, in place of the mall's own. */
  resultPage?(payment: number): string;
}

/** The fields of an order that a sale can set. */
export type OrderFields = SaleOfOrder &
  Partial<Pick<MallOrder, 'composition_list' | 'exchange_code' | 'goods_type' | 'status_text'>>;

/** Ordinary goods: all discounts apply, and cash on delivery is possible. */
export const ALL_DISCOUNTS: AllowedDiscounts = {
  member: true,
  card: true,
  reduction: true,
  coupon: true,
  points: true,
  atDoor: true,
};

/** Gifts: no discounts apply, and cash on delivery isn't possible. */
export const NO_DISCOUNTS: AllowedDiscounts = {
  member: false,
  card: false,
  reduction: false,
  coupon: false,
  points: false,
  atDoor: false,
};

/** All sales by their name; ordinary goods are sold in the one with an empty name. */
const sales = new Map<string, Sale>([['', { sign: '', allowedDiscounts: ALL_DISCOUNTS }]]);
/**
 * Registers the rules of a sale. A sale can have a second set of rules under another `name`: the balance of a pre-sale,
 * for example, is paid by other rules than its deposit, and pages still show one sale (`sign`).
 */
export function addSale(sale: Sale, name = sale.sign) {
  const { offer } = sale;
  sales.set(
    name,
    offer
      ? {
          ...sale,
          offer: (wanted, buyer) =>
            offer(wanted, buyer).map((one, index) => one && cappedOffer(one, wanted[index]!)),
        }
      : sale,
  );
}

/** Limits an offer to the usual price, which the shop may have lowered since the sale began. */
function cappedOffer(offer: Offer, { usual, num }: Wanted): Offer | undefined {
  const { cents, member, integral, times = 1, agreed } = offer;
  const usualPrice = usual * num * times;
  if (agreed || cents < usualPrice) return offer;
  // The usual price and points on top would be more than the goods cost outside of the sale: the offer doesn't apply.
  if (integral && cents) return;
  return {
    ...offer,
    cents: usualPrice,
    ...(member !== undefined && { member: Math.min(member, usualPrice) }),
  };
}

/** The sale of this name, which is usually its `sign` (see `addSale`); an unknown sale offers nothing. */
export const saleOf = (name: string): Sale =>
  sales.get(name) ?? {
    sign: name,
    allowedDiscounts: ALL_DISCOUNTS,
    offer: (wanted) => wanted.map(() => undefined),
  };

/** The names of the sales without any rewards. */
export const salesWithoutRewards = () =>
  [...sales.keys()].filter((sign) => saleOf(sign).rewards === 'nothing');

/** Whether there is a sale of this name. */
export const isSale = (sign: string) => sales.has(sign);

/** The name of this sale if only its own coupons apply in it; else empty. */
export const saleOfCoupons = (sign: string) => (saleOf(sign).allowedDiscounts.coupon === 'own' ? sign : '');

/** The path of the page of some goods, in a sale or outside of all; `mch` is their shop. */
export function pageIn(sign: string, goods: number, mch: number, entry?: Buyer['entry']) {
  if (sign) return saleOf(sign).pageOf?.(goods, mch, entry) ?? `/plugins/${sign}/goods/goods?id=${goods}`;
  return mch ? `/plugins/mch/goods/goods?id=${goods}&mch_id=${mch}` : `/pages/goods/goods?id=${goods}`;
}

/** The offer for one kind alone, as pages and lists show it. */
export const offerOf = (sale: Sale, wanted: Wanted, buyer: Buyer): Offer | undefined =>
  sale.offer ? sale.offer([wanted], buyer)[0] : { cents: wanted.usual * wanted.num };
