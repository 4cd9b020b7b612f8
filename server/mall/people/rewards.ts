import { cardKinds, giveCard, takeCards } from './card';
import { dropChances, giveChances, orderChances, takeChances } from './gameChances';
import { couponKinds, giveCoupon, takeCoupons } from './coupon';
import { goodsOf } from '../goods/goods';
import { giveLevel } from '../member';
import { giveMemberDays } from './vipCardHolders';
import { onOrder } from '../orderEvents';
import { linesOf, sumOf, type LineRow, type OrderRow } from '../orderRecords';
import { keptLines, sumKept } from '../refundRecords';
import { shopOf, type Shop } from '../goods/shops';
import { saleOf } from '../sale';
import { insert, row, run, table, transaction } from '../../base/database';
import { mallMoney, mallPoints } from '../../base/payments';
import { RECHARGE_BRINGS } from '@/resources/mall/people/recharge';
import { games, type Game } from '@/resources/mall/plugins/prizeGames';

/** What somebody gets for buying, for a form, for a recharge. */
export interface Reward {
  integral?: number;
  /** In cents. */
  balance?: number;
  /** Ids of coupons. */
  coupons?: number[];
  cards?: number[];
  /** The mall's level that they have from then on, at least. */
  level?: number;
  /** Days of the paid member card. */
  memberDays?: number;
  /** How often they can play. */
  chances?: Partial<Record<Game, number>>;
}

table(`CREATE TABLE mall_rewards (
  cause TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, reward TEXT NOT NULL
);`);

/** What somebody has got for a cause, such as "order 12"; nothing where there was no reward. */
export function rewardFor(cause: string): Reward {
  const known = row<{ reward: string }>('SELECT reward FROM mall_rewards WHERE cause = ?', cause);
  return known ? (JSON.parse(known.reward) as Reward) : {};
}

/** Who has got the reward for a cause: some of it can be given to others. */
const ownerOf = (cause: string) =>
  row<{ account: number }>('SELECT account FROM mall_rewards WHERE cause = ?', cause)?.account ?? 0;

/** Pays out a reward, once for each cause, and answers whether it did; belongs into the transaction of that. */
export const payOut = (account: number, cause: string, why: string, reward: Reward) =>
  transaction(() => {
    const { integral, balance, coupons = [], cards = [], level, memberDays, chances = {} } = reward;
    const played = games.filter((game) => chances[game]);
    const more = coupons.length || cards.length || played.length;
    if (!(integral || balance || level || memberDays || more)) return false;
    if (row('SELECT 1 FROM mall_rewards WHERE cause = ?', cause)) return false;
    insert('mall_rewards', { cause, account, reward: JSON.stringify(reward) });
    if (integral) mallPoints.change(account, integral, why, cause);
    if (balance) mallMoney.change(account, balance, why, cause);
    for (const coupon of coupons) giveCoupon(account, coupon, 0, cause);
    for (const card of cards) giveCard(account, card, cause);
    if (level) giveLevel(account, level);
    if (memberDays) giveMemberDays(account, memberDays, cause);
    for (const game of played) giveChances(account, game, chances[game]!, cause);
    return true;
  });

/** Takes back what a cause has brought somebody, as far as it is still there. */
export function undoReward(account: number, cause: string) {
  const { integral = 0, balance = 0 } = rewardFor(cause);
  for (const [purse, gift] of [[mallPoints, integral] as const, [mallMoney, balance] as const]) {
    const there = Math.min(gift, purse.balance(account));
    if (there) purse.change(account, -there, '重复赠送扣回', cause);
  }
  run(`UPDATE mall_coupons_taken SET until = '' WHERE cause = ? AND used_for IS NULL`, cause);
  takeCards(cause, ownerOf(cause), 0);
  dropChances(cause);
}

export const causeOf = (order: number) => `order ${order}`;

/** As many of each kind as are left to be given. */
function thereAre(wanted: number[] = [], kinds: (id: number) => { count: number }[]) {
  return wanted.filter((id, at) => {
    const count = kinds(id)[0]?.count ?? 0;
    return count < 0 || wanted.slice(0, at).filter((before) => before === id).length < count;
  });
}

/**
 * What buying some goods brings, as far as there is enough of it. No level: one that was given stays, also when the goods
 * go back. Owners of shops set their prices themselves: coupons and cards come with the mall's goods alone.
 */
export function awardOf(id: number): Omit<Reward, 'level'> {
  const goods = goodsOf(id);
  const { coupons, cards, ...award } = JSON.parse(goods.award) as Omit<Reward, 'level'>;
  if (shopOf(goods.mch).owner) return award;
  return { ...award, coupons: thereAre(coupons, couponKinds), cards: thereAre(cards, cardKinds) };
}

const goodsIn = (lines: LineRow[]) => [...new Set(lines.map(({ goods }) => goods))];

/** What some goods of an order bring once, however many kinds of them there are, comes and goes with them. */
const causeWith = (order: number, goods: number) => `${causeOf(order)} goods ${goods}`;

