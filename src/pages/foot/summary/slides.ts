import { dateText, sentText } from '@/resources/base/format';
import type { ShoppingSummary } from '@/resources/mall/people/foot';

/** A text and its font size; 40 by default. */
type Words = [text: string, size?: number];

interface Slide {
  /** Names of the background and the picture in the mall's configuration. */
  ground: string;
  figure: string;
  lines: Words[][];
  /** An encouraging text if the user's figure is still 0. */
  comfort?: string;
}

const [LARGE, FIGURE] = [58, 95];

/** "2026.01.5" */
function todayText() {
  const [year, month, day] = dateText(new Date()).split('-');
  return `${year}.${month}.${Number(day)}`;
}

/** The slides that sum up the user's purchases. */
export function slidesOf(summary: ShoppingSummary, mall: string): Slide[] {
  const today = todayText();
  const until: Words[] = [['截止到'], [today, LARGE]];
  const money = (sum: string): Words[] => [[`¥${sentText(sum)}`, FIGURE]];
  const comfortIfZero = (figure: string | number, comfort: string) => (Number(figure) ? undefined : comfort);
  const share = Math.round(100 * summary.percentage);
  return [
    { ground: 'open_bg', figure: 'index', lines: [] },
    {
      ground: 'day_bg',
      figure: 'day_icon',
      lines: [
        [['这是您在'], [mall, LARGE]],
        [['的第'], [String(summary.day), FIGURE], ['天']],
      ],
    },
    {
      ground: 'total_bg',
      figure: 'total',
      lines: [[[`截止到${today}`]], [['您在本店共消费']], money(summary.pay_price)],
      comfort: comfortIfZero(summary.pay_price, '第一单，就从一件喜欢的小东西开始'),
    },
    {
      ground: 'buy_bg',
      figure: 'buy',
      lines: [until, [['您在本店共购买']], [[String(summary.pay_num), FIGURE], ['件商品']]],
      comfort: comfortIfZero(summary.pay_num, '新鲜的、好用的，都在货架上等您'),
    },
    {
      ground: 'high_bg',
      figure: 'high_icon',
      lines: [until, [['您在本店的最高一次消费达到']], money(summary.highest_price)],
      comfort: comfortIfZero(summary.highest_price, '不着急，好东西值得慢慢挑'),
    },
    {
      ground: 'coupon_bg',
      figure: 'coupon_icon',
      lines: [
        until,
        [['使用了'], [String(summary.coupon_num), FIGURE], ['张优惠券']],
        [['共计节省了']],
        money(summary.coupon_discount_price),
      ],
      comfort: comfortIfZero(summary.coupon_num, '下单前看看优惠券，能省一点是一点'),
    },
    {
      ground: 'coupon_bg',
      figure: 'member_icon',
      lines: [until, [['您作为会员，比普通用户节省']], money(summary.member_discount_price)],
      comfort: comfortIfZero(summary.member_discount_price, '等级越高，会员商品越便宜'),
    },
    {
      ground: 'buy_bg',
      figure: 'rate_icon',
      lines: [[['您的消费力度高于本店铺']], [[`${share}%`, FIGURE], ['的客户']]],
      comfort: comfortIfZero(share, '每位老顾客，都有第一次'),
    },
  ];
}
