/*
 * Tests gift cards by sending the mall's own calls as two users: one buys a card, and the other
 * usually redeems its code and claims or orders the rewards. The helpers follow that path, from
 * buying through looking and redeeming to claiming and ordering. The database is opened once, so
 * codes and stock left by one test can affect the next; tests that count pieces therefore expire
 * the old codes first. Refusals come back as plain texts, which the tests compare with the answers
 * they expect.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './exchange';
import { giftCardOf, type CodeContent } from './exchangeCodes';
import { officeWorks, sleep } from '../../../tests/buyer';
import { fillShelves, left, newBuyer, often, unwanted, type MallBuyer } from '../../../tests/mallBuyer';
import { askMall } from '../../../tests/person';
import { findGoods, goodsOf, goodsForPicker } from '../goods/goods';
import { reportDeletedGoods } from '../plugins';
import { giveCoupon } from '../people/coupon';
import { memberCardOf } from '../people/vipCardHolders';
import { closeOrder } from '../orders/orderSteps';
import { giftCardSeeds } from '../seeds/giftCards';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, rows, run } from '../../base/database';
import { DAY, MINUTE } from '@/resources/base/time';
import { goodsList } from '@/resources/mall/goods/goods';
import { usableCoupons } from '@/resources/mall/orders/checkout';
import { givenCard } from '@/resources/mall/people/card';
import { requestCancel } from '@/resources/mall/orders/refund';
import {
  claimFromCode,
  codeContents,
  giftCard,
  giftCardGoods,
  giftCardPoster,
  giftCards,
  ownGiftCards,
  ownReward,
  redeemCode,
  redeemedCodes,
  type CodeContents,
  type CodeReward,
} from '@/resources/mall/plugins/exchangeCodes';

/**
 * In the helpers, `me` buys the cards by default and `friend` redeems them. Both are new for each
 * test, so balances, coupons and orders start afresh.
 */
let me: MallBuyer, friend: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  [me, friend] = [await newBuyer(), await newBuyer()];
});
// Some tests move the clock by days. Without this reset the next test would start at the shifted
// time.
afterEach(() => void vi.useRealTimers());

/**
 * Finds the first goods whose name begins with `name`, and takes their first kind. The result has
 * the shape that `shop` takes for an order line.
 */
const cardNamed = (name: string) => {
  const [goods] = findGoods('instr(name, ?) = 1', name);
  return { id: goodsForPicker(goods!.id).attr[0]!.id, goods: goods!.id, mch: 0 };
};
/** Buys a gift card, and answers its code. */
async function buy(name: string, more = {}, who = me) {
  // The order has to be paid before its details are read, because paying creates the code. `more`
  // adds fields to the order line, such as a coupon.
  await who.pay(await who.order([who.shop(cardNamed(name), 1, more)], {}, 'exchange'));
  return (await who.detail()).exchange_code!.code;
}
/** Lets all codes expire that weren't redeemed: they reserve pieces, and cards can't be sold without these. */
const expireAll = () => run('UPDATE mall_codes SET until = created_at WHERE account IS NULL');
/**
 * The declared type covers only the successful answer. A refused call gives a text instead, so
 * tests compare the result with a string where they expect a refusal.
 */
const look = (code: string, who = friend): Promise<CodeContents> => who.askMall(codeContents, { code });
/**
 * `reward_id` 0 means that nothing was chosen. That is enough for cards that give all their
 * rewards, but is refused where the user has to pick one.
 */
const redeem = (code: string, who = friend, reward_id = 0): Promise<CodeContents> =>
  who.askMall(redeemCode, { code, reward_id });
const claim = (code: string, { id }: CodeReward, who = friend) =>
  who.askMall(claimFromCode, { code, reward_id: id });

