import { mall } from '../../base/call';
import { centsOf, moneyText } from '../../base/format';
import {
  allPieces,
  limitsOf,
  mostOf,
  whyNot,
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
  interface SaidOfGoods {
    /** The bundles that they are part of, and the page with all of these. */
    composition?: { url: string; list: Composition[] };
  }
}

declare module '../orders/checkout' {
  interface PreviewLine {
    /** What it costs in a bundle. */
    total_price?: string;
  }
  interface PreviewShop {
    /** In place of single goods; `composition_price` is what a bundle saves. */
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
    /** The bundles that its lines are, one after the other. */
    bundles?: { type: Composition['type']; size: number }[];
  }
}

/** What was sold together, for less. */
export interface OrderedBundle extends Pick<Composition, 'type'> {
  total_price: string;
  goods_list: OrderedGoods[];
}

/** Goods that are sold together for less. */
export interface Composition {
  id: number;
  /** 1: all of them. 2: the first, and what one likes of the others. */
  type: 1 | 2;
  name: string;
  min_composition_price: string;
  /** The most that it saves: a free one does so with all of its goods. */
  max_discount?: string;
  cover_pic_list: string[];
}

/** Some goods of a bundle, with what their kinds cost in it. */
export interface BundledGoods {
  id: number;
  goods_id: number;
  name: string;
  cover_pic: string;
  min_price: string;
  max_price: string;
}

/** A bundle in a list. The goods that are always in a free one stand in `host_list`. */
export interface ListedBundle extends Omit<Composition, 'name' | 'cover_pic_list'> {
  name?: string;
  cover_pic_list?: string[];
  host_list: BundledGoods[];
  goods_list: BundledGoods[];
}

/** All goods that a bundle in a list has, and the bundle as cards show it: where it has no name or pictures, by those. */
export function shownBundle({ host_list, goods_list, ...bundle }: ListedBundle) {
  const goods = [...host_list, ...goods_list];
  const name = bundle.name || goods.map((one) => one.name).join('＋');
  const pictures = bundle.cover_pic_list?.length ? bundle.cover_pic_list : goods.map((one) => one.cover_pic);
  return { goods, card: { ...bundle, name, cover_pic_list: pictures } };
}

/** Some goods of a bundle to choose from; each piece costs so much less in it. */
export interface GoodsInBundle extends GoodsToPick {
  off: string;
}

/** `activityBg` is the banner, or the word for the mall's own one. */
export const bundleConfig = mall<void, { activityBg: string; rule: string }>('composition.config', {
  method: 'GET',
});
export const bundleList = mall<{ keyword?: string; page: number; size?: number }, MallPage<ListedBundle>>(
  'composition.index',
  { method: 'GET' },
);

/** A bundle to choose from. By the id of some goods come others that they are part of. */
export const bundleDetail = mall<
  { composition_id: number | string; goods_id?: number | string },
  { bundle: Composition & { goods: GoodsInBundle[] }; others: Composition[] }
>('composition.detail', { gone: { bundle: '套餐不存在' }, method: 'GET' });

const OWN_BANNER = 'statics/img/plugins/composition-banner.png';
export const bannerOf = (activityBg: string, own = '') => (activityBg === OWN_BANNER ? own : activityBg);

/** The goods that nobody can leave out: all of them, or the first. */
export const isFixed = (type: Composition['type'], at: number) => type === 1 || !at;

/** Why these goods aren't a bundle together. */
export function whyNotBundle(type: Composition['type'], goods: number[], chosen: number[]) {
  if (new Set(chosen).size < chosen.length || chosen.some((id) => !goods.includes(id)))
    return '商品和套餐不一致，请重新选择';
  if (goods.some((id, at) => isFixed(type, at) && !chosen.includes(id)))
    return type === 1 ? '固定套餐的商品不能单独购买' : '搭配套餐必须包含主商品';
  if (chosen.length < 2) return '请至少再选一件搭配商品';
}

/** The chosen kind; where there is just one, that is it. */
export const kindIn = ({ attr }: GoodsInBundle, chosen?: number) =>
  attr.length === 1 ? attr[0] : attr.find(({ id }) => id === chosen);

interface Taken {
  goods: GoodsInBundle;
  kind?: GoodsAttr;
}

const priceOf = ({ goods, kind }: Taken) => centsOf(kind?.price ?? limitsOf(goods)[0]);
const stockOf = ({ goods, kind }: Taken) => kind?.stock ?? allPieces(goods);
/** What a piece costs outside of the bundle, in cents. */
export const usualPrice = (taken: Taken) => priceOf(taken) + centsOf(taken.goods.off);

/** Why some goods can't be taken now, in words; nothing where they can. */
export const whyNotTaken = (taken: Taken) =>
  whyNot(taken.goods, { stock: Infinity }, 1) ??
  (stockOf(taken) ? undefined : taken.goods.attr.length ? '已售罄' : '已不在活动中');

/** So many bundles there can be. */
export const mostBundles = (taken: Taken[]) =>
  Math.min(...taken.map((one) => (whyNotTaken(one) ? 0 : mostOf(one.goods, stockOf(one)))));

/** Why there can't be so many bundles, in words. */
export const whyNotSoMany = (taken: Taken[], num: number) =>
  taken.map((one) => whyNotTaken(one) ?? whyNot(one.goods, { stock: stockOf(one) }, num)).find(Boolean);

/** What they come to in cents, where nothing is chosen yet by the cheapest kind, and what that saves. */
export function costOfBundle(taken: Taken[], num: number) {
  const sum = (of: (one: Taken) => number) => taken.reduce((all, one) => all + of(one), 0) * num;
  const total = sum(priceOf);
  return { total, saved: sum(usualPrice) - total };
}

/** What a bundle saves, in words; empty where that is nothing. */
export const savedText = ({ type, max_discount }: Pick<Composition, 'type' | 'max_discount'>) =>
  Number(max_discount) ? `${type === 1 ? '已省' : '最高省'} ¥${moneyText(max_discount)}` : '';

export const compositionType = ({ type }: Pick<Composition, 'type'>) =>
  type === 1 ? '固定套餐' : '搭配套餐';

/** The least that a bundle costs: all of its goods, or the first with the cheapest of the others. In cents. */
export function leastFor(type: Composition['type'], [first = 0, ...others]: number[]) {
  return first + (type === 1 ? others.reduce((sum, one) => sum + one, 0) : Math.min(...others));
}

/** Bundles. */
export const composition: SaleEntry = {
  tag: '套餐组合',
  bundles: ({ composition_list = [] }) =>
    composition_list.map(({ type, goods_list, total_price, composition_price }) => ({
      name: compositionType({ type }),
      total: total_price,
      saved: composition_price,
      // A fixed one has one price.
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
