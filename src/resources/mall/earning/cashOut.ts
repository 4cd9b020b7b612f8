import { mall } from '../../base/call';
import type { EarnedAs, Earning } from './earning';
import { moneyText } from '../../base/format';

/** The ways to be paid: by itself, by hand to one of three accounts, or to the balance at the mall. */
export type PayWay = 'auto' | 'wechat' | 'alipay' | 'bank' | 'balance';

export const payWays: Record<PayWay, string> = {
  auto: '自动打款',
  balance: '提现至余额',
  wechat: '提现至微信',
  alipay: '提现至支付宝',
  bank: '提现至银行卡',
};

/** The most that can be paid out in a day, in cents: to a shop, and to somebody who earns commission. */
export const CASH_A_DAY = { shop: 5000_00, person: 500_00 };
/** What that costs, in percent. */
export const CASH_FEE = 0.6;

/** The page that tells what has become of it. */
export function cashPage(as: Earning) {
  if (as === 'share') return 'pages/share/cash-detail/cash-detail';
  const [, shop] = as.split(' ');
  return shop ? `plugins/mch/mch/cash-log/cash-log?mch_id=${shop}` : `plugins/${as}/cash-detail/cash-detail`;
}

/** Who got the money; a code takes the place of name and account. */
export interface Payee {
  name: string;
  mobile: string;
  bank_name: string;
  qrcode: string;
}

/** The same as somebody chooses them, and how they say whom to pay. */
export const cashNames: Record<PayWay, string> = {
  auto: '自动',
  wechat: '微信线下打款',
  alipay: '支付宝线下打款',
  bank: '银联线下打款',
  balance: '商城余额',
};
export const inputTypes = { text: '输入账号', code: '上传收款码' };

export const nobody: Payee = { name: '', mobile: '', bank_name: '', qrcode: '' };

/** What these are called, by the way on which somebody is paid; the others need none. */
export const accounts: { [way in PayWay]?: { [part in keyof Payee]?: string } } = {
  wechat: { name: '微信昵称', mobile: '微信号' },
  alipay: { name: '支付宝姓名', mobile: '支付宝账号' },
  bank: { name: '开户人', mobile: '银行卡号', bank_name: '开户行' },
};

/** Some servers say "wx" for "wechat". */
export interface CashSetting {
  pay_type: (PayWay | 'wx')[];
  /** What is left for today; empty where nothing limits it. */
  surplusCash?: string;
  /** "-1" for no limit. */
  cash_max_day?: string;
  /** What paying it out costs, in percent. */
  service_charge?: number;
  /** Some servers have empty entries for the ways on which nothing was paid yet. */
  last_cash_list?: Partial<Record<'wechat' | 'alipay' | 'bank', { use_qrcode?: boolean; extra?: Payee }>>;
  /** Messages that tell how it went. */
  template_message_withdraw: string[];
}
type Limits = Pick<CashSetting, 'surplusCash' | 'cash_max_day'>;

/** What is left for today; nothing where there is no limit. */
export function leftToday({ surplusCash, cash_max_day }: Limits) {
  const aDay = String(cash_max_day ?? '') || '-1';
  const left = String(surplusCash ?? '') || aDay;
  // Some servers write 0 also where a day has no limit.
  return Number(left) > 0 || (Number(left) === 0 && Number(aDay) >= 0) ? left : undefined;
}

/** All that somebody can ask for now; empty where that is nothing. */
export function mostNow(free: string, limits: Limits) {
  const left = leftToday(limits);
  const most = left !== undefined && Number(left) < Number(free) ? left : String(Number(free));
  return Number(most) > 0 ? most : '';
}

/** What paying so many cents out costs; money that stays in the mall costs nothing. */
export const feeOf = (cents: number, way: PayWay, percent = 0) =>
  way === 'balance' ? 0 : Math.floor(Math.round(cents * percent * 10) / 1000);

/** Why somebody can't ask for so much. */
export function amountFault(asked: string, free: string, limits: Limits) {
  if (!asked) return '请输入提现金额';
  if (!/^\d+(\.\d{0,2})?$/.test(asked) || !Number(asked)) return '提现金额应大于0，最多两位小数';
  const left = leftToday(limits);
  if (Number(left) < Number(free) && Number(asked) > Number(left)) return `今日还可提现${moneyText(left)}元`;
  if (Number(asked) > Number(free)) return `最多可提现${moneyText(free)}元`;
}

