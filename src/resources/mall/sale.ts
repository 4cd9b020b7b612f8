import * as sales from './plugins';
import type { Call } from '../base/call';
import type { PreviewLine, PreviewShop } from './orders/checkout';
import type { GoodsDetail, MallGoods } from './goods/goods';
import type { MallOrder, OrderedGoods, Way } from './orders/order';
import type { CurrentPeriod } from './orders/period';

/** What sales say of their goods in lists; each adds its own marks. */
export interface SaleMarks {
  /** Seconds until the sale's end; below 0 it is over. */
  end_prepayment_time: number;
  /** In place of the sale's own tag. */
  tag: string;
  /** Some lists name their goods so, and have the price in a record of its own. */
  goods_name: string;
  goods: { price?: string };
  /** Of several goods together: their pictures, in place of one. */
  cover_pic_list: string[];
}

export type Marked = Partial<SaleMarks> & { unit?: string };

/** Goods that are sold together, with what all of them cost. */
export interface Bundle<Line> {
  name: string;
  total: string;
  lines: Line[];
}

/** How far something is that comes several times. */
export interface Deliveries {
  /** How many were paid for. */
  bought: number;
  /** The last one that has left, or was handed over; 0 before the first. */
  sent: number;
  /** The day of the next one, and its number; that is 0 once all have left. */
  next: string;
  number: number;
  /** Nothing has come yet, or all of it is on its way: money and goods can still go back as a whole. */
  isWhole: boolean;
  /** The last one waits to be received. */
  hasArrived: boolean;
  /** How often the freight is paid, where that isn't done at once. */
  freights?: number;
  /** Receives the last one, and so all of it. */
  receipt: [Call<{ order_id: number; week_number: number }>, { order_id: number; week_number: number }];
  /** The number of the last one, with those that come for what was put off. */
  last: number;
  /** The one that the office has to see to; only offices are told all of it. */
  toSee?: CurrentPeriod;
  /** Has them one by one. */
  page: string;
}

/** What is different about the orders of a sale. */
export interface SaleOrders {
  /** How one stands that isn't in effect yet. */
  waits?(order: Pick<MallOrder, 'is_pay'>): string;
  /** How one stands that the sale itself has closed. */
  closed?(order: MallOrder): string | undefined;
  deliveries?(order: MallOrder): Deliveries | undefined;
  /** What was sold together, in place of single goods. */
  bundles?(order: MallOrder): Bundle<OrderedGoods>[];
  /** More rows about the order. */
  facts?(order: MallOrder): [label: string, text?: string][];
  /** More buttons, in lists and at the foot of its page. */
  ways?(order: MallOrder): [text: string, way: Way][];
  /** There is nothing to send or to hand over. */
  isNothingSent?(order: MallOrder): boolean;
  /** Who receives it from the shop in the buyer's place, and hands it over: "团长" */
  handedOverBy?: string;
  /** It stays as it was ordered: nobody calls it off, or looks its form up. */
  isFinal?: true;
  /** What its buyer loses by calling it off now, in words. */
  loses?(order: MallOrder): string | undefined;
  /** What becomes of the money where its shop cancels it before all of that is paid. */
  unpaid?(order: MallOrder): string | undefined;
  /** The time in which it can be called off is over. */
  isSettled?(order: MallOrder): boolean;
  /** It isn't yet where it is picked up. */
  isToCome?(order: MallOrder): boolean;
  /** It doesn't tell how its price comes about. */
  onlyTotal?: true;
  /** Whose form its page shows: that of the order in place of those of its goods, or none. */
  answers?: 'order' | 'none';
  /** A list of its own, which is all that the result of a payment leads to. */
  page?: string;
}

/**
 * All that the app knows of a sale; what an entry leaves out is as for ordinary goods. What it draws on pages that
 * aren't its own are files in `components/mall/plugins/SALE`, and what it adds to records it declares beside its entry.
 */