/** Orders goods that a code has brought. */
function order(code: string, token: string, reward: CodeReward, who = friend, num = 1) {
  // Only rewards that are goods have a kind to order. The check also narrows the type, so that the
  // next line can read `attr_id`.
  if (reward.type !== 'goods') throw new Error();
  const kind = { id: reward.attr_id, goods: reward.goods_id, mch: 0 };
  // The line carries the code and the token from `claim`. These two tie the order to its reward.
  return who.submit([who.shop(kind, num, { code, token })], {}, 'exchange_claim');
}

test('a gift card gets one code when it is paid, which only its buyer can see', async () => {
  const kind = cardNamed('甜甜下午茶');
  const before = me.has();
  // Asks for three pieces, but the sale sets the number to 1. So the total below is 68.00, the
  // price of a single card.
  const payment = await me.order([me.shop(kind, 3)], {}, 'exchange');
  expect((await me.detail()).exchange_code).toBeUndefined();
  // Paying repeatedly must neither charge again nor create a second code: the balance falls by
  // 68_00 once, and the list of own cards has one entry.
  await often(() => me.pay(payment));
  const bought = await me.detail();
  expect(bought).toMatchObject({
    is_confirm: 1,
    total_pay_price: '68.00',
    action_status: { is_show_comment: 0 },
  });
  // Three groups of four characters, without 0 and 1.
  expect(bought.exchange_code!.code).toMatch(/^[2-9A-Z]{4}(-[2-9A-Z]{4}){2}$/);
  expect(me.has()).toMatchObject({ money: before.money - 68_00, points: before.points });
  expect(await me.askMall(requestCancel, { id: me.last(), ...unwanted })).toBe('该订单无法申请退款');
  expect(await me.askMall(ownGiftCards, { page: 1, size: 10 })).toMatchObject({
    list: [{ code: bought.exchange_code!.code, status: 'unused' }],
  });
  expect(await friend.askMall(ownGiftCards, { page: 1, size: 10 })).toMatchObject({ list: [] });
});

test('only coupons for gift cards apply to them, and these coupons apply to nothing else', async () => {
  const { id } = row<{ id: number }>(`SELECT id FROM mall_coupons WHERE name = '礼品卡立减券'`)!;
  const kind = cardNamed('宝贝成长');
  const held = giveCoupon(me.id, id);
  // Answers the checkout's preview for one card with the given coupon. `use_integral` 1 also asks
  // to pay with points, which this sale doesn't allow, so only the coupon may lower the price.
  const priced = (coupon: number, use_integral = 0) =>
    me.preview([me.shop(kind, 1, { user_coupon_id: coupon, use_integral })], {}, 'exchange');
  expect((await priced(held, 1)).total_price).toBe('104.00');
  expect(await priced(me.coupon)).toBe('优惠券不可用，请重新选择');
  const [other] = findGoods(`name LIKE '抱抱熊%'`);
  // The toy has to be of a kind in stock. Otherwise the refusal could come from the stock instead
  // of the coupon.
  const bear = {
    id: goodsForPicker(other!.id).attr.find(({ stock }) => stock)!.id,
    goods: other!.id,
    mch: 0,
  };
  expect(await me.preview([me.shop(bear, 1, { user_coupon_id: held })])).toBe('优惠券不可用，请重新选择');
});

test('no card returns half of its price as balance and points, and only their own list has gift cards', async () => {
  for (const { name, price } of giftCardSeeds) {
    const { goods } = cardNamed(name);
    const back = (JSON.parse(giftCardOf(goods)!.holds) as CodeContent[])
      .filter(({ type }) => type === 'balance' || type === 'integral')
      .reduce((sum, { num }) => sum + num, 0);
    // Half of the price in hundredths: a price of 68 allows a sum below 3400. A point counts as
    // much as a cent of balance here. The name is passed along so that a failure tells which card
    // it was.
    expect(back, name).toBeLessThan(price * 50);
  }
  const found = async (call: typeof goodsList | typeof giftCards, sign?: string) => {
    const told = await askMall(call as typeof goodsList, { keyword: '礼品卡', page: 1, size: 50, sign });
    return (told as { list: unknown[] }).list.length;
  };
  // The ordinary list has no gift cards, as their list is apart. The same call with the sign
  // `exchange` and the gift cards' own call both find twelve.
  expect([await found(goodsList), await found(goodsList, 'exchange'), await found(giftCards)]).toEqual([
    0, 12, 12,
  ]);
});

