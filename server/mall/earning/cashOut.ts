import * as v from 'valibot';
import { earnedBy, moveEarned } from './ledger';
import { simulatedStep } from '../simulatedOffice';
import { outsideAccountOf } from '../../account/outsideLogin';
import { onNewPassword } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { mallMoney } from '../../base/payments';
import { maybe, paging, text } from '../../base/shapes';
import { uploadedPicturePath } from '../../base/upload';
import { notify, noticeHtml } from '../../community/notice';
import type { PageAsked } from '@/resources/base/call';
import { centsOf, centsText, dateText, timeChange } from '@/resources/base/format';
import {
  amountFault,
  APPROVED,
  askForCash,
  CASH_FEE,
  CASH_SENT,
  cashPage,
  cashRecords,
  EMPTY_PAYEE,
  feeOf,
  joinDays,
  MAX_CASH_OUT_PER_DAY,
  PAID,
  payeeFault,
  payeeFor,
  payWays,
  REFUSED,
  shareCashSetting,
  TO_REVIEW,
  type CashRecord,
  type CashSetting,
  type CashStatus,
  type Payee,
  type PayWay,
} from '@/resources/mall/earning/cashOut';
import type { EarningRole, Earning } from '@/resources/mall/earning/earning';

/** A cash-out: a user's request to have earnings paid out. */
export interface CashRow {
  id: number;
  /** The role in which the user has earned the money, such as 'share' (distributor) or 'mch 3' (owner of shop 3). */
  earned_as: Earning;
  account: number;
  cents: number;
  /** The cents of it that the mall keeps. */
  fee: number;
  /** How it is paid: 'auto', by hand to 'wechat', 'alipay' or a 'bank', or to the user's 'balance' in the mall. */
  way: PayWay;
  /** The `Payee` as JSON. */
  payee: string;
  /** `TO_REVIEW`, `APPROVED`, `PAID` or `REFUSED`. */
  status: CashStatus;
  /** The status before the present one: merchants see whether a cash-out was refused before or after its approval. */
  came_from: CashStatus;
  /** Why the office has refused it. */
  reason: string;
  asked_at: string;
  /** 1: forms offer the payee again. */
  offered: 0 | 1;
}

// `kind` is the role in `earned_as` without the id of a shop ('mch' for all merchants), for the lists of the mall's
// office.
table(
  `CREATE TABLE mall_cash (
    id INTEGER PRIMARY KEY, earned_as TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    cents INTEGER NOT NULL, fee INTEGER NOT NULL, way TEXT NOT NULL, payee TEXT NOT NULL,
    status INTEGER NOT NULL DEFAULT 0, came_from INTEGER NOT NULL DEFAULT 0, reason TEXT NOT NULL DEFAULT '', asked_at TEXT NOT NULL,
    offered INTEGER NOT NULL DEFAULT 1,
    kind TEXT AS (iif(earned_as LIKE 'mch %', 'mch', earned_as))
  );
  CREATE INDEX mall_cash_of ON mall_cash (account, earned_as, asked_at);
  CREATE INDEX mall_cash_at ON mall_cash (status, kind, asked_at);`,
);

const ways = Object.keys(payWays) as PayWay[];
/** Automatic payouts need an account that is tied to WeChat or Alipay. */
const waysFor = (account: number) =>
  outsideAccountOf({ id: account }) ? ways : ways.filter((way) => way !== 'auto');

const dailyLimit = (role: Earning) =>
  role.startsWith('mch') ? MAX_CASH_OUT_PER_DAY.shop : MAX_CASH_OUT_PER_DAY.person;

/** How much the user can still cash out today, and the maximum per day. */
function limitsOf(role: Earning, account: number) {
  const { askedToday } = row<{ askedToday: number }>(
    `SELECT coalesce(sum(cents), 0) AS askedToday FROM mall_cash
     WHERE account = ? AND earned_as = ? AND asked_at >= ? AND status <> ${REFUSED}`,
    account,
    role,
    dateText(new Date()),
  )!;
  return {
    surplusCash: centsText(Math.max(0, dailyLimit(role) - askedToday)),
    cash_max_day: centsText(dailyLimit(role)),
  };
}

/** The ways in which a user can cash out, the limits left for today, and the last payees. */
export function cashSetting(role: Earning, account: number) {
  // The latest payee of each way: SQLite takes the other columns from the row with the highest id.
  const lastPayees = rows<Pick<CashRow, 'way' | 'payee'>>(
    `SELECT way, payee, max(id) FROM mall_cash
     WHERE account = ? AND earned_as = ? AND way IN ('wechat', 'alipay', 'bank') AND offered GROUP BY way`,
    account,
    role,
  ).map(({ way, payee }) => {
    const lastPayee = JSON.parse(payee) as Payee;
    return [way, { use_qrcode: Boolean(lastPayee.qrcode), extra: lastPayee }] as const;
  });
  return {
    pay_type: waysFor(account),
    service_charge: CASH_FEE,
    ...limitsOf(role, account),
    last_cash_list: Object.fromEntries(lastPayees),
    template_message_withdraw: ['cash-out'],
  } satisfies CashSetting;
}

