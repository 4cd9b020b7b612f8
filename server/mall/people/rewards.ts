import { cardKinds, giveCard, takeBackCards } from './card';
import { dropUnusedChances, giveChances, orderChances, reduceChances } from './gameChances';
import { couponKinds, giveCoupon, takeBackCoupons } from './coupon';
import { goodsOf } from '../goods/goods';
import { raiseLevel } from '../member';
import { giveMemberDays } from './vipCardHolders';
import { onOrder } from '../orderEvents';
import { linesOf, pointsTaken, sumOf, type LineRow, type OrderRow } from '../orderRecords';
import { keptLines, sumKept } from '../refundRecords';
import { shopOf, type Shop } from '../goods/shops';
import { saleOf } from '../sale';
import { insert, row, run, table, transaction } from '../../base/database';
import { mallMoney, mallPoints } from '../../base/payments';
import { RECHARGE_BONUS } from '@/resources/mall/people/recharge';
import { games, type Game } from '@/resources/mall/plugins/prizeGames';

/** What a user gets for a purchase, a form or a recharge. */
export interface Reward {
  /** Points. */
  integral?: number;
  /** Money on the balance, in cents. */
  balance?: number;
  /** The ids of kinds of coupons, and of kinds of voucher cards. */
  coupons?: number[];
  cards?: number[];
  /** The user has at least this member level from then on. */
  level?: number;
  /** Days of the paid member card. */
  memberDays?: number;
  /** Chances to play, by game. */
  chances?: Partial<Record<Game, number>>;
}

// The rewards that were paid out. `reward` is a `Reward` as JSON, `cause` what brought it, such as "order 12".
table(`CREATE TABLE mall_rewards (
  cause TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, reward TEXT NOT NULL
);`);

/** The reward that was paid out for a cause, such as "order 12"; empty if there was none. */
export function rewardFor(cause: string): Reward {
  const known = row<{ reward: string }>('SELECT reward FROM mall_rewards WHERE cause = ?', cause);
  return known ? (JSON.parse(known.reward) as Reward) : {};
}

/** The user who got the reward for a cause; 0 if there was none. The user may have given its cards to others since. */
const receiverOf = (cause: string) =>
  row<{ account: number }>('SELECT account FROM mall_rewards WHERE cause = ?', cause)?.account ?? 0;

/**
 * Pays out a reward, once for each cause, and answers whether it did. `why` is the reason that the user reads in the
 * log of points and money. Has to be called within the transaction of its cause.
 */
export const payReward = (account: number, cause: string, why: string, reward: Reward) =>
  transaction(() => {
    const { integral, balance, coupons = [], cards = [], level, memberDays, chances = {} } = reward;
    const gamesWithChances = games.filter((game) => chances[game]);
    const hasNumber = integral || balance || level || memberDays;
    const hasList = coupons.length || cards.length || gamesWithChances.length;
    const isEmpty = !hasNumber && !hasList;
    if (isEmpty) return false;
    if (row('SELECT 1 FROM mall_rewards WHERE cause = ?', cause)) return false;
    insert('mall_rewards', { cause, account, reward: JSON.stringify(reward) });
    if (integral) mallPoints.change(account, integral, why, cause);
    if (balance) mallMoney.change(account, balance, why, cause);
    // 0: the coupons are valid at once, not only after some days.
    for (const coupon of coupons) giveCoupon(account, coupon, 0, cause);
    for (const card of cards) giveCard(account, card, cause);
    if (level) raiseLevel(account, level);
    if (memberDays) giveMemberDays(account, memberDays, cause);
    for (const game of gamesWithChances) giveChances(account, game, chances[game]!, cause);
    return true;
  });

/**
 * Takes back a reward that a user has twice, because two accounts that both had it were merged. Takes only what the
 * user hasn't spent yet. A member level stays: nobody has that twice.
 */
export function undoReward(account: number, cause: string) {
  const { integral = 0, balance = 0 } = rewardFor(cause);
  for (const [purse, gift] of [[mallPoints, integral] as const, [mallMoney, balance] as const]) {
    const available = Math.min(gift, purse.balance(account));
    if (available) purse.change(account, -available, '重复赠送扣回', cause);
  }
  // An empty `until` makes the coupons invalid.
  run(`UPDATE mall_coupons_taken SET until = '' WHERE cause = ? AND used_for IS NULL`, cause);
  // 0: as if the whole purchase was refunded. Then all its cards are taken back.
  takeBackCards(cause, receiverOf(cause), 0);
  dropUnusedChances(cause);
}

