import { mall } from '../../base/call';
import type { CardOffer } from './card';
import { isDiscount, type CouponRecord } from './coupon';
import type { MemberLevel } from './member';

/** What the operator calls things on the page that recharges, and the button's look; empty is the mall's own. */
export interface RechargeLook {
  balance_title: string;
  recharge_amount_title: string;
  recharge_explanation_title: string;
  recharge_btn_title: string;
  recharge_btn_color: string;
  recharge_btn_background: string;
  recharge_btn_radius?: number | string;
}

/** The game in which a recharge may bring draws. */
export interface RechargeLottery {
  is_lottery_open: number;
  lottery_type: string;
  lottery_icon_url: string;
}

/** A recharge on offer, and what comes with it. */
export interface RechargePreset {
  id: number;
  /** What is paid, in yuan. */
  pay_price: string;
  send_price: string;
  send_integral: number;
  /** The rewards that count: their bits of `rewardBits`. */
  send_type: number;
  member: Pick<MemberLevel, 'name' | 'level' | 'rights'> | null;
  coupons: CouponRecord[];
  cards: CardOffer[];
  lottery_limit: number;
}

/** The most that a recharge brings on top, in thousandths. */
export const RECHARGE_BRINGS = 20;

export const rewardBits = { balance: 1, integral: 2, member: 4, coupons: 8, cards: 16, lottery: 32 };
export type RewardName = keyof typeof rewardBits;

export interface RechargeReward {
  name: RewardName;
  title: string;
  /** In a few words, which begin with what stands out. */
  mark: string;
  text: string;
  /** In full, a line each; coupons and cards are shown as they are. */
  lines: string[];
}

type Told = Omit<RechargeReward, 'name' | 'title'>;
type Telling = (preset: RechargePreset) => Told | undefined;

const plain = (mark: string | number, text: string, sign = ''): Told => ({
  mark: String(mark),
  text,
  lines: [`${sign}${mark}${text}`],
});

/** One is called by its name, several are counted. */
const counted = <T extends { name: string }>(all: T[], kind: string, worth = (_one: T) => ''): Told => {
  const [one] = all;
  return one && all.length === 1
    ? { mark: worth(one), text: one.name, lines: [] }
    : { mark: '', text: `${kind}X${all.length}`, lines: [] };
};

const kinds: [RewardName, string, Telling][] = [
  ['balance', '余额奖励', ({ send_price }) => plain(send_price, '余额', '￥')],
  ['integral', '积分奖励', ({ send_integral }) => plain(send_integral, '积分')],
  [
    'member',
    '会员奖励',
    ({ member }) =>
      member
        ? { mark: '', text: member.name, lines: member.rights.map(({ content }) => content) }
        : undefined,
  ],
  [
    'coupons',
    '优惠券奖励',
    ({ coupons }) =>
      counted(coupons, '优惠券', (coupon) =>
        isDiscount(coupon) ? `${Number(coupon.discount)}折` : `${Number(coupon.sub_price)}元`,
      ),
  ],
  ['cards', '卡券奖励', ({ cards }) => counted(cards, '卡券')],
  ['lottery', '抽奖次数奖励', ({ lottery_limit }) => plain(lottery_limit, '次抽奖机会')],
];

/** What a recharge brings besides its sum. Draws only count while there is a game for them. */
export const rewardsOf = (preset: RechargePreset, hasLottery: boolean): RechargeReward[] =>
  kinds.flatMap(([name, title, tell]) => {
    const counts = preset.send_type & rewardBits[name] && (name !== 'lottery' || hasLottery);
    const told = counts ? tell(preset) : undefined;
    return told ? { name, title, ...told } : [];
  });

/** Until when what comes with a recharge is good. */
export function validity({
  expire_type,
  expire_day,
  begin_time,
  end_time,
}: Pick<CardOffer, 'expire_type' | 'expire_day'> & Partial<Pick<CardOffer, 'begin_time' | 'end_time'>>) {
  if (expire_type === 1) return `有效日期：领取后${expire_day}天过期`;
  return end_time && `有效日期：${begin_time}至${end_time}`;
}

export const rechargePresets = mall<void, { list: RechargePreset[] }>('recharge.index', { method: 'GET' });

/** Opens the payment of a preset, or with `id` 0 of a sum of one's own. */
export const balanceRecharge = mall<
  { id: number; pay_price: string; send_price: string | number },
  { pay_id: number }
>('recharge.balance_recharge');

/** The most that one can recharge at once, in cents. */
export const MOST_RECHARGE = 5000_00;
