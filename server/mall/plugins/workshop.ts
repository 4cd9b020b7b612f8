import { answer, Refusal } from '../../base/answer';
import { insert, row, run, table } from '../../base/database';
import { settings } from '../../base/settings';
import { sell } from '../orders/checkout';
import { join } from '../plugins';
import { ALL_DISCOUNTS, type Sold } from '../sale';
import { samplePrize } from '@/resources/mall/plugins/workshop';

/**
 * A made-up sale of the workshop (src/workshop), for trying the checkout page: a user with a prize can buy one piece of
 * any goods at a fixed price. Builds without the workshop don't have this sale.
 */
if (settings.widgets) {
  const sign = 'workshop';
  table(`CREATE TABLE sample_prizes (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, used_for INTEGER REFERENCES mall_orders
  );`);
  /** What each piece costs in cents and points, whatever its usual price is. */
  const price = { cents: 9_90, integral: 100 };
  const PRIZE_GONE = '奖品已使用或不存在';
  /** The unused prize that the order form names; undefined if the user doesn't have it. */
  const prizeOf = ({ entry, user }: Sold) =>
    row<{ id: number }>(
      'SELECT id FROM sample_prizes WHERE id = ? AND account = ? AND used_for IS NULL',
      Number(entry.prize_id),
      user.id,
    );

  join({
    sale: {
      sign,
      // The usual limit of pieces for each buyer doesn't apply.
      replaces: ['most'],
      allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false },
      whyNot(sold) {
        if (!prizeOf(sold)) return PRIZE_GONE;
        if (sold.lines.length > 1 || sold.lines[0]!.num > 1) return '每个奖品只能换一件商品';
      },
      offer: (wanted) => wanted.map(() => ({ ...price })),
      reserve(sold, order) {
        const prize = prizeOf(sold);
        // An order with goods of several shops may have used the prize for another shop's part.
        if (!prize) throw new Refusal(PRIZE_GONE);
        run('UPDATE sample_prizes SET used_for = ? WHERE id = ?', order, prize.id);
      },
      release: (order) => void run('UPDATE sample_prizes SET used_for = NULL WHERE used_for = ?', order),
      // Pages show the points as a second price.
      orderData: () => ({ exchange_count: price.integral, price_name: '积分' }),
      // Opens after the payment.
      page: '/workshop/widgets/widgets',
    },
  });
  sell(sign);

  // Each call gives the user a new prize.
  answer(samplePrize, ({ user }) => ({ prize_id: insert('sample_prizes', { account: user.id }) }));
}
