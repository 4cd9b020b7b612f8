import './figures';
import { addSmsCredits } from '../reminders';
import { noFace } from '../../mall/seeds/shops';
import { addPastCashOut } from '../../mall/seeds/cashOuts';
import { addPastOrder, offers } from '../../mall/seeds/team';
import { earnedPurse } from '../../mall/earning/ledger';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { insert, row, rows, table } from '../../base/database';
import { demoPasswordHash } from '../../base/password';
import { daysAgo } from '../../base/days';
import type { CashStatus, PayWay } from '@/resources/mall/earning/cashOut';
import type { Earning } from '@/resources/mall/earning/earning';

// Demo data for the offices' pages about money: the earlier orders and payouts of the demo merchant's shop, and payouts
// that the mall's operator can approve.

/** The demo merchant's shop, which sells fruit. */
const DEMO_SHOP = 3;

/**
 * Payouts that the demo shop's owner has applied for: how many days ago, for what percentage of the money that was
 * available then, and how it is paid. The status is 0 to be approved, 1 to be paid, 2 paid, 3 refused.
 */
const pastPayouts: [days: number, percent: number, way: PayWay, status: CashStatus][] = [
  [64, 60, 'alipay', 2],
  [43, 50, 'bank', 3],
  [42, 50, 'balance', 2],
  [21, 45, 'bank', 2],
  [3, 30, 'wechat', 1],
  [1, 25, 'alipay', 0],
];

/** Adds two months of orders; those of the last month come from `figures.ts`. */
function addEarlierOrders() {
  // Accounts without a phone number are simulated neighbours.
  const buyers = rows<AccountRow>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
  const goods = offers(DEMO_SHOP);
  for (let days = 92; days > 30; days -= 1.7) {
    // This number differs from order to order, which varies the buyers and the goods.
    const variation = Math.round(days * 7);
    const buyer = buyers[variation % buyers.length]!;
    addPastOrder({ buyer, days, stage: 'finished' }, goods[(variation * 5) % goods.length]!);
  }
}

/** Adds the demo shop's orders and payouts. The schema is empty, as they go into existing tables. */
table('', () => {
  addEarlierOrders();
  // Credits are added after the orders, so that no text messages are sent about these.
  addSmsCredits(DEMO_SHOP, 36);
  const { id, name, phone } = accountByPhone(demo.merchant)!;
  for (const [days, percent, way, status] of pastPayouts) {
    // The money that was available at that time is the sum of all changes until then. Each purse has its own `kind` in
    // the log: this is the one of `earnedPurse('mch 3', 'free')`, which only tells its present balance.
    const { available } = row<{ available: number }>(
      'SELECT sum(cents) AS available FROM purse_log WHERE kind = ? AND account = ? AND at <= ?',
      `mch ${DEMO_SHOP} free`,
      id,
      daysAgo(days),
    )!;
    const cents = Math.floor((available * percent) / 100);
    addPastCashOut(`mch ${DEMO_SHOP}`, { id, name, mobile: phone! }, { days, cents, way, status });
  }
});

/**
 * A neighbour for each role in which users earn money in the mall, such as distributor ('share') or merchant ('mch').
 * `avatar` is the number of the neighbour's picture. Each has applied for two payouts: one of `yuan` that is still to
 * be approved, and a smaller one that is to be paid. `ways` tells how each is paid.
 */
const applicants: [
  role: Earning | 'mch',
  name: string,
  avatar: number,
  ways: [toApprove: PayWay, toPay: PayWay],
  yuan: number,
][] = [
  ['share', '周海燕', 5, ['wechat', 'alipay'], 126.4],
  ['mch', '陈秀兰', 7, ['bank', 'wechat'], 680],
  ['bonus', '梁志远', 6, ['alipay', 'bank'], 88],
  ['stock', '沈慧', 1, ['bank', 'balance'], 213.5],
  ['region', '罗建平', 8, ['wechat', 'bank'], 152.8],
  ['community', '冯玉珍', 1, ['wechat', 'alipay'], 96.5],
];

/** Adds the payouts of these neighbours, which wait for a person in the mall's office. */
table('', () =>
  applicants.forEach(([role, name, avatar, ways, yuan], index) => {
    const mobile = `138000000${41 + index}`;
    const headerimg = `/images/avatars/${avatar}.png`;
    const id = insert('accounts', { name, phone: mobile, password: demoPasswordHash(), headerimg });
    // The simulated office doesn't handle the requests of users in this table, so a person can do it.
    insert('mall_served', { account: id });
    // A merchant's role contains the id of the shop: "mch 9".
    const earnedAs = role === 'mch' ? (`mch ${addClosedShop(id)}` as const) : role;
    // In cents: 2.5 times `yuan`, which is enough for both payouts.
    earnedPurse(earnedAs, 'free').change(id, yuan * 250, '以前的收入');
    // The index of a payout is its status: 0 to be approved, 1 to be paid.
    ways.forEach((way, status) =>
      addPastCashOut(
        earnedAs,
        { id, name, mobile },
        {
          // Spreads the applications over the last days. The payout that is approved already is a day older.
          days: 0.6 + index / 3 + status,
          way,
          status: status as CashStatus,
          // The second payout is 60 % of `yuan`.
          cents: Math.round(yuan * (status ? 60 : 100)),
        },
      ),
    );
  }),
);

/**
 * Adds a shop without goods for the merchant above. The mall has closed it (`shut`), so that lists don't show it.
 * Answers its id.
 */
const addClosedShop = (owner: number) =>
  insert('mall_shops', {
    name: '陈秀兰手工水饺',
    owner,
    opening: '{"hours":[],"closed_until":""}',
    ways: '{}',
    face: JSON.stringify(noFace), // the shop's description of itself: none
    cat_style: '7', // a layout of the category page
    shut: 1,
  });
