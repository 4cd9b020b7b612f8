import { mall } from '../../base/call';
import type { EarningRole, Earning } from './earning';
import { moneyText } from '../../base/format';

/**
 * The ways to pay out money: automatically, by hand to one of three kinds of accounts, or to the user's balance in the
 * mall.
 */
export type PayWay = 'auto' | 'wechat' | 'alipay' | 'bank' | 'balance';

/** The names of these ways in the list of cash-outs. */
export const payWays: Record<PayWay, string> = {
  auto: '自动打款',
  balance: '提现至余额',
  wechat: '提现至微信',
  alipay: '提现至支付宝',
  bank: '提现至银行卡',
};

/** The maximum amount that is paid out per day, in cents: to a shop, and to a user who earns commissions. */
export const MAX_CASH_OUT_PER_DAY = { shop: 5000_00, person: 500_00 };
/** The local server's fee for a cash-out, in percent. The app gets it as the `service_charge` of a `CashSetting`. */
export const CASH_FEE = 0.6;

/** The page with the cash-outs of a user in this role. */
export function cashPage(role: Earning) {
  if (role === 'share') return 'pages/share/cash-detail/cash-detail';
  // A merchant's role contains the shop's id: "mch 3".
  const [, shopId] = role.split(' ');
  return shopId
    ? `plugins/mch/mch/cash-log/cash-log?mch_id=${shopId}`
    : `plugins/${role}/cash-detail/cash-detail`;
}

/** The account to pay to: either name and number, or a picture of its QR code. */
export interface Payee {
  name: string;
  /** The number of the account, such as that of a bank card. */
  mobile: string;
  bank_name: string;
  qrcode: string;
}

/** The names of the ways to pay in the form for a cash-out. */
export const cashNames: Record<PayWay, string> = {
  auto: '自动',
  wechat: '微信线下打款',
  alipay: '支付宝线下打款',
  bank: '银联线下打款',
  balance: '商城余额',
};
/** How a user can enter the account to pay to: by typing it, or with a picture of its QR code. */
export const inputTypes = { text: '输入账号', code: '上传收款码' };

export const EMPTY_PAYEE: Payee = { name: '', mobile: '', bank_name: '', qrcode: '' };

/** The labels of an account's fields; ways without an account have none. */
export const payeeLabels: { [way in PayWay]?: { [part in keyof Payee]?: string } } = {
  wechat: { name: '微信昵称', mobile: '微信号' },
  alipay: { name: '支付宝姓名', mobile: '支付宝账号' },
  bank: { name: '开户人', mobile: '银行卡号', bank_name: '开户行' },
};

/** The rules for cash-outs. */
export interface CashSetting {
  /** The ways that the user can choose from. Some servers send "wx" for "wechat". */
  pay_type: (PayWay | 'wx')[];
  /** The amount that can still be paid out today, in yuan; empty if there is no limit. */
  surplusCash?: string;
  /** The limit per day, in yuan; "-1" for none. */
  cash_max_day?: string;
  /** The fee in percent. */
  service_charge?: number;
  /** The account of the latest cash-out by each way; some servers send empty entries if there was none. */
  last_cash_list?: Partial<Record<'wechat' | 'alipay' | 'bank', { use_qrcode?: boolean; extra?: Payee }>>;
  /** The ids of the messages that tell the user the result. */
  template_message_withdraw: string[];
}
type Limits = Pick<CashSetting, 'surplusCash' | 'cash_max_day'>;

/** The amount that can still be paid out today; undefined if there is no limit. */
export function leftToday({ surplusCash, cash_max_day }: Limits) {
  const dailyLimit = String(cash_max_day ?? '') || '-1';
  const left = String(surplusCash ?? '') || dailyLimit;
  // Some servers send 0 as the amount that is left, although there is no limit per day: then 0 doesn't mean "nothing".
  const isUsedUp = Number(left) === 0 && Number(dailyLimit) >= 0;
  return Number(left) > 0 || isUsedUp ? left : undefined;
}

/** The maximum amount of a cash-out now, if the user has earned `available` yuan; empty if nothing can be paid out. */
export function maxCashOut(available: string, limits: Limits) {
  const left = leftToday(limits);
  const maxAmount = left !== undefined && Number(left) < Number(available) ? left : String(Number(available));
  return Number(maxAmount) > 0 ? maxAmount : '';
}

/** The fee for a cash-out of `cents`, in cents; paying to the balance is free of charge. */
export const feeOf = (cents: number, way: PayWay, percent = 0) =>
  // Calculates in whole tenths of a percent, to avoid rounding errors.
  way === 'balance' ? 0 : Math.floor(Math.round(cents * percent * 10) / 1000);

/** The error message for the typed amount of a cash-out, if the user has earned `available` yuan. */
export function amountFault(typed: string, available: string, limits: Limits) {
  if (!typed) return '请输入提现金额';
  if (!/^\d+(\.\d{0,2})?$/.test(typed) || !Number(typed)) return '提现金额应大于0，最多两位小数';
  // Without a limit `left` is undefined, and no comparison with it is true.
  const left = leftToday(limits);
  if (Number(left) < Number(available) && Number(typed) > Number(left))
    return `今日还可提现${moneyText(left)}元`;
  if (Number(typed) > Number(available)) return `最多可提现${moneyText(available)}元`;
}

/**
 * The error message for an incomplete account. With `byCode` the user has uploaded a picture of the account's QR code
 * in place of name and number.
 */
