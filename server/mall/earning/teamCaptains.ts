import * as v from 'valibot';
import { apply, applicationForm, earningAgents, settingOf, standingOf } from './agent';
import { commissionsAs, addEarningRule } from './commission';
import { requireDistributor } from './team';
import { SPENT_SQL } from '../refundRecords';
import { referrersOf, REFERRED_SQL } from '../people/referral';
import { answer, answerAll } from '../../base/answer';
import { row } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { oneOf, paging, text, whole } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText } from '@/resources/base/format';
import {
  bonusApply,
  bonusSetting,
  bonusStatus,
  byBonus,
  captainLevels,
  teamMembers,
  teamOrders,
} from '@/resources/mall/earning/agent';
import { shareStatus } from '@/resources/mall/earning/distributor';
import { teamCaptainRates as levels } from '@/resources/mall/earning/rates';

// Captains of teams ('bonus'): distributors who also earn on all orders of their team. The team are the users whom they
// have invited, those whom these have invited, and one level more. The captains of group buys are other people.

/**
 * The level of a captain: the highest one for which the team (`REFERRED_SQL`) has enough distributors (`condition`).
 */
function levelOf(account: number) {
  const { count } = row<{ count: number }>(
    `SELECT count(*) AS count FROM ${REFERRED_SQL} AS below
     JOIN mall_distributors AS distributor ON distributor.account = below.account
     WHERE status = ${shareStatus.distributor}`,
    account,
  )!;
  // The first level needs no distributors, so there always is one.
  return levels.findLast(({ condition }) => count >= condition)!;
}

// An order brings money to captains above the buyer. `referrersOf` has the user who invited the buyer, the one who
// invited that user, and one more; `earningAgents` selects the captains among these accounts.
addEarningRule('bonus', ({ account }) =>
  earningAgents('bonus', 'account', referrersOf(account)).map((captain) => ({
    account: captain.account,
    // From percent to hundredths of a percent.
    rate: levelOf(captain.account).rate * 100,
  })),
);

const rules = numbered(
  '队长邀请来的邻居，和这些邻居再邀请来的邻居，共三级，都是团队成员。',
  '成员购买商城自营商品，队长按实付金额得到分红，运费不计。礼品卡和到店付款没有分红。',
  '订单过了售后期，分红可以提现；退款的部分不计分红。',
  '不再是分销商时，新订单不再带来分红，已得到的仍可提现。',
);

answerAll(bonusSetting, ({ user }) => ({
  list: {
    ...settingOf('bonus', user, '团队分红协议', rules),
    // 1: users apply with their name and phone number.
    apply_type: 1,
    profit_content: `队员购买自营商品，您得实付金额${levels[0]!.rate}%起的分红`,
    // The hint in the search for members of the team.
    form: { members: '请输入队员昵称搜索' },
  },
}));
answerAll(bonusStatus, ({ user }) => ({ captain: standingOf('bonus', user, (id) => levelOf(id).name) }));
answerAll(captainLevels, () => ({ list: levels }));
answer(bonusApply, applicationForm, ({ asked, user }) => apply('bonus', user.id, asked));

/**
 * The orders on which a captain has earned, without closed ones, as a table in SQL; its parameter is the captain's id.
 */
const EARNED_ORDERS = `(
  SELECT mall_orders.*, cents, ${SPENT_SQL} - freight AS goods_paid
  FROM ${commissionsAs('bonus')} JOIN mall_orders ON mall_orders.id = order_id WHERE cancel_status <> 1
)`;

const USER_COLUMNS = "accounts.name AS nickname, coalesce(headerimg, '') AS avatar";

answer(
  teamMembers,
  v.object({ keyword: text(50), order: oneOf(byBonus), ...paging }),
  ({ asked: { keyword, order, page, size }, user }) => {
    requireDistributor(user.id);
    // Sorted by what the captain has earned on the members' orders, then the latest invited first (`since`).
    const [highestFirst] = byBonus;
    const direction = order === highestFirst ? 'DESC' : '';
    const { list, pagination } = mallPageOfRows<{
      id: number;
      nickname: string;
      avatar: string;
      cents: number;
    }>(
      { page, size },
      `SELECT accounts.id, ${USER_COLUMNS}, coalesce(sums.cents, 0) AS cents FROM ${REFERRED_SQL} AS below
       JOIN accounts ON accounts.id = below.account
       LEFT JOIN (SELECT account, sum(cents) AS cents FROM ${EARNED_ORDERS} GROUP BY account) AS sums
         ON sums.account = below.account
       WHERE instr(name, ?) ORDER BY cents ${direction}, since DESC, accounts.id`,
      user.id,
      user.id,
      keyword,
    );
    return {
      list: list.map(({ cents, ...member }) => ({ ...member, bonus_price: centsText(cents) })),
      pagination,
    };
  },
);

/** An order of a team's member. */
interface EarnedOrderRow {
  id: number;
  no: string;
  is_sale: 0 | 1;
  /** The buyer's name and picture. */
  nickname: string;
  avatar: string;
  /** What the captain has earned on the order. */
  cents: number;
  /** What the buyer has paid, without freight and refunds. */
  goods_paid: number;
}

/**
 * The values of `is_sale` for each `status` that the app asks for. 0: all orders. 1: those that aren't completed. 2:
 * completed ones.
 */
const isSaleByStatus = ['0, 1', '0', '1'];
// Not only for distributors: former ones still see the orders on which they have earned.
answer(
  teamOrders,
  v.object({ keyword: text(50), status: whole('没有这类订单', 0, 2), ...paging }),
  ({ asked: { keyword, status, page, size }, user }) => {
    const { list, pagination } = mallPageOfRows<EarnedOrderRow>(
      { page, size },
      `SELECT orders.id, no, is_sale, cents, goods_paid, ${USER_COLUMNS}
       FROM ${EARNED_ORDERS} AS orders JOIN accounts ON accounts.id = orders.account
       WHERE (instr(accounts.name, ?) OR instr(no, ?)) AND is_sale IN (${isSaleByStatus[status]})
       ORDER BY created_at DESC, orders.id DESC`,
      user.id,
      keyword,
      keyword,
    );
    return {
      list: list.map(({ no, is_sale, cents, goods_paid, ...order }) => ({
        ...order,
        order_no: no,
        is_finished: Boolean(is_sale),
        total_pay_price: centsText(goods_paid),
        bonus_price: centsText(cents),
      })),
      pagination,
    };
  },
);
