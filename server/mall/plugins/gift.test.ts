/*
 * Plays out whole gifts through the mall's requests: a giver orders and pays, friends join and
 * claim their shares with delivery orders of their own, and what isn't taken in time is refunded.
 * `send` comes first, as a gift can't be joined before its payment. `join` then answers the id of
 * a user's part, which `claim`, `passOnGift` and `wonGift` take to find the share. `sleep` moves
 * the clock past the deadlines, and the results are read from the answers, the buyers' belongings
 * and the database. That database is opened once for all tests, while the three buyers are new in
 * each one.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './gift';
import './giftClaim';
import { findOrder, linesOf } from '../orderRecords';
import { join as joinMall } from '../plugins';
import '../orders/recentPurchases';
import { requestCancellation, acceptCancellation, closeOrder } from '../orders/orderSteps';
import { referrerOf } from '../people/referral';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  ours,
  stock,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { accountByPhone, mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, rows, run } from '../../base/database';
import { paymentOf, completePayment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { settings } from '../../base/settings';
import { timeChange, timeOf } from '@/resources/base/format';
import { DAY, MINUTE } from '@/resources/base/time';
import { recentPurchases, type RecentPurchase } from '@/resources/mall/goods/goods';
import { payData } from '@/resources/mall/orders/checkout';
import { confirmOrder, orderList } from '@/resources/mall/orders/order';
import {
  cancelGift,
  claimGift,
  claimPreview,
  claimText,
  giftConfig,
  giftGoods,
  giftPayment,
  joinedGift,
  joinedGifts,
  joinGift,
  sentGift,
  sentGifts,
  sharedGift,
  passOnGift,
  wonGift,
  wonGifts,
  type GiftChoice,
  type SharedGift,
  type TakenGift,
} from '@/resources/mall/plugins/gift';
import { requestCancel } from '@/resources/mall/orders/refund';

let giver: MallBuyer, ann: MallBuyer, ben: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  // The database outlives a single test, so the rows of `due` from the test before would still be
  // there.
  run('DELETE FROM due');
  fillShelves();
  [giver, ann, ben] = [await newBuyer(), await newBuyer(), await newBuyer()];
});
// A clock that one test has moved must not carry over into the next one.
afterEach(() => void vi.useRealTimers());

/**
 * First come, first served, with one piece for each user. Tests that want a single share with all
 * pieces set `open_type` to 0.
 */
const direct: GiftChoice = { type: 'direct_open', open_type: 1 };
/**
 * The winners are drawn as soon as `open_num` people have joined.
 */
const drawFor = (open_num: number, open_type: 0 | 1 = 1): GiftChoice => ({
  type: 'num_open',
  open_num,
  open_type,
});
/**
 * `time` is counted from the moment of the call, so a test that has already slept gets a draw
 * relative to its moved clock. A negative value gives a time in the past.
 */
const drawAt = (time: number): GiftChoice => ({
  type: 'time_open',
  open_time: timeChange(Date.now() + time),
  open_type: 1,
});

/** Orders a gift, and answers the ticket for its payment. */
const orderGift = async (
  choice: object,
  { kind = ours, num = 3, ...more }: { kind?: Kind; num?: number } = {},
) => giver.submit([giver.shop(kind, num, { ...choice, ...more })], {}, 'gift');
/** Orders a gift and pays for it; answers its id. */
async function send(choice: object, how?: Parameters<typeof orderGift>[1]): Promise<number> {
  // The checkout's ticket is exchanged for the payment and the gift's id. The gift gets its
  // `paid_at` only by the payment in the next step, and `linkedGift` refuses to open it without
  // that.
  const { id, gift_id } = await giver.askMall(giftPayment, await orderGift(choice, how));
  await giver.pay(id);
  return gift_id;
}
/**
 * Without `turn_no` the user joins the gift itself, with it they accept a share that its owner
 * passes on. The answer has the id of their part, 0 if nothing is left, or is the text of a
 * refusal.
 */
const join = (who: MallBuyer, gift_id: number, turn_no = '') => who.askMall(joinGift, { gift_id, turn_no });
const see = (who: MallBuyer, gift_id: number, turn_no = ''): Promise<SharedGift> =>
  who.askMall(sharedGift, { gift_id, turn_no });