export function payeeFault(way: PayWay, payee: Payee, byCode: boolean) {
  const labels = Object.entries(payeeLabels[way] ?? {}) as [keyof Payee, string][];
  if (labels.length && byCode) return payee.qrcode ? undefined : '请上传收款码';
  const missing = labels.find(([field]) => !payee[field].trim());
  return missing && `请输入${missing[1]}`;
}

/** A request for a cash-out. */
export interface CashForm extends Partial<Payee> {
  /** The amount in yuan. */
  price: string;
  type: PayWay;
  /** 1: `qrcode` is a picture of the account's QR code. */
  use_qrcode?: number;
}

/** The fields of the account that this way of payment needs; `byCode`: only the picture of its QR code is filled in. */
export function payeeFor(way: PayWay, { name, mobile, bank_name, qrcode }: Payee, byCode: boolean) {
  if (!payeeLabels[way]) return {};
  if (byCode) return { name: '', mobile: '', qrcode };
  return { name, mobile, ...(way === 'bank' && { bank_name }) };
}

/** Shown once a cash-out is requested. */
export const CASH_SENT = '提现申请已提交';

/** Makes a record with an entry for each role: every role has a call of its own for the same thing. */
const forEachRole = <T>(make: (role: EarningRole) => T): Record<EarningRole, T> => ({
  share: make('share'),
  bonus: make('bonus'),
  region: make('region'),
  stock: make('stock'),
  community: make('community'),
});

/** The calls that request a cash-out. */
export const askForCash = forEachRole((role) =>
  mall<CashForm, string>(`${role}.cash`, { once: true, worded: true }),
);

/** The distributors' rules for cash-outs; those of other earners come with their other settings. */
export const shareCashSetting = mall<void, { config: CashSetting; template_message: string[] }>(
  'share.setting',
  { worded: true },
);

/**
 * The calls for the rules (`setting`) and the available money (`standing`) of agents and captains. Some roles need
 * another HTTP `method` than others, or have the rules in a field `list`. The calls answer more fields, which other
 * pages use. `like`: the answers have the same type for all roles.
 */
export const agentCash = (role: Exclude<EarningRole, 'share'>, method: 'GET' | 'POST') => ({
  setting: mall<void, CashSetting | { list: CashSetting }>(`${role}.setting`, {
    method,
    like: 'agent.setting',
  }),
  /** The name of the field with the user's record depends on the role. */
  standing: mall<
    void,
    { [person in 'captain' | 'region' | 'stock' | 'middleman']?: { total_bonus: string } | null }
  >(`${role}.${role === 'community' ? 'index' : 'status'}`, { method, like: 'agent.standing' }),
});

/** The account of a shop; its fields have other names than in `Payee`. */
interface ShopPayee extends Pick<Payee, 'bank_name' | 'qrcode'> {
  nickname: string;
  account: string;
}
/** The rules for a merchant's cash-outs; some fields have other names than in `CashSetting`. */
interface ShopCashSetting extends Limits {
  cash_type: CashSetting['pay_type'];
  last_cash_list?: { [way in PayWay]?: { use_qrcode?: boolean; type_data?: ShopPayee } };
}
export const shopCashSetting = mall<
  { mch_id: string },
  { setting: ShopCashSetting; template_message_list: string[] }
>('mch.setting', { merchant: true });

interface ShopCashForm {
  mch_id: string;
  money: string;
  type: Exclude<PayWay, 'wechat'> | 'wx';
  /** The account, and `money` once more as `cash_money`. */
  type_data: ShopPayee & { cash_money: string };
  use_qrcode: number;
}
export const askForShopCash = mall<ShopCashForm, string>('mch.cash_submit', {
  merchant: true,
  once: true,
  worded: true,
});

/** The `status` of a cash-out. */
export const TO_REVIEW = 0;
export const APPROVED = 1;
export const PAID = 2;
export const REFUSED = 3;
export type CashStatus = typeof TO_REVIEW | typeof APPROVED | typeof PAID | typeof REFUSED;

export interface CashRecord {
  id: number;
  status: CashStatus;
  status_text: string;
  /** The key of the way for agents of a region and shareholders, its name for all others. */
  pay_type: string;
  /** The account to which the money is paid. */
  extra: Payee;
  /** The requested amount, the fee, and the amount after it, in yuan. */
  cash: { price: string; service_charge: string; actual_price: string };
  time: { created_at: string };
  content: { reject_content: string };
}

/** The cash-outs of one day. */
export interface CashDay {
  date: string;
  list: CashRecord[];
}

interface RecordsAsked {
  /** A `CashStatus`, or -1 for all. */
  status: number;
  page?: number;
  /** Captains of group buys share a call with other earners, and send this to be told apart. */
  model?: 'community';
}

/** The calls that aren't named "ROLE.detail" like the others. */
const recordCalls: { [role in EarningRole]?: string } = {
  share: 'share.cash_list',
  community: 'finance.list',
};
/** The calls for the list of a user's cash-outs. */
export const cashRecords = forEachRole((role) =>
  mall<RecordsAsked, { list: CashDay[] }>(recordCalls[role] ?? `${role}.detail`, { method: 'GET' }),
);

/** Merges days whose records are spread over two pages. */
export function joinDays(days: CashDay[]) {
  const joined: CashDay[] = [];
  for (const { date, list } of days) {
    const lastDay = joined.at(-1);
    if (lastDay?.date !== date) joined.push({ date, list });
    else {
      // A record may have moved to the next page between two requests, and then comes twice.
      const newRecords = list.filter(({ id }) => lastDay.list.every((record) => record.id !== id));
      lastDay.list = lastDay.list.concat(newRecords);
    }
  }
  return joined;
}
