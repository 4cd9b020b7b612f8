import * as sales from './plugins';
import type { Call } from '../base/call';
import type { PreviewLine, PreviewShop } from './orders/checkout';
import type { GoodsDetail, MallGoods } from './goods/goods';
import type { MallOrder, OrderedGoods, PageLink } from './orders/order';
import type { CurrentPeriod } from './orders/period';

/** Fields that sales add to their goods in lists. Each sale extends this interface. */
export interface SaleMarks {
  /** Seconds until the sale ends; negative if it is over. */
  end_prepayment_time: number;
  /** Replaces the tag of the sale. */
  tag: string;
  /** In some lists the goods' name is in this field, and the price in `goods`. */
  goods_name: string;
  goods: { price?: string };
  /** The pictures of a bundle, in place of a single one. */
  cover_pic_list: string[];
}

/** Goods of any sale, with some of the fields that sales add. */
export type Marked = Partial<SaleMarks> & { unit?: string };

/** Goods that are sold together at a common price. */
export interface Bundle<Line> {
  name: string;
  total: string;
  lines: Line[];
}

/** The progress of an order with several deliveries. */
export interface Deliveries {
  /** The number of deliveries that were paid for. */
  bought: number;
  /** The number of the latest delivery that was sent or handed over; 0 before the first. */
  sent: number;
  /** The day of the next delivery. */
  next: string;
  /** The number of the delivery on that day; 0 once all are sent. */
  number: number;
  /** Either no delivery has arrived yet, or all are sent: only then can the whole order be refunded or returned. */
  isWhole: boolean;
  /** The last delivery of the order has been sent, and the buyer hasn't confirmed its receipt yet. */
  hasArrived: boolean;
  /** How many deliveries charge freight; missing if it is charged once. */
  freights?: number;
  /** The call that confirms the receipt of the last delivery, and its values. */
  receipt: [Call<{ order_id: number; week_number: number }>, { order_id: number; week_number: number }];
  /** The number of the last delivery, including those that replace postponed ones. */
  last: number;
  /** The delivery that the office has to handle next; only offices get all of its fields. */
  toSee?: CurrentPeriod;
  /** The page with the list of deliveries. */
  page: string;
}

/** The differences between a sale's orders and ordinary ones. */
export interface SaleOrders {
  /** The state of an order that the shop can't send yet: "拼团中", "待付款" */
  waits?(order: Pick<MallOrder, 'is_pay'>): string;
  /** The state of an order that the sale has closed. */
  closed?(order: MallOrder): string | undefined;
  deliveries?(order: MallOrder): Deliveries | undefined;
  /** The bundles of an order, if the sale sells bundles and not single goods. */
  bundles?(order: MallOrder): Bundle<OrderedGoods>[];
  /** Additional rows in the order's details. */
  facts?(order: MallOrder): [label: string, text?: string][];
  /** Additional buttons, in lists and on the order's page. */
  ways?(order: MallOrder): [text: string, way: PageLink][];
  /** Whether nothing has to be sent or handed over. */
  isNothingSent?(order: MallOrder): boolean;
  /** The role that hands over the goods to the buyer in place of a clerk: "团长" */
  handedOverBy?: string;
  /** Orders can't be cancelled, and have no page for their form. */
  isFinal?: true;
  /** The loss for a buyer who cancels now, in words. */
  loses?(order: MallOrder): string | undefined;
  /** For orders that are paid in part: a note on the money if the shop cancels the order. */
  unpaid?(order: MallOrder): string | undefined;
  /** Whether it is too late to cancel the order. */
  isSettled?(order: MallOrder): boolean;
  /** Whether the goods haven't arrived yet at the place where the buyer picks them up. */
  isToCome?(order: MallOrder): boolean;
  /** Only the total price is shown, not how it is calculated. */
  onlyTotal?: true;
  /** The forms on the order's page: the order's own in place of those of its goods, or none. */
  answers?: 'order' | 'none';
  /** The page with the sale's own orders; after a payment it opens in place of the result. */
  page?: string;
}

/**
 * The app's rules for one sale; missing fields mean that it is like ordinary goods. Widgets that a sale adds to other
 * pages are in `components/mall/plugins/SALE`; fields that it adds to records are declared beside its entry.
 */
