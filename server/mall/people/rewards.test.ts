/*
 * Buys goods as a fresh test buyer, returns them or ends the order, and checks that cards,
 * coupons, points and money are taken back to the cent. Most tests go through `buy` and
 * `giveBack`, which drive the mall's own ordering and refund steps, then compare `wealth` or the
 * number of cards held. Prices and awards are set directly in the tables before a purchase,
 * because rewards are worked out from them when the order is paid. Amounts are in cents, so 25_00
 * is 25 yuan.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { cardsHeld } from './card';
import { unusedCouponsOf } from './coupon';
import { LAUNDRY } from '../seeds/cards';
import { linesOf } from '../orderRecords';
import { closeByShop, dropOrder, handOver } from '../orders/orderSteps';
import { approveRefund, completeRefund } from '../orders/refund';
import { newBuyer, stock, unwanted, type Kind, type MallBuyer } from '../../../tests/mallBuyer';
import { openDatabase, row, rows, run } from '../../base/database';
import { mallMoney, mallPoints } from '../../base/payments';
import { givenCard } from '@/resources/mall/people/card';
import { applyForRefund } from '@/resources/mall/orders/refund';

let me: MallBuyer;
beforeAll(openDatabase);
// The database is opened once for the whole file, but each test and each row of a table gets its
// own buyer. Changes to goods go to tables that the tests share.
beforeEach(async () => {
  me = await newBuyer();
});

/** Buys some goods and picks them up; answers the lines of the order. */
async function buy(kinds: Kind[], user_coupon_id = 0) {
  // One order entry is made from the first kind, then its goods list is replaced by those of all
  // kinds. This gives a single order with several lines, which the tests on piecewise returns
  // need.
  const entry = me.shop(kinds[0]!, 1, { send_type: 'offline', user_coupon_id });
  entry.goods_list = kinds.flatMap((kind) => me.shop(kind, 1).goods_list);
  await me.pay(await me.order([entry]));
  handOver(me.last());
  return linesOf(me.last());
}
type Line = Awaited<ReturnType<typeof buy>>[number];

/**
 * `less` is the part of the price, in cents, that the buyer keeps paying. For a coat of 239_00
 * with `less` at 200_00, the refund asked for is "39.00" yuan.
 */
async function giveBack({ id, paid }: Line, less = 0) {
  const refund_price = ((paid - less) / 100).toFixed(2);
  const asked = { id, type: 3, goods_status: '已收到货', refund_price, ...unwanted } as const;
  const refund = (await me.askMall(applyForRefund, asked)).id;
  approveRefund(refund);
  completeRefund(refund);
}

/** The buyer's balance and points together, in cents. */
const wealth = () => mallMoney.balance(me.id) + mallPoints.balance(me.id);

// The second and third rows mark the limit: a card worth 25_00 stays while 25_01 is still paid for
// the coat, and goes as soon as only 25_00 is.
test.each([
  [200_00, 1],
  [25_01, 1],
  [25_00, 0],
  [1, 0],
])('a buyer who keeps %i cents of a coat keeps %i of its cards, worth 25 yuan', async (kept, cards) => {
  const [coat] = await buy([stock('羊羔绒短外套', 239_00)]);
  expect(cardsHeld(me.id)).toBe(1);
  await giveBack(coat!, kept);
  expect(cardsHeld(me.id)).toBe(cards);
});

test('after a complete return no card is left, though spent rewards were deducted', async () => {
  const coat = stock('羊羔绒短外套', 500_00);
  const other = row<{ id: number }>(
    'SELECT id FROM mall_attrs WHERE goods = ? AND id <> ?',
    coat.goods,
    coat.id,
  )!;
  run('UPDATE mall_attrs SET price = 50000, stock = 3 WHERE id = ?', other.id);
  mallMoney.change(me.id, 1000_00, '余额充值');
  const lines = await buy([coat, { ...coat, id: other.id }]);
  expect(cardsHeld(me.id)).toBe(1);
  // With the points emptied, any that are due can't be taken from that purse and would have to
  // come out of the refund. The card must still follow the goods kept: 500 yuan after the first
  // return, nothing after the second.
  mallPoints.change(me.id, -mallPoints.balance(me.id), '商城订单抵扣');
  await giveBack(lines[0]!);
  expect(cardsHeld(me.id)).toBe(1);
  await giveBack(lines[1]!);
  expect(cardsHeld(me.id)).toBe(0);
});

