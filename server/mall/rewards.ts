import { giveCard } from './card';
import { giveCoupon, takeCoupons } from './coupon';
import { goodsOf } from './goods';
import { giveLevel } from './member';
import { onOrder } from './orderEvents';
import { linesOf, sumOf, type LineRow, type OrderRow } from './orderRecords';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { mallMoney, mallPoints } from '../base/payments';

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
}

table(`CREATE TABLE mall_rewards (
  cause TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, reward TEXT NOT NULL
);`);

/** What somebody has got for a cause, such as "order 12"; nothing where there was no reward. */
export function rewardFor(cause: string): Reward {
  const known = row<{ reward: string }>('SELECT reward FROM mall_rewards WHERE cause = ?', cause);
  return known ? (JSON.parse(known.reward) as Reward) : {};
}

/** Pays out a reward, once for each cause, and answers whether it did; belongs into the transaction of that. */
export const payOut = (account: number, cause: string, why: string, reward: Reward) =>
  transaction(() => {
    const { integral, balance, coupons = [], cards = [], level } = reward;
    if (!(integral || balance || coupons.length || cards.length || level)) return false;
    if (row('SELECT 1 FROM mall_rewards WHERE cause = ?', cause)) return false;
    insert('mall_rewards', { cause, account, reward: JSON.stringify(reward) });
    if (integral) mallPoints.change(account, integral, why, cause);
    if (balance) mallMoney.change(account, balance, why, cause);
    for (const coupon of coupons) giveCoupon(account, coupon, 0, cause);
    for (const card of cards) giveCard(account, card, cause);
    if (level) giveLevel(account, level);
    return true;
  });

export const causeOf = (order: number) => `order ${order}`;

/** What buying some goods brings, for each piece; a coupon comes once, however many kinds of them there are. */
onOrder('paid', ({ id, account }) => {
  const all = linesOf(id).map(({ id: line, goods, num }) => {
    const { integral = 0, balance = 0, coupons = [] } = JSON.parse(goodsOf(goods).award) as Reward;
    const gift = { gift_points: integral * num, gift_balance: balance * num };
    run(
      'UPDATE mall_order_lines SET gift_points = ?, gift_balance = ? WHERE id = ?',
      ...[gift.gift_points, gift.gift_balance, line],
    );
    return { ...gift, goods, coupons };
  });
  payOut(account, causeOf(id), '购物赠送', {
    integral: sumOf(all, ({ gift_points }) => gift_points),
    balance: sumOf(all, ({ gift_balance }) => gift_balance),
    coupons: [...new Map(all.map(({ goods, coupons }) => [goods, coupons])).values()].flat(),
  });
});

/**
 * Takes back such a part of what some lines of one order have brought. Answers in cents what is spent of it already: or
 * one buys, spends the gift, and returns the goods.
 */
export function takeBack({ id, account }: OrderRow, lines: LineRow[], part = 1) {
  const gifts = [
    [mallPoints, sumOf(lines, ({ gift_points }) => Math.round(gift_points * part))],
    [mallMoney, sumOf(lines, ({ gift_balance }) => Math.round(gift_balance * part))],
  ] as const;
  const coupons = part < 1 ? [] : couponsGone(id, lines);
  const used = coupons.length ? takeCoupons(causeOf(id), coupons) : 0;
  return sumOf(
    [...gifts],
    ([purse, gift]) => {
      const there = Math.min(gift, purse.balance(account));
      if (there) purse.change(account, -there, '退款扣回购物赠送', causeOf(id));
      // A point is worth a cent.
      return gift - there;
    },
    used,
  );
}

/** The coupons that came with goods of which nothing is left now. */
function couponsGone(order: number, lines: LineRow[]) {
  const back = rows<{ line: number }>(
    'SELECT line FROM mall_refunds WHERE order_id = ? AND is_refund = 1 AND refunded = price',
    order,
  ).map(({ line }) => line);
  const gone = [...back, ...lines.map(({ id }) => id)];
  const kept = linesOf(order).flatMap(({ id, goods }) => (gone.includes(id) ? [] : goods));
  return lines
    .filter(({ goods }) => !kept.includes(goods))
    .flatMap(({ goods }) => (JSON.parse(goodsOf(goods).award) as Reward).coupons ?? []);
}