/**
 * The form names one piece of `ours`, even if the share has other goods or more pieces. That is
 * enough, because a claim orders what the share contains; only `user_order_id` decides which share
 * it is.
 */
const claimForm = (who: MallBuyer, user_order_id: number, more: object = {}) => {
  const entry = who.shop(ours, 1, { send_type: 'express', ...more });
  const goods_list = entry.goods_list.map((line) => ({ ...line, user_order_id, form_data: null }));
  const list = [{ ...entry, distance: 0 as const, goods_list }];
  return { form_data: { address_id: 0, address: {}, list } };
};
/** Claims a share and pays the freight; answers the order, or the refusal. */
async function claim(who: MallBuyer, user_order_id: number, more?: object) {
  const told = await who.askMall(claimGift, claimForm(who, user_order_id, more));
  // A refusal arrives as plain text instead of a ticket, and there is no freight to pay then.
  if (typeof told === 'string') return told;
  await who.pay((await who.askMall(payData, told)).id);
  return who.last();
}
/**
 * Confirms the user's latest order, so it has to follow the claim before that user orders anything
 * else.
 */
const receive = async (who: MallBuyer) => {
  officeWorks();
  await who.askMall(confirmOrder, { id: who.last() });
};
/**
 * One status for each gift on the first page, the latest part first: a user who lost a draw and
 * then accepted the share from its winner has two.
 */
const stateOf = async (who: MallBuyer) => {
  const { list } = (await who.askMall(joinedGifts, { page: 1 })) as { list: TakenGift[] };
  return list.map(({ status }) => status);
};
const nameOf = ({ phone }: MallBuyer) => accountByPhone(phone)!.name;
const orderOf = (gift: number) =>
  findOrder(row<{ order_id: number }>('SELECT order_id FROM mall_gifts WHERE id = ?', gift)!.order_id)!;
/** What the giver has paid for a gift in the end, without refunds. */
const paidFor = (gift: number) => {
  const lines = linesOf(orderOf(gift).id);
  return lines.reduce((sum, { paid, gone_paid }) => sum + paid - gone_paid, 0);
};

test.each(['balance', 'alipay'] as const)(
  'paid by %s: shares that weren’t taken or claimed are paid back once, even if the server was off',
  async (road) => {
    const before = giver.has();
    const paying = { use_integral: 1, user_coupon_id: giver.coupon };
    const told = await orderGift(direct, paying as object);
    const { id, gift_id } = await giver.askMall(giftPayment, told);
    // The payment is completed directly instead of by `giver.pay`, so that the test can choose the
    // way of paying.
    alipayOrder(paymentOf(id)!);
    completePayment(paymentOf(id)!, road);
    const { total, integral } = orderOf(gift_id);
    expect(left(ours)).toBe(0);

    const { id: annsShare } = await join(ann, gift_id);
    // Ben takes a share but doesn't claim it, and nobody takes the third. So two of the three
    // pieces must go back, one for each reason.
    await join(ben, gift_id);
    await claim(ann, annsShare);
    sleep(settings.giftBack + 1);
    const refunds = rows<{ cents: number }>('SELECT cents FROM refunds WHERE payment = ?', id);
    const back = refunds.reduce((sum, { cents }) => sum + cents, 0);
    // Amounts are whole cents, so a third can't always be exact: of 100 cents the giver keeps 33
    // or 34, and both are less than 1 away from 33.33.
    expect(Math.abs(total - back - total / 3)).toBeLessThan(1);
    expect(paidFor(gift_id)).toBe(total - back);
    expect(Math.abs(giver.has().points - (before.points - integral / 3))).toBeLessThan(1);
    // Refunds go back the way the money came. With Alipay the balance stays untouched throughout;
    // with the balance it ends up lower by the price of Ann's piece alone.
    expect(giver.has().money).toBe(road === 'balance' ? before.money - (total - back) : before.money);
    const { refunded } = row<{ refunded: number }>(
      'SELECT refunded FROM bills WHERE no = ?',
      paymentOf(id)!.no,
    )!;
    expect(refunded).toBe(road === 'alipay' ? back : 0);
    expect([left(ours), await stateOf(ben)]).toEqual([2, ['已退回']]);

    // Once the only claimed piece is received, the giver's order is finished. The coupon stays used.
    expect(orderOf(gift_id)).toMatchObject({ is_send: 0, is_confirm: 0, is_sale: 0 });
    await receive(ann);
    expect(orderOf(gift_id)).toMatchObject({ is_send: 0, is_confirm: 0, is_sale: 1, cancel_status: 0 });
    expect((await giver.askMall(orderList, { status: 4, page: 1 })).list).toHaveLength(1);
    // A second period passes after the refund. Stock, money and coupons must stay as they were, or
    // the same pieces would have been paid back twice.
    sleep(settings.giftBack);
    expect([left(ours), paidFor(gift_id), giver.has().coupons]).toEqual([
      2,
      total - back,
      before.coupons - 1,
    ]);
  },
);

