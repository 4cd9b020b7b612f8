import type { Shelf } from './goods';
import type { Rhythm } from '@/resources/mall/plugins/weeklyBuyDays';

/** Goods that the mall adds for periodic orders (周期购); a single bunch can be bought, too. */
export const weekly: Shelf = {
  花束: [
    {
      name: '每周鲜花，瓶子里一直有花',
      subtitle: '当天早上剪的花，傍晚插进您的花瓶',
      pictures: ['bouquet', 'bouquet-gift'],
      price: 36,
      original: 45, // the price shown struck through
      sold: 46,
      unit: '束',
      member: true, // members pay less, by their level
      stock: 320,
      options: { 花束: ['混搭花束', '当季单品', '向日葵'] },
      services: ['到手不新鲜包赔'],
      detail: `每束七到九枝，外面裹着湿棉，花瓶里加两指深的水就好。
第一次送花时附一小包保鲜剂和一张养护卡。`,
    },
  ],
};

/** Goods that are paid once and delivered several times. */
export interface WeeklySeed {
  /** The beginning of the goods' name. */
  goods: string;
  /** The goods are delivered 1: weekly, 2: every two weeks, 3: monthly, 6: on the days in `month`. */
  week_type: Rhythm['week_type'];
  /** Days of the month. */
  month?: number[];
  /** The numbers of deliveries that buyers can choose, each with its discount for a piece, in yuan. */
  groups: Record<number, number>;
  /** 0: freight is paid for each delivery; 1: only once. */
  freight_type: 0 | 1;
  /** The number of pieces sold by periodic orders before the first start. */
  sold: number;
  /** The days after which the offer ends; without it, it has no end. */
  days?: number;
  /** The heading above the choice of a number of deliveries; "期数" by default. */
  label?: string;
}

export const weeklySeeds: WeeklySeed[] = [
  { goods: '每周鲜花', week_type: 1, groups: { 4: 4, 8: 6.1, 12: 8 }, freight_type: 1, sold: 864 },
  { goods: '现摘蜜橘', week_type: 1, groups: { 4: 2, 8: 4 }, freight_type: 0, sold: 652 },
  { goods: '散养鸡蛋', week_type: 1, groups: { 4: 2, 8: 3 }, freight_type: 1, sold: 418 },
  { goods: '当季新米', week_type: 3, groups: { 3: 3, 6: 5 }, freight_type: 1, sold: 431 },
  { goods: '每日坚果大罐装', week_type: 3, groups: { 3: 4, 6: 8 }, freight_type: 1, sold: 276 },
  { goods: '老字号五仁酥饼', week_type: 2, groups: { 2: 2, 4: 4 }, freight_type: 0, sold: 97 },
  { goods: '冻干小鱼', week_type: 2, groups: { 3: 2, 6: 4 }, freight_type: 0, sold: 189, label: '送几次' },
  {
    goods: '手工三鲜水饺',
    week_type: 6,
    month: [5, 15, 25],
    groups: { 3: 1, 9: 2 },
    freight_type: 0,
    sold: 367,
  },
  {
    goods: '雪花香梨',
    week_type: 6,
    month: [5, 10, 15, 20, 25, 30],
    groups: { 3: 1, 6: 2 },
    freight_type: 1,
    sold: 158,
  },
  {
    goods: '青苹果',
    week_type: 6,
    month: [2, 6, 10, 14, 18, 22, 26, 30],
    groups: { 4: 2, 8: 4 },
    freight_type: 1,
    sold: 204,
  },
  { goods: '茉莉花茶', week_type: 3, groups: { 3: 3, 6: 6 }, freight_type: 1, sold: 142 },
  { goods: '72%黑巧克力', week_type: 1, groups: { 4: 1, 8: 2 }, freight_type: 0, sold: 83 },
  { goods: '枣花蜂蜜', week_type: 3, groups: { 2: 4, 4: 6 }, freight_type: 1, sold: 65, days: 20 },
];

/**
 * Orders of the demo resident, placed `ordered` days ago. Of `number` deliveries, the first `sent` have arrived, the last
 * of these yesterday. The resident has postponed delivery number `off`.
 */
export const orderedByPeriods = [
  { goods: '每日坚果大罐装', number: 3, sent: 3, ordered: 66 },
  { goods: '现摘蜜橘', number: 4, sent: 2, ordered: 11, off: 3 },
  { goods: '每周鲜花', number: 4, sent: 0, ordered: 0.4 }, // some ten hours ago
];
