import type * as v from 'valibot';
import type { Held } from './people/coupon';
import type { GoodsRow } from './goods/goods';
import type { Line } from './orders/checkoutLines';
import type { LineRow, OrderRow } from './orderRecords';
import type { AccountRow } from '../base/accountRecords';
import type { PreviewLine, PreviewShop, SendType } from '@/resources/mall/orders/checkout';
import type { MallOrder, SaleOfOrder } from '@/resources/mall/orders/order';
import type { PeriodInFull } from '@/resources/mall/orders/period';
import type { Reduction } from '@/resources/mall/orders/pricing';
import type { SaleMarks } from '@/resources/mall/sale';

/** What a line carries for its sale, beside goods and number: an hour, a day of delivery. */
export type Own = Record<string, unknown>;

/** Who buys, and what the sale has put into the order beside its lines, as it came; both are missing for visitors. */
export interface Buyer {
  user?: AccountRow;
  entry?: Record<string, unknown>;
}

/** Some pieces of one kind that somebody wants. */
export interface Wanted {
  goods: GoodsRow;
  /** The kind. */
  attr: number;
  num: number;
  /** What a piece costs everybody outside of sales, in cents; what is booked by the day (`form-goods`) costs more. */
  usual: number;
  own: Own;
}

/** What a sale says to that. */
export interface Offer {
  /** What all these pieces cost, in cents, and the mall's points beside that. */
  cents: number;
  /** What members pay, where that isn't their usual share of each piece: as where some pieces are free. */
  member?: number;
  integral?: number;
  /** How many times all of it comes. */
  times?: number;
  /** It was agreed on before, and holds whatever the goods cost by now. */
  agreed?: true;
  /** How many pieces the sale has left of this kind; it can have fewer than the stock. */
  left?: number;
  /** How many of these goods one person can have in it, and how many this one still can; such a sale replaces 'most'. */
  limit?: { most: number; rest: number };
  /** How many of them, of whichever kinds, it takes to order any. */
  least?: number;
  /** It is still to come: they can wait in the cart, and nobody can buy them yet. */
  begins?: Date;
  /** What is said here holds until then. */
  ends?: Date;
  /** What was chosen, where that isn't a kind of the goods. */
  options?: PreviewLine['attr_list'];
}

/** What else makes an order cheaper, and whether it can be paid at the door. */
export interface Counts {
  member: boolean;
  /** The discount of the paid member card. */
  card: boolean;
  reduction: boolean;
  /** 'own': just those that are for this sale alone, and count in no other. */
  coupon: boolean | 'own' | ((coupon: Held) => boolean);
  points: boolean;
  atDoor: boolean;
}

/**
 * In cents; or from what is usual for goods of such a price, in the way that the buyer has chosen. `others` is what
 * everybody pays for them outside of sales.
 */
export type Freight = number | ((usual: (cents: number, others?: number) => number) => number);

/** Some lines of one shop's order that are sold in one sale. */
export interface Sold extends Buyer {
  user: AccountRow;
  lines: Line[];
  entry: Record<string, unknown>;
}

/** The limits that goods have by themselves. */
type Limit =
  'on the shelf' | 'opening hours' | 'priced' | 'for everybody' | 'start of sale' | 'least' | 'most';

/**
 * How a sale sells. What it leaves out is as for ordinary goods. All that changes records belongs to the transaction in
 * which it is called.
 */
export interface Sale {
  /** The name that it has on goods, cart lines and orders. */
  sign: string;
  /**
   * Its page about some goods, by their id and their shop's; usually `plugins/SIGN/goods/goods`. `entry` is what it has
   * put into the order, where that is what asks.
   */
  pageOf?(goods: number, mch: number, entry?: Buyer['entry']): string;
  /** What it says of its goods, wherever they are shown in it: in lists, on their page, in the cart. */
  marks?(goods: GoodsRow): Partial<SaleMarks>;
  /** Reads what a line carries for it. */
  own?: v.GenericSchema<unknown, Own>;
  /** How many pieces a line is, where what the sale has put into the order says so. */
  num?(buyer: Buyer): number | undefined;
  /** The usual limits that its own take the place of. */
  replaces?: Limit[];
  counts: Counts;
  /** The sale that an order is in whose coupons are asked for by this name, where what it says tells another one. */
  soldAs?(entry: Record<string, unknown>): string | undefined;
  /** What is said of the coupons that are for it alone: their kind, what they are good for, and where they are used. */
  coupons?: { appoint_type: 4 | 5; content: string; page_url: string };

  /**
   * What the pieces that are wanted together cost, of one kind or of different goods, each with its answer; none for what isn't in the sale, or not any
   * more. Lists, pages, cart and order all ask here.
   */
  offer?(wanted: Wanted[], buyer: Buyer): (Offer | undefined)[];
  /** Why this person can't buy these together now, in words. */
  whyNot?(sold: Sold): string | undefined;
  /**
   * The ways in which they can be had, at which stores, and the freight; `asks` false: no form is filled in. `to` is who
   * gets them, where the sale has asked for that before.
   */
  delivery?(sold: Sold): {
    ways?: SendType[];
    stores?: number[];
    freight?: Freight;
    asks?: false;
    to?: { name: string; mobile: string };
  };
  /** What comes off for whoever buys enough, in place of the mall's promotion. */
  reduction?(sold: Sold): Reduction['steps'];
  /**
   * Payments that were made before there was an order, with what they count for, in cents. They are the order's once all
   * of it is paid; until then closing it leaves them to the sale.
   */
  prepaid?(sold: Sold): { payment: number; cents: number }[];

