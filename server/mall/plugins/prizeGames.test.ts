/*
 * Runs the two prize games through the calls that the app makes, and checks chances, stock, orders
 * and money after them. The database is opened once and keeps what earlier tests wrote, so each
 * test starts with restocked shelves and a new buyer, and counts only what belongs to that buyer.
 * A draw needs a chance, goods that were won become an order free of charge, and bought goods
 * bring new chances. Refusals come back as text and successes as objects, which is how the tests
 * tell them apart.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './prizeGames';
import '../people/referral';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  stock,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { demo, mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { closeOrder, handOver } from '../orders/orderSteps';
import { approveRefund, completeRefund } from '../orders/refund';
import { chancesOf, giveChances, orderChances } from '../people/gameChances';
import { saleOf } from '../sale';
import { gamePrizes } from '../seeds/games';
import {
  drawPrize,
  gameIndex,
  games,
  isReceived,
  orderOfPrize,
  prizesWon,
  type Draw,
  type Game,
  type GameTold,
  type PrizeLog,
} from '@/resources/mall/plugins/prizeGames';
import type { OrderShopForm } from '@/resources/mall/orders/checkout';
import { applyForRefund } from '@/resources/mall/orders/refund';

/**
 * Replaced before each test. The helpers below have it as a default parameter, which is evaluated
 * at each call, so they use the current buyer.
 */
let me: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  me = await newBuyer();
});

type Asks = Pick<MallBuyer, 'askMall'>;
/**
 * The games answer in two shapes, a bare list or an object with `list`; both become a plain list
 * here.
 */
const prizes = async (game: Game, who: Asks = me, page = 1): Promise<PrizeLog[]> => {
  const told = await who.askMall(prizesWon[game], { page });
  return Array.isArray(told) ? told : told.list;
};
const placeOf = (game: Game, name: string) => gamePrizes[game].findIndex((prize) => prize.name === name);

/**
 * Never reset, so each draw without an explicit key counts as a new one, also when `often` repeats
 * the call.
 */
let keys = 0;
const draw = (game: Game, key = `key ${++keys}`, who = me): Promise<Draw> =>
  who.askMall(drawPrize[game] as never, { key } as never);
/** Gives a chance, and draws the prize with this name. */
async function drawPrizeNamed(game: Game, name: string) {
  // The chance has to come before the draw, which uses it up again: the buyer's number of chances
  // is the same afterwards.
  giveChances(me.id, game, 1);
  await me.ask(`/local/draw?phone=${me.phone}&game=${game}&place=${placeOf(game, name)}`);
  return draw(game);
}

test.each(games)('two chances in the %s game allow two draws, however many calls arrive', async (game) => {
  expect(await draw(game)).toBe('暂无抽奖机会，看看怎样获得吧');
  giveChances(me.id, game, 2);
  // Calls with the same key are one draw: all get the same answer, and of 2 chances 1 is left.
  const same = await often(() => draw(game, 'the same'));
  expect(new Set(same.map((one) => JSON.stringify(one))).size).toBe(1);
  expect(chancesOf(me.id, game)).toBe(1);
  // Here each call has its own key, so they compete for the last chance and one gets it.
  const more = await often(() => draw(game));
  expect(more.filter((one) => typeof one === 'object')).toHaveLength(1);
  expect(chancesOf(me.id, game)).toBe(0);
  // Draws are random and may win nothing, so the log has 0, 1 or 2 prizes. The repeated draw
  // counts once.
  const lucky = [same[0]!, ...more].filter((one) => typeof one === 'object' && one.won);
  expect(await prizes(game)).toHaveLength(lucky.length);
});

test('balance, points and coupons are paid out at once', async () => {
  const { money, points, coupons } = me.has();
  for (const name of ['1元余额', '50积分', '10元优惠券', '谢谢参与'])
    expect(await drawPrizeNamed('pond', name)).toMatchObject({ place: placeOf('pond', name) });
  expect(me.has()).toMatchObject({ money: money + 1_00, points: points + 50, coupons: coupons + 1 });
  const won = await prizes('pond');
  // Newest first. The fourth draw, '谢谢参与', wins nothing and leaves no entry.
  expect(won.map(({ name }) => name)).toEqual(['10元优惠券', '50积分', '1元余额']);
  expect(won.every((prize) => isReceived('pond', prize) && !prize.goods)).toBe(true);
});