answer(shareCashSetting, ({ user }) => {
  const config = cashSetting('share', user.id);
  return { config, template_message: config.template_message_withdraw };
});

const findCash = (id: number) => row<CashRow>('SELECT * FROM mall_cash WHERE id = ?', id)!;
const accountOf = (id: number) => findCash(id).account;
const moveCash = ({ id, earned_as, account, cents }: CashRow, to: 'free' | 'paid') =>
  moveEarned(earned_as, account, cents, ['held', to], `cash ${id}`);

/** Adds a cash-out, and holds its amount until the office has answered. */
export function holdCash(role: Earning, account: number, price: string, way: PayWay, payee: Payee) {
  return transaction(() => {
    const free = centsText(earnedBy(role, account).free);
    const fault = amountFault(price, free, limitsOf(role, account));
    if (fault) throw new Refusal(fault);
    const cents = centsOf(price);
    const id = insert('mall_cash', {
      earned_as: role,
      account,
      cents,
      fee: feeOf(cents, way, CASH_FEE),
      way,
      payee: JSON.stringify(payee),
      asked_at: timeChange(new Date()),
    });
    moveEarned(role, account, cents, ['free', 'held'], `cash ${id}`);
    return id;
  });
}

/** Changes the status of a cash-out if its present one is among `from`; answers the row if it did. */
const changeStatus = (id: number, from: CashStatus[], status: CashStatus, reason = '') =>
  rows<CashRow>(
    `UPDATE mall_cash SET came_from = status, status = ?, reason = ? WHERE id = ? AND status IN (${from.join()}) RETURNING *`,
    status,
    reason,
    id,
  )[0];

/** Notifies the user of the `result` of a cash-out. */
function notifyOwner({ account, earned_as, cents }: CashRow, result: string) {
  const text = noticeHtml`您申请提现的${centsText(cents)}元${result}。`;
  notify(account, 'system', `${text}<a href="/${cashPage(earned_as)}">查看详情</a>`);
}

// The office's steps follow: `approveCash`, `refuseCash` and `payCash`. Each answers false if it isn't possible any
// more, for example because another person has already taken it.

/** Approves a cash-out. An automatic one is paid at once, others in a step of their own. */
export const approveCash = (id: number) =>
  transaction(() => {
    const approved = changeStatus(id, [TO_REVIEW], APPROVED);
    if (approved?.way === 'auto') payCash(id);
    else if (approved) payLater(id);
    return Boolean(approved);
  });

/** A cash-out can be refused until it is paid, even after it was approved. */
export const refuseCash = (id: number, reason: string) =>
  transaction(() => {
    const refused = changeStatus(id, [TO_REVIEW, APPROVED], REFUSED, reason);
    if (refused) {
      moveCash(refused, 'free');
      notifyOwner(refused, `没有通过审核（${reason}），可以重新申请`);
    }
    return Boolean(refused);
  });

export const payCash = (id: number) =>
  transaction(() => {
    const paid = changeStatus(id, [APPROVED], PAID);
    if (!paid) return false;
    moveCash(paid, 'paid');
    if (paid.way === 'balance')
      mallMoney.change(paid.account, paid.cents - paid.fee, payWays.balance, `cash ${id}`);
    notifyOwner(paid, paid.fee ? `已打款，扣除手续费后是${centsText(paid.cents - paid.fee)}元` : '已打款');
    return true;
  });

/**
 * Refuses the cash-outs that the office hasn't approved yet, and has forms offer no earlier payee. Is called after a
 * new password: a thief who knew the old one may have asked for money to an account of their own. Cash-outs to the
 * user's balance in the mall, or to a tied account ('auto'), name no payee, and aren't refused here.
 *
 * With a `role`, only earnings in this role are concerned: those of a shop, after a new password of the shop. '%'
 * stands for all roles.
 */
export function dropPayees(account: number, role: Earning | '%' = '%') {
  run('UPDATE mall_cash SET offered = 0 WHERE account = ? AND earned_as LIKE ?', account, role);
  rows<Pick<CashRow, 'id'>>(
    `SELECT id FROM mall_cash
     WHERE account = ? AND earned_as LIKE ? AND status = ${TO_REVIEW} AND way NOT IN ('balance', 'auto')`,
    account,
    role,
  ).forEach(({ id }) => refuseCash(id, '设置了新密码，为了资金安全已退回'));
}

onNewPassword((account) => {
  // A new password unties WeChat and Alipay.
  rows<Pick<CashRow, 'id'>>(
    `SELECT id FROM mall_cash WHERE account = ? AND status = ${TO_REVIEW} AND way = 'auto'`,
    account,
  ).forEach(({ id }) => refuseCash(id, '设置新密码后，微信和支付宝需要重新绑定'));
  dropPayees(account);
});

