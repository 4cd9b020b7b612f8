import * as v from 'valibot';
import { rechargeGame, setting } from './balance';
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
    const firstId = (from: string) => row<{ id: number }>(`SELECT id FROM ${from} ORDER BY id LIMIT 1`)!.id;
    // Rewards are worth `RECHARGE_BRINGS` of the amount at most; chances count by their average win.
    add(100, { integral: 100, coupons: [firstId(`mall_coupons WHERE name = '充值感谢券'`)] });
    add(200, { balance: 4_00 });
    add(300, { cards: [SOY_MILK], chances: { [rechargeGame]: 3 } });
    add(500, { level: 2 });
  },
);

const yuan = (cents = 0) => String(cents / 100);

/** The recharges that bring chances for a game, and how many. */
export const rechargesWith = (game: Game) =>
  rows<{ id: number; amount: number; num: number }>(
    'SELECT id, amount, reward ->> ? AS num FROM mall_recharges WHERE num ORDER BY amount',
    `$.chances.${game}`,
  );

function shownPreset({ id, amount, reward }: PresetRow, user: AccountRow): RechargePreset {
  const { balance, integral = 0, coupons = [], cards = [], level, chances } = JSON.parse(reward) as Reward;
  const draws = chances?.[rechargeGame] ?? 0;
  const given = {
    balance,
    integral,
    member: level,
    coupons: coupons.length,
    cards: cards.length,
    lottery: draws,
  };
  // The app reads from single bits of `send_type` which rewards there are.
  const bits = Object.entries(rewardBits).map(([name, bit]) => (given[name as keyof typeof given] ? bit : 0));
  return {
    id,
    pay_price: yuan(amount),
    send_price: yuan(balance),
    send_integral: integral,
    send_type: bits.reduce((all, bit) => all | bit),
    member: memberLevels.find((one) => one.level === level) ?? null,
    coupons: coupons.map((coupon) => couponRecord(coupon, user)),
    cards: cards.map(cardOffer),
    lottery_limit: draws,
  };
}

answer(rechargePresets, ({ user }) => ({
  list: rows<PresetRow>('SELECT * FROM mall_recharges ORDER BY amount').map((preset) =>
    shownPreset(preset, user),
  ),
}));

const KIND = 'mall recharge';

/** Reads an amount that the user has typed, in cents. */
function typedSum(typed: string) {
  const cents = /^\d*\.?\d{0,2}$/.test(typed) ? centsOf(typed) : 0;
  // The operator can leave users only the presets.
  if (setting.type !== 1) throw new Refusal('请选择充值金额');
  if (!(cents > 0 && cents <= MOST_RECHARGE))
    throw new Refusal(`充值金额应在0.01元到${MOST_RECHARGE / 100}元之间，最多两位小数`);
  return cents;
}

answer(
  balanceRecharge,
  v.object({ id: id(), pay_price: text(20), send_price: unread }),
  ({ asked, user }) => {
    const preset = row<PresetRow>('SELECT * FROM mall_recharges WHERE id = ?', asked.id);
    if (asked.id && !preset) throw new Refusal('该充值优惠已结束，请重新选择');
    const { id: pay_id } = newPayment({
      account: user.id,
      kind: KIND,
      title: '余额充值',
      amount: preset?.amount ?? typedSum(asked.pay_price),
      // The reward is the one offered now, even if the operator changes it before the payment.
      reference: preset?.reward ?? '{}',
      // Not from the balance: the user could collect rewards without paying anything new.
      roads: ['alipay', 'wxpay'],
    });
    return { pay_id };
  },
);

onPaid(KIND, ({ account, amount, title, no, reference }) => {
  mallMoney.change(account, amount, title, no);
  payReward(account, `recharge ${no}`, '充值赠送', JSON.parse(reference) as Reward);
});