test.each([0, 1, 2, 3])(
  'of three pieces with odd prices %i are claimed, and the others are paid back to the cent',
  async (claims) => {
    // 10001 cents: together with the discounts this gives amounts that can't be divided evenly
    // among the pieces.
    const basket = stock('年货礼篮', 100_01);
    // A reward for the purchase would change the points and the balance that are compared below.
    run(`UPDATE mall_goods SET award = '{}' WHERE id = ?`, basket.goods);
    const before = giver.has();
    const paying = { ...direct, use_integral: 1, user_coupon_id: giver.coupon };
    const entry = giver.shop(ours, 2, paying);
    // The basket goes into the same entry, so that one order has two lines: two pieces of `ours`
    // and one basket, which makes three shares.
    entry.goods_list.push(giver.shop(basket, 1).goods_list[0]!);
    const told = await giver.askMall(giftPayment, await giver.submit([entry], {}, 'gift'));
    await giver.pay(told.id);
    const { total, integral } = orderOf(told.gift_id);
    for (const one of [ann, ben, await newBuyer()].slice(0, claims))
      await claim(one, (await join(one, told.gift_id)).id);
    sleep(settings.giftBack);
    const now = giver.has();
    const lines = linesOf(orderOf(told.gift_id).id);
    // What the giver should have paid for the pieces that are still given away, before rounding.
    // If a line of two pieces cost 101 cents and one piece is gone, that is 101 * 1 / 2 = 50.5, so
    // 50 and 51 both pass.
    const share = (of: 'paid' | 'points') =>
      lines.reduce((sum, line) => sum + (line[of] * (line.num - line.gone)) / line.num, 0);
    expect(Math.abs(before.money - now.money - share('paid'))).toBeLessThan(1);
    expect(Math.abs(before.points - now.points - share('points'))).toBeLessThan(1);
    expect(before.money - now.money).toBe(paidFor(told.gift_id));
    // Both goods start with three pieces, and the gift takes three of the six. With one claim two
    // come back, which makes 3 + 2 = 5. The coupon returns only if nothing at all was claimed.
    expect([left(ours) + left(basket), now.coupons - before.coupons]).toEqual([6 - claims, claims ? -1 : 0]);
    // With nothing returned there is no tolerance: the amounts must be exactly those of the order.
    if (claims === 3)
      expect([before.money - now.money, before.points - now.points]).toEqual([total, integral]);
    if (!claims) expect(now).toEqual({ ...before, orders: 1 });
    // One notice names all pieces that are returned together, and the order has a remark about them.
    const pieces = 3 - claims;
    const sum = ((total - paidFor(told.gift_id)) / 100).toFixed(2);
    expect(giver.heard()).toEqual(
      pieces ? [expect.stringMatching(`有${pieces}件没有人领取，${sum}元和\\d+积分已退回`)] : [],
    );
    expect((await giver.detail()).cancel_data!.merchant_remark).toBe(
      pieces ? `有${pieces}件没有人领取，款项已退回` : '',
    );
  },
);

test('a gift that is returned completely gives back points and coupon, and takes back the rewards of the purchase', async () => {
  run(
    'UPDATE mall_goods SET award = ? WHERE id = ?',
    JSON.stringify({ integral: 10, balance: 1_00 }),
    ours.goods,
  );
  // The coupon expires before the gift is returned.
  run('UPDATE mall_coupons_taken SET until = ? WHERE id = ?', timeChange(Date.now() + DAY), giver.coupon);
  const before = giver.has();
  await send({ ...direct, open_type: 0 }, { use_integral: 1, user_coupon_id: giver.coupon } as object);
  expect(giver.has().coupons).toBe(before.coupons - 1);
  sleep(settings.giftBack);
  // Comparing everything at once covers the reward, too: points or money left over from it would
  // make the giver richer than before. Only the order itself still counts.
  expect(giver.has()).toEqual({ ...before, orders: 1 });
  run(`UPDATE mall_goods SET award = '{}' WHERE id = ?`, ours.goods);
});

