import * as v from 'valibot';
import { goodsSummary } from '../orderRecords';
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

/** The settings of the mall's operator for the balance. */
export const balanceSetting: BalanceSetting = {
  // 1: the mall has a balance for its users.
  status: 1,
  // 1: paying from the balance can require a password.
  is_pay_password: 1,
  // 1: users can type the amount of a recharge themselves.
  type: 1,
  // The text of the recharge button.
  re_name: '充值',
  // The background, and the icon of the rules: if empty, the app's own.
  bj_pic_url: { url: '/images/mall/balance/scene.png' },
  re_pic_url: { url: '' },
  // An advert, and the page that it opens.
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

/** The prize game for which a recharge can bring chances. */
export const rechargeGame: Game = 'pond';

answer(balanceIndex, ({ user }) => ({
  setting: balanceSetting,
  balance: centsText(mallMoney.balance(user.id)),
  recharge_page_custom: {
    // 1: recharges bring chances in the game.
    is_lottery_open: 1,
    lottery_type: rechargeGame,
    lottery_icon_url: '/images/mall/games/pond.png',
  },
}));

/**
 * The number of the payment that has changed the balance. `reference` names the cause of the change: "order 12", or it
 * contains the payment's number of 32 hexadecimal digits. Empty for changes without a payment, such as rewards.
 */
const paymentNoOf = ({ reference }: PurseEntry) => /[0-9a-f]{32}/.exec(reference)?.[0] ?? '';

/** The user's orders that have caused a change of the balance. */
function ordersOf(account: number, entry: PurseEntry) {
  const [, order = 0] = /^order (\d+)$/.exec(entry.reference) ?? [];
  return rows<{ id: number; no: string }>(
    `SELECT id, no FROM mall_orders
     WHERE account = ? AND (id = ? OR payment = (SELECT id FROM payments WHERE no = ?))`,
    account,
    order,
    paymentNoOf(entry),
  );
}

/** Whether a change is a refund: only then the reference has a hyphen, between the numbers of payment and refund. */
const isRefund = ({ reference }: PurseEntry) => reference.includes('-');

function shownChange(account: number, entry: PurseEntry): BalanceChange {
  const { id, reason, at, cents } = entry;
  // Several orders can be paid together, and the refund may be for one of them: so it is shown without any goods.
  const orders = isRefund(entry) ? [] : ordersOf(account, entry);
  const goods = goodsSummary(orders.map((order) => order.id));
  return {
    id,
    // The reason of a payment at the counter already begins with the goods' name.
    desc: !goods || reason.startsWith(goods) ? reason : `${reason} ${goods}`,
    created_at: at,
    // 1: money received, 2: money spent.
    type: cents > 0 ? 1 : 2,
    money: centsText(Math.abs(cents)),
  };
}

/** The month whose changes are listed: "2026-12" */
const month = v.object({ month: v.pipe(text(), v.regex(/^\d{4}-\d{2}$/, '请选择月份')) });

answer(balanceLogs, month, ({ asked, user }) => ({
  list: mallMoney.log(user.id, asked.month).map((entry) => shownChange(user.id, entry)),
}));

/** The numbers of the orders that have caused a change; without orders, the number of the payment. */
const orderNosOf = (account: number, entry: PurseEntry) =>
  ordersOf(account, entry)
    .map(({ no }) => no)
    .join('、') || paymentNoOf(entry);

answer(balanceLogDetail, v.object({ id: id() }), ({ asked, user }) => {
  const entry = mallMoney.entry(user.id, asked.id);
  if (!entry) throw new Refusal('记录不存在', 404);
  const order_refund_no = isRefund(entry) ? entry.reference : '';
  return {
    detail: { ...shownChange(user.id, entry), order_no: orderNosOf(user.id, entry), order_refund_no },
  };
});