/** Gives the buyer's only card to a friend, who has used it `used` times. */
async function giveCardAway(used = 0) {
  const friend = await newBuyer();
  const { id } = row<{ id: number }>('SELECT id FROM mall_cards_held WHERE account = ?', me.id)!;
  const given = await friend.askMall(givenCard, { cardId: id, receive: 1 });
  // Lowers the uses left directly in the table. The tests below count on one use being enough for
  // the friend to hold no card any more.
  run('UPDATE mall_cards_held SET uses = uses - ? WHERE id = ?', used, given.id);
  return friend;
}

// The card is worth 25 yuan.
test.each([
  { prices: [239_00], used: 0 },
  { prices: [200_00, 200_00], used: 0 },
  { prices: [200_00, 200_00], used: 1 },
  { prices: [60_00, 20_00], used: 0 },
  { prices: [20_00, 60_00], used: 0 },
  // No single piece costs as much as the card is worth.
  { prices: [14_00, 14_00, 14_00], used: 0 },
])(
  'a card that was given away is charged once when all goods are returned piece by piece: %j',
  async (given) => {
    const coat = stock('羊羔绒短外套', given.prices[0]!);
    // The award is replaced as a whole, so the coat brings one card and no points, money or
    // coupons. The card is then the only reward of the goods that can change the refund.
    run(
      "UPDATE mall_goods SET award = json_object('cards', json_array(?)) WHERE id = ?",
      LAUNDRY,
      coat.goods,
    );
    const others = rows<{ id: number }>(
      'SELECT id FROM mall_attrs WHERE goods = ? AND id <> ? LIMIT ?',
      coat.goods,
      coat.id,
      given.prices.length - 1,
    );
    // The first price belongs to the coat itself, hence `at + 1`. All kinds are of the same goods,
    // so the order brings one card however many lines it has.
    others.forEach(({ id }, at) =>
      run('UPDATE mall_attrs SET price = ?, stock = 3 WHERE id = ?', given.prices[at + 1]!, id),
    );
    const lines = await buy([coat, ...others.map(({ id }) => ({ ...coat, id }))]);
    const friend = await giveCardAway(given.used);
    mallPoints.change(me.id, -mallPoints.balance(me.id), '商城订单抵扣');
    const before = mallMoney.balance(me.id);
    for (const line of lines) await giveBack(line);
    const paid = lines.reduce((sum, line) => sum + line.paid, 0);
    // For three pieces of 14_00, the second return leaves 14_00 paid, less than the card's worth.
    // The charge of 25_00 exceeds that refund, so the rest falls on the last one: 17_00 of 42_00
    // comes back in all.
    expect(mallMoney.balance(me.id) - before).toBe(paid - 25_00);
    expect(cardsHeld(friend.id)).toBe(given.used ? 0 : 1);
  },
);

const cancel = (id: number) => closeByShop(id, '没货了');
/**
 * Leaving out `ended` stands for a group that didn't fill; a text stands for a sale that the mall
 * ended. Only the former charges the buyer for a used card.
 */
const drop = (ended?: string) => (id: number) => {
  run('UPDATE mall_orders SET waits = 1 WHERE id = ?', id);
  dropOrder(id, ended);
};
test.each([
  ['its shop cancels', 0, 0, cancel],
  ['its shop cancels', 1, 0, cancel],
  ['the mall ends the sale', 1, 0, drop('所在的活动已下架')],
  // Otherwise groups that nobody joins would bring cards for nothing.
  ['its group doesn’t fill', 1, 25_00, drop()],
])(
  'for an order whose card was given away: %s, used %i times, costs the buyer %i cents',
  async (_, used, costs, end) => {
    const coat = stock('羊羔绒短外套', 239_00);
    run(
      "UPDATE mall_goods SET award = json_object('cards', json_array(?)) WHERE id = ?",
      LAUNDRY,
      coat.goods,
    );
    // Read before the payment, so a cost of 0 means that the full price came back.
    const before = wealth();
    await me.pay(await me.order([me.shop(coat, 1)]));
    const friend = await giveCardAway(used);
    end(me.last());
    expect([wealth(), cardsHeld(friend.id)]).toEqual([before - costs, 1 - used]);
  },
);

