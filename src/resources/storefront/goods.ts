import { own, type Found, type PageAsked } from '../base/call';
import type { TypeRecord } from '../base/type';
import { yuanText } from '../mall/goods/price';

/** Goods of the storefront, as its lists show them. */
export interface StorefrontGoods {
  id: number;
  title: string;
  /** The first is the cover. */
  imgs: string[];
  /** The old price, which is crossed out, and the current one; in points for goods that cost points. */
  price: number;
  activityPrice: number;
  /** The price during a seckill, if it differs. */
  killPrice?: number;
  /** The pieces sold in the app, and a number that the shop adds to them. */
  trueSold: number | string;
  falseSold: number | string;
  /** The unit of quantities: "件". */
  unit?: string;
  /** "1" costs money, "2" points. */
  payWay: '1' | '2';
  inventory: number;
}

/** The fields of goods that short lists contain. */
export type ListedGoods = Pick<StorefrontGoods, 'id' | 'title' | 'imgs' | 'activityPrice'> &
  Partial<Pick<StorefrontGoods, 'payWay' | 'price'>>;

export const costsPoints = ({ payWay }: Pick<ListedGoods, 'payWay'>) => payWay === '2';

/** "¥5.00", or "200积分" if `payWay` is "2". */
export const goodsPriceText = (price: number | string, payWay?: string) =>
  payWay === '2' ? `${price}积分` : yuanText(price);

/** The goods' name and price for screen readers, where the price is part of a picture. */
export const spokenGoods = ({ title, activityPrice, payWay }: ListedGoods) =>
  `${title}，${goodsPriceText(activityPrice, payWay)}`;

/** Whether the old price differs from the current one, and so is shown crossed out. */
export const isOtherPrice = (old: number | string | undefined, price: number | string) =>
  old !== undefined && Number(old) !== Number(price);

export const soldOf = ({ trueSold, falseSold }: Pick<StorefrontGoods, 'trueSold' | 'falseSold'>) =>
  Number(trueSold) + Number(falseSold);

export const isSoldOut = ({ inventory }: Pick<StorefrontGoods, 'inventory'>) => inventory <= 0;

/** The part of the stock that is left, in percent. */
export const stockPercent = ({ inventory, trueSold }: Pick<StorefrontGoods, 'inventory' | 'trueSold'>) =>
  inventory > 0 ? Math.round((inventory / (inventory + Number(trueSold))) * 10_000) / 100 : 0;

/** A variant of goods: it has one value of each spec group. */
export interface Sku {
  id: number;
  /** A JSON text: a list of `Property`. */
  properties: string;
  /** The stock. */
  count: number;
  activityPrice: number;
  killPrice?: number;
  img: string;
}

/** An option of a SKU: the name of the spec group, and the value in it. */
export interface Property {
  name: string;
  value: string;
}

/** A spec group, such as "colour", and its values. */
export interface SpecGroup {
  typename: string;
  typevalues: { name: string }[];
}

export interface GoodsDetails extends StorefrontGoods {
  /** "0": no seckill, "1": a seckill will start, "2": a seckill is running. */
  isActivity: '0' | '1' | '2';
  /** The time of the seckill; null without one. */
  recentTime: { start: string; end: string } | null;
  /** A JSON text: a list of `SpecGroup`. */
  other: string;
  skuEntityList: Sku[];
  /** Rich text. */
  details: string;
  shopId: number;
  /** The id of the shop's owner. */
  shopUser: number;
  /** The name of the goods' category. */
  typeName: string;
}

export const inSeckill = ({ isActivity }: Pick<GoodsDetails, 'isActivity'>) => isActivity === '2';

/** The price to pay for goods or one of their SKUs. */
export const priceNow = (
  { activityPrice, killPrice = activityPrice }: Pick<StorefrontGoods, 'activityPrice' | 'killPrice'>,
  seckill: boolean,
) => (seckill ? killPrice : activityPrice);

/** What a buyer saves now, in yuan: in a seckill compared with `activityPrice`, otherwise with the old price. */
export const savedYuan = (goods: GoodsDetails) =>
  Number(
    (inSeckill(goods)
      ? goods.activityPrice - priceNow(goods, true)
      : goods.price - goods.activityPrice
    ).toFixed(2),
  );

/** A filter that is on with 1; otherwise it doesn't apply. */
type Flag = '1' | '' | 1 | null;

/** The filters of a list of goods. They can be combined; empty ones are ignored. */
export interface GoodsFilter {
  /** The id of a category. */
  typeId?: number | string;
  /** A part of the name. */
  title?: string;
  /**
   * The sort order: 1 newest first, "2" by sales, "3" by price, both descending; "-2" and "-3" ascending. By default
   * the server decides.
   */
  likeName?: 1 | '2' | '-2' | '3' | '-3' | null;
  /** "1": goods that cost money, "2": points. */
  payWay?: '1' | '2';
  /** Goods that the shop has selected, and those that it recommends. */
  choiceness?: Flag;
  recommend?: Flag;
  /** The goods of three promotions: "品牌闪购", "发现好货", and the one for new users. */
  brand?: Flag;
  goodRecommend?: Flag;
  newUser?: Flag;
  /** Goods that sell well. */
  hotSold?: Flag;
}

export const storefrontGoods = own<GoodsFilter & PageAsked, Found<StorefrontGoods>>('/pointGoods/getGood');

export const goodsDetails = own<{ id: number | string }, GoodsDetails>('/pointGoods/getGoodOne', {
  gone: '该商品已下架',
});

/** Categories of goods (`propertyId` 1) on the storefront's home: `other` is 1 for the shortcuts, 2 for the tabs. */
export const homeTypes = own<{ propertyId: 1; other: 1 | 2 }, TypeRecord[]>('/type/getIndex');

/** A slide on the page "发现好货"; `content` is the name of the goods. */
export interface RecommendSlide {
  goodsId: number;
  /** The picture of the slide. */
  img1: string;
  /** The background behind all slides, while this one is current. */
  img2: string;
  /** The current price, and the usual one for comparison. */
  price1: number;
  price2: number;
  content: string;
}
export const recommendSlides = own<void, { list: RecommendSlide[] }>('/carousel/getRecommendSwiper');

/** The URL of a QR code that opens the page at `path`; `scene` is the id of the goods. */
export const goodsQr = own<{ path: string; scene: string }, string>('/pointGoods/getShallQR', { bare: true });

/** Uploads a drawn poster, and answers its path without the leading "/". */
export const uploadPoster = own<{ file: string }, string>('/img/setBanner', {
  sends: 'file',
  field: 'img',
  // The answer may lack the code for success, but a success always has the path in `data`.
  accepts: (answer) => typeof Object(answer).data === 'string',
});
