import type { SaleMarks } from '../sale';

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
export const discountText = (type: number | undefined, discount: string | number | undefined) =>
  discount === undefined
    ? ''
    : ({ 1: `${Number(discount)}折`, 2: `减${Number(discount)}元` }[type ?? 0] ?? '');

/** What a piece costs in the sale that otherwise costs so many cents. */
export const flashPrice = (
  { discount_type, min_discount }: Pick<SaleMarks, 'discount_type' | 'min_discount'>,
  cents: number,
) =>
  discount_type === 1
    ? Math.round((cents * Number(min_discount)) / 10)
    : Math.max(0, cents - Math.round(Number(min_discount) * 100));
