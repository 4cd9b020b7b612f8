import { orderStates } from '@/resources/storefront/order';

const { unpaid, paid, shipped, received, done, closed } = orderStates;

/** An application for the refund of one line of an order. */
interface RefundSeed {
  /** Its progress, a key of `refundStates` (`orderRecords.ts`). */
  state: 'reviewing' | 'returning' | 'returned' | 'agreed' | 'refunded' | 'refused' | 'withdrawn';
  type: typeof MONEY_ONLY | typeof WITH_RETURN;
  /** One of the numbers below. */
  reason: number;
  /** The buyer's explanation. */
  text?: string;
}

// Types of refunds: the buyer keeps the goods or hasn't got them yet, or sends them back.
const MONEY_ONLY = '1';
export const WITH_RETURN = '2';

// Reasons for a refund, by their numbers in `refundReasons`.
const DEFECTIVE = 2;
const NOT_AS_DESCRIBED = 3;
const DAMAGED = 4;
const OTHER = 5;

interface OrderSeed {
  /** The number of pieces by the name of the goods, which is the first word of their title. */
  goods: Record<string, number>;
  /** The order's progress (`orderStates`). */
  stage: number;
  /** The order's age in days. */
  days: number;
  /** The coupon's discount, in yuan. */
  coupon?: number;
  remark?: string;
  /** Applications by the index of their line. So far, orders only have one for their first line. */
  refunds?: RefundSeed[];
}

/** An application for the order's first line. */
const refund = (
  state: RefundSeed['state'],
  type: RefundSeed['type'],
  reason: number,
  text?: string,
): Pick<OrderSeed, 'refunds'> => ({ refunds: [{ state, type, reason, text }] });

/** The orders of the demo resident. The tests open screens with the first one, which can be commented on. */
export const orderSeeds: OrderSeed[] = [
  { goods: { 阳光葡萄: 1, 手工水饺: 2 }, stage: received, days: 5, coupon: 10 },
  {
    goods: { 竹浆卷纸: 2 },
    stage: paid,
    days: 0.3,
    ...refund('reviewing', MONEY_ONLY, OTHER, '下单后发现家里还有，用不上了。'),
  },
  {
    goods: { 粗陶茶壶: 1, 鸡翅木筷子: 1 },
    stage: received,
    days: 6,
    remark: '茶壶请多包一层',
    ...refund('returning', WITH_RETURN, DAMAGED, '壶盖边上磕掉了一小块。'),
  },
  {
    goods: { 护眼台灯: 1 },
    stage: received,
    days: 8,
    ...refund('returned', WITH_RETURN, DEFECTIVE, '第三档亮度会闪。'),
  },
  {
    goods: { 高山香蕉: 2 },
    stage: received,
    days: 2.2,
    ...refund('agreed', MONEY_ONLY, DEFECTIVE, '底下的几根已经压坏了。'),
  },
  {
    goods: { 老人收音机: 1 },
    stage: received,
    days: 20,
    ...refund('refunded', WITH_RETURN, NOT_AS_DESCRIBED),
  },
  { goods: { 双铃闹钟: 1 }, stage: received, days: 16, ...refund('refused', MONEY_ONLY, OTHER) },
  { goods: { 书法毛笔: 1 }, stage: done, days: 31, ...refund('withdrawn', WITH_RETURN, NOT_AS_DESCRIBED) },
  { goods: { 水果玉米: 2 }, stage: unpaid, days: 0 },
  { goods: { 鲜牛奶: 3 }, stage: paid, days: 0.1, remark: '早上七点前送到，谢谢' },
  { goods: { 初榨橄榄油: 1, 鲜香菇: 2 }, stage: shipped, days: 0.9 },
  { goods: { 麒麟西瓜: 1 }, stage: closed, days: 11 },
  { goods: { 鲜花周配: 1 }, stage: shipped, days: 0.7 },
  { goods: { 奶油草莓: 2 }, stage: done, days: 13 },
  { goods: { 折叠购物袋: 1 }, stage: paid, days: 0.4 },
  { goods: { 垃圾分类绘本: 1 }, stage: shipped, days: 1.1 },
  { goods: { 折叠购物袋: 1 }, stage: received, days: 9 },
  {
    goods: { 纯棉毛巾: 1 },
    stage: received,
    days: 24,
    ...refund('refunded', WITH_RETURN, DAMAGED, '有一条毛巾脱线。'),
  },
];