// The steps that the simulated office takes, unless people serve the user (`accountOf`): it reviews cash-outs, and pays
// them.
const reviewLater = simulatedStep('review cash', accountOf, (id) => {
  const { status, way, payee } = findCash(id);
  // A person may have decided meanwhile.
  if (status !== TO_REVIEW) return;
  // For a bank, this is the number of the card.
  const { mobile } = JSON.parse(payee) as Payee;
  if (way === 'bank' && !/^\d{16,19}$/.test(mobile)) refuseCash(id, '银行卡号应为16到19位数字');
  else approveCash(id);
});
const payLater = simulatedStep('pay cash', accountOf, payCash);

export const cashForm = v.object({
  price: text(12),
  type: v.pipe(
    text(),
    // Merchants' forms call WeChat "wx".
    v.transform((way) => (way === 'wx' ? 'wechat' : way)),
    v.picklist(ways, '请选择提现方式'),
  ),
  // 1: the payee is told by a picture of a QR code (`qrcode`), and not by name and number.
  use_qrcode: maybe(text(1)),
  name: maybe(text(50)),
  mobile: maybe(text(50)),
  bank_name: maybe(text(50)),
  qrcode: maybe(text()),
});

/** Requests a cash-out, and has the office review it. */
export function submitCash(
  role: Earning,
  account: number,
  { price, type, use_qrcode, ...payeeFields }: v.InferOutput<typeof cashForm>,
) {
  if (!waysFor(account).includes(type)) throw new Refusal('您的账号没有绑定微信或支付宝，请选择其他提现方式');
  const byCode = use_qrcode === '1' && type !== 'bank';
  const enteredPayee = {
    ...payeeFields,
    qrcode: uploadedPicturePath(payeeFields.qrcode) ?? '',
    // Card numbers are often typed in groups of digits.
    mobile: type === 'bank' ? payeeFields.mobile.replace(/\s/g, '') : payeeFields.mobile,
  };
  const missing = payeeFault(type, enteredPayee, byCode);
  if (missing) throw new Refusal(missing);
  const payee = { ...EMPTY_PAYEE, ...payeeFor(type, enteredPayee, byCode) };
  transaction(() => reviewLater(holdCash(role, account, price, type, payee)));
  return CASH_SENT;
}

for (const role of Object.keys(askForCash) as EarningRole[])
  answer(askForCash[role], cashForm, ({ asked, user }) => submitCash(role, user.id, asked));

/** By the `status`; the text for refused cash-outs depends on the role. */
const statusTexts = ['待审核', '待打款', '已打款'];

export function shownCash({
  id,
  earned_as,
  status,
  way,
  payee,
  cents,
  fee,
  asked_at,
  reason,
}: CashRow): CashRecord {
  // The pages of region agents and shareholders expect the key of the way ('bank'), all others its name.
  const isAgentOrShareholder = earned_as === 'region' || earned_as === 'stock';
  const refusedText = isAgentOrShareholder || earned_as === 'community' ? '已驳回' : '无效';
  return {
    id,
    status,
    status_text: statusTexts[status] ?? refusedText,
    pay_type: isAgentOrShareholder ? way : payWays[way],
    extra: JSON.parse(payee) as Payee,
    cash: { price: centsText(cents), service_charge: centsText(fee), actual_price: centsText(cents - fee) },
    time: { created_at: asked_at },
    content: { reject_content: reason },
  };
}

/** A user's cash-outs of a month (`date`: "2026-12"), the latest first. */
export const cashesOf = (role: Earning, account: number, { date, ...asked }: PageAsked & { date: string }) =>
  rows<CashRow>(
    `SELECT * FROM mall_cash WHERE account = ? AND earned_as = ? AND asked_at LIKE ? || '%'
     ORDER BY asked_at DESC, id DESC LIMIT ? OFFSET ?`,
    account,
    role,
    date,
    ...limitAndOffset(asked),
  );

const PAGE_SIZE = 10;
// An empty `status`, or -1, asks for all.
const cashFilter = v.object({ status: text(2), page: maybe(paging.page) });

for (const [role, call] of Object.entries(cashRecords))
  answer(call, cashFilter, ({ asked: { status, page }, user }) => {
    const found = rows<CashRow>(
      `SELECT * FROM mall_cash WHERE account = ? AND earned_as = ? AND (status = ? OR ? IN ('', '-1'))
       ORDER BY asked_at DESC, id DESC LIMIT ? OFFSET ?`,
      user.id,
      role,
      status,
      status,
      ...limitAndOffset({ page, size: PAGE_SIZE }),
    );
    return {
      list: joinDays(found.map((cash) => ({ date: cash.asked_at.slice(0, 10), list: [shownCash(cash)] }))),
    };
  });
