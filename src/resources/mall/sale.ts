import * as sales from './plugins';
import type { Call } from '../base/call';
import type { PreviewLine, PreviewShop } from './orders/checkout';
import type { GoodsDetail, MallGoods } from './goods/goods';
import type { MallOrder, OrderedGoods, PageLink } from './orders/order';
import type { CurrentPeriod } from './orders/period';

/** Fields that sales add to their goods in lists. Each sale extends this interface in its own file. */
export interface SaleMarks {
  /** Seconds until the sale ends; negative if it is over. */
  end_prepayment_time: number;
  /** Replaces the sale's usual tag. */
  tag: string;
  /** In some lists the goods' name is in this field, and the price in `goods`. */
  goods_name: string;
  goods: { price?: string };
  /** The pictures of a bundle, in place of a single one. */
  cover_pic_list: string[];
}

/** Goods in a list, with the fields that their sale has added. `unit` is the word for one piece: "件" */
export type Marked = Partial<SaleMarks> & { unit?: string };

/** Goods that are sold together at a common price. */
export interface Bundle<Line> {
  name: string;
  /** The price of the bundle, in yuan. */
  total: string;
  lines: Line[];
}

/** The progress of an order that the shop sends in several deliveries, such as one each week. */
export interface Deliveries {
  /** How many deliveries the buyer has paid for. */
  bought: number;
  /** The number of the latest delivery that was sent or handed over; 0 before the first. */
  sent: number;
  /** The day of the next delivery: "2026-12-24" */
  next: string;
  /** The number of the delivery on that day; 0 once all are sent. */
  nextNumber: number;
  /** Either no delivery was sent yet, or all are sent: only then can the whole order be refunded or returned. */
  isWhole: boolean;
  /** The last delivery of the order has been sent, and the buyer hasn't confirmed its receipt yet. */
  awaitsReceipt: boolean;
  /** The number of deliveries for which the buyer pays freight; missing if it is paid once for all. */
  freights?: number;
  /** The call that confirms the receipt of the last delivery, and its values. */
  receipt: [Call<{ order_id: number; week_number: number }>, { order_id: number; week_number: number }];
  /** The number of the last delivery: higher than `bought` if postponed deliveries were replaced by others. */
  last: number;
  /** The delivery that the office has to handle next; only offices get all of its fields. */
  forOffice?: CurrentPeriod;
  /** The page with the list of deliveries. */
  page: string;
}

/** The differences between a sale's orders and ordinary ones. */
export interface SaleOrders {
  /** The state of an order that the shop can't send yet: "拼团中", "待付款". Only called for such orders. */
  waits?(order: Pick<MallOrder, 'is_pay'>): string;
  /** The state of an order that the sale itself has closed: "未成团，已退款". Undefined for all other orders. */
  closed?(order: MallOrder): string | undefined;
  deliveries?(order: MallOrder): Deliveries | undefined;
  /** The bundles of an order, if the sale sells bundles and not single goods. */
  bundles?(order: MallOrder): Bundle<OrderedGoods>[];
  /** Additional rows in the order's details. */
  detailsRows?(order: MallOrder): [label: string, text?: string][];
  /** Additional buttons, in lists and on the order's page: their text, and the page that they open. */
  buttons?(order: MallOrder): [text: string, page: PageLink][];
  /** Whether nothing has to be sent or handed over. */
  isNothingSent?(order: MallOrder): boolean;
  /** The role that hands over the goods to the buyer in place of a clerk: "团长" */
  handedOverBy?: string;
  /** Neither the buyer nor the shop can cancel a paid order. */
  isFinal?: true;
  /** A warning with the money that a buyer loses by cancelling now. */
  cancelWarning?(order: MallOrder): string | undefined;
  /** For unpaid orders with a paid deposit: what happens to the deposit if the shop cancels the order, in words. */
  depositNote?(order: MallOrder): string | undefined;
  /** Whether it is too late to cancel the order, as after the end of a group buy. */
  isSettled?(order: MallOrder): boolean;
  /** Whether the goods haven't arrived yet at the place where the buyer picks them up. */
  isToCome?(order: MallOrder): boolean;
  /** Only the total price is shown, not how it is calculated. */
  onlyTotal?: true;
  /**
   * Which filled-in forms the order's page shows. "order": the form of the whole order, if it has one, "none": no form;
   * by default the forms of its goods.
   */
  shownForms?: 'order' | 'none';
  /** The page that lists only this sale's orders; after a payment it opens in place of the result. */
  page?: string;
}

/**
 * The app's rules for one sale; missing fields mean that it is like ordinary goods. Widgets that a sale adds to other
 * pages are in `components/mall/plugins/SALE`; fields that it adds to records are declared beside its entry.
 */