test('of two users who redeem a code at once one gets it, and others can’t see its rewards any more', async () => {
  const code = await buy('街坊早餐');
  // The code as someone might type it: with a space in front, in small letters, and with spaces
  // for the hyphens. It must still be found.
  const typed = ` ${code.toLowerCase().replaceAll('-', ' ')}`;
  expect(await askMall(codeContents, { code: typed })).toMatchObject({ code, exchange: 0, mode: 0 });
  expect(await askMall(giftCard, { code })).toMatchObject({ status: 'unused', is_mine: 0 });
  expect(await askMall(redeemCode, { code, reward_id: 0 })).toBe('请先登录');
  expect((await look(code)).exchange).toBe(0);

  // Both requests start together, the friend's first, so the friend is expected to win.
  const both = await Promise.all([redeem(code), redeem(code, me)]);
  expect(both).toEqual([expect.objectContaining({ code, exchange: 1 }), '该兑换码已被兑换']);
  // After a lost answer the same user asks again.
  expect(await redeem(code)).toMatchObject({ exchange: 1 });
  // Having bought the card doesn't help here: `codeContents` refuses a redeemed code to anyone but
  // its redeemer. The call `giftCard` below makes an exception for the buyer.
  expect([await look(code, me), await askMall(codeContents, { code })]).toEqual([
    '该兑换码已被兑换',
    '该兑换码已被兑换',
  ]);
  expect(await askMall(giftCard, { code })).toBe('该兑换码已被兑换');
  expect(await me.askMall(giftCard, { code })).toMatchObject({ status: 'used', is_mine: 0 });
  expect(await friend.askMall(giftCard, { code })).toMatchObject({ status: 'used', is_mine: 1 });
  expect(await me.askMall(giftCardPoster, { code })).toBe('该礼品卡已不能兑换');
});

test('each reward is claimed once, by the user who has redeemed the code', async () => {
  const code = await buy('超级会员体验');
  const { list } = await look(code);
  // Looking at a code shows its rewards, but they belong to nobody until it is redeemed. A claim
  // before that is answered as if there were no such reward.
  expect(await claim(code, list[0]!)).toBe('礼品不存在');
  await redeem(code);
  expect(await claim(code, list[0]!, me)).toBe('礼品不存在');
  const before = friend.has();
  for (const reward of list) {
    const told = await often(() => claim(code, reward));
    // All tries but one are refused. The checks below make sure that the rewards came once: one
    // more coupon, and a membership of 30 days rather than a multiple of it.
    expect(told.filter((one) => one === '该礼品已领取')).toHaveLength(19);
  }
  expect(friend.has()).toEqual({ ...before, coupons: before.coupons + 1 });
  const { begins, until } = memberCardOf(friend.id)!;
  expect(Date.parse(until) - Date.parse(begins)).toBe(30 * DAY);
  const shown = await look(code);
  expect(shown.list).toMatchObject([{ is_send: 1 }, { is_send: 1, user_coupon_id: expect.any(Number) }]);
  expect(await friend.askMall(redeemedCodes, { page: 1, size: 10 })).toMatchObject({
    list: [{ code, status: 1, last_num: 0 }],
  });
});

