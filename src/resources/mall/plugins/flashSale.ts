import type { SaleEntry, SaleMarks } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** 1 pays `min_discount` tenths of the price, 2 so much less. */
    discount_type: 1 | 2;
    min_discount: string;
  }
}

declare module '../goods' {
  interface SaidOfGoods {
    flash_sale?: FlashSale;
  }
}

declare module '../template' {
  interface Modules {
    'flash-sale': SaleModule;
  }
}

/** Some goods cost less for a while; the goods page says so beside their ordinary price. */
export interface FlashSale {
  /** 1: it is still to come. 2: it runs. */
  time_status: 1 | 2;
  /** "2026-12-24 09:00:00" */
  start_at: string;
  end_at: string;
  /** What is left of the price, in tenths, or what comes off: see `discount_type` of the goods. */
  discount_type: 1 | 2;
  min_discount: string;
  cover: string;
  url: string;
}

/** "8折", "减5元" */
export const discountText = ({
  discount_type,
  min_discount,
}: Partial<Pick<SaleMarks, 'discount_type' | 'min_discount'>>) =>
  min_discount ? (discount_type === 1 ? `${Number(min_discount)}折` : `减${Number(min_discount)}元`) : '';

/** What a piece costs in the sale that otherwise costs so many cents. */
export const flashPrice = (
  { discount_type, min_discount }: Pick<SaleMarks, 'discount_type' | 'min_discount'>,
  cents: number,
) =>
  discount_type === 1
    ? Math.round((cents * Number(min_discount)) / 10)
    : Math.max(0, cents - Math.round(Number(min_discount) * 100));

/** Cheaper for a day. */
export const flashSale: SaleEntry = {
  tag: '限时抢购',
  says: discountText,
  showsSold: true,
  strip: { title: '限时抢购', none: '暂无抢购活动', more: '/plugins/flash_sale/index/index' },
};
