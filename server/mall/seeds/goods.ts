import type { FormGoods } from '@/resources/mall/goods/bookedDays';
import type { Reward } from '../people/rewards';
import type { GoodsType } from '@/resources/mall/goods/goods';
import type { SendType } from '@/resources/mall/orders/checkout';

/** Some goods of the mall as its first records have them; money is in yuan. */
export interface GoodsSeed {
  name: string;
  subtitle?: string;
  /** Files in `/images/mall/goods`, or in a folder of their own; the first is the cover. */
  pictures: string[];
  video?: string;
  price: number;
  /** Struck through. */
  original?: number;
  sold: number;
  unit?: string;
  type?: GoodsType;
  /** The option groups, and pictures for those of the first. */
  options?: Record<string, string[]>;
  optionPictures?: string[];
  /** What each kind costs on top; kinds go through the last group first. */
  more?: number[];
  /** How much there is of each kind, and the kinds of which there is nothing; true for all. */
  stock?: number;
  soldOut?: true | number[];
  /** Members pay less. */
  member?: true;
  vip?: string;
  /** The price has to be asked for. */
  negotiable?: 1;
  fresh?: true;
  gone?: true;
  /** Seconds from the first start until they can be bought. */
  sellIn?: number;
  least?: number;
  most?: number;
  /** Not for partners. */
  subsidised?: 1;
  mch?: number;
  /** Further categories of the mall, and those of their shop in which they stand. */
  also?: string[];
  own?: string[];
  /** How they are booked; the days begin today. */
  form?: Omit<FormGoods, 'calendar_start' | 'calendar_end'>;
  services?: string[];
  guarantee?: string;
  params?: [label: string, value: string][];
  /** The ways in which they can be had; without them all that their shop has. */
  ways?: SendType[];
  /** What else there is to say of how they come. */
  express?: string;
  limit?: string;
  /** What one gets for each piece; the balance in cents. */
  award?: Omit<Reward, 'coupons' | 'level'>;
  /** A paragraph each line; the further pictures follow. */
  detail: string;
}

/** Goods by the name of their category. */
export type Shelf = Record<string, GoodsSeed[]>;

/** The same with what all goods of a shop have in common; each can say otherwise. */
export const shelfOf = (common: Partial<GoodsSeed>, shelf: Shelf): Shelf =>
  Object.fromEntries(
    Object.entries(shelf).map(([name, goods]) => [name, goods.map((one) => ({ ...common, ...one }))]),
  );
