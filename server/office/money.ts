import * as v from 'valibot';
import { answerOwner } from './login';
import { cashesOf, cashForm, cashSetting, submitCash } from '../mall/earning/cashOut';
import { incomesOf } from '../mall/earning/commission';
import { earned, earnedBy } from '../mall/earning/ledger';
import { record } from '../mall/orders/checkoutLines';
import { findOrder } from '../mall/orderRecords';
import type { PurseEntry } from '../base/purses';
import { id, paging, text, whole } from '../base/shapes';
import { centsText } from '@/resources/base/format';
import { askForShopCash, shopCashSetting, type CashStatus } from '@/resources/mall/earning/cashOut';
import { shopCashes, shopChanges, shopIncomes, shopMoney } from '@/resources/office/money';

const shop = (mch: number) => `mch ${mch}` as const;

/** The money of a shop: not yet available, available, applied for, and paid out. */
answerOwner(shopMoney, ({ user: { id, mch } }) => {
  const { pending, free, held, paid } = earnedBy(shop(mch), id);
  return { pending: centsText(pending), free: centsText(free), held: centsText(held), paid: centsText(paid) };
});

const month = v.object({
  mch_id: id(),
  date: v.pipe(text(), v.regex(/^\d{4}-\d{2}$/, '请选择月份')),
  ...paging,
});

function descriptionOf({ reason, reference, cents }: PurseEntry) {
  const [what, cause] = reference.split(' ');
  if (what === 'order') return `订单结算 ${findOrder(Number(cause))!.no}`;
  if (what === 'cash') return cents > 0 ? '提现退回' : '申请提现';
  return reason;
}

answerOwner(shopChanges, month, ({ asked: { date, page, size }, user: { id, mch } }) => ({
  list: earned(shop(mch), 'free')
    .log(id, date, page, size)
    .map((entry) => ({
      id: entry.id,
      desc: descriptionOf(entry),
      created_at: entry.at,
      type: entry.cents > 0 ? 1 : 2,
      money: centsText(Math.abs(entry.cents)),
    })),
}));

/** The states that merchants see: the office's decision, and whether the money was transferred. */
const merchantStates: Record<CashStatus, [status: string, transfer_status: string]> = {
  0: ['0', '0'],
  1: ['1', '0'],
  2: ['1', '1'],
  3: ['2', '0'],
};

answerOwner(shopCashes, month, ({ asked: { date, page, size }, user: { id, mch } }) => ({
  list: cashesOf(shop(mch), id, { date, page, size }).map((cash) => {
    const isPassed = cash.status === 3 && cash.came_from === 1;
    const [status, transfer_status] = isPassed ? ['1', '2'] : merchantStates[cash.status];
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

answerOwner(shopCashSetting, ({ user: { id, mch } }) => {
  const { pay_type, last_cash_list, template_message_withdraw, ...limits } = cashSetting(shop(mch), id);
  const last = Object.entries(last_cash_list).map(([way, { use_qrcode, extra }]) => {
    const { name: nickname, mobile: account, bank_name, qrcode } = extra;
    return [way, { use_qrcode, type_data: { nickname, account, bank_name, qrcode } }];
  });
  return {
    setting: { ...limits, cash_type: pay_type, last_cash_list: Object.fromEntries(last) },
    template_message_list: template_message_withdraw,
  };
});

const { name, mobile, bank_name, qrcode, price, type } = cashForm.entries;

answerOwner(
  askForShopCash,
  v.object({
    mch_id: id(),
    money: price,
    type,
    use_qrcode: text(1),
    type_data: record(v.object({ nickname: name, account: mobile, bank_name, qrcode })),
  }),
  ({ asked: { money, type, use_qrcode, type_data }, user: { id, mch } }) => {
    const { nickname: name, account: mobile, ...payee } = type_data;
    return submitCash(shop(mch), id, { price: money, type, use_qrcode, name, mobile, ...payee });
  },
);
