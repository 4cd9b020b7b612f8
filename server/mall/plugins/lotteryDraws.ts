import { randomInt } from 'node:crypto';
import '../../community/neighbourSeeds';
import { goodsCalled, goodsOf, pickable } from '../goods/goods';
import { putAside, putBack } from '../goods/stock';
import { tellReturned } from '../orders/returned';
import { series } from '../seeds/lottery';
import { outsideOf } from '../../account/outsideLogin';
import { accountByPhone, demo, onJoin } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { cancelDue, dueIn, onDue } from '../../base/due';
import { mallPoints } from '../../base/payments';
import { tell, words } from '../../community/notice';

export const states = { coming: 0, runs: 1, drawn: 2, closed: 3 } as const;

/** Goods to be won: `stock` pieces of one kind, which are put aside from its start. */
export interface DrawRow {
  id: number;
  goods: number;
  attr: number;
  stock: number;
  /** What it costs to enter. */
  points: number;
  starts: number;
  ends: number;
  state: (typeof states)[keyof typeof states];
  /** The series that it belongs to, by its days, and the how many-th it is there; 0 for a single one. */
  days: number;
  place: number;
}

export interface EntryRow {
  id: number;
  lottery: number;
  account: number;
  /** The points that it has cost. */
  paid: number;
  /** The code that has won. */
  won: string | null;
  order_id: number | null;
  /** Of the draw. */
  attr: number;
}

// What it has cost is told by the id of the entry, which is never given out again.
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

const entries = `SELECT entry.*, attr FROM lottery_entries AS entry JOIN lotteries ON lotteries.id = lottery`;
export const findEntry = (id: number) => row<EntryRow>(`${entries} WHERE entry.id = ?`, id);
/** Who had two accounts can have won with both: then it is the first. */
export const entryIn = (lottery: number, account = 0) =>
  row<EntryRow>(`${entries} WHERE lottery = ? AND account = ? ORDER BY entry.id`, lottery, account);

/** The code that somebody has by themselves. */
export const ownCode = (lottery: number, account: number) =>
  row<{ code: string }>(
    'SELECT code FROM lottery_codes WHERE lottery = ? AND owner = ? AND friend = owner',
    lottery,
    account,
  )!.code;

/** `friend` has brought it to `owner`; whoever takes part brings the first one to themselves. */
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

/** Somebody takes part from now on. Whose link they came by has one more code, which counts once they take part, too. */
export function enter(lottery: number, account: number, sharer = 0, paid = 0) {
  const entry = insert('lottery_entries', { lottery, account, paid });
  addCode(lottery, account, account);
  if (sharer !== account && row('SELECT 1 FROM accounts WHERE id = ?', sharer))
    addCode(lottery, sharer, account);
  return entry;
}

const causeOf = (entry: number) => `lottery ${entry}`;

/** Takes the points for it, once; answers the code. */
export const join = (id: number, account: number, sharer: number) =>
  transaction(() => {
    const draw = findDraw(id);
    if (!entryIn(id, account)) {
      if (draw.state === states.closed) throw new Refusal('该抽奖已关闭');
      if (draw.state === states.coming) throw new Refusal('抽奖尚未开始');
      if (draw.state === states.drawn || draw.ends <= Date.now()) throw new Refusal('抽奖已结束');
      const missing = draw.points - mallPoints.balance(account);
      if (missing > 0) throw new Refusal(`商城积分不足，还差${missing}积分`);
      const entry = enter(id, account, sharer, draw.points);
      if (draw.points) mallPoints.change(account, -draw.points, '参与抽奖', causeOf(entry));
    }
    return ownCode(id, account);
  });

const move = ({ id, state }: DrawRow, to: DrawRow['state']) =>
  run('UPDATE lotteries SET state = ? WHERE id = ? AND state = ?', to, id, state).changes > 0;

const BEGINS = 'lottery begins';
const ENDS = 'lottery ends';

/** Of what its shop has deleted nothing is left to be won. */
const kindOf = (attr: number) =>
  row<{ goods: number; stock: number }>(
    `SELECT goods, iif(mall_attrs.gone IS NULL AND mall_goods.gone = 0, stock, 0) AS stock
     FROM mall_attrs JOIN mall_goods ON mall_goods.id = goods WHERE mall_attrs.id = ?`,
    attr,
  )!;

/** A draw that begins and ends by itself. */
export const plan = (draw: Omit<DrawRow, 'id' | 'state' | 'goods'>) =>
  transaction(() => {
    const id = insert('lotteries', { ...draw, goods: kindOf(draw.attr).goods });
    if (draw.starts > Date.now()) dueIn(draw.starts - Date.now(), BEGINS, id);
    else begin(id);
    return id;
  });

/** What is on the shelf can be won, and is put aside. */
function begin(id: number) {
  const draw = findDraw(id);
  // What a series was to have next may have sold out since.
  const attr = draw.days && !kindOf(draw.attr).stock ? prizeAt(draw) : draw.attr;
  const { goods, stock: there } = kindOf(attr);
  const stock = Math.min(there, draw.stock);
  if (!move(draw, stock ? states.runs : states.closed)) return;
  // Of a series nobody misses one because the servers were off.
  const ends = draw.days && draw.ends <= Date.now() ? midnight(Date.now(), draw.days) : draw.ends;
  if (stock) {
    putAside(attr, stock);
    run(
      'UPDATE lotteries SET goods = ?, attr = ?, stock = ?, ends = ? WHERE id = ?',
      goods,
      attr,
      stock,
      ends,
      id,
    );
    dueIn(ends - Date.now(), ENDS, id);
    if (draw.days) neighboursEnter(draw);
  }
  if (draw.days) planNext(draw, ends);
}
onDue(BEGINS, (id) => begin(Number(id)));

