/** Goods that cost less if enough buyers order them together, as a group (拼团). */
export interface GroupSeed {
  /** The beginning of the goods' name. */
  goods: string;
  /** The number of buyers that a group needs. */
  people: number;
  /**
   * The discount for a piece in yuan: one for each kind of the goods, in their order. If there are more kinds, the
   * discounts are repeated.
   */
  less: number[];
  /** The number of pieces sold before the first start. */
  sold: number;
  /** The hours until a group has to be complete; 24 by default. */
  hours?: number;
  /**
   * Groups that users can join at any time, each with the number of simulated neighbours in it: [2, 1] are two groups,
   * both open at once. When a group ends, a new one with as many neighbours takes its place.
   */
  open?: number[];
  /** The days until the sale begins; without it, it has begun. */
  starts?: number;
  /** The days after which the sale ends and begins anew; without it, it has no end. */
  days?: number;
}

/** The goods in the sale, by the tabs of its page. */
export const groupSeeds: Record<string, GroupSeed[]> = {
  吃得新鲜: [
    { goods: '当季新米', people: 3, less: [6, 9], sold: 412, open: [2, 1] },
    { goods: '散养鸡蛋', people: 3, less: [4], sold: 326, open: [2] },
    { goods: '现摘蜜橘', people: 2, less: [5], sold: 518, open: [1], days: 7 },
    { goods: '红富士苹果', people: 3, less: [4, 6, 9], sold: 207 },
    { goods: '鲜活基围虾', people: 2, less: [8.1], sold: 96, hours: 6, open: [1] },
    { goods: '手工三鲜水饺', people: 2, less: [2], sold: 263 },
    { goods: '每日坚果大罐装', people: 3, less: [6], sold: 384, open: [2, 1, 1] },
    { goods: '黄油曲奇铁盒', people: 2, less: [6], sold: 175 },
    { goods: '枣花蜂蜜', people: 3, less: [12], sold: 142 },
    { goods: '老字号五仁酥饼', people: 2, less: [7], sold: 88 },
    { goods: '高山脐橙', people: 5, less: [6, 10], sold: 231, open: [3] },
    { goods: '年货礼篮', people: 5, less: [30], sold: 64, hours: 72 },
  ],
  家里常用: [
    { goods: '长绒棉毛巾', people: 3, less: [4], sold: 158, open: [2] },
    { goods: '泡沫洗手液', people: 2, less: [4], sold: 297 },
    { goods: '软毛牙刷', people: 3, less: [5], sold: 186, hours: 30 * 24 },
    { goods: '抗风长柄伞', people: 3, less: [14], sold: 73, days: 5 },
  ],
  冬天暖和: [
    { goods: '羊毛围巾手套礼盒', people: 5, less: [20], sold: 52, hours: 72 },
    { goods: '加厚毛圈袜', people: 2, less: [7], sold: 244, open: [1] },
    { goods: '触屏针织手套', people: 3, less: [6], sold: 91 },
  ],
  孩子和宠物: [
    { goods: '彩虹风筝', people: 2, less: [7], sold: 67 },
    { goods: '小区地图拼图', people: 2, less: [9], sold: 45, starts: 2 },
    { goods: '冻干小鱼', people: 3, less: [7], sold: 129, open: [1] },
  ],
};

/**
 * Orders of the demo resident, placed `days` ago, and the number of neighbours who have joined the group. The group
 * without any has failed.
 */
export const orderedInGroups = [
  { goods: '冻干小鱼', days: 9, neighbours: 0 },
  { goods: '泡沫洗手液', days: 2, neighbours: 1 },
  { goods: '软毛牙刷', days: 0, neighbours: 1 },
];
