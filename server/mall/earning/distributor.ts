import * as v from 'valibot';
import { addEarningRule } from './commission';
import { simulatedStepForAll } from '../simulatedOffice';
import { referrersOf } from '../people/referral';
import { accountByPhone, demo, onAccountsMerged } from '../../base/accountRecords';
import { local, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { text, whole } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import { notifyOfDecision } from '../../community/notice';
import { timeChange } from '@/resources/base/format';
import {
  DISTRIBUTOR_MIN_SPENDING,
  shareStatus,
  type ShareSetting,
  type ShareWording,
} from '@/resources/mall/earning/distributor';
import { lettersOf, TITLE_INSIDE } from '@/resources/mall/pages/formField';
import { distributorRates } from '@/resources/mall/earning/rates';

/**
 * A distributor, or an application to become one. Distributors invite users, and earn commission on what these buy.
 */
interface DistributorRow {
  account: number;
  /** As in `shareStatus`. 0: the application waits for the office. 1: accepted. 4: refused. 5: removed by the mall. */
  status: 0 | 1 | 4 | 5;
  /** The index of the distributor's level. */
  level: number;
  name: string;
  mobile: string;
  /** The answers to the mall's form, as JSON. */
  form: string;
  applied_at: string;
  /** When the office has answered the application, or removed the distributor, and why. */
  answered_at: string;
  reason: string;
}

table(
  `CREATE TABLE mall_distributors (
    account INTEGER PRIMARY KEY REFERENCES accounts, status INTEGER NOT NULL, level INTEGER NOT NULL DEFAULT 0,
    name TEXT NOT NULL, mobile TEXT NOT NULL, form TEXT NOT NULL DEFAULT '[]', applied_at TEXT NOT NULL,
    answered_at TEXT NOT NULL DEFAULT '', reason TEXT NOT NULL DEFAULT ''
  );`,
  // The demo resident was invited by another demo account.
  () => {
    const [account, referrer] = [demo.resident, demo.owner].map((phone) => accountByPhone(phone)!.id);
    insert('mall_referrals', {
      account: account!,
      referrer: referrer!,
      since: daysAgo(200),
    });
  },
);

export const distributorOf = (account: number) =>
  row<DistributorRow>('SELECT * FROM mall_distributors WHERE account = ?', account);

/**
 * How users become distributors at present. `share_condition` '2': they apply by a form. `share_goods_status` 2: the
 * goods that the mall asks for (`buy_goods` below) are certain ones. `/local/share` below changes both codes, and
 * explains the others.
 */
const rule = { share_condition: '2', share_goods_status: 2 };
/** Whether the mall takes no distributors: then nobody can become one, and present ones earn nothing more. */
export const isDistributionClosed = () => rule.share_condition === '0';

export const shareSetting = (): ShareSetting => ({
  ...rule,
  // Users have to buy something before they apply. One of three purchases is enough: a large one, many together, or one
  // of the goods that the mall asks for.
  new_become_condition: ['one_consume', 'total_consume', 'buy_goods'],
  auto_share_val: String(DISTRIBUTOR_MIN_SPENDING.once),
  total_consume: String(DISTRIBUTOR_MIN_SPENDING.altogether),
  is_show_share_level: 1,
  pic_url_home_head: '',
  pic_url_status: '/images/mall/share/status.png',
  // 1: the application includes this form.
  form_status: 1,
  form: [
    {
      id: 'input',
      data: {
        title: '推广渠道',
        placeholder: '如小区微信群、朋友圈',
        is_required: 1,
        list_style: TITLE_INSIDE,
        style: TITLE_INSIDE,
        max: 30,
      },
    },
  ],
});

/**
 * The rates at which a user earns on orders of the users whom they have invited, of those whom these have invited, and
 * of one level further down. In hundredths of a percent; empty if the user isn't a distributor.
 */
export function shareRates(account: number) {
  const record = distributorOf(account);
  if (record?.status !== shareStatus.distributor || isDistributionClosed()) return [];
  return distributorRates[record.level]!.rates;
}

// The user who has invited the buyer earns at their first rate. The user who has invited that user earns at their
// second rate, and so on. Users who aren't distributors earn nothing, but aren't skipped in this order.
addEarningRule('share', ({ account }) =>
  referrersOf(account).flatMap((referrer, index) => {
    const rate = shareRates(referrer)[index];
    return rate ? { account: referrer, rate } : [];
  }),
);

const { waiting, distributor, refused, removed } = shareStatus;
/** Creates a step of the office: a function that changes the status, and answers whether it still was `from`. */
const officeStep =
  (from: DistributorRow['status'], to: DistributorRow['status']) =>
  (account: number, reason = '') =>
    run(
      'UPDATE mall_distributors SET status = ?, reason = ?, answered_at = ? WHERE account = ? AND status = ?',
      to,
      reason,
      timeChange(Date.now()),
      account,
      from,
    ).changes > 0;
export const acceptDistributor = officeStep(waiting, distributor);
export const refuseDistributor = officeStep(waiting, refused);
export const removeDistributor = officeStep(distributor, removed);

const review = simulatedStepForAll('distributor', (account) => {
  const name = distributorOf(account)?.name ?? '';
  const reason = lettersOf(name).length > 1 ? '' : '姓名不完整，请填写真实姓名';
  const isAnswered = reason ? refuseDistributor(account, reason) : acceptDistributor(account);
  if (isAnswered) notifyOfDecision(account, '成为分销商', reason, '/pages/share/index/index');
});

type Application = Pick<DistributorRow, 'account' | 'name' | 'mobile' | 'form'>;

/** Stores an application in place of the user's earlier record. */
function storeApplication(application: Application) {
  run('DELETE FROM mall_distributors WHERE account = ?', application.account);
  insert('mall_distributors', { ...application, status: waiting, applied_at: timeChange(Date.now()) });
}
/** Stores an application, and has the office review it, or accepts it at once. */
export const applyAsDistributor = (application: Application) =>
  transaction(() => {
    storeApplication(application);
    // '3': the mall accepts everybody at once.
    if (rule.share_condition === '3') acceptDistributor(application.account);
    else review(application.account);
  });

// When two accounts are merged, the record of a distributor is kept; else that of a removed one, else an application
// that waits, else a refused one.
onAccountsMerged((from, into) => {
  const [best, other] = rows<DistributorRow>(
    `SELECT * FROM mall_distributors WHERE account IN (?, ?) ORDER BY
       CASE status WHEN ${distributor} THEN 1 WHEN ${removed} THEN 2 WHEN ${waiting} THEN 3 ELSE 4 END,
       level DESC, account = ? DESC`,
    from,
    into,
    into,
  );
  if (other) run('DELETE FROM mall_distributors WHERE account = ?', other.account);
  // A review that was requested for the account `from` no longer finds the record.
  if (best?.status === waiting) review(into);
});

/**
 * Lets a developer act as the mall's operator: `curl -d condition=3 …/local/share`.
 *
 * - `condition`: how users become distributors. 0: not at all. 2 and 4: they apply by a form. 3: with a tap, and at
 *   once. Others: they apply with a tap.
 * - `goods`: the goods that the mall asks for. 1: any. 2: certain goods. 3: goods of certain categories.
 * - `phone` and `state`: changes the status of a user. 0: waits for the office. 1: is a distributor. 2 and 3: has never
 *   applied. 4: refused. 5: removed.
 */
local(
  '/local/share',
  v.object({
    condition: v.optional(whole('condition：0 到 5', 0, 5)),
    goods: v.optional(whole('goods：1 到 3', 1, 3)),
    phone: text(20),
    state: v.optional(whole('state：0 到 5', 0, 5)),
  }),
  ({ condition, goods, phone, state }) => {
    if (condition !== undefined) rule.share_condition = String(condition);
    if (goods) rule.share_goods_status = goods;
    if (phone && state !== undefined) setState(phone, state);
    return rule;
  },
  { bare: true },
);

const setState = (phone: string, state: number) =>
  transaction(() => {
    const person = accountByPhone(phone);
    if (!person) throw new Refusal('用户不存在', 404);
    const { id: account, name } = person;
    const { level = 0 } = distributorOf(account) ?? {};
    storeApplication({ account, name, mobile: phone, form: '[]' });
    if (state === refused) refuseDistributor(account, '资料不完整，请补充后再申请');
    if (state === distributor || state === removed) acceptDistributor(account);
    if (state === removed) removeDistributor(account, '长期没有推广');
    run('UPDATE mall_distributors SET level = ? WHERE account = ?', level, account);
    if (state === shareStatus.mayApply || state === shareStatus.before)
      run('DELETE FROM mall_distributors WHERE account = ?', account);
  });

/** A name that the mall hasn't changed: pages show the default. */
const word = (text: string) => ({ name: '', default: text });
const menu = (picture: string, name: string) => ({ icon: `/images/mall/share/${picture}.png`, name });

/** The mall's names for distributors, and for what their pages show. */
export const shareWording: ShareWording = {
  words: {
    share_name: word('分销商'),
    parent_name: word('推荐人'),
    level_name: word('分销商等级'),
    can_be_presented: word('可提现佣金'),
    cash: word('提现'),
    already_presented: word('已提现佣金'),
    order_money_un: word('未结算佣金'),
    one_share: word('一级分销'),
    second_share: word('二级分销'),
    three_share: word('三级分销'),
  },
  menus: {
    money: menu('money', '分销佣金'),
    order: menu('order', '分销订单'),
    cash: menu('cash', '提现明细'),
    team: menu('team', '我的团队'),
    qrcode: menu('banner', '推广海报'),
  },
  apply: { share_apply: word('申请成为分销商') },
};
