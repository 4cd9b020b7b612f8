import { orderStates } from '@/resources/storefront/order';

const { unpaid, paid, shipped, received, done, closed } = orderStates;

interface OrderSeed {
  /** The number of pieces, by the first word of the goods' titles. */
  goods: Record<string, number>;
  /** The order's progress (`orderStates`). */
  stage: number;
  /** The order's age in days. */
  days: number;
  /** The coupon's discount, in yuan. */
  coupon?: number;
  remark?: string;
  /**
   * Applications for refunds of the order's first lines: state, type ('2' if the goods are returned), and number of the
   * reason.
   */
  refunds?: { state: number; type: '1' | '2'; why: number; text?: string }[];
}

const refund = (state: number, type: '1' | '2', why: number, text?: string) => ({
  refunds: [{ state, type, why, text }],
});

/** The orders of the demo resident. Example addresses use the first one, which can be commented on. */
export const orderSeeds: OrderSeed[] = [
  { goods: { 阳光葡萄: 1, 手工水饺: 2 }, stage: received, days: 5, coupon: 10 },
  { goods: { 竹浆卷纸: 2 }, stage: paid, days: 0.3, ...refund(1, '1', 5, '下单后发现家里还有，用不上了。') },
  {
    goods: { 粗陶茶壶: 1, 鸡翅木筷子: 1 },
    stage: received,
    days: 6,
    remark: '茶壶请多包一层',
    ...refund(2, '2', 4, '壶盖边上磕掉了一小块。'),
  },
  { goods: { 护眼台灯: 1 }, stage: received, days: 8, ...refund(3, '2', 2, '第三档亮度会闪。') },
  { goods: { 高山香蕉: 2 }, stage: received, days: 2.2, ...refund(4, '1', 2, '底下的几根已经压坏了。') },
  { goods: { 老人收音机: 1 }, stage: received, days: 20, ...refund(5, '2', 3) },
  { goods: { 双铃闹钟: 1 }, stage: received, days: 16, ...refund(6, '1', 5) },
  { goods: { 书法毛笔: 1 }, stage: done, days: 31, ...refund(7, '2', 3) },
  { goods: { 水果玉米: 2 }, stage: unpaid, days: 0 },
  { goods: { 鲜牛奶: 3 }, stage: paid, days: 0.1, remark: '早上七点前送到，谢谢' },
  { goods: { 初榨橄榄油: 1, 鲜香菇: 2 }, stage: shipped, days: 0.9 },
  { goods: { 麒麟西瓜: 1 }, stage: closed, days: 11 },
  { goods: { 鲜花周配: 1 }, stage: shipped, days: 0.7 },
  { goods: { 奶油草莓: 2 }, stage: done, days: 13 },
  { goods: { 折叠购物袋: 1 }, stage: paid, days: 0.4 },
  { goods: { 垃圾分类绘本: 1 }, stage: shipped, days: 1.1 },
  { goods: { 折叠购物袋: 1 }, stage: received, days: 9 },
  { goods: { 纯棉毛巾: 1 }, stage: received, days: 24, ...refund(5, '2', 4, '有一条毛巾脱线。') },
];
