/** Draws (抽奖) that follow each other: one is always running, and the next begins when it ends, at midnight. */
export interface Series {
  /** The length of each draw. */
  days: number;
  /** The points that it costs to take part. */
  points: number;
  /** The number of pieces to win in each draw. */
  stock: number;
  /** The number of simulated neighbours who take part from the start. */
  neighbours: number;
  /** The prizes, one for each draw in turn: the beginnings of the names of goods, all of them the mall's own. */
  prizes: string[];
  /** If set, the demo resident always takes part, and has invited this number of the neighbours. */
  friends?: number;
}

export const series: Series[] = [
  {
    days: 1,
    points: 10,
    stock: 2,
    neighbours: 14,
    prizes: [
      '黄油曲奇铁盒',
      '玫瑰手工皂',
      '抗风长柄伞',
      '迷你仙人掌',
      '72%黑巧克力',
      '高粱扫帚',
      '老字号五仁酥饼',
      '羊毛线团',
      '加厚毛圈袜',
      '茉莉花茶',
      '软毛牙刷',
      '触屏针织手套',
      '每日坚果大罐装',
      '泡沫洗手液',
    ],
  },
  {
    days: 7,
    points: 50,
    stock: 3,
    neighbours: 19,
    prizes: ['粗陶茶壶', '双层便当盒', '护眼台灯', '枣花蜂蜜'],
  },
  {
    days: 30,
    points: 100,
    stock: 1,
    neighbours: 23,
    friends: 13,
    prizes: ['水洗棉四件套', '三档升降滑板车', '双耳搪瓷汤锅', '年货礼篮'],
  },
];

/** The number of daily draws that have ended before the first start. */
export const PAST_DRAWS = 14;
/**
 * How many days ago the demo resident has won a daily draw: `ordered` is the one whose prize they have ordered, `open`
 * the one whose prize they can still order.
 */
export const wonBefore = { ordered: 6, open: 2 };
