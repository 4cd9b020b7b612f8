/** A series of draws: one is always running, and the next begins when it ends, at midnight. */
export interface Series {
  days: number;
  /** The points that it costs to take part. */
  points: number;
  stock: number;
  /** The number of neighbours who take part from the start. */
  neighbours: number;
  /** The beginnings of the names of the prizes, one for each draw in turn; all are the mall's own goods. */
  prizes: string[];
  /** The demo resident always takes part, and this number of neighbours came by their link. */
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

/** The number of daily draws that were over before the first start. */
export const PAST = 14;
/** Draws that the demo resident has won, by days ago: the prize of one was ordered, that of the other wasn't. */
export const wonBefore = { ordered: 6, open: 2 };
