/*
 * Runs each kind of mall sale against each change the office can make to its goods, and checks
 * what buyers then see, pay and receive. `sales` holds for each sale how to read its page and list
 * and how to order one piece; `changes` holds the changes. A case takes goods with `find`, picks a
 * kind with `kindOn`, and applies the change before or after an order, payment or cart entry. The
 * helpers share the buyer `me` and the open database transaction, so cases can't run side by side
 * in this file.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './goods';
import { officeWorks, sleep } from '../../tests/buyer';
import { newBuyer, type Kind, type MallBuyer } from '../../tests/mallBuyer';
import { person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { ownServer } from '../base/answer';
import { openDatabase, row, rows, run } from '../base/database';
import { mallMoney, mallPoints } from '../base/payments';
import { findGoods, goodsOf, goodsForPicker } from '../mall/goods/goods';
import { deliveriesOf } from '../mall/deliveries';
import { findOrder, linesOf } from '../mall/orderRecords';
import { handOver } from '../mall/orders/orderSteps';
import { createDraw } from '../mall/plugins/lotteryDraws';
import {
  destroyGoods,
  endedSales,
  goodsSwitch,
  goodsToEdit,
  saveGoods,
  formToSend,
  type GoodsForm,
} from '@/resources/office/goods';
import { withGroups } from '@/resources/office/kinds';
import { centsText } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { addToMallCart, cartList } from '@/resources/mall/orders/cart';
import { payData, type OrderShopForm } from '@/resources/mall/orders/checkout';
import {
  activityCart,
  activityGoods,
  activityGoodsDetail,
  activityList,
  addToActivityCart,
} from '@/resources/mall/community/goods';
import type { GoodsDetail } from '@/resources/mall/goods/goods';
import {
  advanceDetail,
  advanceGoods,
  advanceOrders,
  depositPayment,
  orderInAdvance,
  type AdvanceDetail,
} from '@/resources/mall/plugins/advance';
import {
  bargainDetail,
  bargainGoods,
  bargainProgress,
  cutPrice,
  myBargains,
  startBargain,
  startedBargain,
} from '@/resources/mall/plugins/bargain';
import { bookingDetail, bookingList } from '@/resources/mall/plugins/bookingGoods';
import { bundleDetail, bundleList } from '@/resources/mall/plugins/composition';
import {
  addToFlashCart,
  flashActivities,
  flashGoods,
  flashGoodsDetail,
} from '@/resources/mall/plugins/flashSale';
import {
  claimGift,
  claimPreview,
  giftGoods,
  giftList,
  giftPayment,
  joinGift,
  sharedGift,
} from '@/resources/mall/plugins/gift';
import { pointsGoodsDetail } from '@/resources/mall/plugins/integralMallIndex';
import { pointsGoods } from '@/resources/mall/goods/pointsGoods';
import { drawEntry, drawOfGoods, joinDraw, orderOfPrize } from '@/resources/mall/plugins/lotteryDraw';
import { addToHourCart, hourGoods, hourGoodsDetail, hours } from '@/resources/mall/plugins/miaosha';
import { addToPicks, pickCart, pickGoods, pickIndex } from '@/resources/mall/plugins/pick';
import { groupDetail, groupGoods, groupGoodsList } from '@/resources/mall/plugins/pintuan';
import { weeklyDetail, weeklyIndex, type WeeklyDetail } from '@/resources/mall/plugins/weeklyBuyGoods';
import { addToWholesaleCart, wholesaleDetail, wholesaleList } from '@/resources/mall/plugins/wholesaleGoods';

/**
 * The glob gives functions that import a module when called, not the modules themselves.
 * `beforeAll` must call and await each one so that their top-level code has run before the first
 * request.
 */
const all = import.meta.glob(['../mall/**/*.ts', '!../mall/**/*.test.ts']);
/**
 * `ask`, `order`, `costs` and `money` read this variable at the time of the call. Assigning
 * another buyer in the middle of a case therefore makes all later calls act for that buyer.
 */
