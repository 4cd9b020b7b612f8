/** An activity: any so many of some goods for one price. */
export interface PickPlan {
  title: string;
  /** Of a set, in yuan, and how many pieces make one. */
  price: number;
  num: number;
  /** Of `/images/mall/pick`. */
  banner: string;
  /** The strip that says the rule: its ground, and its words. */
  colours: [ground: string, words: string];
  /** How their names begin. None is cheaper alone than its share of a set. */
  goods: string[];
}

/** They take turns. */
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

/** What the demo resident has put aside: two pieces for a set of three, and one for the activity before. */
export const putAside = [
  { goods: '加厚毛圈袜', ago: 0 },
  { goods: '触屏针织手套', ago: 0 },
  { goods: '长绒棉毛巾', ago: 1 },
];
