import { mall } from '../../base/call';
import { centsOf, moneyText, timeOf } from '../../base/format';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry, SaleMarks } from '../sale';

declare module '../sale' {
  /** Fields of the sale's goods in lists. */
  interface SaleMarks {
    /** 1: `min_discount` is the price in tenths of the usual one ("8" is 80 %), 2: it is the discount in yuan. */
    discount_type: 1 | 2;
    min_discount: string;
  }
}

declare module '../goods/goods' {
  interface SaleInfoOfGoods {
    flash_sale?: FlashSaleNote;
  }
}

declare module '../pages/template' {
  interface Modules {
    /** The part of the operator's pages that shows a flash sale. */
    'flash-sale': SaleModule;
  }
}

/**
 * The note about a flash sale on the ordinary page of its goods. If the goods are even cheaper in another sale at the
 * moment, the note is about that sale. The flash sale itself is a `FlashActivity`.
 */
export interface FlashSaleNote {
  /** "限时抢购" */
  name?: string;
  /** 1: not started, 2: running. */
  time_status: 1 | 2;
  /** Seconds until the sale starts or ends. This doesn't depend on the phone's clock, which may be wrong. */
  end_prepayment_time?: number;
  /** "2026-12-24 09:00:00" */
  start_at: string;
  end_at: string;
  /** The price in tenths, or the discount: see `discount_type` in `SaleMarks`. */
  discount_type?: 1 | 2;
  min_discount: string;
  cover: string;
  /** The page of the goods in the sale. */
  url: string;
}

/**
 * Whether the sale hasn't started yet. Servers that leave out the seconds may send a wrong `time_status`: then the
 * phone's clock decides.
 */
export const isToBegin = ({ time_status, end_prepayment_time, start_at }: FlashSaleNote) =>
  end_prepayment_time === undefined ? timeOf(start_at) > Date.now() : time_status === 1;

/** A discount as a text: "8折", "减5.00元"; empty if there is none. */
export const discountText = ({
  discount_type,
  min_discount,
}: Partial<Pick<SaleMarks, 'discount_type' | 'min_discount'>>) =>
  min_discount ? (discount_type === 1 ? `${Number(min_discount)}折` : `减${moneyText(min_discount)}元`) : '';

export type Discount = Pick<SaleMarks, 'discount_type' | 'min_discount'>;

/** The best of the discounts that the variants of some goods have; all are of the same type. */
export const bestDiscount = ([first, ...others]: Discount[]) =>
  others.reduce((best, discount) => {
    const isHigher = Number(discount.min_discount) > Number(best.min_discount);
    // A discount in yuan (2) is better if it is higher, a price in tenths (1) if it is lower.
    return isHigher === (discount.discount_type === 2) ? discount : best;
  }, first!);

/** Applies the discount to the usual price `cents`; the result is in cents, too. */
export const flashPrice = ({ discount_type, min_discount }: Discount, cents: number) =>
  discount_type === 1
    ? Math.round((cents * Number(min_discount)) / 10)
    : Math.max(0, cents - centsOf(min_discount));

/** A flash sale with its times. */
export interface FlashActivity {
  id: number;
  title: string;
  start_at: string;
  end_at: string;
}

/** The running and the next flash sale, and the rules. */
export const flashActivities = mall<
  void,
  { activity?: FlashActivity; next_activity?: FlashActivity; rule: string }
>('flash_sale.index', { method: 'GET' });

/**
 * Goods in the list of a flash sale. `sales` is the number of pieces sold in it; `goods_num` and `goods_stock` are both
 * the number left.
 */
export interface FlashGoods
  extends
    Pick<MallGoods, 'id' | 'is_level' | 'level_price' | 'price' | 'original_price' | 'unit' | 'sales'>,
    Pick<MallGoods, 'goods_stock' | 'vip_card_appoint' | 'buy_goods_auth'>,
    Pick<SaleMarks, 'discount_type' | 'min_discount'> {
  goodsWarehouse: Pick<MallGoods, 'name' | 'cover_pic'>;
  goods_num: number;
  /** The part that is sold: "64%" */
  percentage: string;
}

export const flashGoods = mall<{ activity_id: number; page: number; size?: number }, MallPage<FlashGoods>>(
  'flash_sale.goods',
  { method: 'GET' },
);

/** Goods in the running flash sale, or in their next one. */
export const flashGoodsDetail = mall<
  { id: number | string },
  {
    detail: GoodsDetail;
    activity?: FlashActivity;
    /** 0: not started, 1: running, 2: over. */
    activity_status: 0 | 1 | 2;
    /** Seconds until the sale starts or ends; some servers leave it out. */
    activity_time?: number;
  }
>('flash_sale.goods_detail', { gone: { detail: '商品不存在' }, method: 'GET' });

/** Puts goods into the cart, even before their flash sale starts. */
export const addToFlashCart = mall<{ flash_sale_goods_id: number; attr_id: number; num: number }, string>(
  'flash_sale.add_cart',
  { worded: true, once: true, about: ({ attr_id }) => attr_id },
);

/** Flash sales: goods that are cheaper for a day. */
export const flashSale: SaleEntry = {
  tag: '限时抢购',
  // The poster is drawn by the call for ordinary goods.
  calls: { poster: 'poster.goods' },
  listText: discountText,
  // Lists show how much of the goods is sold.
  showsSold: true,
  // The part of the operator's pages with flash sales: its title, its text without goods, and the page with all goods.
  strip: { title: '限时抢购', none: '暂无抢购活动', more: '/plugins/flash_sale/index/index' },
};
