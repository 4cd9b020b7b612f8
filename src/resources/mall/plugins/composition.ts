import { mall } from '../../base/call';
import { centsOf, moneyText } from '../../base/format';
import {
  totalStock,
  priceRange,
  maxQuantity,
  whyCannotBuy,
  type GoodsAttr,
  type GoodsToPick,
  type MallPage,
} from '../goods/goods';
import type { OrderedGoods } from '../orders/order';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** The id of the bundle. */
    composition_id: number;
  }
}

declare module '../goods/goods' {
  interface SaleInfoOfGoods {
    /** The bundles that contain these goods, and the page with all of them. */
    composition?: { url: string; list: Composition[] };
  }
}

declare module '../orders/checkout' {
  interface PreviewLine {
    /** The line's price in a bundle. */
    total_price?: string;
  }
  interface PreviewShop {
    /** Replaces `goods_list`; `composition_price` is the discount of the bundle. */
    composition_list?: (Pick<Composition, 'type'> & {
      goods_list: PreviewLine[];
      total_price: string;
      composition_price: string;
    })[];
  }
}

declare module '../orders/order' {
  interface MallOrder {
    /** The ordered bundles with their goods. */
    composition_list?: OrderedBundle[];
  }
  interface SaleOfOrder {
    /** The bundles that the order's lines belong to, one after the other: `size` is the number of lines in each. */
    bundles?: { type: Composition['type']; size: number }[];
  }
}

/** A bundle that was ordered. */
export interface OrderedBundle extends Pick<Composition, 'type'> {
  total_price: string;
  goods_list: OrderedGoods[];
}

/** The values of a bundle's `type`: the buyer gets all of its goods, or the first and at least one of the others. */
export const FIXED = 1;
export const FREE = 2;

/** A bundle ("composition"): goods that are cheaper together. */
export interface Composition {
  id: number;
  /** 1: fixed, with all of its goods, 2: free, with the main goods (first in the list) and any of the others. */
  type: 1 | 2;
  name: string;
  /** The lowest price of the bundle, in yuan. */
  min_composition_price: string;
  /** The highest discount; for a free bundle, that with all of its goods. */
  max_discount?: string;
  cover_pic_list: string[];
}

/** Goods of a bundle, with the price range of their variants in it. */
export interface BundledGoods {
  id: number;
  goods_id: number;
  name: string;
  cover_pic: string;
  min_price: string;
  max_price: string;
}

/** A bundle in a list. The main goods of a free bundle are in `host_list`, all other goods in `goods_list`. */
export interface ListedBundle extends Omit<Composition, 'name' | 'cover_pic_list'> {
  name?: string;
  cover_pic_list?: string[];
  host_list: BundledGoods[];
  goods_list: BundledGoods[];
}

/** The goods of a bundle, and what its card shows. A missing name or pictures are taken from the goods. */
export function shownBundle({ host_list, goods_list, ...bundle }: ListedBundle) {
  const goods = [...host_list, ...goods_list];
  const name = bundle.name || goods.map((one) => one.name).join('＋');
  const pictures = bundle.cover_pic_list?.length ? bundle.cover_pic_list : goods.map((one) => one.cover_pic);
  return { goods, card: { ...bundle, name, cover_pic_list: pictures } };
}

/** Goods in a bundle, from which the buyer chooses a variant. Their prices are those in the bundle. */
export interface GoodsInBundle extends GoodsToPick {
  /** The discount per piece, in yuan. */
  off: string;
}

/** `activityBg` is the banner's URL, or the name of the mall's default banner. */
export const bundleConfig = mall<void, { activityBg: string; rule: string }>('composition.config', {
  method: 'GET',
});
export const bundleList = mall<{ keyword?: string; page: number; size?: number }, MallPage<ListedBundle>>(
  'composition.index',
  { method: 'GET' },
);

/** Loads a bundle. With a `goods_id`, `others` has further bundles with these goods. */
export const bundleDetail = mall<
  { composition_id: number | string; goods_id?: number | string },
  { bundle: Composition & { goods: GoodsInBundle[] }; others: Composition[] }
>('composition.detail', { gone: { bundle: '套餐不存在' }, method: 'GET' });

/** The name that some servers send in place of a banner's URL. */
const DEFAULT_BANNER = 'statics/img/plugins/composition-banner.png';
/** The banner's URL; `defaultUrl` is that of the mall's default banner. */
export const bannerOf = (activityBg: string, defaultUrl = '') =>
  activityBg === DEFAULT_BANNER ? defaultUrl : activityBg;

/** Whether the goods at this position are required: all goods of a fixed bundle are, and the first of a free one. */
export const isRequiredAt = (type: Composition['type'], index: number) => type === FIXED || index === 0;

