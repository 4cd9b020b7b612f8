import { splitByCost } from '../../base/shares';

/**
 * The price of an order from one shop, in cents. The app and the server both calculate it here, so that the price shown
 * is the price paid. Discounts are deducted in a fixed order, and each one is split over the lines that it applies to:
 * refunds need every line's share.
 */
export interface Priced {
  lines: PricedLine[];
  /** The price of the goods before any discount. */
  cost: number;
  /** The discount for a large order. */
  reduced: number;
  /** The discounts by a coupon, and by points. */
  coupon: number;
  points: number;
  freight: number;
  /** The amount to pay. */
  total: number;
}

/** A line's price, and its shares of the discounts. */
export interface PricedLine {
  cost: number;
  reduced: number;
  coupon: number;
  points: number;
  /** The amount to pay for this line, without freight. */
  paid: number;
}

/** A discount on some of the lines. */
interface SomeLines {
  /** Whether the discount applies to the line at this position. */
  appliesTo: (line: number) => boolean;
}

/**
 * A discount for large orders. Each step takes `cut` off prices of at least `from`, both in cents. Of all steps that
 * the price reaches, the largest discount applies.
 */
export interface Reduction extends SomeLines {
  steps: { from: number; cut: number }[];
}

/** The discount by a coupon; amounts are in cents. */
export interface CouponOff extends SomeLines {
  /** The minimum amount, counting only the lines that the coupon applies to. */
  from: number;
  /** The price after the discount, in tenths of the price before: 9 is a discount of 10%. */
  tenths?: number;
  /** A fixed discount, for coupons without `tenths`. */
  cut?: number;
  /** The maximum discount; 0 for no limit. */
  most?: number;
}

export interface PricingInput {
  /** The price of each line, for all its pieces. */
  costs: number[];
  reduction?: Reduction;
  coupon?: CouponOff;
  /** The number of points that the user spends: each one is worth a cent. */
  points?: number;
  /** Whether points can be used for a line. */
  takesPoints?: SomeLines['appliesTo'];
  freight?: number;
  /** The amount that was paid in advance: discounts never reduce the price below it. */
  prepaid?: number;
}

const sumOf = (amounts: number[]) => amounts.reduce((sum, amount) => sum + amount, 0);

/** The discount of a coupon on an amount; 0 if the amount is below the minimum. */
export function couponCut({ from, tenths, cut = 0, most }: Omit<CouponOff, 'appliesTo'>, amount: number) {
  if (amount < from) return 0;
  const discount = tenths === undefined ? cut : amount - Math.round((amount * tenths) / 10);
  return Math.min(discount, most || amount);
}

const allLines = () => true;

/** Calculates the price of an order; discounts are deducted in this order: large order, coupon, points. */
export function calculatePrice(asked: PricingInput): Priced {
  const { costs, reduction, coupon, points = 0, takesPoints = allLines, freight = 0, prepaid = 0 } = asked;
  let remaining = costs;
  /**
   * Deducts a discount from the lines that it applies to, and answers each line's share. `cutOf` is the discount on the
   * sum of these lines.
   */
  function deduct(appliesTo: SomeLines['appliesTo'], cutOf: (amount: number) => number) {
    const eligible = remaining.map((amount, line) => (appliesTo(line) ? amount : 0));
    const maxDiscount = Math.max(0, sumOf(remaining) - prepaid);
    const shareOfLines = splitByCost(Math.min(cutOf(sumOf(eligible)), maxDiscount), eligible);
    remaining = remaining.map((amount, line) => amount - shareOfLines[line]!);
    return shareOfLines;
  }
  const noDiscount = costs.map(() => 0);
  const reductionOn = (amount: number, steps: Reduction['steps']) => {
    const reachedSteps = steps.filter(({ from }) => amount >= from);
    return Math.min(amount, Math.max(0, ...reachedSteps.map(({ cut }) => cut)));
  };

  // `reduced`, `byCoupon` and `byPoints` are lists with each line's share of that discount.
  const reduced = reduction
    ? deduct(reduction.appliesTo, (amount) => reductionOn(amount, reduction.steps))
    : noDiscount;
  const byCoupon = coupon ? deduct(coupon.appliesTo, (amount) => couponCut(coupon, amount)) : noDiscount;
  const byPoints = deduct(takesPoints, (amount) => Math.min(points, amount));
  return {
    lines: costs.map((cost, line) => ({
      cost,
      reduced: reduced[line]!,
      coupon: byCoupon[line]!,
      points: byPoints[line]!,
      paid: remaining[line]!,
    })),
    cost: sumOf(costs),
    reduced: sumOf(reduced),
    coupon: sumOf(byCoupon),
    points: sumOf(byPoints),
    freight,
    total: sumOf(remaining) + freight,
  };
}

/**
 * The discounted price of several pieces, in cents. `price` is their total before the discount, and `discounted`
 * calculates the price after the discount from the one before. Pages show the price of one piece: so the price of a
 * piece is discounted and rounded, and then multiplied. A total that can't be divided by the number of pieces is
 * discounted as a whole.
 */
export const discountEachOrAll = (price: number, pieces: number, discounted: (price: number) => number) =>
  price % pieces ? discounted(price) : discounted(price / pieces) * pieces;