test('goods are reserved when the code is redeemed, and only its user can order them, once and free of charge', async () => {
  const code = await buy('三选一好物');
  // Takes the second reward. Before redeeming, the list still has the rewards to choose from;
  // afterwards it has the chosen one alone.
  const [, pot] = (await look(code)).list as [CodeReward, CodeReward & { type: 'goods' }];
  const kind = { id: pot.attr_id, goods: pot.goods_id, mch: 0 };
  const pieces = left(kind);
  expect(await redeem(code)).toBe('请选择一件礼品');
  // An id that isn't among this code's rewards is treated like no choice at all, and the code
  // stays unredeemed.
  expect(await redeem(code, friend, 1)).toBe('请选择一件礼品');
  const { list } = await redeem(code, friend, pot.id);
  expect(list.map(({ id }) => id)).toEqual([pot.id]);
  // Redeeming takes the piece from the stock, not the later order. That is why closing an order
  // below doesn't change the number left.
  expect(left(kind)).toBe(pieces - 1);

  const { token } = (await claim(code, pot)) as { token: string };
  // The checkout page asks for coupons by the sale `exchange`; none applies.
  const coupons = { form_data: friend.shop(kind, 1, { code, token }), sign: 'exchange' };
  // With `is_cant_use_list` 1 the call lists the coupons that can't be used. The friend's coupon
  // is among these, as the `code` in the form selects the rules of `exchange_claim`.
  expect((await friend.askMall(usableCoupons, { ...coupons, is_cant_use_list: 1 })).list).toHaveLength(1);
  const rewardFor = (who = friend) => who.askMall(ownReward, { reward_id: pot.id });
  expect([await rewardFor(), await rewardFor(me)]).toMatchObject([{ code, is_send: 0 }, '礼品不存在']);
  // The next three orders each have one thing wrong: the user, the token, or the reward, which
  // comes from another code of the same card. None may leave an order behind.
  const [other] = (await look(await buy('三选一好物'))).list;
  expect(await order(code, token, pot, me)).toEqual(expect.any(String));
  expect(await order(code, '', pot)).toEqual(expect.any(String));
  expect(await order(code, token, other!)).toEqual(expect.any(String));
  expect(friend.has().orders).toBe(0);
  const before = friend.has();
  expect(await order(code, token, pot, friend, 2)).toBe('商品和奖品不一致');
  const told = await often(() => order(code, token, pot));
  // One of the repeated orders succeeds and answers an object; the others get a text. The balance,
  // points and coupons stay as they were.
  expect(told.filter((one) => typeof one === 'object')).toHaveLength(1);
  expect(friend.has()).toEqual({ ...before, orders: 1 });
  expect(await friend.detail()).toMatchObject({
    total_pay_price: '0.00',
    express_price: '0.00',
    exchange_code: { code },
    detail: [{ num: 1 }],
  });
  expect([await claim(code, pot), await rewardFor()]).toMatchObject(['该礼品已领取', { code, is_send: 1 }]);

  // After its order was closed the pot is still reserved, and can be ordered again.
  closeOrder(friend.last());
  expect((await look(code)).list[0]).toMatchObject({ is_send: 0 });
  expect(left(kind)).toBe(pieces - 1);
  const again = await order(code, token, pot);
  // The answer has the payment's number, while `pay` takes its id, so the id is looked up.
  const { id } = row<{ id: number }>('SELECT id FROM payments WHERE no = ?', again.token)!;
  await friend.pay(id);
  await friend.askMall(requestCancel, { id: friend.last(), ...unwanted });
  officeWorks(2);
  // The same rule after a paid order was cancelled: the reward can be ordered again, and its piece
  // stays reserved instead of going back on sale.
  expect((await look(code)).list[0]).toMatchObject({ is_send: 0 });
  expect(left(kind)).toBe(pieces - 1);
});

test('a code stays valid while its goods are sold out, until it expires after a year', async () => {
  const code = await buy('水果自由');
  const { list } = await look(code);
  const [fruit] = list as [CodeReward & { type: 'goods' }];
  // Only the id of the kind is known here, so the cast stands in for the other fields.
  const stock = left({ id: fruit.attr_id } as never);
  run('UPDATE mall_attrs SET stock = 0 WHERE id = ?', fruit.attr_id);
  expect(await redeem(code)).toContain('兑换码仍然有效');
  // The refused attempt must not use up the code.
  expect((await look(code)).exchange).toBe(0);
  run('UPDATE mall_attrs SET stock = ? WHERE id = ?', stock, fruit.attr_id);
  sleep(366 * DAY);
  // Brings the sessions along to the new time. Otherwise they would be a year old, and the answers
  // could be about signing in instead of the code.
  run('UPDATE sessions SET at = ?', Date.now());
  expect([await look(code), await redeem(code)]).toEqual(['该兑换码已过期', '该兑换码已过期']);
  // The buyer can still open an expired card and sees its status, where others get a refusal.
  expect(await me.askMall(giftCard, { code })).toMatchObject({ status: 'invalid' });
});