export const causeOf = (order: number) => `order ${order}`;

/**
 * Leaves out kinds of coupons or cards of which none are left. An id can be in `wanted` several times: once for each
 * piece. `findKind` answers the kind with the number left (`count`; -1: no limit).
 */
function stillAvailable(wanted: number[] = [], findKind: (id: number) => { count: number }[]) {
  return wanted.filter((id, index) => {
    const count = findKind(id)[0]?.count ?? 0;
    const sameBefore = wanted.slice(0, index).filter((before) => before === id).length;
    return count < 0 || sameBefore < count;
  });
}

/**
 * The reward for buying some goods, as far as there are coupons and cards left. It has no member level, as that
 * couldn't be taken back after a refund. Goods of shops with an owner bring no coupons or cards: owners set their
 * prices themselves.
 */
export function awardOf(id: number): Omit<Reward, 'level'> {
  const goods = goodsOf(id);
  const { coupons, cards, ...award } = JSON.parse(goods.award) as Omit<Reward, 'level'>;
  if (shopOf(goods.mch).owner) return award;
  return { ...award, coupons: stillAvailable(coupons, couponKinds), cards: stillAvailable(cards, cardKinds) };
}

const goodsIn = (lines: LineRow[]) => [...new Set(lines.map(({ goods }) => goods))];

/** The cause of the coupons and cards that some goods bring. They come once per order, for any number of pieces. */
const causeWith = (order: number, goods: number) => `${causeOf(order)} goods ${goods}`;
/** The causes of the rewards that came once with each of the goods in some lines. */
export const goodsCausesOf = (order: number, lines: LineRow[]) =>
  goodsIn(lines).map((goods) => causeWith(order, goods));

/** All rewards that an order has brought. */
export const rewardsFor = (order: number) =>
  [causeOf(order), ...goodsCausesOf(order, linesOf(order))].map(rewardFor);

/**
 * Whether a line brings all rewards: then its sale sets no `rewards` of its own. For example, gift cards bring none, as
 * they can pay for other orders: a user could buy them again and again, and gain each time.
 */
const isRewarded = ({ sign }: LineRow) => !saleOf(sign).rewards;

/**
 * The largest reward for a line, in cents; only shops with an owner have a limit. The mall keeps a share of their
 * sales, and pays the rewards. If a reward were higher than that share, owners would gain by buying from their own
 * shop.
 *
 * The limit is always lowered by the highest bonus for a recharge (`RECHARGE_BONUS`, in thousandths), as if the buyer
 * had paid the whole order from the balance. That includes the freight, on which the mall keeps nothing.
 */
function maxRewardFor(
  { paid }: Pick<LineRow, 'paid'>,
  { total, freight }: Pick<OrderRow, 'total' | 'freight'>,
  { owner, transfer_rate }: Shop,
) {
  if (!owner) return Infinity;
  // The bonus for the recharge, in thousandths of the price of the goods. `transfer_rate`, the mall's share, has the
  // same unit. If nothing was paid, there is nothing to divide by.
  const bonusRate = paid && (RECHARGE_BONUS * total) / (total - freight);
  return Math.floor((paid * Math.max(0, transfer_rate - bonusRate)) / 1000);
}