test('each user gets one piece, once; of two who want the last one, the second gets none', async () => {
  const gift = await send(direct, { num: 1 });
  // Both requests are under way together, but Ann's is started first, and the expected answers
  // rely on that.
  const told = await Promise.all([join(ann, gift), join(ben, gift)]);
  expect(told).toEqual([{ id: expect.any(Number) }, { id: 0 }]);
  // `often` repeats the request 20 times. Each time Ann gets the id of the part that she already
  // has, not a second piece.
  expect(await often(() => join(ann, gift))).toEqual(Array(20).fill(told[0]));
  expect(await see(ann, gift)).toMatchObject({ status: 1, is_join: 1, is_over: 1 });
  expect(await see(ben, gift)).toMatchObject({ status: 0, is_join: 0, is_over: 1 });
  expect(await join(giver, gift)).toMatch('您送出的礼物');
  // Coming too late for a direct gift leaves no entry in the list, unlike losing a draw, which is
  // shown as a status.
  expect(await stateOf(ben)).toEqual([]);
  // The page offers to share the link only while pieces are left.
  const larger = await send(direct, { num: 2 });
  const shares = async (who: MallBuyer) => {
    await join(who, larger);
    return (await see(who, larger)).is_share;
  };
  expect([await shares(ann), await shares(ben)]).toEqual([1, 0]);
});

test('a gift for one person is claimed in one order, even if the goods aren’t sold any more', async () => {
  const gift = await send({ ...direct, open_type: 0 });
  const { id } = await join(ann, gift);
  // The gift has three pieces, but with `open_type` 0 they form one share, which Ann has.
  expect(await join(ben, gift)).toEqual({ id: 0 });
  // Either of these changes is enough to keep the goods from being ordered as a new gift. A share
  // that is already paid for must not depend on them.
  run('UPDATE mall_goods SET shelved = 0, negotiable = 1 WHERE id = ?', ours.goods);
  await claim(ann, id);
  run('UPDATE mall_goods SET shelved = 1, negotiable = 0 WHERE id = ?', ours.goods);
  expect((await ann.detail()).detail).toMatchObject([{ num: 3 }]);
  expect(await stateOf(ann)).toEqual(['待发货']);
});

test('the draw begins when the last participant has joined; pieces that are left over are paid back at once', async () => {
  const before = giver.has();
  const gift = await send(drawFor(2));
  await join(ann, gift);
  expect(await see(ann, gift)).toMatchObject({ open_status: 0, status: 0, is_join: 1 });
  await join(ben, gift);
  expect(await see(ann, gift)).toMatchObject({ open_status: 1, status: 1 });
  expect(await join(await newBuyer(), gift)).toBe('已经开奖了');
  // Two winners get two of the three pieces, and the third is back on the shelf without any
  // `sleep`: after the draw nobody could take it any more.
  expect(left(ours)).toBe(1);
  expect(before.money - giver.has().money).toBe(paidFor(gift));
});

