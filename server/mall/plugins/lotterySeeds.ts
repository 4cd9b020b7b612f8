import '../orders/cart';
import './lottery';
import {
  drawWinners,
  enter,
  entryIn,
  midnight,
  neighboursEnter,
  planNext,
  prizeAt,
  states,
} from './lotteryDraws';
import { putAside } from '../goods/stock';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { ordersOf } from '../orders/orderPayment';
import { handOver } from '../orders/orderSteps';
import { PAST, series, wonBefore } from '../seeds/lottery';
import { accountByPhone, demo } from '../../base/accountRecords';
import { insert, row, run, table } from '../../base/database';
import { settle } from '../../base/payments';
import { untold } from '../../community/notice';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** A daily draw that was over before the first start. Who enters late has lost, and who is alone with one neighbour has won. */
function endedBefore(days: number, wins: boolean) {
  const resident = accountByPhone(demo.resident)!.id;
  const { points, stock } = series[0]!;
  const place = PAST - days;
  const attr = prizeAt({ days: 1, place });
  const { goods } = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', attr)!;
  putAside(attr, stock);
  const starts = midnight(Date.now() - days * DAY, 0);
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
    enter(id, resident);
    enter(id, neighbour());
    untold(() => drawWinners(id));
  }
  neighboursEnter({ id, days: 1, place });
  if (wins) return id;
  untold(() => drawWinners(id));
  enter(id, resident);
  return id;
}
const neighbour = () => row<{ id: number }>('SELECT id FROM accounts WHERE name = ?', '周桂兰')!.id;

/** The demo resident has fetched what they have won. */
function fetched(lottery: number, at: number) {
  const user = accountByPhone(demo.resident)!;
  const { id, attr } = entryIn(lottery, user.id)!;
  const { goods } = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', attr)!;
  const entry = { mch_id: 0, lottery_log_id: id, send_type: 'offline' };
  const goods_list = [{ id: goods, goods_attr_id: attr, num: 1 }];
  const form = { list: [{ ...entry, goods_list }], name: user.name, mobile: user.phone };
  const payment = submit(user, orderFormOf(form), 'lottery');
  settle(payment, 'balance');
  const [order] = ordersOf(payment);
  handOver(order!.id);
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(at), order!.id);
}

table('', () => {
  for (let days = PAST; days > 0; days--) {
    const id = endedBefore(days, Object.values(wonBefore).includes(days));
    if (days === wonBefore.ordered) fetched(id, Date.now() - (days - 1) * DAY);
  }
  for (const { days } of series) planNext({ days, place: days === 1 ? PAST - 1 : -1 }, Date.now());
});
