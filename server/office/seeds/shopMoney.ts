import './figures';
import { addSmsCredits } from '../reminders';
import { noFace } from '../../mall/seeds/shops';
import { askedBefore } from '../../mall/seeds/cashOuts';
import { buy, offers } from '../../mall/seeds/team';
import { earnedPurse } from '../../mall/earning/ledger';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { insert, row, rows, table } from '../../base/database';
import { demoPassword } from '../../base/password';
import { daysAgo } from '../../base/days';
import type { CashStatus, PayWay } from '@/resources/mall/earning/cashOut';
import type { Earning } from '@/resources/mall/earning/earning';

const DEMO_SHOP = 3;

/**
 * Payouts that the demo shop's owner has applied for: how many days ago, and for what percentage of the money that was
 * available then. The last number is the status: 0 to be approved, 1 to be paid, 2 paid, 3 refused.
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
  const people = rows<AccountRow>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
  const goods = offers(DEMO_SHOP);
  for (let days = 92; days > 30; days -= 1.7) {
    const turn = Math.round(days * 7);
    buy({ buyer: people[turn % people.length]!, days, stage: 'finished' }, goods[(turn * 5) % goods.length]!);
  }
}

table('', () => {
  addEarlierOrders();
  // Credits are added after the orders, so that no text messages are sent about these.
  addSmsCredits(DEMO_SHOP, 36);
  const { id, name, phone } = accountByPhone(demo.merchant)!;
  for (const [days, percent, way, status] of pastPayouts) {
    const { free } = row<{ free: number }>(
      'SELECT sum(cents) AS free FROM purse_log WHERE kind = ? AND account = ? AND at <= ?',
      `mch ${DEMO_SHOP} free`,
      id,
      daysAgo(days),
    )!;
    const cents = Math.floor((free * percent) / 100);
    askedBefore(`mch ${DEMO_SHOP}`, { id, name, mobile: phone! }, { days, cents, way, status });
  }
});

/** Each has applied for two payouts: one of `yuan`, still to be approved, and a smaller one that is to be paid. */
const neighbours: [as: Earning | 'mch', name: string, face: number, ways: [PayWay, PayWay], yuan: number][] =
  [
    ['share', '周海燕', 5, ['wechat', 'alipay'], 126.4],
    ['mch', '陈秀兰', 7, ['bank', 'wechat'], 680],
    ['bonus', '梁志远', 6, ['alipay', 'bank'], 88],
    ['stock', '沈慧', 1, ['bank', 'balance'], 213.5],
    ['region', '罗建平', 8, ['wechat', 'bank'], 152.8],
    ['community', '冯玉珍', 1, ['wechat', 'alipay'], 96.5],
  ];

/**
 * Adds payouts that neighbours have applied for, and that wait for a person in the office. One of these neighbours had
 * a shop, until the mall closed it.
 */
table('', () =>
  neighbours.forEach(([kind, name, face, ways, yuan], at) => {
    const mobile = `138000000${41 + at}`;
    const headerimg = `/images/avatars/${face}.png`;
    const id = insert('accounts', { name, phone: mobile, password: demoPassword(), headerimg });
    insert('mall_served', { account: id });
    const as = kind === 'mch' ? (`mch ${addClosedShop(id)}` as const) : kind;
    earnedPurse(as, 'free').change(id, yuan * 250, '以前的收入');
    ways.forEach((way, status) =>
      askedBefore(
        as,
        { id, name, mobile },
        {
          days: 0.6 + at / 3 + status,
          way,
          status: status as CashStatus,
          cents: Math.round(yuan * (status ? 60 : 100)),
        },
      ),
    );
  }),
);

const addClosedShop = (owner: number) =>
  insert('mall_shops', {
    name: '陈秀兰手工水饺',
    owner,
    opening: '{"hours":[],"closed_until":""}',
    ways: '{}',
    face: JSON.stringify(noFace),
    cat_style: '7',
    shut: 1,
  });