test('a card that expired before the friend used it costs nothing', async () => {
  const [coat] = await buy([stock('羊羔绒短外套', 239_00)]);
  await giveCardAway();
  run(`UPDATE mall_cards_held SET until = '2026-01-01' WHERE until <> ''`);
  const before = wealth();
  await giveBack(coat!);
  expect(wealth()).toBe(before + coat!.paid);
});

/** Buys a basket, and apples with the coupon that it brings: that takes off 10 yuan. */
const basketAndApples = async (price: number) => {
  const basket = await buy([stock('年货礼篮', price)]);
  const coupon = unusedCouponsOf(me.id).find(({ name }) => name === '暖冬生鲜券')!;
  const apples = await buy([stock('红富士苹果', 60_00)], coupon.id);
  // Makes sure that the coupon was really applied, as the amounts in the tests below rest on it.
  expect(apples[0]!.paid).toBe(50_00);
  return { basket: basket[0]!, apples: apples[0]! };
};

// Some baskets cost less than their rewards are worth.
test.each([
  [168_00, ['apples', 'basket']],
  [168_00, ['basket', 'apples']],
  [1_00, ['basket', 'apples']],
] as const)(
  'after returning a basket of %i cents, and the goods bought with its coupon, the buyer has all as before: %j',
  async (price, way) => {
    const before = wealth();
    const bought = await basketAndApples(price);
    for (const what of way) await giveBack(bought[what]);
    expect(wealth()).toBe(before);
  },
);

test('the charge for a coupon is returned with the goods for which it was used, and the notice includes it', async () => {
  const { basket, apples } = await basketAndApples(168_00);
  await giveBack(basket);
  // Read after the basket's return, which already charged 10_00 for the used coupon. The apples
  // then bring back the 50_00 paid and that charge.
  const before = mallMoney.balance(me.id);
  await giveBack(apples);
  expect(mallMoney.balance(me.id) - before).toBe(60_00);
  expect(me.heard().at(-1)).toMatch('60.00元已退回');
});

test('a coupon is charged in proportion to the goods kept of those for which it was used', async () => {
  const before = wealth();
  const { basket, apples } = await basketAndApples(168_00);
  // Refunds 40_00 of the 50_00 paid. A fifth of the coupon's 10_00 stays in use, so returning the
  // basket costs 2_00 on top of the 10_00 kept.
  await giveBack(apples, 10_00);
  await giveBack(basket);
  // A fifth of the box is kept, which costs 12 yuan without the coupon.
  expect(wealth()).toBe(before - 12_00);
});

test('two goods that each bring a coupon bring two, and each takes back its own', async () => {
  const [basket, coat] = [stock('年货礼篮', 168_00), stock('羊羔绒短外套', 239_00)];
  const { award } = row<{ award: string }>('SELECT award FROM mall_goods WHERE id = ?', basket.goods)!;
  run('UPDATE mall_goods SET award = ? WHERE id = ?', award, coat.goods);
  const lines = await buy([basket, coat]);
  // A function, since the coupons have to be counted anew after each return.
  const held = () => unusedCouponsOf(me.id).filter(({ name }) => name === '暖冬生鲜券').length;
  expect(held()).toBe(2);
  await giveBack(lines[0]!);
  expect(held()).toBe(1);
  await giveBack(lines[1]!);
  expect(held()).toBe(0);
});

test('two coupons that couldn’t be charged in full return what each of them was charged', async () => {
  const before = wealth();
  const [basket, coat] = [stock('年货礼篮', 1_00), stock('羊羔绒短外套', 1_00)];
  const { award } = row<{ award: string }>('SELECT award FROM mall_goods WHERE id = ?', basket.goods)!;
  run('UPDATE mall_goods SET award = ? WHERE id = ?', award, coat.goods);
  const lines = await buy([basket, coat]);
  const apples = stock('红富士苹果', 60_00);
  // The list of coupons is read once, before the purchases in the loop use them up. The apples'
  // lines are added last, so both coupons are already spent when the basket and the coat go back,
  // and a refund of 1_00 can't cover a coupon worth 10_00.
  for (const { id, name } of unusedCouponsOf(me.id))
    if (name === '暖冬生鲜券') lines.push(...(await buy([apples], id)));
  expect(lines.map(({ paid }) => paid)).toEqual([1_00, 1_00, 50_00, 50_00]);
  for (const line of lines) await giveBack(line);
  expect(wealth()).toBe(before);
});
