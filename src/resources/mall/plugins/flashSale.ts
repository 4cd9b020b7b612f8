import { mall } from '../../base/call';
import { centsOf, moneyText, timeOf } from '../../base/format';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry, SaleMarks } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** 1 pays `min_discount` tenths of the price, 2 so much less. */
    discount_type: 1 | 2;
    min_discount: string;
  }
}

declare module '../goods/goods' {
  interface SaidOfGoods {
    flash_sale?: FlashSale;
  }
}

declare module '../pages/template' {
  interface Modules {
    'flash-sale': SaleModule;
  }
}

/**
 * Some goods cost less for a while; the goods page says so beside their ordinary price. Where another sale has them for
 * less just now it is that one.
 */
export interface FlashSale {
  /** "限时抢购" */
  name?: string;
  /** 1: it is still to come. 2: it runs. */
  time_status: 1 | 2;
  /** Seconds until that changes: the phone may keep another time than the mall. */
  end_prepayment_time?: number;
  /** "2026-12-24 09:00:00" */
  start_at: string;
  end_at: string;
  /** What is left of the price, in tenths, or what comes off: see `discount_type` of the goods. */
  discount_type?: 1 | 2;
  min_discount: string;
  cover: string;
  url: string;
}

/**
 * Whether it begins next, or ends. Servers that tell no seconds may write another `time_status`: then the phone's clock
 * says it.
 */
export const isToBegin = ({ time_status, end_prepayment_time, start_at }: FlashSale) =>
  end_prepayment_time === undefined ? timeOf(start_at) > Date.now() : time_status === 1;

/** "8折", "减5.00元" */
export const discountText = ({
  discount_type,
  min_discount,
}: Partial<Pick<SaleMarks, 'discount_type' | 'min_discount'>>) =>
  min_discount ? (discount_type === 1 ? `${Number(min_discount)}折` : `减${moneyText(min_discount)}元`) : '';

export type Discount = Pick<SaleMarks, 'discount_type' | 'min_discount'>;

/** Of those that the kinds of some goods have. */
export const bestDiscount = ([first, ...others]: Discount[]) =>
  others.reduce((best, one) => {
    const isBetter = Number(one.min_discount) > Number(best.min_discount);
    return isBetter === (one.discount_type === 2) ? one : best;
  }, first!);

/** What a piece costs in the sale that otherwise costs so many cents. */
export const flashPrice = ({ discount_type, min_discount }: Discount, cents: number) =>
  discount_type === 1
    ? Math.round((cents * Number(min_discount)) / 10)
    : Math.max(0, cents - centsOf(min_discount));

/** A day on which some goods cost less. */
export interface FlashActivity {
  id: number;
  title: string;
  start_at: string;
  end_at: string;
}

/** What runs and what comes next, and the rules of both. */
export const flashActivities = mall<
  void,
  { activity?: FlashActivity; next_activity?: FlashActivity; rule: string }
>('flash_sale.index', { method: 'GET' });

/** Some goods as the list of an activity has them; `sales` are the pieces that are gone in it, `goods_num` those that are left. */
export interface FlashGoods
  extends
    Pick<MallGoods, 'id' | 'is_level' | 'level_price' | 'price' | 'original_price' | 'unit' | 'sales'>,
    Pick<MallGoods, 'goods_stock' | 'vip_card_appoint' | 'buy_goods_auth'>,
    Pick<SaleMarks, 'discount_type' | 'min_discount'> {
  goodsWarehouse: Pick<MallGoods, 'name' | 'cover_pic'>;
  goods_num: number;
  /** "64%" */
  percentage: string;
}

export const flashGoods = mall<{ activity_id: number; page: number; size?: number }, MallPage<FlashGoods>>(
  'flash_sale.goods',
  { method: 'GET' },
);

/** Some goods in the activity that runs, or else in their next one. */
export const flashGoodsDetail = mall<
  { id: number | string },
  {
    detail: GoodsDetail;
    activity?: FlashActivity;
    /** 0: it is still to come. 1: it runs. 2: it is over. */
    activity_status: 0 | 1 | 2;
    /** Seconds until that changes; some servers don't say. */
    activity_time?: number;
  }
>('flash_sale.goods_detail', { gone: { detail: '商品不存在' }, method: 'GET' });

/** Puts pieces of a kind into the cart, also before their activity begins. */
export const addToFlashCart = mall<{ flash_sale_goods_id: number; attr_id: number; num: number }, string>(
  'flash_sale.add_cart',
  { worded: true, once: true, about: ({ attr_id }) => attr_id },
);

/** Cheaper for a day. */
export const flashSale: SaleEntry = {
  tag: '限时抢购',
  calls: { poster: 'poster.goods' },
  says: discountText,
  showsSold: true,
  strip: { title: '限时抢购', none: '暂无抢购活动', more: '/plugins/flash_sale/index/index' },
};