/**
 * Orders a prize with the entry that the app would send; `change` overwrites fields of the goods
 * to forge a request.
 */
const order = (game: Game, won: PrizeLog, who = me, change: object = {}) => {
  const [entry] = orderOfPrize(game, won);
  const [goods] = entry!.goods_list;
  const pickup = { send_type: 'express', store_id: 0, user_coupon_id: 0, use_integral: 0, remark: '' };
  const goods_list = [{ ...goods!, ...change }];
  return who.submit(
    [{ ...entry!, ...pickup, order_form: [], address_id: 0, goods_list } as OrderShopForm],
    {},
    game,
  );
};

test.each([
  ['pond', '迷你仙人掌'],
  ['scratch', '水果玉米'],
] as const)('goods that were won in the %s game can be ordered once, free of charge', async (game, name) => {
  const kind = stock(name, 9_90);
  const { won } = await drawPrizeNamed(game, name);
  // The number left is 2 from the draw on: neither ordering the prize nor closing that order
  // changes it.
  expect(left(kind)).toBe(2);
  expect(isReceived(game, won!)).toBe(false);

  // Refused in turn: another buyer, the other game, other goods, another prize's id, and two
  // pieces instead of one.
  expect(await order(game, won!, await newBuyer())).toBe('奖品不存在');
  expect(await order(game === 'pond' ? 'scratch' : 'pond', won!)).toBe('奖品不存在');
  expect(await order(game, won!, me, { id: 1, goods_attr_id: 1 })).toEqual(expect.any(String));
  expect(await order(game, { ...won!, id: won!.id - 1 })).toEqual(expect.any(String));
  expect(await order(game, won!, me, { num: 2 })).toBe('商品和奖品不一致');
  expect(me.has().orders).toBe(0);

  const before = me.has();
  const told = await often(() => order(game, won!));
  expect(told.filter((one) => typeof one === 'object')).toHaveLength(1);
  expect(row('SELECT total FROM mall_orders WHERE id = ?', me.last())).toEqual({ total: 0 });
  // Only the number of orders has changed; nothing was paid with money, points or coupons.
  expect(me.has()).toEqual({ ...before, orders: 1 });
  expect(left(kind)).toBe(2);
  expect(isReceived(game, (await prizes(game))[0]!)).toBe(true);

  // Closing the order makes the prize available again, so it can be ordered a second time.
  closeOrder(me.last());
  expect(left(kind)).toBe(2);
  expect(isReceived(game, (await prizes(game))[0]!)).toBe(false);
  expect(await order(game, won!)).toEqual(expect.any(Object));
});

test('sold-out goods aren’t drawn', async () => {
  const kind = stock('迷你仙人掌', 9_90);
  run('UPDATE mall_attrs SET stock = 0 WHERE id = ?', kind.id);
  // The place asked for is sold out, so the draw has to end on another one.
  const { place } = await drawPrizeNamed('pond', '迷你仙人掌');
  expect(place).not.toBe(placeOf('pond', '迷你仙人掌'));
  expect(left(kind)).toBe(0);
});

/** Buys some pieces and has them handed over. */
async function buy(kind: Kind, num = 1) {
  const payment = await me.order([me.shop(kind, num, { send_type: 'offline' })]);
  await me.pay(payment);
  handOver(me.last());
  return payment;
}
/** Returns goods of the last order for this amount. */
async function returnGoods(cents: number) {
  const { id } = row<{ id: number }>('SELECT id FROM mall_order_lines WHERE order_id = ?', me.last())!;
  const asked = {
    id,
    type: 3,
    goods_status: '已收到货',
    refund_price: (cents / 100).toFixed(2),
    ...unwanted,
  };
  const refund = (await me.askMall(applyForRefund, asked as never)).id;
  approveRefund(refund);
  completeRefund(refund);
}
/** The game for which orders bring chances. */
const { game: played } = orderChances;

