import type { SaleEntry } from '../sale';

declare module '../goods/goods' {
  interface ActivitiesOfGoods {
    full_reduce?: FullReduce;
  }
  interface GoodsFilter {
    /** 1: only goods to which the promotion applies. */
    full_reduce?: 1;
  }
}

/** A discount for large orders. */
export interface FullReduce {
  name: string;
  /**
   * The steps in ascending order: orders of at least `min_money` cost `cut` less, both in yuan. Of all steps that an
   * order reaches, only the largest discount applies.
   */
  discount_rule?: { min_money: string; cut: string }[];
  end_at: string;
}

/** The local server's `discount_rule`: orders of at least `from` cents cost `cut` cents less. */
export const REDUCTIONS = [
  { from: 199_00, cut: 30_00 },
  { from: 299_00, cut: 60_00 },
];

/** "满199减30，满299减60" */
export const fullReduceText = ({ discount_rule = [] }: FullReduce) =>
  discount_rule.map(({ min_money, cut }) => `满${Number(min_money)}减${Number(cut)}`).join('，');

/** The mall's promotion for large orders. */
export const fullReduce: SaleEntry = {
  detailsRow({ goods_activity }) {
    const text = goods_activity?.full_reduce && fullReduceText(goods_activity.full_reduce);
    return text ? ['满减', text] : undefined;
  },
};
