import * as v from 'valibot';
import { commissionsAs, expectedCommission } from './commission';
import { distributorOf, shareRates, shareWording } from './distributor';
import { earnedBy } from './ledger';
import { shopOf } from '../goods/shops';
import { orderedGoods, type LineRow, type OrderRow } from '../orderRecords';
import { IS_KEPT_SQL } from '../refundRecords';
import { REFERRED_SQL } from '../people/referral';
import { sharedPoster } from '../posters/poster';
import { salesWithoutRewards } from '../sale';
import { answer, Refusal } from '../../base/answer';
import { row, rows, table } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { maybe, paging, whole } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import { shareStatus } from '@/resources/mall/earning/distributor';
import {
  brokerage,
  shareOrders,
  sharePoster,
  shareOrderTabs,
  teamLevel,
  teamMembers,
  type Brokerage,
  type ShareOrder,
  type TeamMember,
} from '@/resources/mall/earning/team';

// The pages on which distributors see their earnings, the orders that bring them commission, and their team: the users
// whom they have invited (level 1), those whom these have invited (level 2), and one level more.

/** An index of unpaid orders, of which there are always few. */
table('CREATE INDEX mall_orders_unpaid ON mall_orders (account) WHERE is_pay = 0 AND cancel_status <> 1;');

/** A user's earnings as a distributor. */
export function brokerageOf(account: number): Required<Brokerage> {
  // `pending`: the orders can still be refunded. `free`: the user can ask for a payout. `held`: the user has asked for
  // it. `paid`: it was paid out.
  const { pending, free, held, paid } = earnedBy('share', account);
  const { spent } = row<{ spent: number }>(
    `SELECT coalesce(sum(spent), 0) AS spent FROM ${commissionsAs('share')}`,
    account,
  )!;
  return {
    money: centsText(free),
    order_money_un: centsText(pending),
    cash_money: centsText(paid),
    total_cash: centsText(held + paid),
    total_money: centsText(free + held + paid),
    order_money: centsText(spent),
  };
}
answer(brokerage, ({ user }) => ({ list: brokerageOf(user.id) }));

const PAGE_SIZE = 10;

/** A user's commission on one order. */
interface CommissionRow {
  order_id: number;
  /** Null before the payment. */
  cents: number | null;
  /** What the buyer has paid for the order, less refunds, in cents. */
  spent: number;
  /** 1: the order can't be refunded any more, so the user can have the money. */
  is_free: 0 | 1;
}

/** An order with the name and picture of its buyer. */
interface SharedOrder extends OrderRow {
  buyer: string;
  headerimg: string | null;
  /** The buyer's level in the user's team; null if a merge of accounts has taken the buyer out of it. */
  level: 1 | 2 | 3 | null;
}

/** The orders on which a user has earned commission, as `CommissionRow`s; the parameter is the user. */
const EARNED_ORDERS = `SELECT order_id, is_free, cents, spent FROM ${commissionsAs('share')}`;
// Unpaid orders of the user's team (`REFERRED_SQL`) that would bring at least a cent. Orders at merchants' shops bring
// distributors nothing, so `mch` is 0. The parameters are the user, their rates by level as JSON, and the sales that
// bring no commission. Rates are in hundredths of a percent: so 10000 is a cent.
const UNPAID_ORDERS = `SELECT mall_orders.id AS order_id, 0 AS is_free, NULL AS cents, 0 AS spent
  FROM ${REFERRED_SQL} AS below JOIN mall_orders ON mall_orders.account = below.account
  WHERE is_pay = 0 AND cancel_status <> 1 AND mch = 0 AND EXISTS (
    SELECT 1 FROM mall_order_lines AS line WHERE order_id = mall_orders.id
      AND paid * (? ->> (level - 1)) >= 10000 AND line.sign NOT IN (SELECT value FROM json_each(?))
  )`;
