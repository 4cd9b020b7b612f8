import { randomInt } from 'node:crypto';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { goodsCalled, goodsOf, goodsForPicker } from '../goods/goods';
import { takePieces, returnToStock } from '../goods/stock';
import { notifyOfReturned } from '../orders/returned';
import { series } from '../seeds/lottery';
import { accountByPhone, demo, onAccountsMerged } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { notify, noticeHtml } from '../../community/notice';

/**
 * The draws of the lottery (抽奖), with their participants and lucky codes. Draws begin and end by scheduled jobs.
 * lottery.ts answers the calls.
 */

/** The states of a draw; `closed`: the operator has ended it early, or its goods were sold out at the start. */
export const states = { coming: 0, runs: 1, drawn: 2, closed: 3 } as const;

/** A lottery draw (抽奖) for `stock` pieces of one kind of goods, which are reserved when it begins. */
export interface DrawRow {
  id: number;
  goods: number;
  attr: number;
  stock: number;
  /** The price of an entry, in the mall's points. */
  points: number;
  /** In milliseconds since 1970. */
  starts: number;
  ends: number;
  state: (typeof states)[keyof typeof states];
  /** For a draw of a series (`series`), how many days each draw takes, which also identifies the series; else 0. */
  days: number;
  /** The number of the draw in its series, counted from 0. */
  place: number;
}

/** A user's entry in a draw. */
export interface EntryRow {
  id: number;
  /** The id of the draw. */
  lottery: number;
  account: number;
  /** The points that the entry has cost. */
  paid: number;
  /** The code that has won; null before the draw, and if the user has lost. */
  won: string | null;
  /** The order for the prize. */
  order_id: number | null;
  /** The kind of goods, from the draw. */
  attr: number;
}

// The ids of entries are never used again (AUTOINCREMENT), as the log of points names entries by them. In lottery_codes
// `friend` is the user whose entry has brought `owner` the code; for the owner's own entry it is the owner.
table(
  `CREATE TABLE lotteries (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs,
    stock INTEGER NOT NULL, points INTEGER NOT NULL, starts INTEGER NOT NULL, ends INTEGER NOT NULL,
    state INTEGER NOT NULL DEFAULT 0, days INTEGER NOT NULL DEFAULT 0, place INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX lotteries_by ON lotteries (state, ends);
  CREATE INDEX lotteries_of ON lotteries (goods, state);
  CREATE TABLE lottery_entries (
    id INTEGER PRIMARY KEY AUTOINCREMENT, lottery INTEGER NOT NULL REFERENCES lotteries,
    account INTEGER NOT NULL REFERENCES accounts, paid INTEGER NOT NULL, won TEXT,
    order_id INTEGER REFERENCES mall_orders
  );
  CREATE INDEX lottery_entries_in ON lottery_entries (lottery, account);
  CREATE INDEX lottery_entries_of ON lottery_entries (account);
  CREATE INDEX lottery_entries_ordered ON lottery_entries (order_id);
  CREATE TABLE lottery_codes (
    id INTEGER PRIMARY KEY, lottery INTEGER NOT NULL REFERENCES lotteries,
    owner INTEGER NOT NULL REFERENCES accounts, friend INTEGER NOT NULL REFERENCES accounts, code TEXT NOT NULL,
    UNIQUE (lottery, owner, friend), UNIQUE (lottery, code)
  );`,
);

export function findDraw(id: number) {
  const draw = row<DrawRow>('SELECT * FROM lotteries WHERE id = ?', id);
  if (!draw) throw new Refusal('抽奖活动不存在', 404);
  return draw;
}

const ENTRIES_SQL = `SELECT entry.*, attr FROM lottery_entries AS entry JOIN lotteries ON lotteries.id = lottery`;
export const findEntry = (id: number) => row<EntryRow>(`${ENTRIES_SQL} WHERE entry.id = ?`, id);
/** A user's entry in a draw; the first one if they have two, which a merge of accounts can bring. */
export const entryIn = (lottery: number, account = 0) =>
  row<EntryRow>(`${ENTRIES_SQL} WHERE lottery = ? AND account = ? ORDER BY entry.id`, lottery, account);

