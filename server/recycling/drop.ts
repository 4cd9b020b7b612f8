import { accountByPhone, demo } from '../base/accountRecords';
import { insert, row, table, transaction } from '../base/database';
import { answer } from '../base/answer';
import { purse } from '../base/purses';
import { daysAgo } from '../base/days';
import { timeChange } from '@/resources/base/format';
import { DROP_POINTS, dropCount, dropKind, WRONG_DROP_PENALTY } from '@/resources/recycling/drop';

/** The points for sorting garbage: this purse holds whole points, not cents. */
export const points = purse('points', '分类积分不足');

// Garbage that residents have put into smart bins. `type` is the kind of waste: 0 recyclable, 1 harmful, 2 kitchen,
// 3 other. `points` are negative if the waste was in the wrong bin.
table(
  `CREATE TABLE drops (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, type INTEGER NOT NULL, points INTEGER NOT NULL,
    at TEXT NOT NULL
  );
  CREATE INDEX drops_of ON drops (account);`,
  () =>
    seedDrops(accountByPhone(demo.resident)!.id, 48, [
      ['新居民注册奖励', 200],
      ['业主认证奖励', 500],
      ['参加旧衣捐赠活动', 800],
      ['购买环保购物袋', -300],
      ['垃圾分类知识竞赛二等奖', 1000],
      ['购买抽纸一提', -236],
      ['月度分类标兵', 1200],
    ]),
);

/**
 * Records a drop of this `type` at a smart bin. For a wrong drop `earned` is negative, but a resident never loses more
 * points than they have.
 */
export function addDrop(account: number, type: number, earned: number, at = timeChange(new Date())) {
  transaction(() => {
    const id = insert('drops', { account, type, points: earned, at });
    const change = Math.max(earned, -points.balance(account));
    points.change(account, change, `投放${dropKind(type)}`, String(id), at);
  });
}

/**
 * Makes up a resident's history. `drops` is the number of drops at smart bins: one every second day until today, some
 * of them wrong. `otherChanges` are further changes of the points.
 */
export function seedDrops(account: number, drops: number, otherChanges: [reason: string, points: number][]) {
  otherChanges.forEach(([reason, change], index) =>
    points.change(account, change, reason, '', daysAgo(97 - 9 * index)),
  );
  // Residents drop these kinds of waste in turn.
  const types = [0, 2, 3, 2, 0, 1];
  for (let number = drops; number > 0; number--) {
    const isWrong = number % 11 === 3;
    addDrop(
      account,
      types[number % types.length]!,
      isWrong ? -WRONG_DROP_PENALTY : DROP_POINTS,
      // The latest drop, number 1, was 0.4 days ago.
      daysAgo(2 * number - 1.6),
    );
  }
}

answer(
  dropCount,
  ({ user }) =>
    row<{ drops: number }>('SELECT COUNT(*) AS drops FROM drops WHERE account = ?', user.id)!.drops,
);