/** The message if the chosen goods aren't a valid bundle. `offeredIds` are those of all goods in the bundle. */
export function whyNotBundle(type: Composition['type'], offeredIds: number[], chosenIds: number[]) {
  const areAllOffered = chosenIds.every((id) => offeredIds.includes(id));
  if (new Set(chosenIds).size < chosenIds.length || !areAllOffered) return '商品和套餐不一致，请重新选择';
  if (offeredIds.some((id, index) => isRequiredAt(type, index) && !chosenIds.includes(id)))
    return type === FIXED ? '固定套餐的商品不能单独购买' : '搭配套餐必须包含主商品';
  if (chosenIds.length < 2) return '请至少再选一件搭配商品';
}

/** The variant with the chosen id. If goods have only one variant, it is always chosen. */
export const chosenKind = ({ attr }: GoodsInBundle, chosenId?: number) =>
  attr.length === 1 ? attr[0] : attr.find(({ id }) => id === chosenId);

/** Goods that are chosen for a bundle, and their variant once it is chosen. */
interface ChosenGoods {
  goods: GoodsInBundle;
  kind?: GoodsAttr;
}

/** The price per piece in the bundle, in cents; without a chosen variant it is that of the cheapest one. */
const priceInBundle = ({ goods, kind }: ChosenGoods) => centsOf(kind?.price ?? priceRange(goods)[0]);
/** The stock of the chosen variant, or of all variants. */
const stockOf = ({ goods, kind }: ChosenGoods) => kind?.stock ?? totalStock(goods);
/** The price per piece outside of the bundle, in cents. */
export const usualPrice = (chosen: ChosenGoods) => priceInBundle(chosen) + centsOf(chosen.goods.off);

/** The message if goods can't be chosen now; undefined if they can. */
export function whyUnavailable(chosen: ChosenGoods) {
  // `Infinity`: the stock is checked below, as a bundle has other messages for it.
  const refusal = whyCannotBuy(chosen.goods, { stock: Infinity }, 1);
  if (refusal !== undefined) return refusal;
  if (stockOf(chosen)) return undefined;
  // Goods that have left the bundle have no variants in it.
  return chosen.goods.attr.length ? '已售罄' : '已不在活动中';
}

/** The maximum number of bundles that the user can buy with these goods. */
export const maxBundles = (chosen: ChosenGoods[]) =>
  Math.min(...chosen.map((one) => (whyUnavailable(one) ? 0 : maxQuantity(one.goods, stockOf(one)))));

/** The message if `num` bundles aren't available. */
export const whyTooMany = (chosen: ChosenGoods[], num: number) =>
  chosen
    .map((one) => whyUnavailable(one) ?? whyCannotBuy(one.goods, { stock: stockOf(one) }, num))
    .find(Boolean);

/**
 * The price of `num` bundles and the discount, in cents. For goods without a chosen variant the cheapest one counts.
 */
export function costOfBundle(chosen: ChosenGoods[], num: number) {
  const sumOf = (cents: (one: ChosenGoods) => number) =>
    chosen.reduce((sum, one) => sum + cents(one), 0) * num;
  const total = sumOf(priceInBundle);
  return { total, saved: sumOf(usualPrice) - total };
}

/** The discount of a bundle as a text; empty if there is none. */
export const savedText = ({ type, max_discount }: Pick<Composition, 'type' | 'max_discount'>) =>
  Number(max_discount) ? `${type === FIXED ? '已省' : '最高省'} ¥${moneyText(max_discount)}` : '';

/** The name of a bundle's type. */
export const compositionType = ({ type }: Pick<Composition, 'type'>) =>
  type === FIXED ? '固定套餐' : '搭配套餐';

/**
 * The lowest price of a bundle in cents, from the prices of its goods. A fixed bundle includes all goods, a free one at
 * least the first and the cheapest of the others.
 */
export function lowestBundlePrice(type: Composition['type'], [first = 0, ...others]: number[]) {
  return first + (type === FIXED ? others.reduce((sum, price) => sum + price, 0) : Math.min(...others));
}

/** Goods that are cheaper if they are bought together, as a bundle. */
export const composition: SaleEntry = {
  tag: '套餐组合',
  bundles: ({ composition_list = [] }) =>
    composition_list.map(({ type, goods_list, total_price, composition_price }) => ({
      name: compositionType({ type }),
      total: total_price,
      saved: composition_price,
      // A fixed bundle has a single price for all of its goods.
      isPriced: type === FREE,
      lines: goods_list.map((line) => ({
        ...line,
        // The checkout page shows the price in the bundle, if the server sends it.
        total_original_price: line.total_price || line.total_original_price,
      })),
    })),
  orders: {
    bundles: ({ composition_list = [] }) =>
      composition_list.map(({ type, goods_list, total_price }) => ({
        name: compositionType({ type }),
        total: total_price,
        lines: goods_list,
      })),
  },
};