test('after five wrong codes a user is blocked for a while, even if they have sent a right one in between', async () => {
  // Starts at a full ten minutes, when the visitors' count begins anew; the fake time stands still.
  sleep(600_000 - (Date.now() % 600_000));
  const code = await buy('街坊早餐');
  const wrong = () => look('LLSC-0000-0000');
  for (let at = 0; at < 4; at++) expect(await wrong()).toContain('兑换码不存在');
  expect(await look(code)).toMatchObject({ exchange: 0 });
  // This is the fifth wrong code: four by looking and one by redeeming. Both calls share a count,
  // and the right code in between hasn't reset it.
  expect(await redeem('LLSC-0000-0000')).toContain('兑换码不存在');
  const resting = '兑换码错误次数过多。请十分钟后再试';
  expect([await wrong(), await look(code), await redeem(code)]).toEqual([resting, resting, resting]);
  // The buyer can still open their own code.
  expect(await look(code, me)).toMatchObject({ exchange: 0 });
  // Visitors share one count. Even at its limit a right code opens.
  const visit = () => askMall(codeContents, { code });
  const guess = () => often(() => askMall(codeContents, { code: 'A' }));
  for (let round = 0; round < 5; round++) await guess();
  // Past the limit, a visitor with a wrong code is asked to sign in instead of being told that the
  // code doesn't exist.
  expect([await visit(), await askMall(codeContents, { code: 'A' })]).toEqual([
    expect.objectContaining({ exchange: 0 }),
    '请先登录',
  ]);
  // Eleven minutes go past the ten that the refusal names.
  sleep(11 * MINUTE);
  expect(await redeem(code)).toMatchObject({ exchange: 1 });
});

test('codes and rewards move along when two accounts are merged', async () => {
  const code = await buy('街坊早餐');
  await redeem(code);
  // The friend's account goes into that of `me`, who then holds the code both as its buyer and as
  // its redeemer.
  mergeAccounts(friend.id, me.id);
  const [card, money] = (await look(code, me)).list;
  const before = me.has().money;
  await claim(code, money!, me);
  expect(me.has().money).toBe(before + 5_00);
  // The empty token shows that the reward was given at once and needs no order.
  expect(await claim(code, card!, me)).toEqual({ token: '' });
  expect(rows('SELECT 1 FROM mall_codes WHERE buyer = ? AND account = ?', me.id, me.id)).toHaveLength(1);
});

test('a voucher that its owner has given away is still shown with their own id, not with that of the new owner', async () => {
  const code = await buy('街坊早餐');
  const [card] = (await redeem(code, me)).list;
  expect(await claim(code, card!, me)).toEqual({ token: '' });
  const cardOf = async (who: MallBuyer) => (await look(code, who)).list[0]!.user_card_id;
  const mine = Number(await cardOf(me));
  // Taking over a voucher creates a new record with an id of its own, so the giver's id and the
  // new owner's differ.
  const theirs = (await friend.askMall(givenCard, { cardId: mine, receive: 1 })).id;
  expect(theirs).not.toBe(mine);
  expect(await cardOf(me)).toBe(mine);
  // After it was given back the user has two records of it; the newer one can be used.
  const again = (await me.askMall(givenCard, { cardId: theirs, receive: 1 })).id;
  expect(await cardOf(me)).toBe(again);
});

