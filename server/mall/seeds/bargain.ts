/** Goods for bargaining (砍价): each neighbour whom the buyer asks cuts the price a little. */
interface Cuttable {
  /** The beginning of the goods' name. */
  goods: string;
  /** The index of the kind that is sold; the first one if missing. */
  kind?: number;
  /** The lowest price, in yuan. */
  floor: number;
  /** The number of people needed to reach the lowest price. */
  people: number;
  /** The hours that they have for it. */
  hours: number;
}

export const cuttable: Cuttable[] = [
  { goods: '羊毛围巾手套礼盒', kind: 1, floor: 39, people: 8, hours: 48 },
  { goods: '护眼台灯', floor: 69, people: 12, hours: 72 },
  { goods: '粗陶茶壶', floor: 39, people: 6, hours: 48 },
  { goods: '彩虹风筝', floor: 9.9, people: 3, hours: 24 },
  { goods: '双耳搪瓷汤锅', floor: 79, people: 15, hours: 72 },
  { goods: '抱抱熊', floor: 49, people: 5, hours: 48 },
  { goods: '水洗棉四件套', floor: 129, people: 20, hours: 96 },
  { goods: '枣花蜂蜜', floor: 29, people: 4, hours: 24 },
  { goods: '不粘煎锅', floor: 59, people: 10, hours: 72 },
  { goods: '三档升降滑板车', floor: 139, people: 20, hours: 96 },
  { goods: '茉莉花茶', floor: 35, people: 5, hours: 48 },
  { goods: '抗风长柄伞', floor: 25, people: 3, hours: 24 },
  { goods: '每日坚果大罐装', floor: 29.9, people: 4, hours: 24 },
  { goods: '触屏针织手套', floor: 9.9, people: 3, hours: 24 },
  { goods: '幸福树小盆栽', floor: 15, people: 4, hours: 48 },
  { goods: '散养鸡蛋', floor: 19.9, people: 6, hours: 48 },
];

/**
 * Bargains that the demo resident began `days` days ago, in which the price was cut `cuts` times. The first two are
 * still running.
 */
export const begunBargains: { goods: string; cuts: number; days: number }[] = [
  { goods: '羊毛围巾手套礼盒', cuts: 5, days: 0 },
  { goods: '抱抱熊', cuts: 5, days: 0 },
  { goods: '护眼台灯', cuts: 7, days: 6 },
  { goods: '抗风长柄伞', cuts: 2, days: 9 },
  { goods: '双耳搪瓷汤锅', cuts: 9, days: 14 },
  { goods: '茉莉花茶', cuts: 3, days: 21 },
  { goods: '不粘煎锅', cuts: 1, days: 26 },
  { goods: '枣花蜂蜜', cuts: 2, days: 33 },
  { goods: '触屏针织手套', cuts: 2, days: 40 },
  { goods: '水洗棉四件套', cuts: 11, days: 47 },
  { goods: '每日坚果大罐装', cuts: 3, days: 55 },
  { goods: '粗陶茶壶', cuts: 4, days: 61 },
];