test('a draw at a set time has one winner for each piece, and is held even if the server was off', async () => {
  const gift = await send(drawAt(5 * DAY), { num: 1 });
  for (const one of [ann, ben]) await join(one, gift);
  // The gift isn't returned before the draw.
  expect(await see(ann, gift)).toMatchObject({ refund_day: 5 });
  // This passes the usual time for returning a gift but stops short of the draw, which the next
  // `DAY` reaches. The steps fit only while `giftBack` is at least 3 and less than 5 - 1 = 4 days.
  sleep(settings.giftBack + DAY);
  expect(await stateOf(ann)).toEqual(['待开奖']);
  sleep(DAY);
  // Chance decides who wins, so the statuses of both are put together and sorted.
  expect([await stateOf(ann), await stateOf(ben)].flat().sort()).toEqual(['待填写地址', '未中奖']);
  const won = await Promise.all([ann, ben].map((one) => one.askMall(wonGifts, { page: 1 })));
  expect(won.map(({ list }) => list.length).sort()).toEqual([0, 1]);

  // The winner is notified, with the deadline for the claim.
  const [winner, loser] = won[0]!.list.length ? [ann, ben] : [ben, ann];
  const [{ id }] = (await winner.askMall(wonGifts, { page: 1 })).list;
  const { claim_until } = (await winner.askMall(wonGift, { user_order_id: id })).detail;
  // The time for claiming starts at the draw, not at the payment, so the whole period is left.
  // Rounding to minutes absorbs the small difference between the draw and this check.
  expect(Math.round((timeOf(claim_until) - Date.now()) / MINUTE) * MINUTE).toBe(settings.giftBack);
  // The parameter is called `gift_id`, but it carries the id of the winner's part, the same number
  // that `wonGift` takes as `user_order_id`.
  const page = `/plugins/gift/detail/detail?gift_id=${id}&status=1`;
  expect(winner.heard()).toEqual([
    `恭喜您，抽中了邻居送的“彩虹风筝，三级风就能飞”，请在${claimText(claim_until)}，过期会退回。<a href="${page}">填写地址</a>`,
  ]);
  expect(loser.heard()).toEqual([]);
  await claim(winner, id);
  expect((await winner.askMall(wonGift, { user_order_id: id })).detail.claim_until).toBeUndefined();
});

test('draws without enough participants are paid back', async () => {
  const before = giver.has();
  const gift = await send(drawFor(3), { num: 1 });
  await join(ann, gift);
  const timed = await send(drawAt(DAY), { num: 1 });
  sleep(settings.giftBack);
  expect(giver.has()).toEqual({ ...before, orders: 2 });
  expect(await stateOf(ann)).toEqual(['已退回']);
  // Ann has joined and Ben hasn't, but neither has a share, so both get the code for the gift as a
  // whole: returned.
  for (const one of [ann, ben]) expect(await see(one, gift)).toMatchObject({ is_over: 2 });
  for (const one of [gift, timed]) expect(await join(ben, one)).toBe('礼物已退回');
});

test('a share that is passed on goes to the first user who takes it, even if they have lost the draw', async () => {
  const gift = await send(drawFor(2, 0));
  const ids = [(await join(ann, gift)).id, (await join(ben, gift)).id];
  // With `open_type` 0 there is a single share, so exactly one of the two has `status` 1.
  const [winner, loser] = (await see(ann, gift)).status ? [ann, ben] : [ben, ann];
  const id = winner === ann ? ids[0] : ids[1];
  // Passing it on again answers the same number: links already sent stay valid.
  const [{ turn_no }, ...again] = await often(() => winner.askMall(passOnGift, { id }));
  expect(new Set(again.map((one) => one.turn_no))).toEqual(new Set([turn_no]));
  // The loser has a part in the gift, but not by this link: `is_join` is about the part behind
  // `turn_no`, which still belongs to the winner. Otherwise their lost draw would keep them from
  // accepting.
  expect(await see(loser, gift, turn_no)).toMatchObject({ is_join: 0, is_over: 0 });
  // The owner keeps the share until another user takes it.
  expect(await see(winner, gift, turn_no)).toMatchObject({ is_join: 1, status: 1 });

  const third = await newBuyer();
  const names = { nickname: nameOf(winner), giver: nameOf(giver) };
  // A link to a passed-on share names two people: the one who passes it on and the one who paid
  // for the gift.
  expect(await see(third, gift, turn_no)).toMatchObject({ user: names, is_share: 1 });
  const told = await often(() => join(loser, gift, turn_no));
  expect(new Set(told.map((one) => one.id)).size).toBe(1);
  expect(await join(third, gift, turn_no)).toBe('礼物已被领取');
  expect(await see(third, gift, turn_no)).toMatchObject({ is_join: 0, is_over: 1 });
  expect(await see(loser, gift, turn_no)).toMatchObject({
    is_join: 1,
    status: 1,
    is_over: 1,
    is_share: 0,
    user: names,
  });
  expect([await stateOf(winner), await stateOf(loser)]).toEqual([['已转赠'], ['待填写地址', '未中奖']]);
  // By the plain link the winner still has their old part with its share, but no longer holds that
  // share. This gives code 3 instead of 1.
  expect(await see(winner, gift)).toMatchObject({ is_join: 1, is_over: 3 });
  expect(await claim(winner, id)).toBe('礼物已转赠或退回');
  expect(await claim(loser, told[0]!.id)).toEqual(expect.any(Number));
});

