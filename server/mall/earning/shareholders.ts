import * as v from 'valibot';
import { apply, applicationForm, earningAgents, settingOf, standingOf } from './agent';
import { bonusBaseOf } from './commission';
import { distributorOf, isDistributionClosed } from './distributor';
import { earnedPurse } from './ledger';
import { onOrder } from '../orderEvents';
import type { OrderRow } from '../orderRecords';
import { answer, answerAll, local } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { mallPageOfRows } from '../../base/paging';
import { paging, whole } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText, timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { bonusPeriods, stockApply, stockSetting, stockStatus } from '@/resources/mall/earning/agent';
import { SHAREHOLDER_RATE } from '@/resources/mall/earning/rates';

/**
 * The names of the shareholders' levels. Shareholders are distributors, and have the same level as such. Each level
 * gets the same percentage of the mall's sales, which its shareholders divide equally.
 */
const levels = ['普通股东', '银牌股东', '金牌股东'];

/** Values for the `type` of a period. */
const WEEK = 1;
const MONTH = 2;

/**
 * A week or a month whose finished orders bring shareholders a bonus. One period is running at a time; the next begins
 * where it ends.
 */
interface PeriodRow {
  id: number;
  type: typeof WEEK | typeof MONTH;
  start_time: string;
  end_time: string;
  /** 1: it is over, and the bonus was paid. */
  closed: 0 | 1;
  /** The number of orders that count for the bonus, and their sum in cents. */
  order_num: number;
  cents: number;
}

// mall_period_shares: what each shareholder got for a period. `rate` is the percentage for the shareholder's level.
table(
  `CREATE TABLE mall_periods (
    id INTEGER PRIMARY KEY, type INTEGER NOT NULL, start_time TEXT NOT NULL, end_time TEXT NOT NULL,
    closed INTEGER NOT NULL DEFAULT 0, order_num INTEGER NOT NULL DEFAULT 0, cents INTEGER NOT NULL DEFAULT 0
  );
  CREATE UNIQUE INDEX mall_period_running ON mall_periods (closed) WHERE closed = 0;
  CREATE TABLE mall_period_shares (
    id INTEGER PRIMARY KEY, period INTEGER NOT NULL REFERENCES mall_periods,
    account INTEGER NOT NULL REFERENCES accounts, level INTEGER NOT NULL, rate REAL NOT NULL, cents INTEGER NOT NULL
  );
  CREATE INDEX mall_period_shares_of ON mall_period_shares (account, id);`,
  () => beginPeriod(WEEK, Date.now()),
);

const runningPeriod = () => row<PeriodRow>('SELECT * FROM mall_periods WHERE closed = 0')!;

/** The end of the week or month in which `since` lies: the midnight after its last day. Weeks end on Sunday. */
function endOf(type: PeriodRow['type'], since: number) {
  const day = new Date(since);
  const [year, month, date] = [day.getFullYear(), day.getMonth(), day.getDate()];
  const daysSinceMonday = (day.getDay() + 6) % 7;
  return type === WEEK ? new Date(year, month, date + 7 - daysSinceMonday) : new Date(year, month + 1, 1);
}

const PERIOD_CLOSES = 'mall period closes';
function beginPeriod(type: PeriodRow['type'], since: number) {
  // If the servers were stopped for a long time, `since` is long ago. The new period still ends in the future: no order
  // was finished during the stop.
  const end = endOf(type, Math.max(since, Date.now())).getTime();
  const id = insert('mall_periods', { type, start_time: timeChange(since), end_time: timeChange(end) });
  scheduleJob(end - Date.now(), PERIOD_CLOSES, id);
}

/** Adds a finished order to the running period. */
function countOrder(order: OrderRow) {
  // While the mall takes no distributors, new orders bring shareholders nothing, as these are distributors.
  const cents = isDistributionClosed() ? 0 : bonusBaseOf(order);
  if (cents)
    run('UPDATE mall_periods SET order_num = order_num + 1, cents = cents + ? WHERE closed = 0', cents);
}
onOrder('finished', countOrder);

