import * as v from 'valibot';
import { answerOwner } from './login';
import { cashesOf, cashForm, cashSetting, submitCash } from '../mall/earning/cashOut';
import { incomesOf } from '../mall/earning/commission';
import { earnedPurse, earnedBy } from '../mall/earning/ledger';
import { recordOrJson } from '../mall/orders/checkoutLines';
import { findOrder } from '../mall/orderRecords';
import type { PurseEntry } from '../base/purses';
import { id, paging, text, whole } from '../base/shapes';
import { centsText } from '@/resources/base/format';
import {
  APPROVED,
  askForShopCash,
  PAID,
  REFUSED,
  shopCashSetting,
  TO_REVIEW,
  type CashStatus,
} from '@/resources/mall/earning/cashOut';
import { shopCashes, shopChanges, shopIncomes, shopMoney } from '@/resources/office/money';

/** The role under which a shop's earnings are stored: "mch 3". */
const roleOf = (mch: number) => `mch ${mch}` as const;

/** The money of a shop: not yet available, available (`free`), applied for (`held`), and paid out. */
answerOwner(shopMoney, ({ user: { id, mch } }) => {
  const { pending, free, held, paid } = earnedBy(roleOf(mch), id);
  return { pending: centsText(pending), free: centsText(free), held: centsText(held), paid: centsText(paid) };
});

/** Asks for one page of a month's records. The login tells the shop, so `mch_id` isn't used in this file. */
const monthAsked = v.object({
  mch_id: id(),
  date: v.pipe(text(), v.regex(/^\d{4}-\d{2}$/, '请选择月份')),
  ...paging,
});

/** Describes a change by its reference, "order 12" or "cash 3" (a cash-out); any other change by its stored reason. */
function descriptionOf({ reason, reference, cents }: PurseEntry) {
  const [recordType, id] = reference.split(' ');
  if (recordType === 'order') return `订单结算 ${findOrder(Number(id))!.no}`;
  if (recordType === 'cash') return cents > 0 ? '提现退回' : '申请提现';
  return reason;
}

/** The changes of the money that is available for a cash-out. */
answerOwner(shopChanges, monthAsked, ({ asked: { date, page, size }, user: { id, mch } }) => ({
  list: earnedPurse(roleOf(mch), 'free')
    .log(id, date, page, size)
    .map((entry) => ({
      id: entry.id,
      desc: descriptionOf(entry),
      created_at: entry.at,
      // 1: income, 2: expense.
      type: entry.cents > 0 ? 1 : 2,
      money: centsText(Math.abs(entry.cents)),
    })),
}));

/**
 * The two states that merchants see, by the status of the cash-out. `status`: "0" to be approved, "1" approved, "2"
 * refused. `transfer_status`: "0" not paid yet, "1" paid, "2" refused after the approval.
 */
const merchantStates: Record<CashStatus, [status: string, transfer_status: string]> = {
  [TO_REVIEW]: ['0', '0'],
  [APPROVED]: ['1', '0'],
  [PAID]: ['1', '1'],
  [REFUSED]: ['2', '0'],
};

answerOwner(shopCashes, monthAsked, ({ asked: { date, page, size }, user: { id, mch } }) => ({
  list: cashesOf(roleOf(mch), id, { date, page, size }).map((cash) => {
    const isRefusedLate = cash.status === REFUSED && cash.came_from === APPROVED;
    const [status, transfer_status] = isRefusedLate ? ['1', '2'] : merchantStates[cash.status];
    return {
      id: cash.id,
      status,
      transfer_status,
      created_at: cash.asked_at,
      money: centsText(cash.cents),
      content: { reject_content: cash.reason },
    };
  }),
}));

/** The shop's income from its orders: with `is_transfer` 1 what it has got, with 0 what is still pending. */
answerOwner(
  shopIncomes,
  v.object({ mch_id: id(), is_transfer: whole('is_transfer：0 或 1', 0, 1), ...paging }),
  ({ asked: { is_transfer, page, size }, user }) => ({
    list: incomesOf(user.mch, { is_free: is_transfer, page, size }).map(({ no, spent, cents, ...order }) => ({
      ...order,
      order_no: no,
      total_pay_price: centsText(spent),
      money: centsText(cents),
    })),
  }),
);

/** The mall's settings for cash-outs; calls of shops name the payee's fields differently (`type_data`). */
answerOwner(shopCashSetting, ({ user: { id, mch } }) => {
  const { pay_type, last_cash_list, template_message_withdraw, ...limits } = cashSetting(roleOf(mch), id);
  const lastPayees = Object.entries(last_cash_list).map(([way, { use_qrcode, extra }]) => {
    const { name: nickname, mobile: account, bank_name, qrcode } = extra;
    return [way, { use_qrcode, type_data: { nickname, account, bank_name, qrcode } }];
  });
  return {
    setting: { ...limits, cash_type: pay_type, last_cash_list: Object.fromEntries(lastPayees) },
    template_message_list: template_message_withdraw,
  };
});

// The fields of other earners' forms, which a shop's form has under different names.
const { name, mobile, bank_name, qrcode, price, type } = cashForm.entries;

answerOwner(
  askForShopCash,
  v.object({
    mch_id: id(),
    money: price,
    type, // the way to pay the money out, such as "bank"
    use_qrcode: text(1), // "1": the payee is given as a picture of a QR code
    type_data: recordOrJson(v.object({ nickname: name, account: mobile, bank_name, qrcode })), // may come as JSON text
  }),
  ({ asked: { money, type, use_qrcode, type_data }, user: { id, mch } }) => {
    const { nickname: name, account: mobile, ...payee } = type_data;
    return submitCash(roleOf(mch), id, { price: money, type, use_qrcode, name, mobile, ...payee });
  },
);