test('two friends who pass a share to and fro extend its deadline by one day at most', async () => {
  // A draw for one person is held as soon as Ann joins, so she has the only share at once.
  const gift = await send(drawFor(1), { num: 1 });
  let { id } = await join(ann, gift);
  sleep(settings.giftBack - DAY / 2);
  let [from, to] = [ann, ben];
  for (let times = 0; times < 3; times++) {
    const { turn_no } = await from.askMall(passOnGift, { id });
    // Each new owner gets a part of their own, so the id for the next round has to come from this
    // answer.
    ({ id } = await join(to, gift, turn_no));
    [from, to] = [to, from];
    sleep(DAY / 4);
  }
  // The clock is now at `giftBack` plus a quarter of a day (-1/2 + 3/4), and the share is still
  // Ben's, beyond its first deadline.
  expect(await stateOf(ben)).toContain('待填写地址');
  // Now one day has gone by since the first handover. The third took place only half a day ago, so
  // if each one gave a new day, the share would still be valid here.
  sleep(DAY / 4);
  expect(await stateOf(ben)).toContain('已退回');
});

test('a share that was claimed can’t be passed on any more', async () => {
  const gift = await send(direct);
  const { id } = await join(ann, gift);
  // The link is made before the claim, and the claim must make it useless. Otherwise Ben could
  // take a piece that is already on its way to Ann.
  const { turn_no } = await ann.askMall(passOnGift, { id });
  await claim(ann, id);
  expect(await join(ben, gift, turn_no)).toBe('礼物已被领取');
  expect(await ann.askMall(passOnGift, { id })).toMatch('礼物已提交领取');

  // The link of a share that was taken over still shows that piece.
  const { turn_no: next } = await ben.askMall(passOnGift, { id: (await join(ben, gift)).id });
  await join(await newBuyer(), gift, next);
  const { list, is_over } = await see(ann, gift, next);
  expect([list.sendOrder[0]!.detail, is_over]).toEqual([[expect.objectContaining({ num: 1 })], 1]);
});

test('the goods’ page says that the receiver pays the freight, even if the giver has free delivery', async () => {
  const { id } = giver;
  // The free delivery is tied to the id of this giver, so it gives nothing to the buyers of other
  // tests.
  joinMall({ freeDelivery: (user) => (user.id === id ? '会员卡免运费' : undefined) });
  const { goods } = await giver.askMall(giftGoods, { id: ours.goods });
  expect(goods.goods_marketing.shipping).toBe('收礼人付运费，满59元包邮');
});

test('without a contact the order has the name and phone of the address', async () => {
  const { id } = await join(ann, await send(direct));
  const { form_data } = claimForm(ann, id, { send_type: 'offline' });
  const told = await ann.askMall(claimGift, {
    form_data: { ...form_data, address_id: ann.address },
  });
  expect(told).toEqual({ token: expect.any(String) });
  expect(findOrder(ann.last())).toMatchObject({ name: '林晓梅', mobile: ann.phone });
});