/** Closes the running period, pays the shareholders their bonus, and begins the next period. */
const closePeriod = (end: number, nextType = runningPeriod().type) =>
  transaction(() => {
    const { id, cents, order_num } = runningPeriod();
    const endTime = timeChange(end);
    cancelJob(PERIOD_CLOSES, id);
    run('UPDATE mall_periods SET closed = 1, end_time = ? WHERE id = ?', endTime, id);
    // All shareholders who are still distributors.
    const holders = order_num ? earningAgents('stock') : [];
    for (const { account, level } of holders) {
      const countOnLevel = holders.filter((holder) => holder.level === level).length;
      const bonus = Math.floor((cents * SHAREHOLDER_RATE) / 100 / countOnLevel);
      insert('mall_period_shares', { period: id, account, level, rate: SHAREHOLDER_RATE, cents: bonus });
      // 'free': the user can have the money paid out.
      if (bonus) earnedPurse('stock', 'free').change(account, bonus, '股东分红', `period ${id}`, endTime);
    }
    beginPeriod(nextType, end);
    return id;
  });
onJob(PERIOD_CLOSES, (id) => {
  const { id: runningId, end_time } = runningPeriod();
  // Does nothing if the period has been closed before its end.
  if (runningId === Number(id)) closePeriod(timeOf(end_time));
});

/**
 * Closes the running period: `curl -X POST …/local/stock`. With `-d type=2` periods are months from then on, with
 * `type=1` weeks. Answers the closed period.
 */
local(
  '/local/stock',
  v.object({ type: whole('可选的周期：1 按周，2 按月', 0, 2) }),
  ({ type }) => {
    // Without a `type` (0), the next period has the same one as before.
    const period = closePeriod(Date.now(), (type || undefined) as PeriodRow['type'] | undefined);
    return row('SELECT start_time, end_time, order_num, cents FROM mall_periods WHERE id = ?', period);
  },
  { bare: true },
);

/**
 * Adds past periods at the first start of the servers: first months, then weeks. Finished orders count for the period
 * in which they were placed, as the day on which they were finished isn't stored.
 */
export function addPastPeriods() {
  const today = new Date();
  let since = new Date(today.getFullYear(), today.getMonth() - 2, 1).getTime();
  // Moves the running period, which the first start has added, into the past.
  run(
    `UPDATE mall_periods SET type = ${MONTH}, start_time = ?, order_num = 0, cents = 0 WHERE closed = 0`,
    timeChange(since),
  );
  const finished = rows<OrderRow>('SELECT * FROM mall_orders WHERE is_sale = 1 ORDER BY created_at');
  for (;;) {
    // `beginPeriod` always stores an end in the future: so the end of a past period is calculated here.
    const end = endOf(runningPeriod().type, since).getTime();
    const isInPeriod = (time: number) => time >= since && time < end;
    finished.filter(({ created_at }) => isInPeriod(timeOf(created_at))).forEach(countOrder);
    if (end > Date.now()) return;
    // The last six weeks are periods of a week.
    closePeriod(end, end > Date.now() - 42 * DAY ? WEEK : MONTH);
    since = end;
  }
}

const rules = numbered(
  `每个周期结束时，商城自营商品已完成订单实付金额的${SHAREHOLDER_RATE}%由同一等级的股东平分，运费、退款、礼品卡和到店付款不计。`,
  '股东等级与分销商等级一致，周期结束时按当时的等级计算。',
  '分红在周期结束后立即可以提现。',
  '不再是分销商时，不再参与分红，已得到的仍可提现。',
);

answerAll(stockSetting, ({ user }) => ({
  ...settingOf('stock', user, '股东分红协议', rules),
  // 3: users apply with a tap.
  apply_type: 3,
  profit_content: `商城自营商品成交额的${SHAREHOLDER_RATE}%，由同等级的股东平分`,
}));
answerAll(stockStatus, ({ user }) => ({
  stock: standingOf('stock', user, (id) => levels[distributorOf(id)?.level ?? 0]!),
}));
answer(stockApply, applicationForm, ({ asked, user }) => apply('stock', user.id, asked));

/** The last day of a period that ends at midnight. */
const lastDay = (end: string) => timeChange(timeOf(end) - 1000).slice(0, 10);

answer(bonusPeriods, v.object(paging), ({ asked, user }) => {
  const { list, pagination } = mallPageOfRows<Omit<PeriodRow, 'closed'> & { level: number; rate: number }>(
    asked,
    `SELECT share.id, type, start_time, end_time, order_num, level, rate, share.cents
     FROM mall_period_shares AS share JOIN mall_periods AS period ON period.id = share.period
     WHERE account = ? ORDER BY share.id DESC`,
    user.id,
  );
  return {
    list: list.map((share) => ({
      id: share.id,
      bonus_type: share.type,
      order_num: share.order_num,
      bonus_rate: share.rate,
      start_time: share.start_time.slice(0, 10),
      end_time: lastDay(share.end_time),
      level_name: levels[share.level]!,
      price: centsText(share.cents),
    })),
    pagination,
  };
});