  /** Pieces of its own in place of the mall's stock. */
  stock?: { take(line: Line, order: number): void; giveBack(line: LineRow, num: number): void };
  /** What an order uses up beside pieces, and what closing it frees; `byShop` where its shop does that by itself. */
  uses?(sold: Sold, order: number): void;
  frees?(order: number, byShop: boolean): void;

  /**
   * Why an order can't be paid any more: asked before anybody chooses how, and when the money comes, also of one that has
   * been closed since.
   */
  whyNotPay?(order: OrderRow): string | undefined;
  /** What its payments are called on bills, and in the log of the balance. */
  bill?: string;
  /**
   * What follows from being paid. 'waits': the order takes effect with `startOrder`. 'stays': it is in effect, and sent
   * after `startOrder`. Until then `dropOrder` gives all of it back.
   */
  paid?(order: OrderRow): 'waits' | 'stays' | void;
  /** The days on which it comes, where that is more than once. */
  days?(sold: Sold): string[];
  /** What is said to whoever calls an order off too late, by the `isSettled` of its record. */
  settled?: string;
  /** There is nothing to send or to bring back: an office can call its orders off until they are finished. */
  isOnlyMoney?: true;
  /** What nobody can do with its orders. */
  without?: ('callOff' | 'closeByShop' | 'returns' | 'reviews')[];
  /** The sale itself says when its orders are finished, by `finishOrder`. */
  finishes?: true;

  /** What the checkout page shows of it beside its lines. */
  previews?(sold: Sold, lines: PreviewLine[]): Partial<PreviewShop>;
  /**
   * What buying in it brings, where that isn't all: commission alone for what makes the next thing cheaper, and nothing
   * for what can pay for it.
   */
  brings?: 'commission' | 'nothing';

  /** What the checkout page says of a line in it. */
  tells?(line: Line): Partial<PreviewLine>;
  /** What an order keeps of the sale, and what pages say of that now. */
  keeps?(sold: Sold): Record<string, unknown>;
  says?(order: OrderRow): SaidOfOrder;
  /** The same for its office, which has more to know than everybody. */
  saysToOffice?(order: OrderRow, said: SaleOfOrder): SaleOfOrder;
  /** What its office reads and changes of an order that comes several times. */
  periods?: {
    shown(order: OrderRow, number: number): PeriodInFull;
    delay(order: number, number: number, operate: 'delay' | 'cancel'): void;
    stop(order: number): void;
  };
  /** Takes the place of the order list after paying. */
  page?: string;
  /** Tells who has paid what comes of it, by the payment, in place of the mall's own result. */
  resultPage?(payment: number): string;
}

export type SaidOfOrder = SaleOfOrder &
  Partial<Pick<MallOrder, 'composition_list' | 'exchange_code' | 'goods_type' | 'status_text'>>;

/** All of it counts, as for ordinary goods; sales say what doesn't in theirs. */
export const all: Counts = {
  member: true,
  card: true,
  reduction: true,
  coupon: true,
  points: true,
  atDoor: true,
};

/** Nothing counts for what is given away. */
export const none: Counts = {
  member: false,
  card: false,
  reduction: false,
  coupon: false,
  points: false,
  atDoor: false,
};

/** Ordinary goods have the one without a name. */
const sales = new Map<string, Sale>([['', { sign: '', counts: all }]]);
/** With a `name` of their own, lines are sold by other rules, in an order of the same sale. */
export function addSale(sale: Sale, name = sale.sign) {
  const { offer } = sale;
  sales.set(
    name,
    offer
      ? {
          ...sale,
          offer: (wanted, buyer) =>
            offer(wanted, buyer).map((one, at) => one && neverDearer(one, wanted[at]!)),
        }
      : sale,
  );
}

/** Shops lower their prices while a sale runs: nobody pays more in it than without it. */
function neverDearer(offer: Offer, { usual, num }: Wanted): Offer | undefined {
  const { cents, member, integral, times = 1, agreed } = offer;
  const most = usual * num * times;
  if (agreed || cents < most) return offer;
  // The points would come on top.
  if (integral && cents) return;
  return { ...offer, cents: most, ...(member !== undefined && { member: Math.min(member, most) }) };
}

/** The sale of some lines; one that isn't there has nothing on offer. */
export const saleOf = (sign: string): Sale =>
  sales.get(sign) ?? { sign, counts: all, offer: (wanted) => wanted.map(() => undefined) };

/** The sales that bring nobody commission. */
export const bringingNothing = () => [...sales.keys()].filter((sign) => saleOf(sign).brings === 'nothing');

/** Whether there is a sale of this name. */
export const isSale = (sign: string) => sales.has(sign);

/** The sale whose own coupons count in this one; empty for those that count in many. */
export const saleOfCoupons = (sign: string) => (saleOf(sign).counts.coupon === 'own' ? sign : '');

/** The page of some goods, in a sale or outside of all; `mch` is their shop. */
export function pageIn(sign: string, goods: number, mch: number, entry?: Buyer['entry']) {
  if (sign) return saleOf(sign).pageOf?.(goods, mch, entry) ?? `/plugins/${sign}/goods/goods?id=${goods}`;
  return mch ? `/plugins/mch/goods/goods?id=${goods}&mch_id=${mch}` : `/pages/goods/goods?id=${goods}`;
}

/** What one kind alone costs, as pages and lists tell it. */
export const offerOf = (sale: Sale, wanted: Wanted, buyer: Buyer): Offer | undefined =>
  sale.offer ? sale.offer([wanted], buyer)[0] : { cents: wanted.usual * wanted.num };