/** The code that a user has got for their own entry. */
export const ownCode = (lottery: number, account: number) =>
  row<{ code: string }>(
    'SELECT code FROM lottery_codes WHERE lottery = ? AND owner = ? AND friend = owner',
    lottery,
    account,
  )!.code;

/** Gives `owner` a code for the entry of `friend`, once. */
function addCode(lottery: number, owner: number, friend: number) {
  let code: string;
  do code = String(randomInt(10_000_000, 100_000_000));
  while (row('SELECT 1 FROM lottery_codes WHERE lottery = ? AND code = ?', lottery, code));
  run(
    'INSERT OR IGNORE INTO lottery_codes (lottery, owner, friend, code) VALUES (?, ?, ?, ?)',
    lottery,
    owner,
    friend,
    code,
  );
}

/**
 * Enters a user in a draw. `sharer`, whose link they came by, gets one more code; codes of users without an entry don't
 * take part in the draw.
 */
export function addEntry(lottery: number, account: number, sharer = 0, paid = 0) {
  const entry = insert('lottery_entries', { lottery, account, paid });
  addCode(lottery, account, account);
  // `sharer` is 0 without a link, and a link can name an unknown account.
  if (sharer !== account && row('SELECT 1 FROM accounts WHERE id = ?', sharer))
    addCode(lottery, sharer, account);
  return entry;
}

/** The name of an entry in the log of points. */
const causeOf = (entry: number) => `lottery ${entry}`;

/** Enters a user and takes the points, unless they have entered before; answers their own code. */
export const enterWithPoints = (id: number, account: number, sharer: number) =>
  transaction(() => {
    const draw = findDraw(id);
    if (!entryIn(id, account)) {
      if (draw.state === states.closed) throw new Refusal('该抽奖已关闭');
      if (draw.state === states.coming) throw new Refusal('抽奖尚未开始');
      if (draw.state === states.drawn || draw.ends <= Date.now()) throw new Refusal('抽奖已结束');
      const missing = draw.points - mallPoints.balance(account);
      if (missing > 0) throw new Refusal(`商城积分不足，还差${missing}积分`);
      const entry = addEntry(id, account, sharer, draw.points);
      if (draw.points) mallPoints.change(account, -draw.points, '参与抽奖', causeOf(entry));
    }
    return ownCode(id, account);
  });

/** Changes a draw's state, if it is still the one of `draw`; answers whether it did. */
const changeState = (draw: DrawRow, to: DrawRow['state']) =>
  run('UPDATE lotteries SET state = ? WHERE id = ? AND state = ?', to, draw.id, draw.state).changes > 0;

const DRAW_BEGINS = 'lottery begins';
const DRAW_ENDS = 'lottery ends';

/** The goods of a kind and its stock, which is 0 if the shop has deleted it. */
const kindOf = (attr: number) =>
  row<{ goods: number; stock: number }>(
    `SELECT goods, iif(mall_attrs.gone IS NULL AND mall_goods.gone = 0, stock, 0) AS stock
     FROM mall_attrs JOIN mall_goods ON mall_goods.id = goods WHERE mall_attrs.id = ?`,
    attr,
  )!;

/** Creates a draw, which begins and ends by itself; answers its id. */
export const createDraw = (draw: Omit<DrawRow, 'id' | 'state' | 'goods'>) =>
  transaction(() => {
    const id = insert('lotteries', { ...draw, goods: kindOf(draw.attr).goods });
    if (draw.starts > Date.now()) scheduleJob(draw.starts - Date.now(), DRAW_BEGINS, id);
    else beginDraw(id);
    return id;
  });

