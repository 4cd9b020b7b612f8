import type { FormGoods } from '@/resources/mall/goods/bookedDays';
import type { Reward } from '../people/rewards';
import type { GoodsType } from '@/resources/mall/goods/goods';
import type { SendType } from '@/resources/mall/orders/checkout';

/** Goods at the first start; money is in yuan. */
export interface GoodsSeed {
  name: string;
  subtitle?: string;
  /** Files in `/images/mall/goods`, or in a folder of their own; the first is the cover. */
  pictures: string[];
  video?: string;
  price: number;
  /** The price that is shown struck through. */
  original?: number;
  sold: number;
  unit?: string;
  type?: GoodsType;
  /** The option groups, and pictures for those of the first. */
  options?: Record<string, string[]>;
  optionPictures?: string[];
  /** The surcharge of each kind; kinds are ordered by the first group of options, then by the next. */
  more?: number[];
  /** The stock of each kind, and the indexes of those sold out; true if all are. */
  stock?: number;
  soldOut?: true | number[];
  /** Members pay less. */
  member?: true;
  vip?: string;
  /** The price has to be asked for. */
  negotiable?: 1;
  fresh?: true;
  gone?: true;
  /** Seconds from the first start until the sale of the goods begins. */
  sellIn?: number;
  least?: number;
  most?: number;
  /** Partners can't buy the goods. */
  subsidised?: 1;
  mch?: number;
  /** Further categories of the mall, and categories of their shop. */
  also?: string[];
  own?: string[];
  /** How the goods are booked; the days begin today. */
  form?: Omit<FormGoods, 'calendar_start' | 'calendar_end'>;
  services?: string[];
  guarantee?: string;
  params?: [label: string, value: string][];
  /** The ways of delivery; without them, all that their shop has. */
  ways?: SendType[];
  /** A further note on delivery. */
  express?: string;
  limit?: string;
  /** The reward for each piece; the balance is in cents. */
  award?: Omit<Reward, 'coupons' | 'level'>;
  /** The description: each line is a paragraph, and the further pictures follow. */
  detail: string;
}

/** Goods by the name of their category. */
export type Shelf = Record<string, GoodsSeed[]>;

/** Adds fields that all goods of a shop have in common; the goods' own fields take precedence. */
export const shelfOf = (common: Partial<GoodsSeed>, shelf: Shelf): Shelf =>
  Object.fromEntries(
    Object.entries(shelf).map(([name, goods]) => [name, goods.map((one) => ({ ...common, ...one }))]),
  );