test('an order brings a chance for each 50 yuan, and a refund takes back unused ones', async () => {
  const coat = stock('羊羔绒短外套', 60_00);
  // Two coats cost 120 yuan, which holds 50 twice: 2 chances. After one is returned, 60 yuan are
  // left, enough for 1.
  expect((await me.result(await buy(coat, 2))).pay_send_data).toMatchObject({
    give_type: played,
    send_num: 2,
  });
  await returnGoods(60_00);
  expect(chancesOf(me.id, played)).toBe(1);
  expect((await me.result(await buy(stock('彩虹风筝', 49_99)))).pay_send_data).toBeUndefined();
});

test('if a returned order’s chance was used already, the refund is complete, and the next chance is withheld', async () => {
  const before = mallMoney.balance(me.id);
  // In the first round the chance is used before the refund, so one is owed. The second order's
  // chance settles that, which leaves 0, and its refund makes one owed again.
  for (const chances of [1, 0]) {
    await buy(stock('彩虹风筝', 50_00));
    expect(chancesOf(me.id, played)).toBe(chances);
    // A prize of money would change the balance that is compared below, so the draw must win
    // nothing.
    await me.ask(`/local/draw?phone=${me.phone}&game=${played}&place=${placeOf(played, '谢谢参与')}`);
    expect(await draw(played)).toEqual(chances ? expect.any(Object) : '暂无抽奖机会，看看怎样获得吧');
    await returnGoods(50_00);
    expect([chancesOf(me.id, played), mallMoney.balance(me.id)]).toEqual([0, before]);
  }
  await buy(stock('彩虹风筝', 50_00), 2);
  // 100 yuan would bring 2 chances, but one is still owed.
  expect(chancesOf(me.id, played)).toBe(1);
  // Orders bring a limited number of chances a day.
  await buy(stock('双耳搪瓷汤锅', 100_00), 3);
  // 300 yuan would bring 6 chances by amount, yet only 1 is added.
  expect(chancesOf(me.id, played)).toBe(2);
});

test.each(games)('the odds of the %s game add up to 1000', (game) => {
  expect(gamePrizes[game].map(({ odds }) => odds).reduce((sum, odds) => sum + odds)).toBe(1000);
});

test('sales that bring nothing, such as gift cards, bring no chances', async () => {
  // Changes the sale's shared object, so it has to be removed again before other tests buy
  // something.
  saleOf('').rewards = 'nothing';
  await buy(stock('彩虹风筝', 100_00));
  delete saleOf('').rewards;
  expect(chancesOf(me.id, played)).toBe(0);
});

test('when two accounts are merged, chances and prizes are added up', async () => {
  const other = await newBuyer();
  giveChances(other.id, 'pond', 2);
  await drawPrizeNamed('pond', '1元余额');
  mergeAccounts(me.id, other.id);
  // The 2 chances are those of `other`, as the named draw used up its own; the prize comes from
  // `me`.
  expect([chancesOf(other.id, 'pond'), (await prizes('pond', other)).length]).toEqual([2, 1]);
});

test('visitors see the games, and the demo resident has prizes and chances in both', async () => {
  const resident = person(demo.resident);
  for (const game of games) {
    const told = (await askMall(gameIndex[game], undefined)) as GameTold;
    expect([told.num, told.prizes.length]).toEqual([0, 8]);
    expect(told.ways.length).toBeGreaterThan(1);
    expect(await askMall(drawPrize[game], undefined)).toBe('请先登录');
    expect(((await resident.askMall(gameIndex[game], undefined)) as GameTold).num).toBe(3);
    const goods = (await prizes(game, resident)).filter((prize) => prize.goods);
    expect(goods.some((prize) => !isReceived(game, prize))).toBe(true);
  }
  // The seeds give the resident 25 prizes here, 20 of them on the first page. A test that draws
  // for the resident would change this.
  expect([(await prizes('pond', resident)).length, (await prizes('pond', resident, 2)).length]).toEqual([
    20, 5,
  ]);
});