let me: MallBuyer;
beforeAll(async () => {
  for (const load of Object.values(all)) await load();
  openDatabase();
  // Picture addresses come back unchanged, so saving a form with pictures doesn't go through the
  // real function.
  vi.spyOn(await import('../base/upload'), 'localPicturePath').mockImplementation((address) => address);
});
// Each case runs in a transaction that is rolled back: the next one starts with the same data and time.
beforeEach(async () => {
  run('BEGIN');
  // This runs inside the transaction, so the deleted rows are back after the rollback. Only the
  // rows for the end of mall activities stay for `officeWorks`.
  run(`DELETE FROM due WHERE kind <> 'mall activity ends'`);
  me = await newBuyer();
  // The new buyer gets points and money, since sales may ask for both. Money is counted in cents:
  // 5000_00 is 5000.00.
  mallPoints.change(me.id, 100_000, '新会员注册赠送');
  mallMoney.change(me.id, 5000_00, '余额充值');
});
// The clock goes back to the real one even if a case failed halfway, so moved time doesn't leak
// into the next case.
afterEach(() => {
  vi.useRealTimers();
  run('ROLLBACK');
});

/** Sets the stock of goods, also in sales with a stock of their own. */
function setStock(goods: number, num: number) {
  // A round counts the pieces gone separately, so its total must include them: with 12 gone and
  // `num` 60, `pieces` becomes 72 and 60 are left. With `num` 0 it equals `gone`, and nothing is
  // left.
  run('UPDATE mall_rounds SET pieces = gone + ? WHERE goods = ?', num, goods);
  run('UPDATE mall_attrs SET stock = ? WHERE goods = ?', num, goods);
  run(
    'UPDATE mall_activity_kinds SET pieces = ? WHERE attr IN (SELECT id FROM mall_attrs WHERE goods = ?)',
    num,
    goods,
  );
}

const office = () => person('13800000009').askMall;
/** The sales that saving the last form will end, as the form says. */
let saidToEnd: string[] = [];
/**
 * Goes the way of the office form: load it, change it, note which sales it says will end, then
 * save it. `saidToEnd` is set only here and not reset between cases, so read it only after a
 * change that uses `edit`. An answer other than an empty string fails the case at once, before
 * later checks could mislead.
 */
async function edit(id: number, change: (form: GoodsForm) => GoodsForm) {
  const form = { ...change((await office()(goodsToEdit.mall, { id })) as GoodsForm), original_price: '' };
  saidToEnd = endedSales(form);
  expect(await office()(saveGoods.mall, { id, form: formToSend(form) })).toBe('');
}
/** Changes the options of the first group; new ones are for sale at the price of the others. */
const options = (id: number, change: (before: { attr_id: number }[], fresh: object) => object[]) =>
  edit(id, (form) => {
    // Only the first group is changed; the others are handed on as they are. The new option takes
    // the number after `last_id`, so it can't be mistaken for an existing one.
    const [first, ...more] = form.attr_groups;
    const fresh = { attr_id: form.last_id + 1, attr_name: '新款', pic_url: '' };
    const attr_list = change(first!.attr_list, fresh) as typeof first.attr_list;
    // The kinds follow from the groups, so `withGroups` has to work them out again after the
    // options changed. Kinds that come out without an id are new and get a stock of 9 below, so
    // that they can be ordered; the others keep theirs.
    const now = { ...form, ...withGroups(form, [{ ...first!, attr_list }, ...more]) };
    return { ...now, attr: now.attr.map((kind) => (kind.id ? kind : { ...kind, stock: '9' })) };
  });

/**
 * The keys are more than titles: `ended` and `inCarts` are looked up by them, and some tests match
 * words in them, such as "deleted" or "replaced". Renaming one changes what is expected. Some
 * entries answer a promise and others don't, so callers await them all.
 */
const changes: Record<string, (id: number) => unknown> = {
  'an option is added': (id) => options(id, (before, fresh) => [...before, fresh]),
  'an option is removed': (id) => options(id, ([, ...others]) => others),
  'all options are replaced': (id) => options(id, (_, fresh) => [fresh]),
  'the price is lowered': (id) =>
    edit(id, (form) => ({ ...form, attr: form.attr.map((kind) => ({ ...kind, price: '2.50' })) })),
  'they leave the shelf': (id) => office()(goodsSwitch.mall, { id, status: 0 }),
  'they are deleted': (id) => office()(destroyGoods.mall, { id }),
  'they are sold out': (id) => setStock(id, 0),
  'their shop is shut': (id) => run('UPDATE mall_goods SET shut = 1 WHERE id = ?', id),
};

type Page = Pick<GoodsDetail, 'attr' | 'goods_num' | 'is_finish_sell'>;
/**
 * `order` gets the page that was read before, because some sales take the round, group or week to
 * order from it.
 */
