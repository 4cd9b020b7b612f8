import { ask } from '@/core/request';
import type { Call } from '@/resources/base/call';
import {
  agentCash,
  askForCash,
  askForShopCash,
  cashPage,
  shareCashSetting,
  shopCashSetting,
  type CashForm,
  type CashSetting,
} from '@/resources/mall/earning/cashOut';
import { called } from '@/resources/mall/earning/distributor';
import { brokerage } from '@/resources/mall/earning/team';
import { store } from '@/store';

/** What is different for each who asks for what they have earned. */
export interface CashKind {
  /** What the mall calls the money that there is. */
  readonly what: string;
  /** How it is paid, and how much there is; without that the page before has said it. */
  terms: () => Promise<{ setting: CashSetting; free?: string }>;
  /** How much there is now, where only the page before has said it: a cash-out that got lost may have taken from that. */
  free?: () => Promise<string>;
  send: (form: CashForm) => Promise<string>;
  /** By which that is sent. */
  call: Call<never, string>;
  /** The page that takes the form's place. */
  records: string;
  /** The captains' own page: it knows no codes and no earlier payees, and says on the spot how it went. */
  plain?: true;
}

function agent(
  as: 'bonus' | 'region' | 'stock' | 'community',
  person: 'captain' | 'region' | 'stock' | 'middleman',
  method: 'GET' | 'POST' = 'POST',
  what = '可提现分红',
): CashKind {
  const calls = agentCash(as, method);
  return {
    what,
    async terms() {
      const [told, standing] = await Promise.all([ask(calls.setting), ask(calls.standing)]);
      return { setting: 'list' in told ? told.list : told, free: standing[person]?.total_bonus || '0.00' };
    },
    send: (form) => ask(askForCash[as], form),
    call: askForCash[as],
    records: cashPage(as),
  };
}

export const cashKinds = {
  share: {
    get what() {
      return called(store.mallConfig.share_setting_custom.words?.can_be_presented) || '可提现佣金';
    },
    async terms() {
      const { config, template_message } = await ask(shareCashSetting);
      return { setting: { ...config, template_message_withdraw: template_message } };
    },
    free: async () => (await ask(brokerage)).list.money,
    send: (form) => ask(askForCash.share, form),
    call: askForCash.share,
    records: cashPage('share'),
  },
  bonus: agent('bonus', 'captain'),
  region: agent('region', 'region'),
  stock: agent('stock', 'stock'),
  community: agent('community', 'middleman', 'GET', '可提现利润'),
} satisfies Record<string, CashKind>;

export const captainsCash: CashKind = {
  ...agent('bonus', 'captain', 'GET'),
  send: ({ use_qrcode: _, ...form }) => ask(askForCash.bonus, form),
  plain: true,
};

export const shopCash = (mch_id: string, free: CashKind['free']): CashKind => ({
  free,
  what: '可提现金额',
  async terms() {
    const { setting, template_message_list } = await ask(shopCashSetting, { mch_id });
    const last = Object.entries(setting.last_cash_list ?? {}).flatMap(([way, { use_qrcode, type_data }]) => {
      if (!type_data) return [];
      const { nickname: name = '', account: mobile = '', ...payee } = type_data;
      return [[way, { use_qrcode, extra: { ...payee, name, mobile } }]];
    });
    return {
      setting: {
        ...setting,
        pay_type: setting.cash_type,
        last_cash_list: Object.fromEntries(last),
        template_message_withdraw: template_message_list,
      },
    };
  },
  send: ({ price, type, use_qrcode = 0, name = '', mobile = '', bank_name = '', qrcode = '' }) =>
    ask(askForShopCash, {
      mch_id,
      money: price,
      type: type === 'wechat' ? 'wx' : type,
      use_qrcode,
      type_data: { cash_money: price, account: mobile, nickname: name, bank_name, qrcode },
    }),
  call: askForShopCash,
  records: cashPage(`mch ${Number(mch_id)}`),
});