/** All that an order has brought. */
export const rewardsFor = (order: number) =>
  [causeOf(order), ...goodsIn(linesOf(order)).map((goods) => causeWith(order, goods))].map(rewardFor);

/** What buys the next thing brings nothing: or one could buy it again and again, and gain each time. */
const bringsMore = ({ sign }: LineRow) => !saleOf(sign).brings;

/**
 * The most that a line brings, in cents. In a shop with an owner that and a recharge, for the freight too, stay below the
 * mall's share of the goods: or whoever buys from their own shop gains each time.
 */
function mostFor(
  { paid }: Pick<LineRow, 'paid'>,
  { total, freight }: Pick<OrderRow, 'total' | 'freight'>,
  { owner, transfer_rate }: Shop,
) {
  if (!owner) return Infinity;
  const recharged = paid && (RECHARGE_BRINGS * total) / (total - freight);
  return Math.floor((paid * Math.max(0, transfer_rate - recharged)) / 1000);
}

/** Money and points come for each piece, coupons and cards once; what was given or won brings nothing. */
onOrder('paid', (order) => {
  const { id, account, mch } = order;
  const shop = shopOf(mch);
  const lines = linesOf(id).filter((line) => (line.cost || line.integral) && bringsMore(line));
  const all = lines.map((line) => {
    const { integral = 0, balance = 0 } = awardOf(line.goods);
    const most = mostFor(line, order, shop);
    // A point is worth a cent.
    const gift_points = Math.min(integral * line.num, most);
    const gift_balance = Math.min(balance * line.num, most - gift_points);
    run(
      'UPDATE mall_order_lines SET gift_points = ?, gift_balance = ? WHERE id = ?',
      gift_points,
      gift_balance,
      line.id,
    );
    return { gift_points, gift_balance };
  });
  payOut(account, causeOf(id), '购物赠送', {
    integral: sumOf(all, ({ gift_points }) => gift_points),
    balance: sumOf(all, ({ gift_balance }) => gift_balance),
    // Draws are worth what they win, and have no share of the mall's to stay below.
    chances: shop.owner
      ? {}
      : {
          [orderChances.game]: orderChances.for(
            account,
            sumOf(lines, ({ paid }) => paid),
          ),
        },
  });
  for (const goods of goodsIn(lines)) {
    const { coupons, cards } = awardOf(goods);
    payOut(account, causeWith(id, goods), '购物赠送', { coupons, cards });
  }
});

/**
 * Takes back such a part of what some lines of one order have brought, and still hold of it; what came once goes as soon
 * as no more is paid for its goods than it is worth. Answers in cents what is spent of it already: or one buys, spends the
 * gift, and returns the goods. What `cards` were good for is told apart.
 */
export function takeBack(
  { id, account, mch, freight }: OrderRow,
  lines: LineRow[],
  part: number,
  byShop: boolean,
) {
  const [shop, left] = [shopOf(mch), keptLines(id)];
  const total = sumOf(left, ({ paid }) => paid, freight);
  const back = linesOf(id).map(({ id: line, gift_points, gift_balance }) => {
    const share = lines.some((one) => one.id === line) ? part : 0;
    // The freight stays with the shop: with fewer goods to carry it, these bring less.
    const paid = left.find((one) => one.line.id === line)?.paid ?? 0;
    const most = mostFor({ paid }, { total, freight }, shop);
    const keptPoints = Math.min(gift_points - Math.round(gift_points * share), most);
    const keptBalance = Math.min(gift_balance - Math.round(gift_balance * share), most - keptPoints);
    const [points, balance] = [gift_points - keptPoints, gift_balance - keptBalance];
    run(
      'UPDATE mall_order_lines SET gift_points = gift_points - ?, gift_balance = gift_balance - ? WHERE id = ?',
      points,
      balance,
      line,
    );
    return { points, balance };
  });
  const gifts = [
    [mallPoints, sumOf(back, ({ points }) => points)],
    [mallMoney, sumOf(back, ({ balance }) => balance)],
  ] as const;
  const kept = sumKept(id, (line) => (bringsMore(line) ? line.paid : 0));
  takeChances(causeOf(id), orderChances.left(kept));
  const once = goodsIn(lines).map((goods) => {
    const cause = causeWith(id, goods);
    const paid = sumKept(id, (line) => (line.goods === goods ? line.paid + line.points + line.integral : 0));
    return { coupons: takeCoupons(cause, paid), cards: takeCards(cause, ownerOf(cause), paid, byShop) };
  });
  const spent = sumOf(
    [...gifts],
    ([purse, gift]) => {
      const there = Math.min(gift, purse.balance(account));
      if (there) purse.change(account, -there, '退款扣回购物赠送', causeOf(id));
      // A point is worth a cent.
      return gift - there;
    },
    sumOf(once, ({ coupons }) => coupons),
  );
  return { spent, cards: sumOf(once, ({ cards }) => cards) };
}
