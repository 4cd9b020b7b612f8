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
import { customWord } from '@/resources/mall/earning/distributor';
import { brokerage } from '@/resources/mall/earning/team';
import { store } from '@/store';

/** What the form for payouts (`cashForm`) needs to know about a role, such as distributors or shop owners. */
export interface CashKind {
  /** The label of the available balance. */
  readonly balanceLabel: string;
  /**
   * Loads the mall's settings for payouts, and the available balance. If the balance is missing, the form shows the one
   * that the previous page has passed.
   */
  terms: () => Promise<{ setting: CashSetting; balance?: string }>;
  /**
   * Loads the current balance, if `terms` doesn't tell it: a request whose answer was lost may have reduced the balance
   * that the previous page has passed.
   */
  loadBalance?: () => Promise<string>;
  /** Sends the request, and answers the mall's message. */
  send: (form: CashForm) => Promise<string>;
  /** The call that `send` uses: if its answer is lost, the form finds out by this whether the request was made. */
  call: Call<never, string>;
  /** The page with the user's requests, which replaces the form after a new one. */
  records: string;
  /**
   * Set for `teamCaptainPayout`: the form takes no photos of payment codes, doesn't fill in the last account, and shows
   * the result itself instead of opening `records`.
   */
  plain?: true;
}

/**
 * A role whose settings and balance come with two similar calls. `role` is its name in the mall's calls, `recordName`
 * the name of the user's record in their answer, and `method` the HTTP method of these calls. The mall
 * fixes the method for each form, like the calls' names.
 */
function agentKind(
  role: 'bonus' | 'region' | 'stock' | 'community',
  recordName: 'captain' | 'region' | 'stock' | 'middleman',
  method: 'GET' | 'POST' = 'POST',
  balanceLabel = '可提现分红',
): CashKind {
  const calls = agentCash(role, method);
  return {
    balanceLabel,
    async terms() {
      const [settings, standing] = await Promise.all([ask(calls.setting), ask(calls.standing)]);
      return {
        // Some roles have their settings in the field `list`.
        setting: 'list' in settings ? settings.list : settings,
        balance: standing[recordName]?.total_bonus || '0.00',
      };
    },
    send: (form) => ask(askForCash[role], form),
    call: askForCash[role],
    records: cashPage(role),
  };
}

/** The roles that share one form for payouts, by their names in the mall's calls. */
export const cashKinds = {
  /** Distributors. */
  share: {
    get balanceLabel() {
      // The mall's own word for earnings that can be paid out.
      return customWord(store.mallConfig.share_setting_custom.words?.can_be_presented) || '可提现佣金';
    },
    async terms() {
      const { config, template_message } = await ask(shareCashSetting);
      return { setting: { ...config, template_message_withdraw: template_message } };
    },
    loadBalance: async () => (await ask(brokerage)).list.money,
    send: (form) => ask(askForCash.share, form),
    call: askForCash.share,
    records: cashPage('share'),
  },
  /** Captains of a team of distributors (队长). */
  bonus: agentKind('bonus', 'captain'),
  /** Agents of a region. */
  region: agentKind('region', 'region'),
  /** Shareholders. */
  stock: agentKind('stock', 'stock'),
  /** Captains of the neighbours' group buy (社区团长). */
  community: agentKind('community', 'middleman', 'GET', '可提现利润'),
} satisfies Record<string, CashKind>;

/**
 * The simpler form that captains of a team open from their home page. It takes no photos of payment codes, and so sends
 * no `use_qrcode`. Links to `pages/share/cash/cash` with the type "bonus" open the usual form, `cashKinds.bonus`.
 */
export const teamCaptainPayout: CashKind = {
  ...agentKind('bonus', 'captain', 'GET'),
  send: ({ use_qrcode: _, ...form }) => ask(askForCash.bonus, form),
  plain: true,
};

/**
 * The role of a merchant who requests money from the sales of the shop `mch_id`. The calls for shops have other names
 * for the same fields: `terms` and `send` translate them.
 */
export const shopCash = (mch_id: string, loadBalance: CashKind['loadBalance']): CashKind => ({
  loadBalance,
  balanceLabel: '可提现金额',
  async terms() {
    const { setting, template_message_list } = await ask(shopCashSetting, { mch_id });
    // The account of the last payout by each payment method, with the fields renamed.
    const lastPayees = Object.entries(setting.last_cash_list ?? {}).flatMap(
      ([method, { use_qrcode, type_data }]) => {
        if (!type_data) return [];
        const { nickname: name = '', account: mobile = '', ...payee } = type_data;
        return [[method, { use_qrcode, extra: { ...payee, name, mobile } }]];
      },
    );
    return {
      setting: {
        ...setting,
        pay_type: setting.cash_type,
        last_cash_list: Object.fromEntries(lastPayees),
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
  // "mch 3" is the owner of shop 3.
  records: cashPage(`mch ${Number(mch_id)}`),
});