test('a claim orders the goods of the share, whatever the request says, once, and costs the freight alone', async () => {
  const cheap = stock('彩虹风筝', 33_33);
  const dear = stock('年货礼篮', 100_00);
  const sold = () => row<{ sold: number }>('SELECT sold FROM mall_goods WHERE id = ?', cheap.goods)!.sold;
  const gift = await send(direct, { num: 2 });
  // Read after the gift was bought, so that the comparison shows the effect of the claim alone.
  const [before, soldBefore] = [ann.has(), sold()];
  const { id } = await join(ann, gift);
  const form = claimForm(ann, id, { use_integral: 1, user_coupon_id: ann.coupon });
  // The form now asks for three pieces of dearer goods, and for points and a coupon as well. The
  // preview must still show the one piece of the share and nothing but the freight.
  Object.assign(form.form_data.list[0]!.goods_list[0]!, { id: dear.goods, goods_attr_id: dear.id, num: 3 });
  expect(await ann.askMall(claimPreview, form)).toMatchObject({
    mch_list: [{ goods_list: [{ id: cheap.goods, num: 1 }], express_price: '8.00', total_price: '8.00' }],
  });
  // With the same `key` a repeated form answers the first ticket again, as after a double tap.
  // Without it, the next claim counts as a new one and is refused.
  const key = 'the same form';
  const told = await often(() => ann.askMall(claimGift, { form_data: { ...form.form_data, key } }));
  expect(new Set(told.map(({ token }) => token)).size).toBe(1);
  expect(await ann.askMall(claimGift, form)).toMatch('礼物已提交领取');
  const freight = await ann.askMall(payData, told[0]);
  await ann.pay(freight.id);
  // Only the freight of 800 cents is gone. Points and coupon are as before, although the form
  // asked to use them.
  expect(ann.has()).toMatchObject({ ...before, money: before.money - 8_00, orders: 1 });
  expect([left(dear), sold()]).toEqual([3, soldBefore]);
  expect(findOrder(ann.last())).toMatchObject({ sign: 'gift', total: 8_00, is_pay: 1 });

  // A claim is no purchase: Ann can still get a referrer, as new customers do.
  await ann.askMall(giftConfig, undefined, String(ben.id));
  expect(referrerOf(ann.id)?.id).toBe(ben.id);

  // Goods worth 59 yuan or more are sent without freight.
  const { id: large } = await join(ben, await send(direct, { kind: dear, num: 1 }));
  expect(await ben.askMall(claimPreview, claimForm(ben, large))).toMatchObject({ total_price: '0.00' });
});

test('after a claim’s order was closed, unpaid or by the shop, the share can be claimed again', async () => {
  const gift = await send(direct, { num: 1 });
  const { id } = await join(ann, gift);
  // The claim is made half an `orderClose` before the deadline, so its unpaid order is closed half
  // an `orderClose` after it. The share must then be open for another claim instead of going
  // straight back to the giver.
  sleep(settings.giftBack - settings.orderClose / 2);
  await ann.askMall(claimGift, claimForm(ann, id));
  expect(await stateOf(ann)).toEqual(['待付款']);
  // The deadline for claiming passes while the order is unpaid.
  sleep(settings.orderClose);
  expect(await stateOf(ann)).toEqual(['待填写地址']);
  const money = ann.has().money;
  const order = await claim(ann, id);
  requestCancellation(order as number, { cause: '不想要了', remark: '', mobile: '', image_list: [] });
  acceptCancellation(order as number);
  // Ann has her freight back, but the shelf still has two pieces, not three: the piece belongs to
  // her share and isn't for sale again.
  expect([ann.has().money, left(ours), await stateOf(ann)]).toEqual([money, 2, ['待填写地址']]);
  await claim(ann, id, { send_type: 'offline' });
  expect(await stateOf(ann)).toEqual(['待自提']);
  // Two more periods pass, and the piece isn't returned: once claimed and paid, a share has no
  // deadline, even if it waits to be picked up.
  sleep(2 * settings.giftBack);
  expect(left(ours)).toBe(2);
});

test('a receiver who claims again and again without paying extends the deadline by one day at most', async () => {
  const gift = await send(direct, { num: 1 });
  const { id } = await join(ann, gift);
  const states = [];
  for (let days = 0; days < 4; days++) {
    await ann.askMall(claimGift, claimForm(ann, id));
    sleep(DAY / 2);
    sleep(DAY / 2);
    states.push(...(await stateOf(ann)));
  }
  // After three days the share is still open, thanks to the extension. The claim at the start of
  // the fourth day doesn't add another, so the share is returned by its end.
  expect(states).toEqual(['待填写地址', '待填写地址', '待填写地址', '已退回']);
  expect([left(ours), paidFor(gift)]).toEqual([3, 0]);
});

test('merged accounts take part in a draw once, and not at all if one of them is the giver', async () => {
  const other = await newBuyer();
  const gift = await send(drawFor(3), { num: 1 });
  for (const one of [ann, other]) await join(one, gift);
  mergeAccounts(other.id, ann.id);
  // If the merged accounts still counted as two, Ben would be the third participant and the draw
  // would be held now. Both statuses show that it is still to come.
  await join(ben, gift);
  expect([await stateOf(ann), await stateOf(ben)]).toEqual([['待开奖'], ['待开奖']]);
  mergeAccounts(ben.id, giver.id);
  expect(await stateOf(giver)).toEqual([]);
  // Ben's part is gone since he was merged into the giver, so Ann is the only one left. The two
  // new buyers make 1 + 2 = 3, and the draw is held.
  for (const one of [await newBuyer(), await newBuyer()]) await join(one, gift);
  expect(await see(ann, gift)).toMatchObject({ is_join: 1, open_status: 1 });
});