/** Begins a draw and reserves its goods; closes it if they are sold out. */
function beginDraw(id: number) {
  const draw = findDraw(id);
  // A draw of a series whose prize has sold out meanwhile gets the next available prize.
  const attr = draw.days && !kindOf(draw.attr).stock ? prizeAt(draw) : draw.attr;
  const { goods, stock: inStock } = kindOf(attr);
  const stock = Math.min(inStock, draw.stock);
  if (!changeState(draw, stock ? states.runs : states.closed)) return;
  // If the server was off during the whole time of a series' draw, the draw begins now instead.
  const ends = draw.days && draw.ends <= Date.now() ? midnight(Date.now(), draw.days) : draw.ends;
  if (stock) {
    takePieces(attr, stock);
    run(
      'UPDATE lotteries SET goods = ?, attr = ?, stock = ?, ends = ? WHERE id = ?',
      goods,
      attr,
      stock,
      ends,
      id,
    );
    scheduleJob(ends - Date.now(), DRAW_ENDS, id);
    if (draw.days) neighboursEnter(draw);
  }
  if (draw.days) createNextDraw(draw, ends);
}
onJob(DRAW_BEGINS, (id) => beginDraw(Number(id)));

/**
 * The midnight that ends a period of `days` days; the first of them is the day of the time `from`. With 0 days, it is
 * the midnight at which that day has begun.
 */
export const midnight = (from: number, days: number) => new Date(from).setHours(24 * days, 0, 0, 0);

const seriesOf = ({ days }: Pick<DrawRow, 'days'>) => series.find((one) => one.days === days)!;

/** Creates the next draw of a series, with its next prize. */
export function createNextDraw({ days, place }: Pick<DrawRow, 'days' | 'place'>, starts: number) {
  const { points, stock } = seriesOf({ days });
  const terms = { points, stock, days, place: place + 1, starts, ends: midnight(starts, days) };
  return createDraw({ ...terms, attr: prizeAt(terms) });
}

/**
 * The kind of goods to win in the draw at this place of a series. Prizes take turns; sold-out ones are skipped. If all
 * are sold out, it answers one of them, and `beginDraw` closes the draw.
 */
export function prizeAt({ days, place }: Pick<DrawRow, 'days' | 'place'>) {
  const { prizes } = seriesOf({ days });
  const first = place % prizes.length;
  const goods = [...prizes.slice(first), ...prizes.slice(0, first)].map(goodsCalled);
  const existing = goods.filter(({ gone }) => !gone);
  const kinds = (existing.length ? existing : goods).flatMap(({ id }) => goodsForPicker(id).attr);
  return (kinds.find(({ stock }) => stock) ?? kinds[0]!).id;
}

/**
 * Enters simulated neighbours in a draw of a series, other ones in each draw. They are the accounts without a phone
 * number. In a series with `friends`, the demo resident takes part, too, and that number of neighbours come by the
 * resident's link.
 */
export function neighboursEnter({ id, days, place }: Pick<DrawRow, 'id' | 'days' | 'place'>) {
  const { neighbours, friends = 0 } = seriesOf({ days });
  const resident = accountByPhone(demo.resident)!.id;
  // The calculation with ids only mixes the neighbours, in another order for each draw.
  const people = rows<{ id: number }>(
    `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY (id * 7 + ?) % 29, id LIMIT ?`,
    place * 5,
    neighbours,
  );
  if (friends) addEntry(id, resident);
  // Most of the others come by the link of the neighbour before them.
  people.forEach((one, index) =>
    addEntry(id, one.id, index < friends ? resident : index % 3 ? people[index - 1]!.id : 0),
  );
}

/** Whether the participant is a simulated neighbour, who neither gets notices nor orders the prize. */
const isNeighbour = (account: number) =>
  Boolean(row(`SELECT 1 FROM accounts WHERE id = ? AND ${IS_NEIGHBOUR_SQL}`, account));

/** Notifies all participants of a draw of its result. */
function notifyAll({ id, goods }: DrawRow) {
  const page = `/plugins/lottery/detail/detail?lottery_id=${id}`;
  const { name } = goodsOf(goods);
  for (const { account, won } of rows<EntryRow>(`${ENTRIES_SQL} WHERE lottery = ?`, id)) {
    if (isNeighbour(account)) continue;
    const notice = won
      ? `${noticeHtml`恭喜您，在抽奖中抽中了“${name}”。`}<a href="${page}">领取奖品</a>`
      : `${noticeHtml`“${name}”已开奖，很遗憾，您没有抽中。`}<a href="${page}">查看详情</a>`;
    notify(account, 'system', notice);
  }
}

/**
 * Draws the winners: random codes win until all prizes are given, and each user wins once. Prizes that are left over,
 * or won by simulated neighbours, go back into the stock.
 */
