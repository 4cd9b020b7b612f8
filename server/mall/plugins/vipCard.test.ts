/*
 * Follows the paid member card through ordering, payment, renewal, expiry, merged accounts and
 * closing, by calls such as a buyer's app makes. A new buyer stands ready before each test, along
 * with the first and last card on sale. `order` stops at the number of the payment, and `buy` pays
 * it as well, so that tests can look at the time between. `cardOf` shows what the app is told,
 * while `daysLeft` reads the stored period. Tests pass time with `sleep`, and the real clock is
 * restored after each.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './vipCard';
import { sleep } from '../../../tests/buyer';
import { fillShelves, newBuyer, often, ours, rice, type MallBuyer } from '../../../tests/mallBuyer';
import { askMall } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { ownServer } from '../../base/answer';
import { openDatabase, rows, run } from '../../base/database';
import { closeOrder } from '../orders/orderSteps';
import { chancesOf, orderChances } from '../people/gameChances';
import { giveMemberDays, memberCardOf } from '../people/vipCardHolders';
import { mallUser } from '@/resources/account/mallUser';
import { timeOf } from '@/resources/base/format';
import { DAY, HOUR } from '@/resources/base/time';
import { payData } from '@/resources/mall/orders/checkout';
import { goodsDetail, priceOf, type GoodsDetail } from '@/resources/mall/goods/goods';
import {
  buyCard,
  cardRight,
  cardSetting,
  cardRefusals,
  coveredGoods,
  heldCard,
  memberCard,
  termOf,
  type CardHolder,
  type CardOption,
} from '@/resources/mall/plugins/vipCardDetail';
import { requestCancel } from '@/resources/mall/orders/refund';

let me: MallBuyer;
let year: CardOption, month: CardOption;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  // The discount is set on these goods themselves, as `rateOf` takes `vip` first: the tests don't
  // depend on which categories the card covers.
  run(`UPDATE mall_goods SET vip = '9.5' WHERE id = ?`, ours.goods);
  me = await newBuyer();
  const { detail } = (await askMall(memberCard, undefined)) as { detail: CardOption[] };
  // `memberCard` lists the kinds by `attr`. The tests count on 365 days for the first and 30 for
  // the last.
  [year, month] = [detail[0]!, detail.at(-1)!];
});
afterEach(() => void vi.useRealTimers());

const cardOf = async (who = me) => ((await who.askMall(heldCard, undefined)) as { user: CardHolder }).user;
/**
 * A refusal comes back as its text, and callers compare it. Otherwise `told` has the `token` with
 * which `payData` finds the payment.
 */
const order = async (id: number, who = me) => {
  const told = await who.askMall(buyCard, { id });
  return typeof told === 'string' ? told : ((await who.askMall(payData, told)).id as number);
};
const buy = async ({ id }: CardOption, who = me) => who.pay((await order(id, who)) as number);
const daysLeft = (who = me) => (timeOf(memberCardOf(who.id)!.until) - Date.now()) / DAY;
const isKnown = async () => (await me.askMall(mallUser, undefined)).is_vip_card_user;

test('a card is valid from its payment, brings its gifts once, and a renewal begins where the last card ends', async () => {
  const before = me.has();
  const payment = (await order(year.id)) as number;
  expect([await cardOf(), await isKnown(), me.has().coupons]).toEqual([null, 0, before.coupons]);
  // This minute tells payment from order: a card counted from the order would have 364.9993 days
  // left, outside the 0.0005 that `toBeCloseTo(365, 3)` allows.
  sleep(60_000);
  await often(() => me.pay(payment));
  expect(daysLeft()).toBeCloseTo(365, 3);
  // It brings no chances for games.
  expect(chancesOf(me.id, orderChances.game)).toBe(0);
  expect(me.has()).toMatchObject({ coupons: before.coupons + 6, money: before.money - 99_00 });
  expect(rows('SELECT id FROM mall_cards_held WHERE account = ?', me.id)).toHaveLength(2);
  const first = await cardOf();
  expect(first).toMatchObject({ order: [{ detail_id: year.id }], expire: 365 });
  expect(await isKnown()).toBe(1);

  const [from, until] = termOf(month, first);
  expect(from).toBe(first.end_time.slice(0, 10));
  // Both renewals are paid at the same time, and neither may overwrite the other: 365 + 30 + 30 =
  // 425 days.
  await Promise.all([buy(month), buy(month)]);
  expect(daysLeft()).toBeCloseTo(425, 3);
  expect((await cardOf()).start_time).toBe(first.start_time);
  expect(until < (await cardOf()).end_time).toBe(true);

  sleep(425 * DAY - HOUR);
  // Sessions get the new time after the long jump. `heldCard` answers a visitor with a null user,
  // so a lost session would look like an ended card.
  run('UPDATE sessions SET at = ?', Date.now());
  // One hour is left, and `expire` rounds up to a whole day.
  expect((await cardOf()).expire).toBe(1);
  sleep(7_200_000);
  expect([await cardOf(), await isKnown()]).toEqual([null, 0]);
});

