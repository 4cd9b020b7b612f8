import { dateText, amountAsSent } from '@/resources/base/format';
import type { ShoppingSummary } from '@/resources/mall/people/foot';

/** A text and its font size; 40 by default. */
type Words = [text: string, size?: number];

interface Slide {
  /** The background and the picture: the names of two of the operator's own pictures (`__wxapp_img`). */
  ground: string;
  picture: string;
  /** Each line consists of texts with sizes of their own. */
  lines: Words[][];
  /** An encouraging text if the slide's number is still 0. */
  comfort?: string;
}

/** Font sizes, in layout units. */
const LARGE = 58;
export const NUMBER_SIZE = 95;

/** "2026.01.5": the day has no leading zero. */
function todayText() {
  const [year, month, day] = dateText(new Date()).split('-');
  return `${year}.${month}.${Number(day)}`;
}

/** The slides that sum up the user's purchases in the mall. */
export function slidesOf(summary: ShoppingSummary, mallName: string): Slide[] {
  const today = todayText();
  const untilToday: Words[] = [['截止到'], [today, LARGE]];
  const money = (sum: string): Words[] => [[`¥${amountAsSent(sum)}`, NUMBER_SIZE]];
  const comfortIfZero = (amount: string | number, comfort: string) => (Number(amount) ? undefined : comfort);
  const percent = Math.round(100 * summary.percentage);
  return [
    { ground: 'open_bg', picture: 'index', lines: [] },
    {
      ground: 'day_bg',
      picture: 'day_icon',
      lines: [
        [['这是您在'], [mallName, LARGE]],
        [['的第'], [String(summary.day), NUMBER_SIZE], ['天']],
      ],
    },
    {
      ground: 'total_bg',
      picture: 'total',
      lines: [[[`截止到${today}`]], [['您在本店共消费']], money(summary.pay_price)],
      comfort: comfortIfZero(summary.pay_price, '第一单，就从一件喜欢的小东西开始'),
    },
    {
      ground: 'buy_bg',
      picture: 'buy',
      lines: [untilToday, [['您在本店共购买']], [[String(summary.pay_num), NUMBER_SIZE], ['件商品']]],
      comfort: comfortIfZero(summary.pay_num, '新鲜的、好用的，都在货架上等您'),
    },
    {
      ground: 'high_bg',
      picture: 'high_icon',
      lines: [untilToday, [['您在本店的最高一次消费达到']], money(summary.highest_price)],
      comfort: comfortIfZero(summary.highest_price, '不着急，好东西值得慢慢挑'),
    },
    {
      ground: 'coupon_bg',
      picture: 'coupon_icon',
      lines: [
        untilToday,
        [['使用了'], [String(summary.coupon_num), NUMBER_SIZE], ['张优惠券']],
        [['共计节省了']],
        money(summary.coupon_discount_price),
      ],
      comfort: comfortIfZero(summary.coupon_num, '下单前看看优惠券，能省一点是一点'),
    },
    {
      ground: 'coupon_bg',
      picture: 'member_icon',
      lines: [untilToday, [['您作为会员，比普通用户节省']], money(summary.member_discount_price)],
      comfort: comfortIfZero(summary.member_discount_price, '等级越高，会员商品越便宜'),
    },
    {
      ground: 'buy_bg',
      picture: 'rate_icon',
      lines: [[['您的消费力度高于本店铺']], [[`${percent}%`, NUMBER_SIZE], ['的客户']]],
      comfort: comfortIfZero(percent, '每位老顾客，都有第一次'),
    },
  ];
}