export function drawWinners(id: number) {
  const draw = findDraw(id);
  if (draw.state !== states.runs || !changeState(draw, states.drawn)) return;
  const winners = new Map<number, string>();
  for (const { owner, code } of rows<{ owner: number; code: string }>(
    `SELECT owner, code FROM lottery_codes WHERE lottery = ?
       AND owner IN (SELECT account FROM lottery_entries WHERE lottery = ?) ORDER BY random()`,
    id,
    id,
  ))
    if (winners.size < draw.stock && !winners.has(owner)) winners.set(owner, code);
  for (const [account, code] of winners)
    run('UPDATE lottery_entries SET won = ? WHERE lottery = ? AND account = ?', code, id, account);
  notifyAll(draw);
  const prizesToOrder = [...winners.keys()].filter((account) => !isNeighbour(account)).length;
  if (prizesToOrder < draw.stock) returnToStock(draw.attr, draw.stock - prizesToOrder);
}
onJob(DRAW_ENDS, (id) => drawWinners(Number(id)));

/** Lets a running draw end in `delay` milliseconds. */
export const endDrawIn = (id: number, delay: number) =>
  transaction(() => {
    if (findDraw(id).state !== states.runs) return;
    cancelJob(DRAW_ENDS, id);
    run('UPDATE lotteries SET ends = ? WHERE id = ?', Date.now() + delay, id);
    scheduleJob(delay, DRAW_ENDS, id);
  });

/** Returns the points for an entry and notifies the user; `why` is a text such as "抽奖关闭". */
function returnPoints(account: number, { id, lottery, paid }: EntryRow, why: string) {
  if (!paid) return;
  mallPoints.change(account, paid, `${why}退回`, causeOf(id));
  const page = `/plugins/lottery/detail/detail?lottery_id=${lottery}`;
  const { name } = goodsOf(findDraw(lottery).goods);
  notifyOfReturned(account, `“${name}”${why}`, { cents: 0, points: paid }, page);
}

/**
 * Closes a draw early: participants get their points back, and the goods return to the stock. If a draw of a series is
 * closed before it has begun, the next one is held in its place.
 */
export const closeDraw = (id: number) =>
  transaction(() => {
    const draw = findDraw(id);
    const isEnded = draw.state > states.runs;
    if (isEnded || !changeState(draw, states.closed)) return;
    cancelJob(DRAW_BEGINS, id);
    cancelJob(DRAW_ENDS, id);
    if (draw.state === states.coming) {
      if (draw.days) createNextDraw(draw, draw.starts);
      return;
    }
    returnToStock(draw.attr, draw.stock);
    for (const entry of rows<EntryRow>(`${ENTRIES_SQL} WHERE lottery = ?`, id))
      returnPoints(entry.account, entry, '抽奖关闭');
  });

// When two accounts in the same draw are merged, only one of their entries stays: one whose prize was ordered, or else
// one that has won. If both prizes were ordered, both entries stay. While the draw runs, the user gets the points for
// the deleted entry back. Of the two codes for the user's own entries, `mergeAccounts` keeps one.
onAccountsMerged((from, into) => {
  for (const entry of rows<EntryRow>(`${ENTRIES_SQL} WHERE account = ?`, from)) {
    const other = entryIn(entry.lottery, into);
    if (!other || (entry.order_id && other.order_id)) continue;
    const rank = ({ order_id, won }: EntryRow) => (order_id ? 2 : won ? 1 : 0);
    const duplicate = rank(entry) > rank(other) ? other : entry;
    if (findDraw(entry.lottery).state === states.runs) {
      // Nobody has won yet, so the duplicate is always the entry of `from`.
      returnPoints(into, duplicate, '重复参与抽奖');
      // The user who has invited `from` loses the code for that.
      run(
        'DELETE FROM lottery_codes WHERE lottery = ? AND friend = ? AND owner <> friend',
        entry.lottery,
        from,
      );
    }
    if (duplicate.won) returnToStock(duplicate.attr, 1);
    run('DELETE FROM lottery_entries WHERE id = ?', duplicate.id);
  }
});
