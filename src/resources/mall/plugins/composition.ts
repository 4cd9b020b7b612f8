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
    composition_list?: OrderedBundle[];
  }
  interface SaleOfOrder {
    /** The bundles of the order; each one consists of the next `size` lines. */
    bundles?: { type: Composition['type']; size: number }[];
  }
}

/** A bundle that was ordered. */
export interface OrderedBundle extends Pick<Composition, 'type'> {
  total_price: string;
  goods_list: OrderedGoods[];
}

/** A bundle: goods that are cheaper together. */
export interface Composition {
  id: number;
  /** 1: fixed, with all of its goods, 2: free, with the first goods and any of the others. */
  type: 1 | 2;
  name: string;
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

/** A bundle in a list. The goods that every free bundle includes are in `host_list`. */
export interface ListedBundle extends Omit<Composition, 'name' | 'cover_pic_list'> {
  name?: string;
  cover_pic_list?: string[];
  host_list: BundledGoods[];
  goods_list: BundledGoods[];
}

/** The goods of a bundle, and its data for a card. A missing name or pictures are taken from its goods. */
export function shownBundle({ host_list, goods_list, ...bundle }: ListedBundle) {
  const goods = [...host_list, ...goods_list];
  const name = bundle.name || goods.map((one) => one.name).join('＋');
  const pictures = bundle.cover_pic_list?.length ? bundle.cover_pic_list : goods.map((one) => one.cover_pic);
  return { goods, card: { ...bundle, name, cover_pic_list: pictures } };
}

/** Goods in a bundle, from which a variant is chosen; `off` is the discount per piece. */
export interface GoodsInBundle extends GoodsToPick {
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

const DEFAULT_BANNER = 'statics/img/plugins/composition-banner.png';
export const bannerOf = (activityBg: string, defaultUrl = '') =>
  activityBg === DEFAULT_BANNER ? defaultUrl : activityBg;

/** Whether goods can't be left out: in a fixed bundle all of them, in a free one the first. */
export const isFixed = (type: Composition['type'], at: number) => type === 1 || !at;

/** The message if the chosen goods aren't a valid bundle. */
export function whyNotBundle(type: Composition['type'], goods: number[], chosen: number[]) {
  if (new Set(chosen).size < chosen.length || chosen.some((id) => !goods.includes(id)))
    return '商品和套餐不一致，请重新选择';
  if (goods.some((id, at) => isFixed(type, at) && !chosen.includes(id)))
    return type === 1 ? '固定套餐的商品不能单独购买' : '搭配套餐必须包含主商品';
  if (chosen.length < 2) return '请至少再选一件搭配商品';
}

/** The chosen variant; if there is only one, it is always chosen. */
export const kindIn = ({ attr }: GoodsInBundle, chosen?: number) =>
  attr.length === 1 ? attr[0] : attr.find(({ id }) => id === chosen);

/** Goods that are chosen for a bundle, and their variant once it is chosen. */
interface ChosenGoods {
  goods: GoodsInBundle;
  kind?: GoodsAttr;
}

/** The price per piece in the bundle, in cents; without a chosen variant it is that of the cheapest one. */
const priceOf = ({ goods, kind }: ChosenGoods) => centsOf(kind?.price ?? priceRange(goods)[0]);
const stockOf = ({ goods, kind }: ChosenGoods) => kind?.stock ?? totalStock(goods);
/** The price per piece outside of the bundle, in cents. */
export const usualPrice = (chosen: ChosenGoods) => priceOf(chosen) + centsOf(chosen.goods.off);

/** The message if goods can't be chosen now; undefined if they can. */
export const whyNotTaken = (chosen: ChosenGoods) =>
  whyCannotBuy(chosen.goods, { stock: Infinity }, 1) ??
  (stockOf(chosen) ? undefined : chosen.goods.attr.length ? '已售罄' : '已不在活动中');

/** The maximum number of bundles. */
export const mostBundles = (chosen: ChosenGoods[]) =>
  Math.min(...chosen.map((one) => (whyNotTaken(one) ? 0 : maxQuantity(one.goods, stockOf(one)))));

/** The message if `num` bundles aren't available. */
export const whyNotSoMany = (chosen: ChosenGoods[], num: number) =>
  chosen
    .map((one) => whyNotTaken(one) ?? whyCannotBuy(one.goods, { stock: stockOf(one) }, num))
    .find(Boolean);

/**
 * The price of `num` bundles and the discount, in cents. For goods without a chosen variant the cheapest one counts.
 */
export function costOfBundle(chosen: ChosenGoods[], num: number) {
  const sumOf = (cents: (one: ChosenGoods) => number) =>
    chosen.reduce((sum, one) => sum + cents(one), 0) * num;
  const total = sumOf(priceOf);
  return { total, saved: sumOf(usualPrice) - total };
}

/** The discount of a bundle as a text; empty if there is none. */
export const savedText = ({ type, max_discount }: Pick<Composition, 'type' | 'max_discount'>) =>
  Number(max_discount) ? `${type === 1 ? '已省' : '最高省'} ¥${moneyText(max_discount)}` : '';

export const compositionType = ({ type }: Pick<Composition, 'type'>) =>
  type === 1 ? '固定套餐' : '搭配套餐';

/** The lowest price of a bundle, in cents: all of its goods, or the first and the cheapest of the others. */
export function leastFor(type: Composition['type'], [first = 0, ...others]: number[]) {
  return first + (type === 1 ? others.reduce((sum, one) => sum + one, 0) : Math.min(...others));
}

/** Bundles of goods. */
export const composition: SaleEntry = {
  tag: '套餐组合',
  bundles: ({ composition_list = [] }) =>
    composition_list.map(({ type, goods_list, total_price, composition_price }) => ({
      name: compositionType({ type }),
      total: total_price,
      saved: composition_price,
      // A fixed bundle has a single price for all of its goods.
      isPriced: type === 2,
      lines: goods_list.map((line) => ({
        ...line,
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