interface Sale {
  /** The beginning of the goods' name; without it the first goods of the list are used. */
  goods?: string;
  page(goods: number): Promise<Page>;
  list(): Promise<{ id: number }[]>;
  /** Orders one piece, and answers the id of the payment, or the refusal. */
  order(kind: Kind, page: Page): Promise<number | string>;
}

/** Each page and list has another type. */
type Told = any; // eslint-disable-line @typescript-eslint/no-explicit-any
const ask = (call: Told, asked: object = {}): Promise<Told> => me.askMall(call, asked);
/**
 * Asks for up to 100 entries at once so that the goods looked for are on the first page. Fields in
 * `asked` replace these defaults.
 */
const listOf = async (call: Told, asked = {}) => (await ask(call, { page: 1, size: 100, ...asked })).list;

/**
 * Submits an order of one shop and asks for its payment. `line` is for fields of the first goods
 * line, and the remaining entries are for the shop's part of the order; they can replace the
 * default `send_type`. A string from `submit` is the refusal and is passed on as it is, so callers
 * tell success from refusal by the type.
 */
async function order(
  sign: string,
  kind: Kind,
  { num = 1, line = {}, ...more }: { num?: number; line?: object; [entry: string]: unknown } = {},
) {
  const entry = me.shop(kind, num, { send_type: 'offline', ...more });
  Object.assign(entry.goods_list[0]!, line);
  const told = await me.submit([entry], {}, sign);
  return typeof told === 'string' ? told : ((await ask(payData, told)).id as number);
}
/**
 * For sales that need nothing beyond their sign and the kind.
 */
const inRound = (sign: string) => (kind: Kind) => order(sign, kind);
const BOOTS = '防滑短靴';
const bundle = () =>
  row<{ id: number }>(`SELECT id FROM mall_compositions WHERE name = '从头暖到脚三件套'`)!.id;
/**
 * Takes an activity with status 1 and more than 4 goods. Page, list and order each call this again
 * and get the same activity, because they ask the same question.
 */
const activity = async () => {
  const middleman_id = person(demo.resident).id;
  const { list } = await ask(activityList, { page: 1, middleman_id });
  const { id } = list.find((one: Told) => one.activity_status === 1 && one.goods_count > 4);
  return { activity_id: id as number, middleman_id };
};

/**
 * The keys are the signs that orders are submitted with, and `costs`, `ended` and the test titles
 * use them too.
 */