export interface SaleEntry {
  /** The tag in front of its goods' names. */
  tag?: string;
  /** Lists that only contain this sale's goods leave out the tag, as the list's title says the same. */
  isSaidByList?: true;
  /** The sale's own text about goods in lists, if they have the fields for it: "3人团", "定金10抵30" */
  says?(goods: Marked): string | undefined;
  /** The price in a currency other than money: "100积分" */
  price?(goods: Marked): string;
  /** A text after the lowest price, if the price depends on more choices than the variant: "/期起" */
  priceFrom?: string;
  /** Lists show a bar with the part that is sold. */
  showsSold?: true;
  /** The goods are presents: the receiver pays for the delivery, and the buyer's free delivery doesn't apply. */
  receiverPaysWay?: true;
  /** The goods still exist after the sale, so they can be marked as favourites. */
  canKeep?: true;
  /** Additional parameters for the page with the goods' video; `false` if a tap never opens the video first. */
  video?: false | ((goods: MallGoods) => Record<string, string | number>);
  /** A row that the sale adds to the details of goods: ["规格", "粉白"] */
  fact?(goods: GoodsDetail): [label: string, text: string] | undefined;
  /** Its strip on the operator's pages: the title, the text if there are no goods, and the link to more. */
  strip?: { title: string; none: string; more: string };
  /**
   * For sales with a price that falls with the quantity, counting all variants of some goods together: the price of
   * `num` pieces in the cart, in cents. `cents` is their price without that discount, `all` the number of pieces that
   * are ordered.
   */
  together?(goods: Partial<SaleMarks>, cents: number, num: number, all?: number): number;
  /** The message if the quantity is below the minimum: "至少采购10件" */
  least?(pieces: string): string;
  /** The paths of calls that aren't named like those of other sales. */
  calls?: Partial<Record<'preview' | 'submit' | 'payment' | 'coupons' | 'detail' | PosterCall, string>>;
  /** Posters of its goods are the mall's usual ones, as its own posters are for a user's started game or group. */
  postersAsUsual?: true;
  /** The sale whose coupons can be used, if not its own. */
  couponSign?: Sign;
  /** Replaces a line's price on the checkout page: "¥12.00 x 4期" */
  linePrice?(line: PreviewLine): string | undefined;
  /** The bundles on the checkout page, if the sale sells bundles and not single goods. */
  bundles?(shop: Partial<PreviewShop>): (Bundle<PreviewLine> & { saved: string; isPriced: boolean })[];
  /**
   * The page that follows the checkout: after a payment, without one, and if the app can't tell whether it was paid.
   */
  afterPaying?: { paid?: AfterPaying; unpaid?: AfterPaying; unsure?: AfterPaying };
  orders?: SaleOrders;
}

export type PosterCall = 'poster' | 'poster_config' | 'poster_generate';
type AfterPaying = (payment: Record<string, unknown>) => PageLink;

/** The names of the sales, as goods tell them in their `sign`. */
export type Sign = keyof typeof sales;

/** Whether goods are sold as usual: merchants' goods have a sign, too. */
export const isUsual = (sign?: string) => !sign || sign === 'mch';

/** The entry of a sale. Page templates write its name with a hyphen. */
export const saleEntry = (sign = ''): SaleEntry | undefined => sales[sign.replaceAll('-', '_') as Sign];

/** Folders in `src/plugins` that aren't called like their sale. */
const folders: Record<string, Sign> = { book: 'booking', pt: 'pintuan' };
/** The sale that a page belongs to, such as "plugins/pt/goods/goods". */
export function saleOfPage(route: string): Sign | undefined {
  const [root, folder = ''] = route.split('/');
  const sign = folders[folder] ?? folder;
  return root === 'plugins' && saleEntry(sign) ? (sign as Sign) : undefined;
}

/** The tag in front of the names of a sale's goods. */
export const saleTag = (sign?: string) => saleEntry(sign)?.tag ?? '';

/** The sale's own text about goods in lists: "3人团", "定金10抵30". */
export const saleLine = (goods: Marked & { sign?: string }) => saleEntry(goods.sign)?.says?.(goods) ?? '';

/** The part of the goods that is sold, in percent. */
export const soldShare = ({ sales = 0, goods_stock = 0 }: { sales?: number; goods_stock?: number }) =>
  sales ? (sales / (sales + goods_stock)) * 100 : 0;

/** The sales whose goods are presents: other users must not see these purchases. */
export const giftSales = Object.entries<SaleEntry>(sales).flatMap(([sign, { receiverPaysWay }]) =>
  receiverPaysWay ? [sign] : [],
);

/** The strips of sales on the operator's pages, by their names in templates. */
export const saleStrips = Object.fromEntries(
  Object.entries<SaleEntry>(sales).flatMap(([sign, { strip }]) =>
    strip ? [[sign.replaceAll('_', '-'), strip]] : [],
  ),
);

/** The rows that all sales add to the details of goods. */
export const saleFacts = (goods: GoodsDetail) =>
  Object.values<SaleEntry>(sales).flatMap(({ fact }) => {
    const row = fact?.(goods);
    return row ? [row] : [];
  });

/** The sale whose own list of orders is at this page. */
export const saleWithOrders = (page: string) =>
  Object.values<SaleEntry>(sales).find(({ orders }) => orders?.page?.split('?')[0] === page.split('?')[0]);
