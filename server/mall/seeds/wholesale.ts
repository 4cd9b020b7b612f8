import type { Shelf } from './goods';

/**
 * Goods for clubs, schools and offices, by category. The mall sells them wholesale (below), and from `minQuantity`
 * pieces on at the usual price.
 */
export const forGroups: Shelf = {
  T恤运动衫: [
    {
      name: '纯棉圆领T恤，合唱队、班服都能穿',
      subtitle: '三种颜色，领口洗不松',
      pictures: ['tee', 'tee-three'],
      price: 25,
      original: 32, // the price shown struck through
      sold: 12,
      minQuantity: 2,
      options: { 颜色: ['草绿', '天蓝', '暖橙'], 尺码: ['M', 'L', 'XL'] },
      optionPictures: ['tee-green', 'tee-blue', 'tee-orange'], // of the colours
      stock: 96,
      params: [
        ['材质', '精梳棉100%'],
        ['印字', '可以印，下单时写在备注里'],
      ],
      detail: `合唱队上台、孩子们拍毕业照，站成一排就是一个颜色。
领口双线压边，洗到第二年也不变形。`,
    },
    {
      name: '运动会号码布，1号到60号',
      subtitle: '四角带别针，跑起来不翻',
      pictures: ['bib', 'bib-race'],
      price: 3,
      sold: 8,
      minQuantity: 5,
      unit: '块',
      options: { 号码: Array.from({ length: 60 }, (_, index) => `${index + 1}号`) },
      stock: 120,
      detail: `字印得大，终点的裁判一眼就能看清。
每个号码都可以单独挑，丢了哪块补哪块。`,
    },
  ],
  收纳: [
    {
      name: '厚帆布袋，装得下一周的菜',
      subtitle: '活动发礼品、店里代替塑料袋',
      pictures: ['tote', 'tote-market'],
      price: 12,
      sold: 16,
      minQuantity: 2,
      unit: '只',
      options: { 颜色: ['本白', '墨绿', '砖红'] },
      optionPictures: ['tote-white', 'tote-green', 'tote-red'],
      stock: 400,
      detail: `十二安的帆布，提两个西瓜也不勒手。
脏了直接扔进洗衣机，晾干还是挺的。`,
    },
  ],
};

/** Wholesale prices of some goods. */
interface WholesaleSeed {
  /** The beginning of the goods' name. */
  goods: string;
  /** The numbers of pieces at which the price changes; the first is the smallest order. */
  from: number[];
  /** The price from each of these numbers on, in tenths of the usual price: 9 is 10% off. */
  rates?: number[];
  /** In place of `rates`: the discount for a piece in yuan, from each of these numbers on. */
  off?: number[];
}

/** The goods by the categories of the wholesale page. */
export const wholesaleSeeds: Record<string, WholesaleSeed[]> = {
  团队服装: [
    { goods: '纯棉圆领T恤', from: [10, 30, 100], rates: [10, 9, 8] },
    { goods: '运动会号码布', from: [10, 30, 60], off: [0, 0.5, 1] },
    { goods: '羊羔绒短外套', from: [5, 10, 30], rates: [9.5, 9, 8.5] },
    { goods: '触屏针织手套', from: [10, 20, 50], rates: [9, 8, 7] },
    { goods: '加厚毛圈袜', from: [5, 10, 20], off: [2, 3, 5] },
    { goods: '防滑短靴', from: [5, 20], off: [10, 20] },
  ],
  活动礼品: [
    { goods: '厚帆布袋', from: [20, 50, 200], off: [0, 2, 3] },
    { goods: '抱抱熊', from: [5, 10, 20], off: [5, 8, 12] },
    { goods: '抗风长柄伞', from: [10, 30], rates: [9, 8] },
    { goods: '粗陶茶壶', from: [5, 15], rates: [9.5, 9] },
    { goods: '茉莉花茶', from: [6, 12, 24], rates: [9.5, 9, 8.5] },
    { goods: '黄油曲奇铁盒', from: [6, 12], off: [2, 4] },
  ],
  单位食堂: [
    { goods: '手工三鲜水饺', from: [10, 20, 40], rates: [9.5, 9, 8.5] },
    { goods: '三楼陈姨的剁椒酱', from: [6, 12, 24], off: [1, 2, 3] },
    { goods: '当季新米', from: [5, 10, 20], rates: [9.8, 9.5, 9] },
    { goods: '双层便当盒', from: [10, 30, 60], rates: [9, 8.5, 8] },
  ],
  办公日用: [
    { goods: '玫瑰手工皂', from: [10, 30], rates: [9, 8] },
    { goods: '泡沫洗手液', from: [6, 12, 20], off: [1, 2, 3] },
    { goods: '长绒棉毛巾', from: [5, 10, 20], off: [2, 4, 6] },
  ],
};
