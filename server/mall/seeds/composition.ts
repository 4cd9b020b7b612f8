import type { Composition } from '@/resources/mall/plugins/composition';

/**
 * Bundles (套餐): goods that are cheaper together.
 *
 * - `type` 1: buyers have to take all goods. 2: buyers take the first goods, and at least one of the others.
 * - `goods`: the beginning of each name, and by how many yuan a piece is cheaper in the bundle. Choose these discounts
 *   large enough: the mall's promotion for large orders (满减) doesn't apply to bundles.
 */
export const bundles: [type: Composition['type'], name: string, goods: Record<string, number>][] = [
  [1, '从头暖到脚三件套', { 羊毛围巾手套礼盒: 19, 触屏针织手套: 7, 加厚毛圈袜: 8 }],
  [2, '雪天出门这样穿', { 羊羔绒短外套: 55, 防滑短靴: 35, 触屏针织手套: 7, 加厚毛圈袜: 8 }],
  [1, '苹果蜜橘各一箱', { 红富士苹果: 4, 现摘蜜橘: 4 }],
  [2, '一个人的热早饭', { 不粘煎锅: 20, 散养鸡蛋: 3, 黄油曲奇铁盒: 4, 枣花蜂蜜: 8 }],
  [1, '喝茶的下午', { 粗陶茶壶: 12, 茉莉花茶: 8, 老字号五仁酥饼: 5 }],
  [2, '新家第一个周末', { 水洗棉四件套: 40, 长绒棉毛巾: 5, 泡沫洗手液: 2, 玫瑰手工皂: 3 }],
  [1, '猫咪开荤', { 冻干小鱼: 4, 羊毛线团: 3 }],
  [2, '带孩子去放风筝', { 彩虹风筝: 5, 三档升降滑板车: 30, 抗风长柄伞: 6 }],
];
