import '../../community/neighbourSeeds';
import '../orders/cart';
import './gift';
import { orderClaim } from './giftClaim';
import {
  drawWinners,
  findGift,
  giftOfOrder,
  giveShare,
  hasNoOwner,
  newTake,
  returnShares,
  sharesOf,
} from './giftShares';
import { findGoods, goodsToPick } from '../goods/goods';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { ordersOf } from '../orders/orderPayment';
import { linesOf, type OrderRow } from '../orderRecords';
import { handOver, receiveOrder, sendLines } from '../orders/orderSteps';
import { waybill } from '../orders/parcel';
import { backdateNotices } from '../orders/returned';
import { gifts, type GiftSeed } from '../seeds/gifts';
import type { AccountRow } from '../../base/accountRecords';
import { row, run, table } from '../../base/database';
import { completePayment, type Payment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { settings } from '../../base/settings';
import { withoutNotices } from '../../community/notice';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { courierCompanies } from '@/resources/mall/orders/parcel';

const accountOf = (name: string) => row<AccountRow>('SELECT * FROM accounts WHERE name = ?', name)!;

/** Settles a payment as if it had been made `at` that time; answers its order. */
function payAt(payment: Payment, at: number): OrderRow {
  alipayOrder(payment);
  completePayment(payment, 'alipay');
  run('UPDATE payments SET paid_at = ? WHERE id = ?', at, payment.id);
  const [order] = ordersOf(payment);
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(at), order!.id);
  return order!;
}

/**
 * Claims a share for its owner, by express if they have an address, else for pickup at a store. The delivery is taken
 * as far as `step` says.
 */
function claimAt(user: AccountRow, take: number, at: number, step: string) {
  const isAtHome = row('SELECT 1 FROM mall_addresses WHERE account = ?', user.id);
  const entry = {
    goods_list: [{ user_order_id: take, num: 1 }],
    send_type: isAtHome ? 'express' : 'offline',
  };
  const contact = { name: user.name, mobile: user.phone ?? '13900002468' };
  const { id } = payAt(orderClaim(user, { ...orderFormOf({ list: [entry] }), address: contact }), at);
  if (step === 'paid') return;
  if (!isAtHome) return void handOver(id);
  const lines = linesOf(id).map((line) => line.id);
  const parcel = { express: courierCompanies[0]!, express_no: waybill(), sent: at + DAY / 8, pace: DAY / 12 };
  sendLines(id, lines, parcel);
  if (step === 'received') receiveOrder({ id, is_confirm: 0 });
}

/** Creates a gift with its giver's order and the people who have taken part. */
function add({ from, words, goods, days, whole, people = 0, takes, back, id }: GiftSeed) {
  const at = Date.now() - days * DAY;
  const goods_list = Object.entries(goods).map(([name, num]) => {
    const [found] = findGoods('instr(name, ?) = 1', name);
    const { attr } = goodsToPick(found!);
    return { id: found!.id, goods_attr_id: attr.find(({ stock }) => stock >= num)!.id, num };
  });
  const entry = {
    goods_list,
    type: people ? 'num_open' : 'direct_open',
    open_num: people,
    bless_word: words,
    open_type: whole ? 0 : 1,
  };
  const order = payAt(submit(accountOf(from), orderFormOf({ list: [entry] }), 'gift'), at);
  const number = id ?? giftOfOrder(order.id)!.id;
  // A gift and its shares get a new id one after the other: foreign keys are checked after both.
  run('PRAGMA defer_foreign_keys = ON');
  run('UPDATE mall_gift_shares SET gift = ? WHERE gift = ?', number, giftOfOrder(order.id)!.id);
  run('UPDATE mall_gifts SET id = ?, paid_at = ? WHERE order_id = ?', number, timeChange(at), order.id);
  const gift = findGift(number)!;

  const taken = Object.entries(takes).map(([name, step]) => {
    const user = accountOf(name);
    return { user, step, take: newTake({ gift: gift.id, account: user.id, created_at: timeChange(at) }) };
  });
  if (!people) taken.forEach(({ take }) => giveShare(sharesOf(gift.id).find(hasNoOwner)!, take));
  else if (taken.length === people)
    withoutNotices(() =>
      drawWinners(
        gift,
        taken.map(({ take }) => ({ id: take })),
      ),
    );
  for (const { user, step, take } of taken)
    if (step && step !== 'got') claimAt(user, take, at + DAY / 24, step);
  if (back) returnShares(gift, sharesOf(gift.id).filter(hasNoOwner));
  backdateNotices(order.id, Math.min(Date.now(), at + settings.giftBack));
}

// Deletes the deadlines of the seeds' gifts: they stay as they are until a user acts, also weeks later.
table('', () => {
  const { last } = row<{ last: number }>('SELECT coalesce(max(id), 0) AS last FROM due')!;
  gifts.forEach(add);
  run('DELETE FROM due WHERE id > ?', last);
});
