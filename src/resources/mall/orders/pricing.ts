import { shares } from '../../base/shares';

/**
 * What an order of one shop costs. Pages and server ask here, so that what is shown is what is paid. All amounts are in
 * cents. Things come off in a fixed order, each spread over the lines that it holds for: so every line knows its share,
 * which a refund needs.
 */
export interface Priced {
  lines: PricedLine[];
  /** The goods before anything comes off. */
  cost: number;
  reduced: number;
  coupon: number;
  points: number;
  freight: number;
  /** To be paid. */
  total: number;
}

export interface PricedLine {
  cost: number;
  reduced: number;
  coupon: number;
  points: number;
  /** What is paid for this line, without freight. */
  paid: number;
}

/** Something that holds for some of the lines. */
interface SomeLines {
  holds: (line: number) => boolean;
}

/** Whoever buys for enough pays less: the highest step that is reached counts. */
export interface Reduction extends SomeLines {
  steps: { from: number; cut: number }[];
}

export interface CouponOff extends SomeLines {
  /** From which amount on it can be used. */
  from: number;
  /** Tenths of the price that are left, or else what comes off. */
  tenths?: number;
  cut?: number;
  /** The most that comes off; 0 without a limit. */
  most?: number;
}

export interface Asked {
  /** What each line costs, all pieces together. */
  costs: number[];
  reduction?: Reduction;
  coupon?: CouponOff;
  /** How many points the person gives; a hundred take off a yuan. Some lines may take none. */
  points?: number;
  takesPoints?: SomeLines['holds'];
  freight?: number;
  /** What was paid for the goods before they were ordered: nothing takes their price below it. */
  prepaid?: number;
}

const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0);

/** What a coupon takes off an amount; nothing where that is too small. In tenths it is rounded once. */
export function couponCut({ from, tenths, cut = 0, most }: Omit<CouponOff, 'holds'>, amount: number) {
  if (amount < from) return 0;
  const off = tenths === undefined ? cut : amount - Math.round((amount * tenths) / 10);
  return Math.min(off, most || amount);
}

const allLines = () => true;

export function price(asked: Asked): Priced {
  const { costs, reduction, coupon, points = 0, takesPoints = allLines, freight = 0, prepaid = 0 } = asked;
  let left = costs;
  /** Takes something off the lines that it holds for, and answers each one's share. */
  function take(holds: SomeLines['holds'], cutOf: (amount: number) => number) {
    const held = left.map((amount, line) => (holds(line) ? amount : 0));
    const most = Math.max(0, sumOf(left) - prepaid);
    const taken = shares(Math.min(cutOf(sumOf(held)), most), held);
    left = left.map((amount, line) => amount - taken[line]!);
    return taken;
  }
  const none = costs.map(() => 0);

  const reduced = reduction
    ? take(reduction.holds, (amount) =>
        Math.min(amount, Math.max(0, ...reduction.steps.map(({ from, cut }) => (amount >= from ? cut : 0)))),
      )
    : none;
  const byCoupon = coupon ? take(coupon.holds, (amount) => couponCut(coupon, amount)) : none;
  const byPoints = take(takesPoints, (amount) => Math.min(points, amount));
  return {
    lines: costs.map((cost, at) => ({
      cost,
      reduced: reduced[at]!,
      coupon: byCoupon[at]!,
      points: byPoints[at]!,
      paid: left[at]!,
    })),
    cost: sumOf(costs),
    reduced: sumOf(reduced),
    coupon: sumOf(byCoupon),
    points: sumOf(byPoints),
    freight,
    total: sumOf(left) + freight,
  };
}

/**
 * What comes off a price holds for each piece where all cost the same, as pages tell it of one; else for their sum, which
 * is rounded once. In cents.
 */
export const eachOrAll = (price: number, pieces: number, pays: (price: number) => number) =>
  price % pieces ? pays(price) : pays(price / pieces) * pieces;
