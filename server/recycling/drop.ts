import { accountByPhone, demo, onJoin } from '../base/accounts';
import { insert, row, run, table, transaction } from '../base/database';
import { Bare, own } from '../base/own';
import { purse } from '../base/purses';
import { timeChange } from '@/core/utils';
import { dropKind } from '@/resources/recycling/drop';

/** Points are kept like money: whole ones, where a purse has cents. */
export const points = purse('points', '积分不足');

table(
  `CREATE TABLE drops (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL, type INTEGER NOT NULL, points INTEGER NOT NULL,
    at TEXT NOT NULL
  );
  CREATE INDEX drops_of ON drops (account);`,
  seedDrops,
);
onJoin((from, into) => run('UPDATE drops SET account = ? WHERE account = ?', into, from));

/**
 * Records a drop at a smart bin: 0 recyclable, 1 harmful, 2 kitchen and 3 other waste. Points below 0 are
 * taken away, as far as there are any.
 */
export function addDrop(account: number, type: number, earned: number, at = timeChange(new Date())) {
  transaction(() => {
    const id = insert('drops', { account, type, points: earned, at });
    const change = Math.max(earned, -points.balance(account));
    points.change(account, change, `投放${dropKind(type)}`, String(id), at);
  });
}

function seedDrops() {
  const daysAgo = (days: number) => timeChange(Date.now() - days * 86_400_000);
  /** Drops on every second day, and what else brought points or cost some. */
  function seed(account: number, drops: number, others: [info: string, num: number][]) {
    others.forEach(([info, num], index) => points.change(account, num, info, '', daysAgo(97 - 9 * index)));
    for (let drop = drops; drop > 0; drop--)
      addDrop(account, [0, 2, 3, 2, 0, 1][drop % 6]!, 2, daysAgo(2 * drop - 1.6));
  }

  seed(accountByPhone(demo.resident)!.id, 48, [
    ['新居民注册奖励', 200],
    ['业主认证奖励', 500],
    ['参加旧衣捐赠活动', 800],
    ['购买环保购物袋', -300],
    ['垃圾分类知识竞赛二等奖', 1000],
    ['购买抽纸一提', -236],
    ['月度分类标兵', 1200],
  ]);
  // Neighbours to be compared with: eleven have more points than the demo resident.
  const neighbours =
    '赵秀兰 孙志强 周小满 吴桂芳 郑海涛 冯丽华 蒋文博 沈玉梅 韩冬 杨雪 朱建军 秦岚 许志远 何春燕 吕明 施敏 张卫国';
  neighbours.split(' ').forEach((name, index) => {
    const account = insert('accounts', { name, headerimg: `/images/avatars/${(index % 8) + 1}.png` });
    seed(account, 46 - 2 * index, [['社区活动奖励', 5160 - 180 * index]]);
  });
}

own('/api/integral/vornIntegral', ({ me }) => new Bare({ integral: points.balance(me.id) }));

own('/rubbisnum/rankingNumber', ({ me }) => {
  const mine = points.balance(me.id);
  if (!mine) return '暂未排行';
  const sql = "SELECT COUNT(*) AS ahead FROM purses WHERE kind = 'points' AND cents > ?";
  return row<{ ahead: number }>(sql, mine)!.ahead + 1;
});

own(
  '/rubbisnum/time',
  ({ me }) => row<{ drops: number }>('SELECT COUNT(*) AS drops FROM drops WHERE account = ?', me.id)!.drops,
);
