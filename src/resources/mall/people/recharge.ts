import { mall } from '../../base/call';
import type { CardOffer } from './card';
import { isPercentage, type CouponRecord } from './coupon';
import type { MemberLevel } from './member';

/** The operator's titles on the recharge page, and the look of its button; for empty fields the app has its own. */
export interface RechargeLook {
  balance_title: string;
  recharge_amount_title: string;
  recharge_explanation_title: string;
  recharge_btn_title: string;
  recharge_btn_color: string;
  recharge_btn_background: string;
  recharge_btn_radius?: number | string;
}

/** The prize game for which recharges can bring chances. */
export interface RechargeLottery {
  /** 1: there is such a game. */
  is_lottery_open: number;
  /** The game's name in links: "pond" or "scratch". */
  lottery_type: string;
  lottery_icon_url: string;
}

/** A recharge on offer, with its rewards. */
export interface RechargePreset {
  id: number;
  /** The price in yuan. */
  pay_price: string;
  /** The first two rewards: an amount in yuan for the balance, and points. */
  send_price: string;
  send_integral: number;
  /** The rewards that are included, as a sum of `rewardBits`. */
  send_type: number;
  /** Further rewards: a member level, coupons, and cards. */
  member: Pick<MemberLevel, 'name' | 'level' | 'rights'> | null;
  coupons: CouponRecord[];
  cards: CardOffer[];
  /** The number of chances in the prize game. */
  lottery_limit: number;
}

/** The highest bonus of a recharge, in thousandths of its price: 2 percent. */
export const RECHARGE_BONUS = 20;

/** The kinds of rewards. Their codes can be added up, as each one is a bit of its own. */
export const rewardBits = { balance: 1, integral: 2, member: 4, coupons: 8, cards: 16, lottery: 32 };
export type RewardName = keyof typeof rewardBits;

export interface RechargeReward {
  name: RewardName;
  title: string;
  /** The reward in short: `mark` is printed larger, `text` follows it. */
  mark: string;
  text: string;
  /** The reward in full, in lines; empty for coupons and cards, which are drawn. */
  lines: string[];
}

type RewardText = Omit<RechargeReward, 'name' | 'title'>;
type DescribeReward = (preset: RechargePreset) => RewardText | undefined;

/** The texts of a reward that is just a number. */
const numberText = (mark: string | number, text: string, currency = ''): RewardText => ({
  mark: String(mark),
  text,
  lines: [`${currency}${mark}${text}`],
});

/** The texts of coupons or cards: a single one by its name and value (`worth`), several by their number. */
const nameOrCount = <T extends { name: string }>(
  gifts: T[],
  kind: string,
  worth = (_gift: T) => '',
): RewardText => {
  const [first] = gifts;
  return first && gifts.length === 1
    ? { mark: worth(first), text: first.name, lines: [] }
    : { mark: '', text: `${kind}X${gifts.length}`, lines: [] };
};

/** Each kind of reward with its title and its texts. */
const kinds: [RewardName, string, DescribeReward][] = [
  ['balance', '余额奖励', ({ send_price }) => numberText(send_price, '余额', '￥')],
  ['integral', '积分奖励', ({ send_integral }) => numberText(send_integral, '积分')],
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
      nameOrCount(coupons, '优惠券', (coupon) =>
        // Some coupons take a percentage off the price (`isPercentage`), the others an amount.
        isPercentage(coupon) ? `${Number(coupon.discount)}折` : `${Number(coupon.sub_price)}元`,
      ),
  ],
  ['cards', '卡券奖励', ({ cards }) => nameOrCount(cards, '卡券')],
  ['lottery', '抽奖次数奖励', ({ lottery_limit }) => numberText(lottery_limit, '次抽奖机会')],
];

/** The rewards of a recharge. Chances for the prize game only count while there is one (`hasLottery`). */
export const rewardsOf = (preset: RechargePreset, hasLottery: boolean): RechargeReward[] =>
  kinds.flatMap(([name, title, describe]) => {
    // `&` picks the bit of this kind from the sum.
    const isIncluded = preset.send_type & rewardBits[name] && (name !== 'lottery' || hasLottery);
    const reward = isIncluded ? describe(preset) : undefined;
    return reward ? { name, title, ...reward } : [];
  });

/**
 * The validity of a coupon or card that comes with a recharge. `expire_type` 1: a number of days after the user has got
 * it, 2: a fixed period. Undefined if the end of that period is missing.
 */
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

/**
 * Creates the payment for a recharge on offer, or with `id` 0 for an amount that the user has typed. `send_price` is
 * the reward for the balance, and 0 without one.
 */
export const balanceRecharge = mall<
  { id: number; pay_price: string; send_price: string | number },
  { pay_id: number }
>('recharge.balance_recharge');

/** The maximum amount of a recharge, in cents. */
export const MOST_RECHARGE = 5000_00;