test('no more cards are sold than there are pieces in stock; redeemed and expired codes need none', async () => {
  const card = cardNamed('甜甜下午茶');
  // `what` is the id of the kind of goods in the card. The test sets the stock of that kind
  // directly.
  const held = (JSON.parse(giftCardOf(card.goods)!.holds) as CodeContent[]).find(
    ({ type }) => type === 'goods',
  )!.what;
  const setStock = (num: number) => run('UPDATE mall_attrs SET stock = ? WHERE id = ?', num, held);
  expireAll();
  setStock(1);
  // An unpaid order reserves nothing. The friend orders while one piece is left, then `me` pays
  // first, and the friend's payment is refused.
  const late = await friend.order([friend.shop(card, 1)], {}, 'exchange');
  const code = await buy('甜甜下午茶');
  expect(await friend.pay(late)).toBe('礼品卡里的商品已售罄');
  expect(await me.submit([me.shop(card, 1)], {}, 'exchange')).toMatch(/已售罄$/);
  expect(await redeem(code)).toMatchObject({ exchange: 1 });
  // Still sold out, for another reason: the code no longer reserves a piece, but redeeming it has
  // taken the last one.
  expect(await me.submit([me.shop(card, 1)], {}, 'exchange')).toMatch(/已售罄$/);
  setStock(1);
  await buy('甜甜下午茶');
  // The expired code gives up its claim to the single piece, so another card can be sold.
  expireAll();
  expect(await buy('甜甜下午茶')).toEqual(expect.any(String));
});

test('cards aren’t sold while their goods are sold out, and are paid back if the goods are deleted', async () => {
  const card = cardNamed('甜甜下午茶');
  const held = (JSON.parse(giftCardOf(card.goods)!.holds) as CodeContent[]).find(
    ({ type }) => type === 'goods',
  )!.what;
  const setStock = (num: number) => run('UPDATE mall_attrs SET stock = ? WHERE id = ?', num, held);
  const { goods } = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', held)!;
  expireAll();
  // Enough for the two paid cards and the unpaid order that follow.
  setStock(3);
  const before = me.has().money;
  const [code, used] = [await buy('甜甜下午茶'), await buy('甜甜下午茶', {}, friend)];
  const late = await friend.order([friend.shop(card, 1)], {}, 'exchange');

  setStock(0);
  expect((await me.askMall(giftCardGoods, { id: card.goods })).goods.goods_num).toBe(0);
  expect(await me.submit([me.shop(card, 1)], {}, 'exchange')).toMatch(/已售罄$/);
  expect(await friend.pay(late)).toBe('礼品卡里的商品已售罄');
  expect(await redeem(code)).toMatch(/暂时缺货/);

  // The last pieces of deleted goods are kept for cards that were sold before.
  setStock(1);
  // Marking the goods as deleted isn't enough: `reportDeletedGoods` is what tells the gift cards
  // about it.
  run('UPDATE mall_goods SET gone = 1 WHERE id = ?', goods);
  reportDeletedGoods(goodsOf(goods));
  // Not paid back yet: one piece is left, and either of the two sold cards could still get it.
  expect(me.has().money).toBeLessThan(before);
  expect(await me.submit([me.shop(card, 1)], {}, 'exchange')).toMatch(/已售罄$/);
  // The friend's code takes the last piece. Now the card of `me` can't be fulfilled any more, so
  // its order is cancelled and the money returned.
  await redeem(used);
  expect(me.has().money).toBe(before);
  expect(await me.detail()).toMatchObject({ cancel_status: 1 });
  expect(me.heard()).toEqual([expect.stringMatching(/“甜甜下午茶礼品卡”里的商品已下架，68\.00元已退回。/)]);
  expect(await redeem(code)).toBe('该礼品卡已退款，不能兑换了');
  expect(await me.askMall(giftCard, { code })).toMatchObject({ status: 'refunded' });
  // Restores the goods, as the database outlives the test.
  run('UPDATE mall_goods SET gone = 0 WHERE id = ?', goods);
});
