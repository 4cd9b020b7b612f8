import * as v from 'valibot';
import { balanceSetting, rechargeGame } from './balance';
import { cardOffer } from './card';
import { couponRecord } from './coupon';
import { memberLevels } from '../member';
import { payReward, type Reward } from './rewards';
import { SOY_MILK } from '../seeds/cards';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';
import { mallMoney, newPayment, onPaid } from '../../base/payments';
import { id, text, unread } from '../../base/shapes';
import { centsOf } from '@/resources/base/format';
import type { Game } from '@/resources/mall/plugins/prizeGames';
import {
  balanceRecharge,
  MOST_RECHARGE,
  rechargePresets,
  rewardBits,
  type RechargePreset,
} from '@/resources/mall/people/recharge';

/** An amount offered for a recharge, with its reward. */
interface PresetRow {
  id: number;
  /** The amount paid, in cents. */
  amount: number;
  /** A `Reward` as JSON. */
  reward: string;
}

table(
  `CREATE TABLE mall_recharges (
    id INTEGER PRIMARY KEY, amount INTEGER NOT NULL, reward TEXT NOT NULL
  );`,
  () => {
    const add = (yuan: number, reward: Reward) =>
      insert('mall_recharges', { amount: yuan * 100, reward: JSON.stringify(reward) });
    const thanksCoupon = row<{ id: number }>(`SELECT id FROM mall_coupons WHERE name = '充值感谢券'`)!.id;
    // Rewards are worth 2 % of the amount at most (`RECHARGE_BONUS`); chances in games count by their average win.
    add(100, { integral: 100, coupons: [thanksCoupon] });
    add(200, { balance: 4_00 });
    add(300, { cards: [SOY_MILK], chances: { [rechargeGame]: 3 } });
    add(500, { level: 2 });
  },
);

/** Cents as a text in yuan, without needless zeros: "12.5" */
const yuanText = (cents = 0) => String(cents / 100);

/** The recharges that bring chances for a game, and how many. */
export const rechargesWith = (game: Game) =>
  rows<{ id: number; amount: number; num: number }>(
    'SELECT id, amount, reward ->> ? AS num FROM mall_recharges WHERE num ORDER BY amount',
    `$.chances.${game}`,
  );

/** An offered recharge, as the app shows it. */
function shownPreset({ id, amount, reward }: PresetRow, user: AccountRow): RechargePreset {
  const { balance, integral = 0, coupons = [], cards = [], level, chances } = JSON.parse(reward) as Reward;
  const gameChances = chances?.[rechargeGame] ?? 0;
  const rewards = {
    balance,
    integral,
    member: level,
    coupons: coupons.length,
    cards: cards.length,
    lottery: gameChances,
  };
  // `send_type` tells the app which rewards there are: each kind has a bit of its own.
  const bits = Object.entries(rewardBits).map(([name, bit]) =>
    rewards[name as keyof typeof rewards] ? bit : 0,
  );
  return {
    id,
    pay_price: yuanText(amount),
    send_price: yuanText(balance),
    send_integral: integral,
    send_type: bits.reduce((all, bit) => all | bit),
    member: memberLevels.find((one) => one.level === level) ?? null,
    coupons: coupons.map((coupon) => couponRecord(coupon, user)),
    cards: cards.map(cardOffer),
    lottery_limit: gameChances,
  };
}

answer(rechargePresets, ({ user }) => ({
  list: rows<PresetRow>('SELECT * FROM mall_recharges ORDER BY amount').map((preset) =>
    shownPreset(preset, user),
  ),
}));

/** The kind of payments for recharges. */
const RECHARGE = 'mall recharge';

/** The cents of an amount that the user has typed in yuan; refuses an invalid one. */
function parseTypedAmount(typed: string) {
  const cents = /^\d*\.?\d{0,2}$/.test(typed) ? centsOf(typed) : 0;
  const canTypeAmount = balanceSetting.type === 1;
  if (!canTypeAmount) throw new Refusal('请选择充值金额');
  if (!(cents > 0 && cents <= MOST_RECHARGE))
    throw new Refusal(`充值金额应在0.01元到${MOST_RECHARGE / 100}元之间，最多两位小数`);
  return cents;
}

// Opens the payment for a recharge. `id` is the offered recharge; 0: the user has typed an amount.
answer(
  balanceRecharge,
  v.object({ id: id(), pay_price: text(20), send_price: unread }),
  ({ asked, user }) => {
    const preset = row<PresetRow>('SELECT * FROM mall_recharges WHERE id = ?', asked.id);
    if (asked.id && !preset) throw new Refusal('该充值优惠已结束，请重新选择');
    const { id: pay_id } = newPayment({
      account: user.id,
      kind: RECHARGE,
      title: '余额充值',
      amount: preset?.amount ?? parseTypedAmount(asked.pay_price),
      // The reward is the one offered now, even if the operator changes it before the payment.
      reference: preset?.reward ?? '{}',
      // The payment methods. The balance isn't one: users could collect rewards without paying anything new.
      roads: ['alipay', 'wxpay'],
    });
    return { pay_id };
  },
);

onPaid(RECHARGE, ({ account, amount, title, no, reference }) => {
  mallMoney.change(account, amount, title, no);
  payReward(account, `recharge ${no}`, '充值赠送', JSON.parse(reference) as Reward);
});
