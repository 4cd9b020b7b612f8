/** Something that the mall offers to all groups of neighbours. */
interface ActivitySeed {
  title: string;
  /** In how many days from when it is put up. */
  begins: number;
  ends: number;
  /** What a group needs: 1 so many people, 2 so many pieces. */
  condition?: 1 | 2;
  num?: number;
  /** How many of them each captain's group lacks from the start; others have all that it takes, or none. */
  lacks?: number;
  /** In cents. */
  steps?: { from: number; cut: number }[];
  /** How names of goods begin, by category, and what a piece costs less, in yuan. */
  goods: Record<string, Record<string, number>>;
}

const steps = [
  { from: 59_00, cut: 5_00 },
  { from: 99_00, cut: 12_00 },
];
const goods = {
  水果: { 现摘蜜橘: 3, 高山脐橙: 4, 红富士苹果: 2.5 },
  粮油: { 当季新米: 5, 枣花蜂蜜: 6 },
  蛋奶: { 散养鸡蛋: 3 },
  早餐: { 手工三鲜水饺: 3, 每日坚果大罐装: 4 },
};

export const activities: ActivitySeed[] = [
  { title: '周五鲜货团', begins: -1, ends: 2, condition: 1, num: 5, lacks: 2, steps, goods },
  { title: '周末囤货团', begins: -1, ends: 3, condition: 1, num: 8, lacks: 5, steps, goods },
  { title: '鸡蛋大米团', begins: -1, ends: 4, condition: 2, num: 12, lacks: 4, goods },
  { title: '天天早餐团', begins: -1, ends: 6, goods },
  { title: '明早开团', begins: 1, ends: 4, condition: 1, num: 5, steps, goods },
];