const sales: Record<string, Sale> = {
  pintuan: {
    goods: '抗风长柄伞',
    page: async (goods_id) => (await ask(groupGoods, { goods_id })).detail,
    list: () => listOf(groupGoodsList),
    order: (kind) => order('pintuan', kind, { pintuan_group_id: 0 }),
  },
  weekly_buy: {
    goods: '茉莉花茶',
    page: async (goods_id) => (await ask(weeklyDetail, { goods_id })).goods,
    list: () => listOf(weeklyIndex),
    // Takes the first group and the first week that the page offers. These orders are delivered by
    // express, unlike the default of `order`.
    order(kind, page) {
      const { groups, plugin } = page as WeeklyDetail;
      const line = { group_id: groups[0]!.group_id, week_key: plugin.list[0]!.week_key };
      return order('weekly_buy', kind, { send_type: 'express', line });
    },
  },
  advance: {
    goods: '抗风长柄伞',
    page: async (id) => (await ask(advanceDetail, { id })).detail,
    list: () => listOf(advanceGoods),
    // A pre-sale has its own call for ordering, so this doesn't use `order`. The id answered is
    // that of the deposit's payment; the rest is paid later with a second order.
    async order({ id, goods: goods_id }, page) {
      const { advanceGoods: round } = page as AdvanceDetail;
      const asked = { goods_id, goods_attr_id: id, goods_num: '1', advance_goods_id: round.id };
      const told = await ask(orderInAdvance, asked);
      return typeof told === 'string' ? told : (await ask(depositPayment, told)).id;
    },
  },
  bargain: {
    goods: '抗风长柄伞',
    page: async (goods_id) => (await ask(bargainDetail, { goods_id })).bargain.goods,
    list: () => listOf(bargainGoods),
    // Starting may be answered with a queue id, and then the result must be asked for separately.
    // The fields of the started bargain go into the order, which is how the order finds it.
    async order(kind) {
      const told = await ask(startBargain, { goods_id: kind.goods });
      const begun = told.queueId ? await ask(startedBargain, told) : told;
      return typeof begun === 'string' ? begun : order('bargain', kind, begun);
    },
  },
  pick: {
    goods: '触屏针织手套',
    page: async (id) => (await ask(pickGoods, { id })).detail,
    list: () => listOf(pickIndex),
    // The activity sets how many pieces make up an order, so `rule_num` of the same kind are
    // added. The order must name the cart line; if the cart stayed empty, the answer to adding is
    // the refusal.
    async order(kind) {
      const { id: pick_activity_id, rule_num: num } = (await ask(pickIndex, { page: 1 })).activity;
      const added = await ask(addToPicks, { goods_id: kind.goods, attr: kind.id, num, pick_activity_id });
      const [line] = (await ask(pickCart)).list;
      return line ? order('pick', kind, { num, pick_activity_id, line: { cart_id: line.id } }) : added;
    },
  },
  integral_mall: {
    goods: '手编收纳篮',
    page: async (id) => (await ask(pointsGoodsDetail, { id })).detail,
    list: () => listOf(pointsGoods),
    order: inRound('integral_mall'),
  },
  wholesale: {
    goods: BOOTS,
    page: async (id) => (await ask(wholesaleDetail, { id })).detail,
    list: () => listOf(wholesaleList, { cat_id: 0 }),
    // Five pieces are ordered here, so `costs` has to divide by the number to get the price of
    // one.
    order: (kind) => order('wholesale', kind, { num: 5 }),
  },
  booking: {
    goods: '羊羔绒短外套',
    page: async (goods_id) => (await ask(bookingDetail, { goods_id, longitude: '', latitude: '' })).list,
    list: () => listOf(bookingList, { cat_id: 0 }),
    order: inRound('booking'),
  },
  composition: {
    goods: '羊毛围巾手套礼盒',
    page: async (id) =>
      (await ask(bundleDetail, { composition_id: bundle() })).bundle.goods.find((one: Told) => one.id === id),
    list: async () => (await listOf(bundleList)).flatMap((one: Told) => one.goods_list),
    // A bundle is ordered whole: the kind under test plus, for each of the other goods, its first
    // kind in stock. `me.shop` makes one line for each, and together they replace the single line
    // that `order` would build.
    async order(kind) {
      const { goods } = (await ask(bundleDetail, { composition_id: bundle() })).bundle;
      const others = goods.filter(({ id }: Told) => id !== kind.goods);
      const goods_list = [
        kind,
        ...others.map(({ id, attr }: Told) => ({
          id: attr.find(({ stock }: Told) => stock).id,
          goods: id,
          mch: 0,
        })),
      ].flatMap((one) => me.shop(one, 1).goods_list);
      return order('composition', kind, { goods_list, composition_id: bundle() });
    },
  },
  community: {
    goods: '红富士苹果',
    // A refusal becomes a page without kinds. `kindOn` then finds nothing to order, while the
    // refusal itself is still checked by `expectSound`.
    page: async (goods_id) => {
      const told = await ask(activityGoodsDetail, { goods_id, ...(await activity()) });
      // The page shows the refusal, and links to the other groups.
      return told.goods ?? { attr: [], refused: told };
    },
    list: async () => listOf(activityGoods, { cat_id: 0, ...(await activity()) }),
    order: async (kind) => order('community', kind, { ...(await activity()), mobile: me.phone }),
  },
  flash_sale: {
    page: async (id) => (await ask(flashGoodsDetail, { id })).detail,
    list: async () => listOf(flashGoods, { activity_id: (await ask(flashActivities)).activity.id }),
    order: inRound('flash_sale'),
  },
  miaosha: {
    page: async (id) => (await ask(hourGoodsDetail, { id, is_activity: 1 })).detail,
    // The goods of the first hour are listed. This list has the goods' id in `goods_id`, so it is
    // renamed to match the other lists.
    list: async () => {
      const { open_time } = (await ask(hours)).list[0];
      const list = await listOf(hourGoods, { open_time, type: 1 });
      return list.map(({ goods_id: id }: Told) => ({ id }));
    },
    order: inRound('miaosha'),
  },
  gift: {
    goods: '抗风长柄伞',
    page: async (id) => {
      const told = await ask(giftGoods, { id });
      return told.goods ?? { attr: [], refused: told };
    },
    list: () => listOf(giftList),
    order: (kind) => order('gift', kind, { send_type: '', type: 'direct_open', open_type: 1 }),
  },
};