test('an unpaid card can be closed, a paid one can’t be called off', async () => {
  await order(year.id);
  closeOrder(me.last());
  expect([await cardOf(), me.has().money]).toEqual([null, 500_00]);
  await buy(month);
  expect(
    await me.askMall(requestCancel, {
      id: me.last(),
      cause: '不想要了',
      remark: '',
      mobile: '',
      pic_list: [],
    }),
  ).toEqual(expect.any(String));
  expect(daysLeft()).toBeCloseTo(30, 3);
  const { status_text, detail } = await me.detail();
  expect([status_text, detail[0]!.is_show_apply_refund]).toEqual(['已完成', false]);
  // None of these ids is a kind of card, not even `ours.id`, which belongs to ordinary goods.
  for (const id of [0, ours.id, -1, 1e9]) expect(await order(id)).toBe('该会员卡已停售，请重新选择');
  expect(await askMall(buyCard, { id: year.id })).toBe('请先登录');
});

test('card holders pay less and no freight, as the goods page says, until the card ends', async () => {
  const form = [me.shop(ours, 1, { send_type: 'express' })];
  const page = async () => {
    const { goods } = (await me.askMall(goodsDetail, { id: ours.goods })) as { goods: GoodsDetail };
    return [priceOf(goods, goods.attr[0]!), goods.goods_marketing?.shipping];
  };
  expect(await page()).toEqual(['33.33', '快递，满59元包邮']);
  expect((await me.preview(form)).total_price).toBe('41.33');
  giveMemberDays(me.id, 1);
  // 33.33 × 0.95 = 31.6635, so 31.66. The 8.00 for freight, part of the 41.33 above, is gone too.
  expect(await page()).toEqual(['31.66', '快递，会员卡免运费']);
  const { mch_list, total_price } = await me.preview(form);
  expect(mch_list[0]).toMatchObject({ express_price: '0.00', express_text: '会员卡免运费' });
  // Goods of other shops cost freight for card holders, too.
  const other = (await me.preview([me.shop(rice, 1, { send_type: 'express' })])).mch_list[0]!;
  expect([Number(other.express_price) > 0, other.express_text]).toEqual([true, undefined]);

  sleep(2 * DAY);
  // The form still sends the total for card holders, 31.66. The card has ended, so the order is
  // refused rather than charged at another price.
  expect(await me.submit(form, { total_price })).toBe('商品价格有变动，请确认后再提交');
  expect((await me.preview(form)).total_price).toBe('41.33');
});

test('when two accounts are merged, their cards are valid one after the other', async () => {
  const other = await newBuyer();
  await buy(year);
  await buy(month, other);
  await buy(month, other);
  sleep(10 * DAY);
  mergeAccounts(other.id, me.id);
  // Each account has used 10 days of its own card by now: 355 and 50 days are left, together 405.
  expect(daysLeft()).toBeCloseTo(365 - 10 + 60 - 10, 2);
  // `heldCard` looks for orders by account and by the causes of the card's periods, so the merge
  // has to move both.
  expect((await cardOf()).order).toHaveLength(3);
  const third = await newBuyer();
  mergeAccounts(me.id, third.id);
  expect(daysLeft(third)).toBeCloseTo(405, 2);
});

test('visitors can see the card, until the operator closes it', async () => {
  const set = (state: string) =>
    ownServer.request('/local/vip-card', { method: 'POST', body: new URLSearchParams({ state }) });
  const { right } = (await askMall(cardRight, undefined)) as {
    right: { image_type_info_detail: { goods: object[] } };
  };
  const { list, pagination } = (await askMall(coveredGoods, { page: 2, size: 10 })) as {
    list: object[];
    pagination: object;
  };
  expect(right.image_type_info_detail.goods.length).toBeGreaterThan(20);
  // Three pages of ten fit the count above: 21 to 30 goods.
  expect([list.length, pagination]).toEqual([10, { page_count: 3 }]);
  for (const [state, reason] of Object.entries(cardRefusals)) {
    await set(state);
    expect([await askMall(cardSetting, undefined), await order(year.id)]).toEqual([reason, reason]);
  }
  await set('all');
  const { goods } = await me.askMall(goodsDetail, { id: ours.goods });
  expect(goods.vip_card_appoint.discount).toBe('9.5');
  // The state is a variable of the plugin, which `beforeEach` doesn't reset.
  await set('open');
});