/** The end of so many days, the first of which is that of `from`. */
export const midnight = (from: number, days: number) => new Date(from).setHours(24 * days, 0, 0, 0);

const seriesOf = ({ days }: Pick<DrawRow, 'days'>) => series.find((one) => one.days === days)!;

/** The next one of a series: other goods, in the same way. */
export function planNext({ days, place }: Pick<DrawRow, 'days' | 'place'>, starts: number) {
  const { points, stock } = seriesOf({ days });
  const terms = { points, stock, days, place: place + 1, starts, ends: midnight(starts, days) };
  return plan({ ...terms, attr: prizeAt(terms) });
}

/** The prizes of a series take turns; what is sold out is passed over. */
export function prizeAt({ days, place }: Pick<DrawRow, 'days' | 'place'>) {
  const { prizes } = seriesOf({ days });
  const first = place % prizes.length;
  const goods = [...prizes.slice(first), ...prizes.slice(0, first)].map(goodsCalled);
  const there = goods.filter(({ gone }) => !gone);
  const kinds = (there.length ? there : goods).flatMap(({ id }) => pickable(id).attr);
  return (kinds.find(({ stock }) => stock) ?? kinds[0]!).id;
}

export function neighboursEnter({ id, days, place }: Pick<DrawRow, 'id' | 'days' | 'place'>) {
  const { neighbours, friends = 0 } = seriesOf({ days });
  const resident = accountByPhone(demo.resident)!.id;
  const people = rows<{ id: number }>(
    `SELECT id FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL ORDER BY (id * 7 + ?) % 29, id LIMIT ?`,
    place * 5,
    neighbours,
  );
  if (friends) enter(id, resident);
  // Some have brought the next one.
  people.forEach((one, at) => enter(id, one.id, at < friends ? resident : at % 3 ? people[at - 1]!.id : 0));
}

/** The simulated neighbours can't log in, and never order what they win. */
const isSimulated = (id: number) =>
  !row('SELECT 1 FROM accounts WHERE id = ? AND phone IS NOT NULL', id) && !outsideOf({ id });

/** Tells everybody in it how it has ended. */
function tellAll({ id, goods }: DrawRow) {
  const page = `/plugins/lottery/detail/detail?lottery_id=${id}`;
  const { name } = goodsOf(goods);
  for (const { account, won } of rows<EntryRow>(`${entries} WHERE lottery = ?`, id)) {
    if (isSimulated(account)) continue;
    const said = won
      ? `${words`恭喜您，在抽奖中抽中了“${name}”。`}<a href="${page}">领取奖品</a>`
      : `${words`“${name}”已开奖，很遗憾，您没有抽中。`}<a href="${page}">查看详情</a>`;
    tell(account, 'system', said);
  }
}

/** Codes are drawn until the prizes are gone or everybody has one: nobody wins twice. What nobody fetches can be bought again. */
export function drawWinners(id: number) {
  const draw = findDraw(id);
  if (draw.state !== states.runs || !move(draw, states.drawn)) return;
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
  tellAll(draw);
  const fetched = [...winners.keys()].filter((account) => !isSimulated(account)).length;
  if (fetched < draw.stock) putBack(draw.attr, draw.stock - fetched);
}
onDue(ENDS, (id) => drawWinners(Number(id)));

/** It ends at another time than it was to. */
export const endIn = (id: number, delay: number) =>
  transaction(() => {
    if (findDraw(id).state !== states.runs) return;
    cancelDue(ENDS, id);
    run('UPDATE lotteries SET ends = ? WHERE id = ?', Date.now() + delay, id);
    dueIn(delay, ENDS, id);
  });

function returnPoints(account: number, { id, lottery, paid }: EntryRow, why: string) {
  if (!paid) return;
  mallPoints.change(account, paid, `${why}退回`, causeOf(id));
  const page = `/plugins/lottery/detail/detail?lottery_id=${lottery}`;
  const { name } = goodsOf(findDraw(lottery).goods);
  tellReturned(account, `“${name}”${why}`, { cents: 0, points: paid }, page);
}

/** The operator ends it before its time: points and goods go back. In a series the next one takes the place of one to come. */
export const close = (id: number) =>
  transaction(() => {
    const draw = findDraw(id);
    if (draw.state > states.runs || !move(draw, states.closed)) return;
    cancelDue(BEGINS, id);
    cancelDue(ENDS, id);
    if (draw.state === states.coming) return void (draw.days && planNext(draw, draw.starts));
    putBack(draw.attr, draw.stock);
    for (const entry of rows<EntryRow>(`${entries} WHERE lottery = ?`, id))
      returnPoints(entry.account, entry, '抽奖关闭');
  });

// Whoever had two accounts takes part once, and wins once: what was ordered stays theirs. Codes follow by themselves.
onJoin((from, into) => {
  for (const one of rows<EntryRow>(`${entries} WHERE account = ?`, from)) {
    const other = entryIn(one.lottery, into);
    if (!other || (one.order_id && other.order_id)) continue;
    const worth = ({ order_id, won }: EntryRow) => (order_id ? 2 : won ? 1 : 0);
    const gone = worth(one) > worth(other) ? other : one;
    if (findDraw(one.lottery).state === states.runs) {
      returnPoints(into, gone, '重复参与抽奖');
      run(
        'DELETE FROM lottery_codes WHERE lottery = ? AND friend = ? AND owner <> friend',
        one.lottery,
        from,
      );
    }
    if (gone.won) putBack(gone.attr, 1);
    run('DELETE FROM lottery_entries WHERE id = ?', gone.id);
  }
});