/** What is missing to know whom to pay. */
export function payeeFault(way: PayWay, payee: Payee, byCode: boolean) {
  const parts = Object.entries(accounts[way] ?? {}) as [keyof Payee, string][];
  if (parts.length && byCode) return payee.qrcode ? undefined : '请上传收款码';
  const missing = parts.find(([part]) => !payee[part].trim());
  return missing && `请输入${missing[1]}`;
}

/** Asks for money. */
export interface CashForm extends Partial<Payee> {
  price: string;
  type: PayWay;
  /** 1: `qrcode` says whom to pay. */
  use_qrcode?: number;
}

/** Of what somebody has typed, all that belongs to this way of being paid. */
export function payeeFor(way: PayWay, { name, mobile, bank_name, qrcode }: Payee, byCode: boolean) {
  if (!accounts[way]) return {};
  if (byCode) return { name: '', mobile: '', qrcode };
  return { name, mobile, ...(way === 'bank' && { bank_name }) };
}

/** What whoever has asked for money is told. */
export const CASH_SENT = '提现申请已提交';

const each = <T>(make: (as: EarnedAs) => T): Record<EarnedAs, T> => ({
  share: make('share'),
  bonus: make('bonus'),
  region: make('region'),
  stock: make('stock'),
  community: make('community'),
});

export const askForCash = each((as) => mall<CashForm, string>(`${as}.cash`, { once: true, worded: true }));

/** The distributors' settings; those of all others come with what else there is to know of them. */
export const shareCashSetting = mall<void, { config: CashSetting; template_message: string[] }>(
  'share.setting',
  { worded: true },
);

/** What agents and captains are told, as far as it is about their money. */
export const agentCash = (as: Exclude<EarnedAs, 'share'>, method: 'GET' | 'POST') => ({
  setting: mall<void, CashSetting | { list: CashSetting }>(`${as}.setting`, {
    method,
    like: 'agent.setting',
  }),
  standing: mall<
    void,
    { [person in 'captain' | 'region' | 'stock' | 'middleman']?: { total_bonus: string } | null }
  >(`${as}.${as === 'community' ? 'index' : 'status'}`, { method, like: 'agent.standing' }),
});

/** Shops have names of their own for all that. */
interface ShopPayee extends Pick<Payee, 'bank_name' | 'qrcode'> {
  nickname: string;
  account: string;
}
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
  type_data: ShopPayee & { cash_money: string };
  use_qrcode: number;
}
export const askForShopCash = mall<ShopCashForm, string>('mch.cash_submit', {
  merchant: true,
  once: true,
  worded: true,
});

/** 0 waits for the office, 1 for its money, 2 is paid, 3 was refused. */
export type CashStatus = 0 | 1 | 2 | 3;

export interface CashRecord {
  id: number;
  status: CashStatus;
  status_text: string;
  /** A key for agents of a region and shareholders, for all others a text. */
  pay_type: string;
  extra: Payee;
  cash: { price: string; service_charge: string; actual_price: string };
  time: { created_at: string };
  content: { reject_content: string };
}

export interface CashDay {
  date: string;
  list: CashRecord[];
}

interface RecordsAsked {
  /** -1 for all. */
  status: number;
  page?: number;
  /** Captains of group buys share their call with others, and say who they are. */
  model?: 'community';
}

const recordKeys: { [as in EarnedAs]?: string } = { share: 'share.cash_list', community: 'finance.list' };
export const cashRecords = each((as) =>
  mall<RecordsAsked, { list: CashDay[] }>(recordKeys[as] ?? `${as}.detail`, { method: 'GET' }),
);

/** Each day once, though its records go on with the next page. */
export function joinDays(days: CashDay[]) {
  const joined: CashDay[] = [];
  for (const { date, list } of days) {
    const last = joined.at(-1);
    if (last?.date !== date) joined.push({ date, list });
    // One that has moved to the next page meanwhile stands there once.
    else last.list = last.list.concat(list.filter(({ id }) => last.list.every((one) => one.id !== id)));
  }
  return joined;
}