/** Checks that an answer has no missing values or invalid numbers, and is no server error. */
function expectSound(answer: unknown) {
  // A refusal is a string and fails here. JSON leaves out undefined fields and turns NaN into
  // null, so the words "undefined" and "NaN" are found only inside texts; an invalid number in a
  // price shows up as null, which the last part of the pattern finds.
  expect(answer).toBeTypeOf('object');
  expect(JSON.stringify(answer)).not.toMatch(/undefined|NaN|开小差|"price[a-z_]*":null/);
}

/**
 * Reads the price as it is now, so after a change it is the new one.
 */
const usual = (attr: number) =>
  row<{ price: number }>('SELECT price FROM mall_attrs WHERE id = ?', attr)!.price;
/** The price at which each piece was ordered, by delivery. */
function costs(sign: string) {
  // A pre-sale order has a table of its own. The deposit counts if it is higher than the price,
  // since the buyer has then paid at least that much.
  if (sign === 'advance')
    return rows<{ attr: number; each: number }>(
      'SELECT attr, max(price, deposit) AS each FROM mall_advance_orders WHERE account = ?',
      me.id,
    );
  // The cost of a line covers all its pieces and, for `weekly_buy`, three deliveries. A line of
  // 90.00 for one piece thus counts as 30.00 each.
  return linesOf(me.last()).map(({ attr, cost, num }) => {
    const times = sign === 'weekly_buy' ? 3 : 1;
    return { attr, each: cost / num / times };
  });
}

const cases = Object.keys(sales).flatMap((sign) =>
  Object.keys(changes).map((change) => [sign, change] as const),
);

/**
 * Named goods are found by the start of their name. Otherwise the first listed goods with several
 * kinds and a price below 100.00 are taken: with only one kind, removing an option would leave
 * nothing to sell.
 */
async function find({ goods: start, list }: Sale) {
  const id = start
    ? findGoods('instr(name, ?) = 1', start)[0]!.id
    : (await list()).find(({ id }) => goodsForPicker(id).attr.length > 1 && goodsOf(id).cheapest < 100_00)!
        .id;
  // The stock is set here so that only the change under test can make the goods sold out.
  setStock(id, 60);
  return id;
}
/**
 * Answers the first kind in stock, or undefined if there is none. After a change it may be another
 * kind than before, so tests that order later must pick theirs first.
 */
const kindOn = (page: Page, goods: number): Kind | undefined => {
  const kind = page.attr.find(({ stock }) => stock);
  return kind && { id: kind.id, goods, mch: goodsOf(goods).mch };
};

/** The sales that each change ends, because their kinds are removed, or because the discount would exceed the price. */
const ended: Record<string, string[]> = {
  'an option is removed': ['bargain'],
  'all options are replaced': [
    'pintuan',
    'weekly_buy',
    'advance',
    'bargain',
    'integral_mall',
    'community',
    'flash_sale',
    'miaosha',
  ],
  'the price is lowered': ['advance', 'bargain', 'integral_mall', 'wholesale', 'booking', 'composition'],
};

test.each(cases)(
  '%s: after %s, all pages still work, and no price is higher than without the sale',
  async (sign, change) => {
    const sale = sales[sign]!;
    const goods = await find(sale);
    await changes[change]!(goods);
    const page = await sale.page(goods);
    expectSound(page);
    const list = await sale.list();
    expectSound(list);
    // Read after the change, so what is expected follows from the present state of the goods and
    // not from the name of the change.
    const { onShelf, stock } = goodsOf(goods);
    const runs = Boolean(onShelf && !ended[change]?.includes(sign));
    // A bundle can't be bought if one of its goods is sold out.
    if (stock || sign !== 'composition') expect(list.some(({ id }) => id === goods)).toBe(runs);
    const kind = kindOn(page, goods);
    // For goods off the shelf nothing is demanded of the kinds: the page may still show some, but
    // ordering them must then be refused, as checked below.
    if (onShelf) expect(Boolean(kind)).toBe(runs && stock > 0);
    if (!kind) return;
    const told = await sale.order(kind, page);
    if (!onShelf) return expect(told).toMatch(/下架|结束/);
    expect(told).toBeTypeOf('number');
    // If the price was lowered to 2.50, a piece may cost at most 250 cents here, even if the sale
    // was set up with a higher price.
    for (const { attr, each } of costs(sign)) expect(each).toBeLessThanOrEqual(usual(attr));
  },
);

