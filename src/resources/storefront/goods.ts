import { own, type Found, type PageAsked } from '../base/call';
import type { TypeRecord } from '../base/type';
import { yuanText } from '../mall/goods/price';

/** Goods of the storefront, as its lists have them. */
export interface PointGoods {
  id: number;
  title: string;
  /** The first is the cover. */
  imgs: string[];
  /** The price that is struck through, and the one that is asked; in points for goods that cost points. */
  price: number;
  activityPrice: number;
  /** The price while a seckill runs, where it is another one. */
  killPrice?: number;
  trueSold: number | string;
  falseSold: number | string;
  /** Follows quantities: "件". */
  unit?: string;
  /** "1" costs money, "2" points. */
  payWay: '1' | '2';
  inventory: number;
}

/** What the lists with little room tell of them. */
export type ListedGoods = Pick<PointGoods, 'id' | 'title' | 'imgs' | 'activityPrice'> &
  Partial<Pick<PointGoods, 'payWay' | 'price'>>;

export const costsPoints = ({ payWay }: Pick<ListedGoods, 'payWay'>) => payWay === '2';

export const askedText = (price: number | string, payWay?: string) =>
  payWay === '2' ? `${price}积分` : yuanText(price);

/** What a picture with a price says to those who don't see it. */
export const spokenGoods = ({ title, activityPrice, payWay }: ListedGoods) =>
  `${title}，${askedText(activityPrice, payWay)}`;

/** Nobody strikes through the very price that is asked. */
export const costOther = (old: number | string | undefined, price: number | string) =>
  old !== undefined && Number(old) !== Number(price);

export const soldOf = ({ trueSold, falseSold }: Pick<PointGoods, 'trueSold' | 'falseSold'>) =>
  Number(trueSold) + Number(falseSold);

export const isSoldOut = ({ inventory }: Pick<PointGoods, 'inventory'>) => inventory <= 0;

/** How much of the stock is still there, in percent. */
export const leftOf = ({ inventory, trueSold }: Pick<PointGoods, 'inventory' | 'trueSold'>) =>
  inventory > 0 ? Math.round((inventory / (inventory + Number(trueSold))) * 10_000) / 100 : 0;

/** A kind of goods that can be picked: one value of each spec group. */
export interface Sku {
  id: number;
  /** A list of `name` and `value` as its JSON text. */
  properties: string;
  count: number;
  activityPrice: number;
  killPrice?: number;
  img: string;
}

export interface Property {
  name: string;
  value: string;
}

export interface SpecGroup {
  typename: string;
  typevalues: { name: string }[];
}

export interface GoodsDetails extends PointGoods {
  /** "0" has no seckill, "1" waits for one, in "2" it runs. */
  isActivity: '0' | '1' | '2';
  /** The seckill's time. */
  recentTime: { start: string; end: string } | null;
  /** The spec groups as their JSON text. */
  other: string;
  skuEntityList: Sku[];
  /** Rich text. */
  details: string;
  shopId: number;
  shopUser: number;
  typeName: string;
}

export const inSeckill = ({ isActivity }: Pick<GoodsDetails, 'isActivity'>) => isActivity === '2';

/** What has to be paid for goods or one of their SKUs. */
export const priceNow = (
  { activityPrice, killPrice = activityPrice }: Pick<PointGoods, 'activityPrice' | 'killPrice'>,
  seckill: boolean,
) => (seckill ? killPrice : activityPrice);

/** How much less they cost than otherwise, in yuan. */
export const savedOf = (goods: GoodsDetails) =>
  Number(
    (inSeckill(goods)
      ? goods.activityPrice - priceNow(goods, true)
      : goods.price - goods.activityPrice
    ).toFixed(2),
  );

type Flag = '1' | '' | 1 | null;

/** Filters add up; empty ones are none. */
export interface GoodsFilter {
  typeId?: number | string;
  title?: string;
  /** 1: the newest first, "2" the most sold, "3" the dearest; "-2" and "-3" the other way round. */
  likeName?: 1 | '2' | '-2' | '3' | '-3' | null;
  payWay?: '1' | '2';
  choiceness?: Flag;
  recommend?: Flag;
  brand?: Flag;
  goodRecommend?: Flag;
  newUser?: Flag;
  hotSold?: Flag;
}

export const pointGoods = own<GoodsFilter & PageAsked, Found<PointGoods>>('/pointGoods/getGood');

export const goodsDetails = own<{ id: number | string }, GoodsDetails>('/pointGoods/getGoodOne', {
  gone: '该商品已下架',
});

/** Kinds of goods that the home shows: 1 as shortcuts, 2 as tabs. */
export const homeTypes = own<{ propertyId: 1; other: 1 | 2 }, TypeRecord[]>('/type/getIndex');

/** Slides of the page with new finds. */
export interface RecommendSlide {
  goodsId: number;
  img1: string;
  img2: string;
  price1: number;
  price2: number;
  content: string;
}
export const recommendSlides = own<void, { list: RecommendSlide[] }>('/carousel/getRecommendSwiper');

/** The address of a picture: a QR code that opens the page with this `scene`. */
export const goodsQr = own<{ path: string; scene: string }, string>('/pointGoods/getShallQR', { bare: true });

/** Keeps a drawn poster; answers its path, without the first "/". */
export const keepPoster = own<{ file: string }, string>('/img/setBanner', {
  sends: 'file',
  field: 'img',
  accepts: (answer) => typeof Object(answer).data === 'string',
});
