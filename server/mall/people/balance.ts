import * as v from 'valibot';
import { goodsText } from '../orderRecords';
import { answer, Refusal } from '../../base/answer';
import { rows } from '../../base/database';
import { mallMoney } from '../../base/payments';
import type { PurseEntry } from '../../base/purses';
import { id, text } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText } from '@/resources/base/format';
import {
  balanceIndex,
  balanceLogDetail,
  balanceLogs,
  type BalanceChange,
  type BalanceSetting,
} from '@/resources/mall/people/balance';
import type { Game } from '@/resources/mall/plugins/prizeGames';

/** What the mall's operator has set up. */
export const setting: BalanceSetting = {
  status: 1,
  is_pay_password: 1,
  type: 1,
  re_name: '充值',
  bj_pic_url: { url: '/images/mall/balance/scene.png' },
  re_pic_url: { url: '' },
  ad_pic_url: { url: '/images/mall/balance/recharge.png' },
  open_type: 'navigate',
  page_url: '/pages/balance/recharge',
  explain: numbered(
    '充值后立即到账，可以在商城付款时使用。',
    '充值赠送的金额和本金一样使用。余额不能提现。',
    '设置六位支付密码后，用余额付款时需要输入密码。出示付款码不用输入支付密码，请勿让他人看到。',
    '用余额付的，退回余额，没有使用期限。',
  ),
};

/** The game in which a recharge may bring chances. */
export const rechargeGame: Game = 'pond';

answer(balanceIndex, ({ user }) => ({
  setting,
  balance: centsText(mallMoney.balance(user.id)),
  recharge_page_custom: {
    is_lottery_open: 1,
    lottery_type: rechargeGame,
    lottery_icon_url: '/images/mall/games/pond.png',
  },
}));

/** The number of the payment that a change belongs to; empty without one. */
const paymentIn = ({ reference }: PurseEntry) => /[0-9a-f]{32}/.exec(reference)?.[0] ?? '';

/** The orders of this person that a change was for. */
function ordersOf(account: number, entry: PurseEntry) {
  const [, order = 0] = /^order (\d+)$/.exec(entry.reference) ?? [];
  return rows<{ id: number; no: string }>(
    `SELECT id, no FROM mall_orders
     WHERE account = ? AND (id = ? OR payment = (SELECT id FROM payments WHERE no = ?))`,
    account,
    order,
    paymentIn(entry),
  );
}

/** Money that has come back: of what was paid together it may be for any part. */
const isRefund = ({ reference }: PurseEntry) => reference.includes('-');

function shown(account: number, entry: PurseEntry): BalanceChange {
  const { id, reason, at, cents } = entry;
  const orders = isRefund(entry) ? [] : ordersOf(account, entry);
  const goods = goodsText(orders.map((order) => order.id));
  return {
    id,
    // What is paid at a counter is called so itself.
    desc: !goods || reason.startsWith(goods) ? reason : `${reason} ${goods}`,
    created_at: at,
    type: cents > 0 ? 1 : 2,
    money: centsText(Math.abs(cents)),
  };
}

const month = v.object({ month: v.pipe(text(), v.regex(/^\d{4}-\d{2}$/, '请选择月份')) });

answer(balanceLogs, month, ({ asked, user }) => ({
  list: mallMoney.log(user.id, asked.month).map((entry) => shown(user.id, entry)),
}));

/** The number by which people find again what a change was for: that of the order, or else of the payment. */
const numberOf = (account: number, entry: PurseEntry) =>
  ordersOf(account, entry)
    .map(({ no }) => no)
    .join('、') || paymentIn(entry);

answer(balanceLogDetail, v.object({ id: id() }), ({ asked, user }) => {
  const entry = mallMoney.entry(user.id, asked.id);
  if (!entry) throw new Refusal('记录不存在', 404);
  const order_refund_no = isRefund(entry) ? entry.reference : '';
  return { detail: { ...shown(user.id, entry), order_no: numberOf(user.id, entry), order_refund_no } };
});
