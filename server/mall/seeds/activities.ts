/** A group buy that the mall offers to all captains: each gathers the orders of a group of neighbours. */
interface ActivitySeed {
  title: string;
  /** When the activity begins and ends, in days from now; negative for the past. */
  begins: number;
  ends: number;
  /** What each group needs: 1: `num` buyers, 2: `num` pieces. If missing, any order is enough. */
  condition?: 1 | 2;
  num?: number;
  /**
   * How many buyers or pieces each captain's group still lacks, after the simulated neighbours have ordered. Without
   * `lacks`, the neighbours order enough.
   */
  lacks?: number;
  /** Discounts by the sum of an order, in cents. */
  steps?: { from: number; cut: number }[];
  /**
   * The goods by the activity's own categories, which are the headings on its page. For each the beginning of the name,
   * and by how many yuan a piece is cheaper.
   */
  goods: Record<string, Record<string, number>>;
}

/** The discounts of most activities: 5 yuan off from 59 yuan on, 12 yuan off from 99 yuan on. */
const steps = [
  { from: 59_00, cut: 5_00 },
  { from: 99_00, cut: 12_00 },
];
const goods = {
  水果: { 现摘蜜橘: 3, 红富士苹果: 2.5, 奶油草莓: 3 },
  生鲜: { 散养鸡蛋: 3, 鲜活基围虾: 6, 手工三鲜水饺: 2 },
  早餐: { 每日坚果大罐装: 5, 枣花蜂蜜: 8, 三楼陈姨的剁椒酱: 2, 茉莉花茶: 8 },
  点心: { 黄油曲奇铁盒: 4, 老字号五仁酥饼: 5, '72%黑巧克力': 3 },
};

/** The stock of some goods for all groups together; of others there is plenty. */
export const scarce: Record<string, number> = { 枣花蜂蜜: 3, 老字号五仁酥饼: 0 };

/**
 * The group buys of the first start: four are running, one is still to come, and two are over. When one of the first
 * four ends, or the fifth begins, the next one is made from the same seed, so that there are always some to try.
 */
export const activities: ActivitySeed[] = [
  { title: '当季鲜货团', begins: -1, ends: 2, condition: 1, num: 5, lacks: 2, steps, goods },
  {
    title: '家庭囤货团',
    begins: -1,
    ends: 3,
    condition: 1,
    num: 8,
    lacks: 5,
    steps,
    goods: {
      日用: { 长绒棉毛巾: 5, 泡沫洗手液: 2, 软毛牙刷: 3, 玫瑰手工皂: 3 },
      零食: { 黄油曲奇铁盒: 4, '72%黑巧克力': 3 },
    },
  },
  {
    title: '整箱分装团',
    begins: -1,
    ends: 4,
    condition: 2,
    num: 12,
    lacks: 4,
    goods: {
      干货: { 每日坚果大罐装: 5, 当季新米: 4 },
      水果: { 红富士苹果: 2.5, 现摘蜜橘: 3 },
    },
  },
  {
    title: '天天早餐团',
    begins: -1,
    ends: 6,
    goods: {
      主食: { 手工三鲜水饺: 2, 散养鸡蛋: 3 },
      搭配: { 枣花蜂蜜: 8, 每日坚果大罐装: 5, 三楼陈姨的剁椒酱: 2 },
    },
  },
  {
    title: '晨市尝鲜团',
    begins: 1,
    ends: 2,
    condition: 1,
    num: 3,
    steps,
    goods: { 水产: { 鲜活基围虾: 6 }, 水果: { 奶油草莓: 3, 现摘蜜橘: 3 } },
  },
  {
    title: '冬至水饺团',
    begins: -5,
    ends: -1,
    condition: 1,
    num: 3,
    steps,
    goods: { 饺子: { 手工三鲜水饺: 2, 三楼陈姨的剁椒酱: 2 }, 饭后: { 茉莉花茶: 8, 现摘蜜橘: 3 } },
  },
  {
    title: '暖冬零食团',
    begins: -6,
    ends: -2,
    condition: 1,
    num: 6,
    lacks: 3, // so its groups have failed
    goods: {
      零食: { '72%黑巧克力': 3, 黄油曲奇铁盒: 4, 每日坚果大罐装: 5 },
      冲饮: { 枣花蜂蜜: 8, 茉莉花茶: 8 },
    },
  },
];