export interface SaleEntry {
  /** The tag in front of the names of the sale's goods. */
  tag?: string;
  /** A list that only contains this sale's goods leaves out their tags, as its title says the same. */
  listHidesTag?: true;
  /** The sale's own text about goods in lists, if they have the fields for it: "3人团", "定金10抵30" */
  listText?(goods: Marked): string | undefined;
  /** The price in a currency other than money: "100积分" */
  price?(goods: Marked): string;
  /** A text after the lowest price, if the price depends on more choices than the variant: "/期起" */
  priceFrom?: string;
  /** Lists show a bar with the part that is sold. */
  showsSold?: true;
  /** The goods are presents: the receiver pays for the delivery, and the buyer's free delivery doesn't apply. */
  receiverPaysFreight?: true;
  /** The goods still exist after the sale, so they can be marked as favourites. */
  canBeFavourite?: true;
  /**
   * In some lists a tap on goods opens their video first. These are the parameters that the sale adds to the video's
   * page; with `false` a tap always opens the goods.
   */
  video?: false | ((goods: MallGoods) => Record<string, string | number>);
  /** A row that the sale adds to the details of goods: ["规格", "粉白"] */
  detailsRow?(goods: GoodsDetail): [label: string, text: string] | undefined;
  /**
   * The sale's strip of goods on the operator's pages: its title, the text if there are no goods (`none`), and the page
   * with all goods of the sale (`more`).
   */
  strip?: { title: string; none: string; more: string };
  /**
   * The price of `num` pieces in the cart, in cents, for sales that are cheaper in larger quantities. `cents` is the
   * price of all `num` pieces without that discount. `all` is the quantity that decides the discount, the pieces of all
   * variants of the same goods; by default `num`.
   */
  quantityPrice?(goods: Partial<SaleMarks>, cents: number, num: number, all?: number): number;
  /** The message if the quantity is below the minimum: "至少采购10件" */
  minQuantityText?(pieces: string): string;
  /** Calls whose names don't follow the pattern for sales (`callsOf`, `posterCallsOf`): `{ poster: 'poster.goods' }` */
  calls?: Partial<Record<'preview' | 'submit' | 'payment' | 'coupons' | 'detail' | PosterCall, string>>;
  /** The goods have the mall's usual posters. The sale's own posters only invite friends to a group of buyers. */
  postersAsUsual?: true;
  /** The sale whose coupons can be used, if not its own. */
  couponSign?: Sign;
  /** Replaces a line's price on the checkout page: "¥12.00 x 4期" */
  linePrice?(line: PreviewLine): string | undefined;
  /**
   * The bundles on the checkout page, if the sale sells bundles and not single goods. `saved` is the discount; with
   * `isPriced` each line shows its own price.
   */
  bundles?(shop: Partial<PreviewShop>): (Bundle<PreviewLine> & { saved: string; isPriced: boolean })[];
  /**
   * The sale's own pages after the checkout: one for a paid order, one for an unpaid order, and one if the app can't
   * tell whether the order is paid (`unsure`).
   */
  afterPaying?: { paid?: AfterPaying; unpaid?: AfterPaying; unsure?: AfterPaying };
  orders?: SaleOrders;
}

export type PosterCall = 'poster' | 'poster_config' | 'poster_generate';
/** Answers the page to open, from the values of the payment. */
type AfterPaying = (payment: Record<string, unknown>) => PageLink;

/** The names of the sales: the possible values of `sign` in goods and orders. */
export type Sign = keyof typeof sales;

/** Whether goods belong to no sale. The sign "mch" only marks goods of a merchant. */
export const isUsual = (sign?: string) => !sign || sign === 'mch';

/** The entry of a sale. Page templates write the sale's name with a hyphen, as "flash-sale". */
export const saleEntry = (sign = ''): SaleEntry | undefined => sales[sign.replaceAll('-', '_') as Sign];

/** The sales whose folder in `src/plugins` has another name, by that folder. */
const salesByFolder: Record<string, Sign> = { book: 'booking', pt: 'pintuan' };
/** The sale that a page belongs to, such as "plugins/pt/goods/goods". */
export function saleOfPage(route: string): Sign | undefined {
  const [root, folder = ''] = route.split('/');
  const sign = salesByFolder[folder] ?? folder;
  return root === 'plugins' && saleEntry(sign) ? (sign as Sign) : undefined;
}

/** The tag in front of the names of a sale's goods. */
export const saleTag = (sign?: string) => saleEntry(sign)?.tag ?? '';

/** The sale's own text about goods in lists: "3人团", "定金10抵30". */
export const saleLine = (goods: Marked & { sign?: string }) => saleEntry(goods.sign)?.listText?.(goods) ?? '';

/** The part of the goods that is sold, in percent. */
export const soldShare = ({ sales: sold = 0, goods_stock = 0 }: { sales?: number; goods_stock?: number }) =>
  sold ? (sold / (sold + goods_stock)) * 100 : 0;

/** The signs of sales whose goods are presents (`receiverPaysFreight`). Other users must not see these purchases. */
export const giftSales = Object.entries<SaleEntry>(sales).flatMap(([sign, { receiverPaysFreight }]) =>
  receiverPaysFreight ? [sign] : [],
);

/** The strips of sales on the operator's pages, by their names in templates. */
export const saleStrips = Object.fromEntries(
  Object.entries<SaleEntry>(sales).flatMap(([sign, { strip }]) =>
    strip ? [[sign.replaceAll('_', '-'), strip]] : [],
  ),
);

/** The rows that all sales add to the details of goods. */
export const saleFacts = (goods: GoodsDetail) =>
  Object.values<SaleEntry>(sales).flatMap(({ detailsRow }) => {
    const row = detailsRow?.(goods);
    return row ? [row] : [];
  });

/** The sale whose orders are listed on this page. */
export const saleWithOrders = (page: string) =>
  Object.values<SaleEntry>(sales).find(({ orders }) => orders?.page?.split('?')[0] === page.split('?')[0]);