/** The queries of the tabs: all, unpaid, paid, settled. Completely refunded orders only show under "all". */
const tabs = [
  `${EARNED_ORDERS} UNION ALL ${UNPAID_ORDERS}`,
  UNPAID_ORDERS,
  `${EARNED_ORDERS} WHERE spent AND NOT is_free`,
  `${EARNED_ORDERS} WHERE spent AND is_free`,
];

function statusOf({ cents, spent, is_free }: CommissionRow) {
  if (cents === null) return shareOrderTabs[1]!;
  return spent ? shareOrderTabs[is_free ? 3 : 2]! : '已退款';
}

/** Adds to each commission its order, with the order's buyer and their level in the user's team. */
function withOrders(user: number, commissions: CommissionRow[]) {
  // `first` is the record of who has invited the buyer, `second` of who has invited that user, and so on.
  const orders = rows<SharedOrder>(
    `SELECT mall_orders.*, accounts.name AS buyer, headerimg,
       CASE ? WHEN first.referrer THEN 1 WHEN second.referrer THEN 2 WHEN third.referrer THEN 3 END AS level
     FROM mall_orders JOIN accounts ON accounts.id = mall_orders.account
     LEFT JOIN mall_referrals AS first ON first.account = mall_orders.account
     LEFT JOIN mall_referrals AS second ON second.account = first.referrer
     LEFT JOIN mall_referrals AS third ON third.account = second.referrer
     WHERE mall_orders.id IN (SELECT value FROM json_each(?))`,
    user,
    JSON.stringify(commissions.map(({ order_id }) => order_id)),
  );
  const byId = new Map(orders.map((order) => [order.id, order]));
  return commissions.map((commission) => ({ ...byId.get(commission.order_id)!, ...commission }));
}

answer(
  shareOrders,
  v.object({ status: whole('没有这类订单', 0, tabs.length - 1), page: maybe(paging.page) }),
  ({ asked: { status, page }, user: { id } }) => {
    const tab = tabs[status]!;
    // The parameters of `UNPAID_ORDERS`, and then those of each tab's query.
    const forUnpaid = [id, JSON.stringify(shareRates(id)), JSON.stringify(salesWithoutRewards())];
    const parameters = [[id, ...forUnpaid], forUnpaid, [id], [id]][status]!;
    const { list: commissions, pagination } = mallPageOfRows<CommissionRow>(
      { page, size: PAGE_SIZE },
      `${tab} ORDER BY order_id DESC`,
      ...parameters,
    );
    const orders = withOrders(id, commissions);
    const lines = rows<LineRow>(
      'SELECT * FROM mall_order_lines WHERE order_id IN (SELECT value FROM json_each(?)) ORDER BY id',
      JSON.stringify(orders.map((order) => order.id)),
    );
    const list = orders.map((order): ShareOrder => ({
      id: order.id,
      order_no: order.no,
      status: statusOf(order),
      sign: order.sign,
      avatar: order.headerimg ?? '',
      nickname: order.buyer,
      share_status: order.level ? teamLevel(order.level, shareWording.words) : '',
      // 1: the commission won't change any more; refunded orders bring none.
      is_sale: order.cents !== null && !order.spent ? 1 : order.is_free,
      share_money: centsText(order.cents ?? expectedCommission('share', id, order)),
      detail: lines
        .filter((line) => line.order_id === order.id)
        .map((line) => {
          const { name, attr_list, num, page_url, goods_attr } = orderedGoods(line);
          return { id: line.id, cover_pic: goods_attr.cover_pic, name, attr_list, num, page_url };
        }),
    }));
    return { list, pagination };
  },
);

/** How many of a member's latest order lines are searched for goods to show. */
const RECENT_LINES = 9;

/**
 * Condition in SQL for lines under the alias `sold`, with their orders: paid and not returned. Gifts and prizes are
 * left out: they cost neither money nor points (`integral`).
 */
const BOUGHT_SQL = `is_pay = 1 AND (cost OR sold.integral) AND ${IS_KEPT_SQL}`;

/**
 * Reads the latest purchases of some users at once. Answers a function that finds those of one user, the newest first,
 * with each of the goods only once.
 */