const money = () => mallMoney.balance(me.id);
/**
 * An order in a pre-sale pays only the deposit and has no order record of the usual form yet; a
 * test of its own follows below.
 */
const ordered = cases.filter(([sign]) => sign !== 'advance');
test.each(ordered)(
  '%s: if %s after an order was paid, the order is completed or refunded',
  async (sign, change) => {
    const sale = sales[sign]!;
    const goods = await find(sale);
    const page = await sale.page(goods);
    // Taken before the payment, so that a refund can be checked to the cent.
    const before = money();
    await me.pay((await sale.order(kindOn(page, goods)!, page)) as number);
    const order = me.last();
    expect(findOrder(order)!.is_pay).toBe(1);
    await changes[change]!(goods);
    expectSound(await sale.page(goods));
    expectSound(await me.detail(order));
    // No other user could join such a group.
    const isClosed = sign === 'pintuan' && /deleted|replaced/.test(change);
    // Losing its goods or all its kinds closes the group at once, with status 3; after other
    // changes it stays open with status 1. The form must have announced this, but only option
    // changes are compared, because `saidToEnd` is stale for changes that don't save the form.
    if (sign === 'pintuan') {
      const id = (await me.detail(order)).plugin_data!.pintuan_group_id;
      const { detail } = await ask(groupDetail, { id });
      expectSound(detail);
      expect(detail.status).toBe(isClosed ? 3 : 1);
      if (/option/.test(change)) expect(saidToEnd).toHaveLength(isClosed ? 1 : 0);
    }
    // Four days let groups and unclaimed gifts run out, and the office then does the work that has
    // come due.
    sleep(4 * DAY);
    officeWorks(2);
    const { cancel_status, is_send } = findOrder(order)!;
    // A cancelled order must give back the full amount. Any other must have been sent, have
    // deliveries planned, or be ready to hand over; `handOver` is tried last because it changes
    // the order.
    if (cancel_status) expect(money()).toBe(before);
    else
      expect(
        is_send || deliveriesOf(order).length || handOver(order, { clerk: person(demo.resident).id }),
      ).toBeTruthy();
    // Refunded are groups with too few members, and gifts that were not claimed.
    const why = { pintuan: /未成团，/, gift: /没有人领取，/, community: /未成团，/ }[sign];
    // For signs without an entry `why` is undefined, so those orders must not be cancelled and the
    // buyer must hear nothing.
    expect(Boolean(cancel_status)).toBe(Boolean(why));
    expect(me.heard()).toEqual(why ? [expect.stringMatching(why)] : []);
    // The message gives the goods as the reason only if the change closed the group, not if time
    // ran out.
    if (sign === 'pintuan') expect(/因商品(下架|规格已更换)/.test(me.heard()[0]!)).toBe(isClosed);
    expectSound(await me.detail(order));
  },
);

test.each(Object.keys(changes))('the rest of a pre-sale is paid as agreed, even if %s', async (change) => {
  const sale = sales.advance!;
  const goods = await find(sale);
  const page = (await sale.page(goods)) as AdvanceDetail;
  const kind = kindOn(page, goods)!;
  await me.pay((await sale.order(kind, page)) as number);
  const look = async () => (await listOf(advanceOrders))[0];
  // The amount due is noted before the change; it must be the same afterwards and be exactly what
  // the second payment takes.
  const { tail_money, id: advance_order_id } = await look();
  await changes[change]!(goods);
  // Ends the deposit period of these goods, so that the rest can be paid without waiting for its
  // real end.
  await ownServer.request('/local/deposits-end', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ goods }),
  });
  sleep(2000);
  expect(await look()).toMatchObject({ status_num: 3, tail_money });
  const before = money();
  // The kind was chosen before the change and may no longer exist. `advance_order_id` ties this
  // order to the deposit already paid.
  await me.pay((await order('advance', kind, { advance_order_id })) as number);
  expect(centsText(before - money())).toBe(tail_money);
  officeWorks(2);
  expect(await look()).toMatchObject({ status_num: 4 });
});