export interface SaleEntry {
  /** Stands before the name of its goods. */
  tag?: string;
  /** A list of its goods alone says it already. */
  isSaidByList?: true;
  /** Its own line in lists, from goods that have what it takes. */
  says?(goods: Marked): string | undefined;
  /** What it asks beside money: "100积分" */
  price?(goods: Marked): string;
  /** Stands after the least price, where more than the kind is chosen that changes it. */
  priceFrom?: string;
  /** A bar in lists shows how much is gone. */
  showsSold?: true;
  /** Somebody else gets its goods, and pays for their way: what brings them to the buyer for nothing doesn't count. */
  receiverPaysWay?: true;
  /** Its goods outlast it, and can be kept as favourites. */
  canKeep?: true;
  /** What the page with the video is told besides; `false` where a tap always leads to the goods themselves. */
  video?: false | ((goods: MallGoods) => Record<string, string | number>);
  /** What it adds to the facts about some goods. */
  fact?(goods: GoodsDetail): [label: string, text: string] | undefined;
  /** Its strip on pages that the operator has put together: a title, what stands there without goods, and the way on. */
  strip?: { title: string; none: string; more: string };
  /**
   * In the cart, pieces of all kinds of some goods count together: what some of them cost, in cents, that would cost so much by
   * themselves, where `all` are ordered.
   */
  together?(goods: Partial<SaleMarks>, cents: number, num: number, all?: number): number;
  /** What it says to fewer than it takes: "至少采购10件" */
  least?(pieces: string): string;
  /** The keys of calls that aren't named as those of other sales. */
  calls?: Partial<Record<'preview' | 'submit' | 'payment' | 'coupons' | 'detail' | PosterCall, string>>;
  /** Its own posters are about what people have begun with its goods: these have the mall's usual ones. */
  postersAsUsual?: true;
  /** The sale by whose name its coupons are asked for, where that isn't its own. */
  couponSign?: Sign;
  /** What the checkout page says in place of a line's price. */
  linePrice?(line: PreviewLine): string | undefined;
  /** What the checkout page shows in place of single goods. */
  bundles?(shop: Partial<PreviewShop>): (Bundle<PreviewLine> & { saved: string; isPriced: boolean })[];
  /** Where paying leads, by the answer about the payment: whoever has paid, whoever hasn't, and who can't know yet. */
  afterPaying?: { paid?: AfterPaying; unpaid?: AfterPaying; unsure?: AfterPaying };
  orders?: SaleOrders;
}

export type PosterCall = 'poster' | 'poster_config' | 'poster_generate';
type AfterPaying = (payment: Record<string, unknown>) => Way;

/** The sales that goods can stand in, by the sign that their records carry. */
export type Sign = keyof typeof sales;

/** Merchants' goods carry a sign, too, and are sold like the mall's own. */
export const isUsual = (sign?: string) => !sign || sign === 'mch';

/** Page templates write signs with a hyphen. */
export const saleEntry = (sign = ''): SaleEntry | undefined => sales[sign.replaceAll('-', '_') as Sign];

const folders: Record<string, Sign> = { book: 'booking', pt: 'pintuan' };
/** The sale that a page belongs to: "plugins/pt/goods/goods" */
export function saleOfPage(route: string): Sign | undefined {
  const [root, folder = ''] = route.split('/');
  const sign = folders[folder] ?? folder;
  return root === 'plugins' && saleEntry(sign) ? (sign as Sign) : undefined;
}

/** What stands before the name of a sale's goods. */
export const saleTag = (sign?: string) => saleEntry(sign)?.tag ?? '';

/** What the sale itself says of its goods: "3人团", "定金10抵30". */
export const saleLine = (goods: Marked & { sign?: string }) => saleEntry(goods.sign)?.says?.(goods) ?? '';

/** How much of the goods is gone, in percent. */
export const soldShare = ({ sales = 0, goods_stock = 0 }: { sales?: number; goods_stock?: number }) =>
  sales ? (sales / (sales + goods_stock)) * 100 : 0;

/** The sales whose goods are presents: nobody else is told of them. */
export const givenAway = Object.entries<SaleEntry>(sales).flatMap(([sign, { receiverPaysWay }]) =>
  receiverPaysWay ? [sign] : [],
);

/** The strips that sales have on the operator's pages, by the names that templates have for them. */
export const strips = Object.fromEntries(
  Object.entries<SaleEntry>(sales).flatMap(([sign, { strip }]) =>
    strip ? [[sign.replaceAll('_', '-'), strip]] : [],
  ),
);

/** All that sales add to the facts about some goods. */
export const saleFacts = (goods: GoodsDetail) =>
  Object.values<SaleEntry>(sales).flatMap(({ fact }) => {
    const told = fact?.(goods);
    return told ? [told] : [];
  });

/** The sale whose own list of orders a payment leads to. */
export const saleWithOrders = (page: string) =>
  Object.values<SaleEntry>(sales).find(({ orders }) => orders?.page?.split('?')[0] === page.split('?')[0]);
