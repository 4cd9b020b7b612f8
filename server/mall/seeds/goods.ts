import type { FormGoods } from '@/resources/mall/goods/bookedDays';
import type { Reward } from '../people/rewards';
import type { GoodsType } from '@/resources/mall/goods/goods';
import type { SendType } from '@/resources/mall/orders/checkout';

/** Goods that the mall and its merchants sell from the first start; money is in yuan. */
export interface GoodsSeed {
  name: string;
  subtitle?: string;
  /** Files in `/images/mall/goods`, or with another folder: "mall/cards/tea". The first is the cover. */
  pictures: string[];
  /** The name of a video in the same folder. */
  video?: string;
  price: number;
  /** The price that is shown struck through. */
  original?: number;
  /** The number of pieces sold so far. */
  sold: number;
  /** The word for one piece; "件" if missing. */
  unit?: string;
  type?: GoodsType;
  /** The groups of options, such as colours and sizes. Each combination of options is a kind of the goods. */
  options?: Record<string, string[]>;
  /** Pictures for the options of the first group. */
  optionPictures?: string[];
  /** The surcharge of each kind; kinds are ordered by the first group of options, then by the next. */
  surcharges?: number[];
  /** The stock of each kind that isn't sold out. */
  stock?: number;
  /** The indexes of the kinds that are sold out; true if all are. */
  soldOut?: true | number[];
  /** Members pay less. */
  member?: true;
  /** The price for holders of the paid member card, in tenths of the usual one: "9.5". */
  vip?: string;
  /** There is no fixed price: buyers ask the shop for it. */
  negotiable?: 1;
  /** Marked as new. */
  isNew?: true;
  /** Not for sale: taken off the shop's shelf. */
  offShelf?: true;
  /** Seconds from the first start until the sale of the goods begins. */
  sellIn?: number;
  /** The fewest and the most pieces that a user can buy; no limit if missing. */
  minQuantity?: number;
  maxQuantity?: number;
  /** 1: subsidised for residents. Users who sell for the mall (partners) can't buy the goods. */
  subsidised?: 1;
  /** The id of the merchant's shop; if missing, the mall itself sells the goods. */
  mch?: number;
  /** Further categories of the mall that have the goods. */
  moreCategories?: string[];
  /** The categories of the merchant's own shop that have the goods. */
  shopCategories?: string[];
  /** How the goods are booked. The first and the last day that can be booked aren't stored, as they depend on today. */
  form?: Omit<FormGoods, 'calendar_start' | 'calendar_end'>;
  /** Short promises on the page of the goods, such as "7天无理由退货". */
  services?: string[];
  /** A further promise, shown beside `services`. */
  guarantee?: string;
  /** The rows of the table with the goods' properties. */
  params?: [label: string, value: string][];
  /** The ways of delivery; without them, all that their shop has. */
  ways?: SendType[];
  /** A further note on delivery. */
  express?: string;
  /** A restriction of the delivery, in words: "冷冻食品，不走快递" */
  limit?: string;
  /** The reward for each piece; the balance is in cents. `people/coupon.ts` adds coupons later. */
  award?: Omit<Reward, 'coupons' | 'level'>;
  /** The description: each line is a paragraph, and the further pictures follow. */
  detail: string;
}

/** Goods by the name of the mall's category that has them. */
export type Shelf = Record<string, GoodsSeed[]>;

/** Adds fields that all goods of a shop have in common; the goods' own fields take precedence. */
export const shelfOf = (common: Partial<GoodsSeed>, shelf: Shelf): Shelf =>
  Object.fromEntries(
    Object.entries(shelf).map(([name, goods]) => [name, goods.map((one) => ({ ...common, ...one }))]),
  );