test.each(Object.keys(changes))('a running bargain shows its state after %s', async (change) => {
  const sale = sales.bargain!;
  const goods = await find(sale);
  const kind = kindOn(await sale.page(goods), goods)!;
  const { bargain_order_id } = await ask(startedBargain, await ask(startBargain, { goods_id: goods }));
  await changes[change]!(goods);
  const progress = await ask(bargainProgress, { bargain_order_id, page: 1 });
  expectSound(progress);
  // Only deleting the goods gives the bargain another status. After other changes it stays 0, and
  // `why_not` has to tell whether it can still be ordered.
  expect(progress.status).toBe(change === 'they are deleted' ? 2 : 0);
  const [listed] = await listOf(myBargains);
  expect(listed.why_not).toBe(progress.why_not);
  const { onShelf } = goodsOf(goods);
  const cut = await ask(cutPrice, { bargain_order_id });
  if (!onShelf) expect(cut).toMatch(/下架|结束/);
  const told = await order('bargain', kind, { bargain_order_id });
  // The page shows the reason before the user tries to order.
  expect(Boolean(progress.status || progress.why_not)).toBe(typeof told === 'string');
  if (typeof told === 'string') return expect(told).toMatch(/下架|结束|售罄/);
  for (const { attr, each } of costs('bargain')) expect(each).toBeLessThanOrEqual(usual(attr));
});

test.each(Object.keys(changes))('a claimed gift is still sent, even if %s', async (change) => {
  const goods = await find(sales.gift!);
  const kind = kindOn(await sales.gift!.page(goods), goods)!;
  // `me` becomes the receiver below, so the giver is kept to find the gift and to check at the end
  // that no message reached them.
  const giver = me;
  await giver.pay((await sales.gift!.order(kind, await sales.gift!.page(goods))) as number);
  me = await newBuyer();
  const { id: gift_id } = row<{ id: number }>('SELECT id FROM mall_gifts WHERE account = ?', giver.id)!;
  // The receiver joins before the change, which gives a claim that the change must not take away.
  const { id: user_order_id } = await ask(joinGift, { gift_id, turn_no: '' });
  await changes[change]!(goods);
  expectSound(await ask(sharedGift, { gift_id, turn_no: '' }));
  const entry = me.shop(kind, 1, { send_type: 'express' });
  // Each line carries the id from joining, which marks it as a claim of this gift and not a
  // purchase.
  const goods_list = entry.goods_list.map((line) => ({ ...line, user_order_id, form_data: null }));
  const list = [{ ...entry, distance: 0 as const, goods_list }];
  const form_data = { address_id: 0, address: {}, list };
  expectSound(await ask(claimPreview, { form_data }));
  await me.pay((await ask(payData, await ask(claimGift, { form_data }))).id);
  officeWorks(3);
  expect(findOrder(me.last())).toMatchObject({ is_send: 1, cancel_status: 0 });
  expect(giver.heard()).toEqual([]);
});

/** The carts by sale: how to add a piece, and how to read the message shown for the first one. */
const carts: Record<string, [put: (kind: Kind) => Promise<unknown>, look: () => Promise<string>]> = {
  '': [({ goods: goods_id, id: attr }) => ask(addToMallCart, { goods_id, attr, num: 1 }), firstInCart],
  flash_sale: [(kind) => ask(addToFlashCart, { flash_sale_goods_id: kind.goods, ...one(kind) }), firstInCart],
  miaosha: [(kind) => ask(addToHourCart, { miaosha_goods_id: kind.goods, ...one(kind) }), firstInCart],
  wholesale: [({ id }) => ask(addToWholesaleCart, { attr: [{ id, number: 5 }] }), firstInCart],
  pick: [
    async ({ goods: goods_id, id: attr }) => {
      const { id: pick_activity_id } = (await ask(pickIndex, { page: 1 })).activity;
      return ask(addToPicks, { goods_id, attr, num: 1, pick_activity_id });
    },
    async () => first(await ask(pickCart)).invalid,
  ],
  community: [
    async ({ goods: goods_id, id: goods_attr_id }) =>
      ask(addToActivityCart, { ...(await activity()), goods_id, goods_attr_id, num: 1 }),
    async () => (first(await ask(activityCart, await activity())).is_exist ? '' : '已失效'),
  ],
};
/**
 * This may stand below `carts`, because it is used only inside functions that run later, in the
 * tests.
 */
const one = ({ id: attr_id }: Kind) => ({ attr_id, num: 1 });
function first(cart: Told) {
  expectSound(cart);
  return cart.list[0];
}
/**
 * This must stay a function declaration: `carts` uses it as a value further up, where a constant
 * would not be set yet.
 */
