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
import { newWaybillNumber } from '../orders/parcel';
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

/** Demo data: creates the gifts of `seeds/gifts.ts`, with their orders, receivers and deliveries. */

const accountOf = (name: string) => row<AccountRow>('SELECT * FROM accounts WHERE name = ?', name)!;

/** Pays a demo order by Alipay, as if at the time `at`; answers the order. */
function payAt(payment: Payment, at: number): OrderRow {
  // Stores the bill at the simulated Alipay: refunds need it.
  alipayOrder(payment);
  completePayment(payment, 'alipay');
  run('UPDATE payments SET paid_at = ? WHERE id = ?', at, payment.id);
  const [order] = ordersOf(payment);
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', timeChange(at), order!.id);
  return order!;
}

/**
 * Has a receiver order the delivery of their share: by express if they have an address, else for pickup at a store.
 * `takeId` is the id of their part in the gift, a `TakeRow` of giftShares.ts. `step` is how far the delivery is:
 * 'paid', 'sent' or 'received'.
 */
function claimAt(user: AccountRow, takeId: number, at: number, step: string) {
  const hasAddress = row('SELECT 1 FROM mall_addresses WHERE account = ?', user.id);
  const shopForm = {
    goods_list: [{ user_order_id: takeId, num: 1 }],
    send_type: hasAddress ? 'express' : 'offline',
  };
  // Simulated neighbours have no phone number of their own.
  const contact = { name: user.name, mobile: user.phone ?? '13900002468' };
  const { id } = payAt(orderClaim(user, { ...orderFormOf({ list: [shopForm] }), address: contact }), at);
  if (step === 'paid') return;
  // What is picked up at a store is sent and received in one step.
  if (!hasAddress) return void handOver(id);
  const lines = linesOf(id).map((line) => line.id);
  // `pace` is how long the first part of the parcel's journey takes.
  const parcel = {
    express: courierCompanies[0]!,
    express_no: newWaybillNumber(),
    sent: at + DAY / 8,
    pace: DAY / 12,
  };
  sendLines(id, lines, parcel);
  // `is_confirm` 0: the order isn't received yet.
  if (step === 'received') receiveOrder({ id, is_confirm: 0 });
}

/**
 * Creates a gift with its giver's order and the users who have taken part. In a draw, the winners are drawn once
 * `people` users take part. `steps` tells for each participant, by name, how far they have come with their share:
 * 'got', 'paid', 'sent' or 'received'. It is empty for users who have only taken part in a draw.
 */
function addGift(seed: GiftSeed) {
  const { from: giver, words, goods, days, whole, people = 0, participants: steps, id } = seed;
  const paidAt = Date.now() - days * DAY;
  const isDraw = people > 0;
  const goods_list = Object.entries(goods).map(([name, num]) => {
    const [found] = findGoods('instr(name, ?) = 1', name);
    const { attr } = goodsToPick(found!);
    return { id: found!.id, goods_attr_id: attr.find(({ stock }) => stock >= num)!.id, num };
  });
  const shopForm = {
    goods_list,
    type: isDraw ? 'num_open' : 'direct_open',
    open_num: people,
    bless_word: words,
    // 0: one user gets everything. 1: each user gets one piece.
    open_type: whole ? 0 : 1,
  };
  const order = payAt(submit(accountOf(giver), orderFormOf({ list: [shopForm] }), 'gift'), paidAt);
  const randomId = giftOfOrder(order.id)!.id;
  const giftId = id ?? randomId;
  // Some seeds have a fixed id, so that an example's address can open the gift. The shares and their gift change to it
  // one after the other, so the database may only check the foreign keys at the end.
  run('PRAGMA defer_foreign_keys = ON');
  run('UPDATE mall_gift_shares SET gift = ? WHERE gift = ?', giftId, randomId);
  run('UPDATE mall_gifts SET id = ?, paid_at = ? WHERE order_id = ?', giftId, timeChange(paidAt), order.id);
  const gift = findGift(giftId)!;

  const participants = Object.entries(steps).map(([name, step]) => {
    const user = accountOf(name);
    const takeId = newTake({ gift: gift.id, account: user.id, created_at: timeChange(paidAt) });
    return { user, step, takeId };
  });
  if (!isDraw) participants.forEach(({ takeId }) => giveShare(sharesOf(gift.id).find(hasNoOwner)!, takeId));
  // The draw takes place once enough people have joined. `drawWinners` gives the shares to the first participants: the
  // seed names the winners first.
  else if (participants.length === people)
    withoutNotices(() =>
      drawWinners(
        gift,
        participants.map(({ takeId }) => ({ id: takeId })),
      ),
    );
  // 'got': the user hasn't ordered the delivery yet.
  for (const { user, step, takeId } of participants)
    if (step && step !== 'got') claimAt(user, takeId, paidAt + DAY / 24, step);
  // The giver got the money for the remaining shares back. Without `back`, users can still take these shares.
  if (seed.back) returnShares(gift, sharesOf(gift.id).filter(hasNoOwner));
  // The giver is notified of returned shares when the time for taking them is over.
  backdateNotices(order.id, Math.min(Date.now(), paidAt + settings.giftBack));
}

// Adds all gifts, and then deletes the jobs (`due`) that these have scheduled for their deadlines. So the gifts stay as
// they are until a user acts, also weeks later.
table('', () => {
  const { last: lastJob } = row<{ last: number }>('SELECT coalesce(max(id), 0) AS last FROM due')!;
  gifts.forEach(addGift);
  run('DELETE FROM due WHERE id > ?', lastJob);
});