test('an unpaid gift can be cancelled, a paid one can’t', async () => {
  const before = giver.has();
  const { id, gift_id } = await giver.askMall(giftPayment, await orderGift(direct));
  expect(await join(ann, gift_id)).toBe('礼物不存在');
  expect(await ann.askMall(cancelGift, { gift_id })).toBe('礼物不存在');
  expect(await giver.askMall(cancelGift, { gift_id })).toEqual({ is_pay: 0 });
  // The array is filled in order: the giver's belongings are read before the attempt to pay, so
  // they show what the cancellation alone gave back.
  expect([giver.has(), await giver.pay(id)]).toEqual([{ ...before, orders: 1 }, '订单已关闭']);
  expect((await giver.askMall(sentGifts, { page: 1 })).list).toEqual([]);

  const paid = await send(direct);
  // For a paid gift the request isn't refused: it changes nothing and answers `is_pay` 1. That the
  // gift is still open is shown by Ann joining it below.
  expect(await giver.askMall(cancelGift, { gift_id: paid })).toEqual({ is_pay: 1 });
  expect(await giver.askMall(requestCancel, { id: giver.last(), ...unwanted })).toBe('该订单无法申请退款');
  expect(closeOrder(giver.last())).toBe(false);
  expect(await join(ann, paid)).toEqual({ id: expect.any(Number) });
});

test('gifts don’t appear among the recent purchases that all users see', async () => {
  const told = async () =>
    (await ann.askMall(recentPurchases, undefined)).map(({ content }: RecentPurchase) => content);
  const before = await told();
  await send(direct, { kind: stock('加厚毛圈袜', 20_00), num: 1 });
  expect(await told()).toEqual(before);
  // An ordinary purchase does appear, which proves that the list is up to date and that the gift
  // was left out on purpose.
  await ann.pay(await ann.order([ann.shop(ours, 1)]));
  expect((await told())[0]).toContain('彩虹风筝');
});

test('users can’t read, claim or pass on the shares of others, and the giver doesn’t see addresses', async () => {
  const gift = await send(direct);
  const { id } = await join(ann, gift);
  await join(ben, gift);
  // The share of another user gets the same refusal as one that doesn't exist, so the answer
  // doesn't tell whether an id is in use.
  expect(await ben.askMall(joinedGift, { user_order_id: id })).toBe('礼物不存在');
  expect(await ben.askMall(passOnGift, { id })).toBe('礼物不存在');
  expect(await claim(ben, id)).toBe('礼物不存在');
  expect(await ben.askMall(sentGift, { gift_id: gift })).toBe('礼物不存在');
  await claim(ann, id);
  await receive(ann);
  const told = await giver.askMall(sentGift, { gift_id: gift });
  expect(told.detail.detail.map(({ status }: { status: string }) => status)).toEqual([
    '已收到',
    '待填写地址',
    '待领取',
  ]);
  // The whole answer is searched as text, so an address or phone number is found in whatever field
  // it might turn up.
  expect(JSON.stringify(told)).not.toMatch(new RegExp(`滨江花园|1102室|${ann.phone}`));
});

// These choices are built when the tests are loaded, so both times count from then. A second in
// the past stays in the past, and 31 days leave a whole day above the limit of 30 for the tests
// that run before.
test.each([
  ['a gift without goods', { ...direct, goods_list: [] }, '您还没有选择商品哦~'],
  ['an unknown way of giving', { type: 'never', open_type: 0 }, '请选择怎么送'],
  ['a draw without participants', drawFor(0), '请填写开奖人数'],
  ['a draw in the past', drawAt(-1000), '开奖时间已过，请重新选择'],
  ['a draw after more than 30 days', drawAt(31 * DAY), '开奖时间不能超过30天'],
  [
    'a voice message from another server',
    { ...direct, bless_music: 'https://example.com/a.mp3' },
    /录音没有上传成功/,
  ],
])('%s is refused', async (_, choice, reason) => expect(await orderGift(choice)).toMatch(reason));