function latestPurchasesOf(users: number[]) {
  const lines = rows<LineRow & { buyer: number }>(
    `SELECT line.*, value AS buyer FROM json_each(?) JOIN mall_order_lines AS line ON line.id IN (
       SELECT sold.id FROM mall_orders JOIN mall_order_lines AS sold ON order_id = mall_orders.id
       WHERE mall_orders.account = value AND ${BOUGHT_SQL} ORDER BY created_at DESC, sold.id DESC LIMIT ${RECENT_LINES}
     ) ORDER BY line.id DESC`,
    JSON.stringify(users),
  );
  return (buyer: number) => {
    const ownLines = lines.filter((line) => line.buyer === buyer);
    return ownLines.filter(
      ({ goods }, index) => ownLines.findIndex((line) => line.goods === goods) === index,
    );
  };
}

const goodsOfMember = (line: LineRow): NonNullable<TeamMember['goods']>[number] => {
  const { name, pic_url: cover_pic, price, page_url } = orderedGoods(line);
  return { id: line.goods, name, cover_pic, price, page_url };
};

// `status` is the level in the team.
answer(
  teamMembers,
  v.object({ status: whole('没有这一级', 1, 3), page: maybe(paging.page) }),
  ({ asked: { status, page }, user: { id } }) => {
    requireDistributor(id);
    const [levelCounts] = rows<Record<'first_count' | 'second_count' | 'third_count', number>>(
      `SELECT count(*) FILTER (WHERE level = 1) AS first_count, count(*) FILTER (WHERE level = 2) AS second_count,
         count(*) FILTER (WHERE level = 3) AS third_count FROM ${REFERRED_SQL}`,
      id,
    );
    const { list: members, pagination } = mallPageOfRows<{ account: number; since: string }>(
      { page, size: PAGE_SIZE },
      `SELECT account, since FROM ${REFERRED_SQL} WHERE level = ? ORDER BY since DESC, account DESC`,
      id,
      status,
    );
    const found = rows<
      // `cents`: the commission that the user has earned on the member's orders.
      Record<'id' | 'orders' | 'cents', number> & Record<'name' | 'headerimg' | 'since', string>
    >(
      `SELECT accounts.id, name, headerimg, member.value ->> 'since' AS since, (
         SELECT count(DISTINCT order_id) FROM mall_orders JOIN mall_order_lines AS sold ON order_id = mall_orders.id
         WHERE mall_orders.account = accounts.id AND ${BOUGHT_SQL}
       ) AS orders, (
         SELECT coalesce(sum(cents), 0) FROM mall_orders JOIN mall_commissions AS earned ON order_id = mall_orders.id
         WHERE mall_orders.account = accounts.id AND earned.account = ? AND earned_as = 'share'
       ) AS cents
       FROM json_each(?) AS member JOIN accounts ON accounts.id = member.value ->> 'account' ORDER BY member.key`,
      id,
      JSON.stringify(members),
    );
    const goodsOf = latestPurchasesOf(found.map((member) => member.id));
    const list = found.map((member): TeamMember => ({
      id: member.id,
      nickname: member.name,
      avatar: member.headerimg,
      join_at: member.since,
      order_count: member.orders,
      share_money: centsText(member.cents),
      goods: goodsOf(member.id).map(goodsOfMember),
    }));
    return { list, ...levelCounts!, pagination };
  },
);

/** The user's record as a distributor; refuses all others. */
export function requireDistributor(account: number) {
  const distributor = distributorOf(account);
  if (distributor?.status !== shareStatus.distributor)
    throw new Refusal('您还不是分销商，请先到分销中心申请');
  return distributor;
}

answer(sharePoster, ({ user, root }) => {
  requireDistributor(user.id);
  const shared = {
    says: '邀请你来逛逛',
    goods_name: `${shopOf(0).name}，邻居们都在这里买`,
    pics: ['/images/mall/share/invite.png'],
    price: '一起来逛逛',
    note: '扫码进入商城',
  };
  return sharedPoster(root, user, shared, { path: 'pages/mall-index/mall-index', data: {} });
});