async function firstInCart(): Promise<string> {
  return first(await ask(cartList)).goods_list[0].invalid;
}

/**
 * Changes without an entry leave the piece for sale, so the message must stay empty, except where
 * the sale itself ends. Carts word their messages differently, hence the two choices.
 */
const inCarts: Record<string, RegExp | undefined> = {
  'an option is removed': /^(该规格已下架|已失效)$/,
  'all options are replaced': /^(该规格已下架|已失效)$/,
  'they leave the shelf': /^(该商品已下架|已失效)$/,
  'they are deleted': /^(该商品已下架|已失效)$/,
  'they are sold out': /^(已售罄|已失效)$/,
  'their shop is shut': /^(该商品已下架|已失效)$/,
};
const cartCases = Object.keys(carts).flatMap((sign) =>
  Object.keys(changes).map((change) => [sign, change] as const),
);
test.each(cartCases)(
  'cart of %s: it shows whether a piece can still be bought after %s',
  async (sign, change) => {
    const [put, look] = carts[sign]!;
    // The ordinary cart has no sale of its own, so it borrows the goods of `pintuan` and reads
    // their kinds with `goodsForPicker`.
    const goods = await find(sales[sign || 'pintuan']!);
    const page = sign ? await sales[sign]!.page(goods) : goodsForPicker(goods);
    await put(kindOn(page, goods)!);
    expect(await look()).toBe('');
    await changes[change]!(goods);
    // Goods leave the sale if its discount exceeds their new price.
    const isOver = sign === 'wholesale' && change === 'the price is lowered';
    expect(await look()).toMatch(inCarts[change] ?? (isOver ? /^活动已结束$/ : /^$/));
  },
);

test.each(Object.entries(changes))(
  'prizes and gifts can still be claimed, even if %s',
  async (name, change) => {
    const goods = await find(sales.gift!);
    const kind = kindOn(goodsForPicker(goods), goods)!;
    const draw = { attr: kind.id, stock: 1, points: 30, days: 0, place: 0 };
    // The first draw runs from now to second 60, the next from second 30 to 60. The change comes
    // in between, so one draw has been joined before it and the other starts after it.
    const lottery_id = createDraw({ ...draw, starts: Date.now(), ends: Date.now() + 60_000 });
    const next = createDraw({ ...draw, starts: Date.now() + 30_000, ends: Date.now() + 60_000 });
    await ask(joinDraw, { lottery_id });
    const friend = await newBuyer();
    const gift = friend.shop(kind, 1, { type: 'direct_open', open_type: 1 });
    const { id, gift_id } = await friend.askMall(giftPayment, await friend.submit([gift], {}, 'gift'));
    await friend.pay(id);

    await change(goods);
    for (const of of [lottery_id, next]) expectSound(await ask(drawOfGoods, { lottery_id: of }));
    // At second 31 the next draw has started and not yet ended, so a refusal to join can only come
    // from the goods.
    sleep(31_000);
    // There are no draws for goods that are no longer available.
    const isLeft = !/replaced|removed|deleted|sold out/.test(name);
    expect(typeof (await ask(joinDraw, { lottery_id: next }))).toBe(isLeft ? 'object' : 'string');
    // At second 62 the first draw is over and its prize can be claimed. It has one prize and this
    // case enters one buyer.
    sleep(31_000);
    const won = await ask(drawEntry, { id: 0, lottery_id, page: 1 });
    expectSound(won);
    // The prize's fields are laid over an ordinary shop entry. An answer with a token means the
    // order was accepted; a refusal would be a string.
    const [prize] = orderOfPrize(won.list);
    expect(
      await me.submit([{ ...me.shop(kind, 1), ...prize } as OrderShopForm], {}, 'lottery'),
    ).toHaveProperty('token');

    // Here the gift is joined only after the change, unlike in the test of claimed gifts above: a
    // paid gift must stay open to a receiver who comes later.
    const { id: user_order_id } = await ask(joinGift, { gift_id });
    const claim = me.shop(kind, 1, { send_type: 'express' });
    const goods_list = claim.goods_list.map((line) => ({ ...line, user_order_id, form_data: null }));
    const form_data = {
      address_id: 0,
      address: {},
      list: [{ ...claim, goods_list }],
    };
    expect(await ask(claimGift, { form_data })).toHaveProperty('token');
  },
);
