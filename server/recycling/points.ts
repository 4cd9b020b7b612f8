import * as v from 'valibot';
import { points } from './drop';
import { answer, answerAll, Refusal } from '../base/answer';
import { row, rows } from '../base/database';
import { limitAndOffset } from '../base/paging';
import { id, sizedPaging, unread } from '../base/shapes';
import { familyOf, hasInHousehold, residenceOf } from '../community/household';
import { roles } from '@/resources/account/account';
import { DROP_POINTS, memberDrops, myDrops, WRONG_DROP_PENALTY, type Drop } from '@/resources/recycling/drop';
import {
  familyPointRecords,
  familyPoints,
  myRanking,
  pointRecords,
  pointRules,
  pointsSummary,
  pointsTotal,
  topOf,
  type PointRecord,
  type TopPerson,
} from '@/resources/recycling/points';

/**
 * All changes of these accounts' points, oldest first; their sum is the balance. The log of purses calls the amount
 * `cents`, also if it is in points.
 */
const changes = (accounts: number[]) =>
  rows<PointRecord>(
    `SELECT reason AS info, cents AS num, at AS time FROM purse_log
     WHERE kind = 'points' AND account IN (${accounts.join()}) ORDER BY at, id`,
  );

const sumOf = (accounts: number[]) => accounts.reduce((sum, account) => sum + points.balance(account), 0);

// Calls about the user's own points also send the user's id. It is ignored: only the login tells whose points are
// answered.

answer(pointRecords, v.object({ userId: id() }), ({ user }) => ({
  // Purchases are answered as positive numbers, as the app knows by the word "购买" that they cost points. Wrong drops
  // keep their minus sign.
  content: changes([user.id]).map((change) => ({
    ...change,
    num: change.info.includes('购买') ? Math.abs(change.num) : change.num,
  })),
}));

answer(familyPointRecords, v.object({ userId: id() }), ({ user }) => ({
  // The app expects these newest first, but the user's own records above oldest first.
  content: changes(familyOf(user)).reverse(),
}));

answer(familyPoints, v.object({ userId: id() }), ({ user }) => sumOf(familyOf(user)));

/** The points of the logged-in user, and of the user's household; 0 if `id` is another user's. */
answerAll(
  pointsSummary,
  v.object({ id: id(), page: unread, size: unread, getType: unread, sort: unread }),
  ({ asked, user }) => {
    const isOwnId = user && asked.id === user.id;
    const userPoint = isOwnId ? points.balance(user.id) : 0;
    return { list: [{ userPoint, familyPoint: isOwnId ? sumOf(familyOf(user)) : 0 }] };
  },
);

/** What a user has put into smart bins, with the kind of waste (`rubbishCode`) and the points for it (`integral`). */
const dropsOf = (account: number) =>
  rows<Drop>(
    `SELECT CAST(type AS TEXT) AS rubbishCode, points AS integral, at AS putTime
     FROM drops WHERE account = ? ORDER BY at DESC, id DESC`,
    account,
  );

answer(myDrops, ({ user }) => dropsOf(user.id));

answer(memberDrops, v.object({ userId: id() }), ({ asked, user }) => {
  if (!hasInHousehold(user.id, asked.userId)) throw new Refusal('只能查看同住家人的投放记录', 403);
  return dropsOf(asked.userId);
});

/**
 * SQL: the residents of a community with their points. Its only parameter is the community's id. Landlords are left
 * out, as they live elsewhere.
 */
const residentsSql = `SELECT accounts.id, name, headerimg AS head, coalesce(cents, 0) AS num
  FROM accounts LEFT JOIN purses ON account = accounts.id AND kind = 'points'
  WHERE accounts.id IN (
    SELECT account FROM households JOIN rooms ON rooms.id = room WHERE housingId = ? AND role <> ${roles.landlord})`;

/**
 * A user's rank among the residents of the community where they live; undefined for users who live in none, such as
 * landlords who only let their houses.
 */
function rankOf(user: { id: number; userpower: number }) {
  const home = residenceOf(user);
  if (!home) return;
  const sql = `SELECT count(*) + 1 AS rank FROM (${residentsSql}) WHERE num > ?`;
  return row<{ rank: number }>(sql, home.housingId, points.balance(user.id))!.rank;
}

answer(myRanking, ({ user }) => rankOf(user) ?? '暂未排行');

answer(pointsTotal, v.object({ userId: id() }), ({ user }) => ({ integral: points.balance(user.id) }));

answerAll(topOf, v.object({ ...sizedPaging, housingId: id() }), ({ asked: { housingId, page, size } }) =>
  rows<TopPerson>(
    `SELECT head, name, num FROM (${residentsSql}) ORDER BY num DESC, id LIMIT ? OFFSET ?`,
    housingId,
    ...limitAndOffset({ page, size }),
  ),
);

answerAll(pointRules, () => [
  {
    rule: `<ol>
      <li>在智能回收箱投放一次垃圾，得${DROP_POINTS}积分。</li>
      <li>核对时发现投错类别，扣除${WRONG_DROP_PENALTY}积分；积分不会低于0。</li>
      <li>积分可以在积分商城兑换商品。</li>
      <li>家庭积分是全家人积分的总和，每个人的积分由自己使用。</li>
      <li>退货或兑换未成功时，积分原路退回。</li>
    </ol>`,
  },
]);
