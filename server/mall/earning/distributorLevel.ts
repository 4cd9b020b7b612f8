import { earnedBy } from './ledger';
import { requireDistributor } from './team';
import { spentBy } from '../refundRecords';
import { REFERRED_SQL } from '../people/referral';
import { answer, Refusal } from '../../base/answer';
import { row, run, transaction } from '../../base/database';
import { centsText } from '@/resources/base/format';
import {
  distributorLevels,
  levelUp,
  type DistributorLevel,
  type LevelUp,
} from '@/resources/mall/earning/distributorLevel';
import { distributorRates as levels } from '@/resources/mall/earning/rates';

/**
 * What a distributor has achieved, by the names that the page shows. Names that end with 数 are numbers of users: all in
 * the team, and the distributors among them. The others are sums in cents: commission earned, commission paid out, and
 * the distributor's own purchases.
 */
type Achievements = Record<'下线用户数' | '下线分销商人数' | '累计佣金' | '已提现佣金' | '累计消费', number>;

/** The conditions for each level, by its index; a distributor has to meet one of them. */
const conditionsByLevel: Partial<Achievements>[] = [
  {},
  { 下线用户数: 10, 累计佣金: 200_00, 累计消费: 3000_00 },
  { 下线用户数: 100, 累计佣金: 5000_00, 已提现佣金: 3000_00, 下线分销商人数: 10 },
];

function achievementsOf(account: number): Achievements {
  // Commission that can be paid out (`free`), whose payout the user has asked for (`held`), and that was paid out.
  // Commission on orders that can still be refunded doesn't count.
  const { free, held, paid } = earnedBy('share', account);
  // `REFERRED_SQL` has the users whom the distributor has brought, those brought by them, and one level more.
  // The join only finds distributors (`status` 1). All other users have no `status` in this query, so `count(status)`
  // leaves them out.
  const team = row<{ people: number; distributors: number }>(
    `SELECT count(*) AS people, count(status) AS distributors
     FROM ${REFERRED_SQL} AS below LEFT JOIN mall_distributors AS other ON other.account = below.account AND status = 1`,
    account,
  )!;
  return {
    下线用户数: team.people,
    下线分销商人数: team.distributors,
    累计佣金: free + held + paid,
    已提现佣金: paid,
    累计消费: spentBy(account),
  };
}

/**
 * The conditions of a level: what each requires (`value`), and what the distributor has achieved (`now`). The condition
 * that is closest to being met comes first, or the one that is exceeded most.
 */
const conditionsOf = (level: number, done: Achievements) =>
  (Object.entries(conditionsByLevel[level] ?? {}) as [keyof Achievements, number][])
    .map(([key, value]) => ({ key, value, now: done[key] }))
    .toSorted((one, other) => other.now / other.value - one.now / one.value);

const countsUsers = (key: string) => key.endsWith('数');
const amountOf = (key: string, amount: number) => (countsUsers(key) ? amount : centsText(amount));
const amountText = (key: string, amount: number) =>
  `${amountOf(key, amount)}${countsUsers(key) ? '人' : '元'}`;

type Level = (typeof levels)[number];
/** The rates are in hundredths of a percent. */
const ratesOf = ({ rates }: Level) => rates.map((rate) => `${rate / 100}%`).join('、');
const ruleOf = (level: Level, ownLevel: Level) =>
  `成为${level.name}后，一级、二级、三级成员购买商城自营商品，分别为您带来${ratesOf(level)}的佣金，您现在是${ratesOf(ownLevel)}。升级前已付款的订单仍按原来的比例计算。\n以前在商城买过东西，或先通过别人的链接来的邻居，不算您的成员。`;

answer(distributorLevels, ({ user }) => {
  const { level: ownLevel } = requireDistributor(user.id);
  const done = achievementsOf(user.id);
  const list = levels.map((level, index): DistributorLevel => ({
    name: level.name,
    rule: ruleOf(level, levels[ownLevel]!),
    condition_list: conditionsOf(index, done).map(({ key, now, value }) => ({
      key,
      now: amountOf(key, now),
      value: amountOf(key, value),
    })),
  }));
  return { level_name: levels[ownLevel]!.name, list: list.slice(ownLevel + 1) };
});

answer(levelUp, ({ user }) =>
  transaction((): LevelUp => {
    const { level: ownLevel } = requireDistributor(user.id);
    if (ownLevel === levels.length - 1) throw new Refusal('您已是最高等级');
    const done = achievementsOf(user.id);
    // One condition is enough, and levels can be skipped.
    const reached = levels.findLastIndex((_, level) =>
      conditionsOf(level, done).some(({ now, value }) => now >= value),
    );
    const hasRisen = reached > ownLevel;
    // The level that the answer is about: the new one, or the next that can be reached.
    const level = hasRisen ? reached : ownLevel + 1;
    if (hasRisen) run('UPDATE mall_distributors SET level = ? WHERE account = ?', level, user.id);
    const { key, now, value } = conditionsOf(level, done)[0]!;
    const condition_text = hasRisen
      ? `${key}已达${amountText(key, now)}`
      : `${key}还差${amountText(key, value - now)}`;
    return { status: hasRisen ? 1 : 0, level_name: levels[level]!.name, condition_text };
  }),
);
