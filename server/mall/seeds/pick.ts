/** A sale (N元任选) in which buyers choose any `num` pieces of some goods, and pay one price for all. */
export interface PickPlan {
  title: string;
  /** The price of a set in yuan, and the number of its pieces. */
  price: number;
  num: number;
  /** A file in `/images/mall/pick`. */
  banner: string;
  /** The colours of the strip that explains the sale: its background and its text. */
  colours: [ground: string, words: string];
  /** The beginnings of the goods' names. Each costs at least as much alone as in a set. */
  goods: string[];
}

/** The sales take turns: one is always running. */
export const pickPlans: PickPlan[] = [
  {
    title: '冬日小物任选',
    price: 49,
    num: 3,
    banner: 'winter',
    colours: ['#FFE9C6', '#8A4300'],
    goods: [
      '加厚毛圈袜',
      '触屏针织手套',
      '黄油曲奇铁盒',
      '玫瑰手工皂',
      '现摘蜜橘',
      '72%黑巧克力',
      '软毛牙刷',
      '三楼陈姨的剁椒酱',
      '彩虹风筝',
      '泡沫洗手液',
      '老字号五仁酥饼',
      '高粱扫帚',
      '冻干小鱼',
      '牛皮磨牙骨',
      '奶油草莓',
      '水培风信子',
    ],
  },
  {
    title: '家里添点新',
    price: 79,
    num: 3,
    banner: 'home',
    colours: ['#DDF3E5', '#0B5E35'],
    goods: [
      '双层便当盒',
      '长绒棉毛巾',
      '抗风长柄伞',
      '枣花蜂蜜',
      '幸福树小盆栽',
      '每日坚果大罐装',
      '小区地图拼图',
      '黄油曲奇铁盒',
      '现摘蜜橘',
      '老字号五仁酥饼',
      '加厚毛圈袜',
      '触屏针织手套',
      '冻干小鱼',
      '彩虹风筝',
      '高粱扫帚',
      '牛皮磨牙骨',
    ],
  },
];

/** Goods that the demo resident has chosen, but not bought yet. `ago` 0 is the running sale, 1 the one before it. */
export const pickCartSeeds = [
  { goods: '加厚毛圈袜', ago: 0 },
  { goods: '触屏针织手套', ago: 0 },
  { goods: '长绒棉毛巾', ago: 1 },
];