/** Pays out the rewards of an order: money and points for each piece, coupons and cards once. */
onOrder('paid', (order) => {
  const { id, account, mch } = order;
  const shop = shopOf(mch);
  // Goods that cost neither money nor points, such as prizes, bring no rewards.
  const lines = linesOf(id).filter((line) => (line.cost || line.integral) && isRewarded(line));
  const gifts = lines.map((line) => {
    const { integral = 0, balance = 0 } = awardOf(line.goods);
    const maxReward = maxRewardFor(line, order, shop);
    // A point of the mall is worth a cent.
    const gift_points = Math.min(integral * line.num, maxReward);
    const gift_balance = Math.min(balance * line.num, maxReward - gift_points);
    run(
      'UPDATE mall_order_lines SET gift_points = ?, gift_balance = ? WHERE id = ?',
      gift_points,
      gift_balance,
      line.id,
    );
    return { gift_points, gift_balance };
  });
  payReward(account, causeOf(id), '购物赠送', {
    integral: sumOf(gifts, ({ gift_points }) => gift_points),
    balance: sumOf(gifts, ({ gift_balance }) => gift_balance),
    // Chances can't be limited to the mall's share, so goods of shops with an owner bring none.
    chances: shop.owner
      ? {}
      : {
          [orderChances.game]: orderChances.earnedBy(
            account,
            sumOf(lines, ({ paid }) => paid),
          ),
        },
  });
  for (const goods of goodsIn(lines)) {
    const { coupons, cards } = awardOf(goods);
    payReward(account, causeWith(id, goods), '购物赠送', { coupons, cards });
  }
});

/**
 * Takes back rewards when some `lines` of an order are refunded:
 *
 * - money and points in proportion to `part`, the share of these lines that is refunded (1: all),
 * - coupons and cards once they are worth at least as much as what is still paid for their goods.
 *
 * Answers what the user has already spent of these rewards, in cents: `cards` for uses of voucher cards, `spent` for
 * all else. The caller deducts both from the refund: else users could buy, spend the reward and return the goods. Only
 * `cards` can also be deducted from the order's next refund, if this one is too small.
 * `byShop`: the shop refunds by itself, and the user isn't charged for cards that they have given to others.
 */
export function takeBackRewards(
  { id, account, mch, freight }: OrderRow,
  lines: LineRow[],
  part: number,
  byShop: boolean,
) {
  const [shop, notRefunded] = [shopOf(mch), keptLines(id)];
  const total = freight + sumOf(notRefunded, ({ paid }) => paid);
  const takenBack = linesOf(id).map(({ id: line, gift_points, gift_balance }) => {
    const refundedShare = lines.some((one) => one.id === line) ? part : 0;
    // The shop keeps the freight. With fewer goods paid, the largest possible reward of each is lower.
    const paid = notRefunded.find((one) => one.line.id === line)?.paid ?? 0;
    const maxReward = maxRewardFor({ paid }, { total, freight }, shop);
    const keptPoints = Math.min(gift_points - Math.round(gift_points * refundedShare), maxReward);
    const keptBalance = Math.min(
      gift_balance - Math.round(gift_balance * refundedShare),
      maxReward - keptPoints,
    );
    const [points, balance] = [gift_points - keptPoints, gift_balance - keptBalance];
    run(
      'UPDATE mall_order_lines SET gift_points = gift_points - ?, gift_balance = gift_balance - ? WHERE id = ?',
      points,
      balance,
      line,
    );
    return { points, balance };
  });
  const amountsTakenBack = [
    [mallPoints, sumOf(takenBack, ({ points }) => points)],
    [mallMoney, sumOf(takenBack, ({ balance }) => balance)],
  ] as const;
  const paidForRewarded = sumKept(id, (line) => (isRewarded(line) ? line.paid : 0));
  // The user keeps as many chances in prize games as the remaining goods bring.
  reduceChances(causeOf(id), orderChances.keptFor(paidForRewarded));
  // Takes back the coupons and cards that came once with each of the goods. Both functions answer the cents that the
  // user owes for those already used.
  const onceRewards = goodsIn(lines).map((goods) => {
    const cause = causeWith(id, goods);
    const paid = sumKept(id, (line) => (line.goods === goods ? line.paid + pointsTaken(line) : 0));
    return {
      coupons: takeBackCoupons(cause, paid),
      cards: takeBackCards(cause, receiverOf(cause), paid, byShop),
    };
  });
  const spentMoneyAndPoints = sumOf([...amountsTakenBack], ([purse, amount]) => {
    const available = Math.min(amount, purse.balance(account));
    if (available) purse.change(account, -available, '退款扣回购物赠送', causeOf(id));
    // A point is worth a cent.
    return amount - available;
  });
  const spentCoupons = sumOf(onceRewards, ({ coupons }) => coupons);
  return { spent: spentMoneyAndPoints + spentCoupons, cards: sumOf(onceRewards, ({ cards }) => cards) };
}
