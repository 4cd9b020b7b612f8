import { dateText, sentText } from '@/resources/base/format';
import type { ShoppingSummary } from '@/resources/mall/people/foot';

/** Some words, and how large they are: 40 where nothing is said. */
type Words = [text: string, size?: number];

interface Slide {
  /** Its pictures, by their names in the mall's configuration. */
  ground: string;
  figure: string;
  lines: Words[][];
  /** For whoever has nothing to count yet. */
  comfort?: string;
}

const [LARGE, FIGURE] = [58, 95];

/** "2026.01.5" */
function todayText() {
  const [year, month, day] = dateText(new Date()).split('-');
  return `${year}.${month}.${Number(day)}`;
}

/** What the story of somebody's shopping says. */
export function slidesOf(of: ShoppingSummary, mall: string): Slide[] {
  const today = todayText();
  const until: Words[] = [['截止到'], [today, LARGE]];
  const money = (sum: string): Words[] => [[`¥${sentText(sum)}`, FIGURE]];
  const unless = (figure: string | number, comfort: string) => (Number(figure) ? undefined : comfort);
  const share = Math.round(100 * of.percentage);
  return [
    { ground: 'open_bg', figure: 'index', lines: [] },
    {
      ground: 'day_bg',
      figure: 'day_icon',
      lines: [
        [['这是您在'], [mall, LARGE]],
        [['的第'], [String(of.day), FIGURE], ['天']],
      ],
    },
    {
      ground: 'total_bg',
      figure: 'total',
      lines: [[[`截止到${today}`]], [['您在本店共消费']], money(of.pay_price)],
      comfort: unless(of.pay_price, '第一单，就从一件喜欢的小东西开始'),
    },
    {
      ground: 'buy_bg',
      figure: 'buy',
      lines: [until, [['您在本店共购买']], [[String(of.pay_num), FIGURE], ['件商品']]],
      comfort: unless(of.pay_num, '新鲜的、好用的，都在货架上等您'),
    },
    {
      ground: 'high_bg',
      figure: 'high_icon',
      lines: [until, [['您在本店的最高一次消费达到']], money(of.highest_price)],
      comfort: unless(of.highest_price, '不着急，好东西值得慢慢挑'),
    },
    {
      ground: 'coupon_bg',
      figure: 'coupon_icon',
      lines: [
        until,
        [['使用了'], [String(of.coupon_num), FIGURE], ['张优惠券']],
        [['共计节省了']],
        money(of.coupon_discount_price),
      ],
      comfort: unless(of.coupon_num, '下单前看看优惠券，能省一点是一点'),
    },
    {
      ground: 'coupon_bg',
      figure: 'member_icon',
      lines: [until, [['您作为会员，比普通用户节省']], money(of.member_discount_price)],
      comfort: unless(of.member_discount_price, '等级越高，会员商品越便宜'),
    },
    {
      ground: 'buy_bg',
      figure: 'rate_icon',
      lines: [[['您的消费力度高于本店铺']], [[`${share}%`, FIGURE], ['的客户']]],
      comfort: unless(share, '每位老顾客，都有第一次'),
    },
  ];
}
