import '../orders/cart';
import './lottery';
import {
  drawWinners,
  addEntry,
  entryIn,
  midnight,
  neighboursEnter,
  createNextDraw,
  prizeAt,
  states,
} from './lotteryDraws';
import { takePieces } from '../goods/stock';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { ordersOf } from '../orders/orderPayment';
import { handOver } from '../orders/orderSteps';
import { PAST_DRAWS, series, wonBefore } from '../seeds/lottery';
import { accountByPhone, demo } from '../../base/accountRecords';
import { insert, row, run, table } from '../../base/database';
import { completePayment } from '../../base/payments';
import { withoutNotices } from '../../community/notice';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** Demo data: creates past draws, in some of which the demo resident has won, and begins the current ones. */

/**
 * Creates the draw of the day `daysAgo` days ago, which the demo resident has won or lost; answers its id. There are
 * two prizes: to win, the resident and one neighbour are the only participants while the winners are drawn. To lose,
 * the resident enters after the winners were drawn.
 */
function addPastDraw(daysAgo: number, wins: boolean) {
  const resident = accountByPhone(demo.resident)!.id;
  const [dailySeries] = series;
  const { points, stock } = dailySeries!;
  // The number of the draw in its series, from 0. `days` is the length of its draws, which identifies the series.
  const place = PAST_DRAWS - daysAgo;
  // The kind of goods to win.
  const attr = prizeAt({ days: 1, place });
  const { goods } = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', attr)!;
  takePieces(attr, stock);
  // The draw has run for that whole day: `midnight(…, 0)` is when a day begins, `midnight(…, 1)` when it ends.
  const starts = midnight(Date.now() - daysAgo * DAY, 0);
  const id = insert('lotteries', {
    goods,
    attr,
    stock,
    points,
    starts,
    ends: midnight(starts, 1),
    state: states.runs,
    days: 1,
    place,
  });
  if (wins) {
    addEntry(id, resident);
    addEntry(id, neighbour());
    withoutNotices(() => drawWinners(id));
    neighboursEnter({ id, days: 1, place });
  } else {
    neighboursEnter({ id, days: 1, place });
    withoutNotices(() => drawWinners(id));
    addEntry(id, resident);
  }
  return id;
}
/** The id of the other winner. */
const neighbour = () => row<{ id: number }>('SELECT id FROM accounts WHERE name = ?', '周桂兰')!.id;

/** Orders what the demo resident has won in a draw, and hands it over at the store. */
function pickUpPrize(lottery: number, orderedAt: number) {
  const user = accountByPhone(demo.resident)!;
  const { id, attr } = entryIn(lottery, user.id)!;
  const { goods } = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', attr)!;
  const goods_list = [{ id: goods, goods_attr_id: attr, num: 1 }];
  const shopForm = { mch_id: 0, lottery_log_id: id, send_type: 'offline', goods_list };
  const form = { list: [shopForm], name: user.name, mobile: user.phone };
  const payment = submit(user, orderFormOf(form), 'lottery');
  completePayment(payment, 'balance');
  const [order] = ordersOf(payment);
  handOver(order!.id);
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(orderedAt), order!.id);
}

table('', () => {
  // `wonBefore` tells how many days ago the resident has won. Only the prize of one draw, `ordered`, was picked up.
  for (let daysAgo = PAST_DRAWS; daysAgo > 0; daysAgo--) {
    const id = addPastDraw(daysAgo, Object.values(wonBefore).includes(daysAgo));
    if (daysAgo === wonBefore.ordered) pickUpPrize(id, Date.now() - (daysAgo - 1) * DAY);
  }
  // The first running draw of each series. `place` is that of the draw before: only the daily series has past ones.
  for (const { days } of series)
    createNextDraw({ days, place: days === 1 ? PAST_DRAWS - 1 : -1 }, Date.now());
});
