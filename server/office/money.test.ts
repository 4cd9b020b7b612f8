/*
 * Plays a merchant's earnings through from a sale to the payout, against a database opened once
 * for the whole run. A buyer orders and pays, order steps or refunds move the merchant's money,
 * and the ledger is read before and after to see which stage changed by how many cents. Paid
 * orders add to `pending`, finishing an order moves that to `free`, a request for cash moves it to
 * `held`, and a payout to `paid`. The later tests put requests in with the shop's office token and
 * let the mall's admin or `officeWorks` deal with them. Shelves and buyer are new for each test,
 * but the ledger keeps growing, so expectations compare changes or the newest records.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import './cashReview';
import './money';
import { openOffice } from './login';
import { earnedPurse, earnedBy } from '../mall/earning/ledger';
import { linesOf } from '../mall/orderRecords';
import { approveRefund, completeRefund } from '../mall/orders/refund';
import {
  acceptCancellation,
  changePrice,
  finishOrder,
  refundPieces,
  handOver,
} from '../mall/orders/orderSteps';
import { officeWorks } from '../../tests/buyer';
import {
  deliver,
  newBuyer,
  often,
  ours,
  fillShelves,
  rice,
  stock,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../tests/mallBuyer';
import { askMall, person } from '../../tests/person';
import { demo, newSession } from '../base/accountRecords';
import { insert, openDatabase, row, run } from '../base/database';
import { mallMoney } from '../base/payments';
import { centsText, monthText } from '@/resources/base/format';
import { askForCash, askForShopCash, shopCashSetting } from '@/resources/mall/earning/cashOut';
import { payOneOrder } from '@/resources/mall/orders/order';
import { applyForRefund, requestCancel } from '@/resources/mall/orders/refund';
import { cashReviews, switchCash, type ReviewedCash } from '@/resources/office/cashReview';
import { changeShopPassword } from '@/resources/office/login';
import { shopCashes, shopChanges, shopIncomes, shopMoney } from '@/resources/office/money';

/**
 * The query in `atStore` has the same 3 written into its SQL, so both must be changed together.
 */
const SHOP = 3;
const asShop = { mch_id: SHOP };
const date = monthText(new Date());
let pears: Kind, buyer: MallBuyer, owner: ReturnType<typeof person>, admin: typeof owner, token: string;

beforeAll(() => {
  openDatabase();
  owner = person(demo.merchant);
  admin = person(demo.admin);
  token = openOffice(SHOP);
});
beforeEach(async () => {
  fillShelves();
  pears = stock('雪花香梨', 22_25);
  buyer = await newBuyer();
});
// Tests below close the shop or double its rate, and the database outlives them. The rate counts
// thousandths: 50 of them take 2.225 from 44.50.
afterEach(() => run('UPDATE mall_shops SET shut = 0, transfer_rate = 50'));

/**
 * A function, because `owner` gets its value in `beforeAll`, after this line has run.
 */
const has = () => earnedBy(`mch ${SHOP}`, owner.id);
/** How `job` changes the shop's money, in cents. */
async function gains(job: () => unknown) {
  const before = has();
  await job();
  const after = has();
  // Stages that didn't change are left out, so an empty list means that no money moved on balance.
  // The rest keep the key order of the ledger's answer, and the expectations depend on it:
  // `pending` before `free`, `free` before `held`, `held` before `paid`.
  return Object.entries(after).flatMap(([stage, cents]) => {
    const more = cents - before[stage as keyof typeof before];
    return more ? [`${stage} ${more}`] : [];
  });
}
const buy = async (num: number, more = {}) => {
  await buyer.pay(await buyer.order([buyer.shop(pears, num, more)]));
  return buyer.last();
};
const pickup = { send_type: 'offline', store_id: 0 };
/**
 * The store is looked up on each call, since the database isn't open yet when this module loads.
 * Its id replaces the 0 from `pickup`.
 */
const atStore = () => ({
  ...pickup,
  store_id: row<{ id: number }>('SELECT id FROM mall_stores WHERE mch = 3')!.id,
});

test('an order brings its merchant what was paid, less the mall’s share of the goods', async () => {
  let order = 0;
  // 44.50 and 6 for freight; the mall keeps 2.225 of that, rounded up to whole cents.
  expect(await gains(async () => (order = await buy(2)))).toEqual([`pending ${44_50 - 2_23 + 6_00}`]);
  // A new rate doesn't apply to orders that were paid before.
  run('UPDATE mall_shops SET transfer_rate = 100 WHERE id = ?', SHOP);
  // The mall's share of 2.23 is split into 1.11 for the returned piece and 1.12 for the one that
  // stays, which is 1.1125 rounded up. At the new rate the remaining piece would have cost the
  // merchant 2.23.
  expect(await gains(() => refundPieces(linesOf(order)[0]!, 1))).toEqual([`pending ${-(22_25 - 1_11)}`]);
  deliver(order);
  const rest = 22_25 - 1_12 + 6_00;
  // Finishing twice must move the money once. The rest is 48.27 − 21.14 = 27.13, the same as 22.25
  // − 1.12 + 6.00, so `pending` ends where it was before the order.
  expect(await gains(() => [finishOrder(order), finishOrder(order)])).toEqual([
    `pending ${-rest}`,
    `free ${rest}`,
  ]);
  // The new rate does count for an order paid after the change: 10 % of 22.25 is 2.225, rounded up
  // to 2.23.
  expect(await gains(() => buy(1))).toEqual([`pending ${22_25 - 2_23 + 6_00}`]);
});

test('merchants never gain by buying from their own shop, whatever goods and freight cost', async () => {
  // Kept to be written back further down, because the gift replaces the award in the goods' own
  // row.
  const { award } = row<{ award: string }>('SELECT award FROM mall_goods WHERE id = ?', pears.goods)!;
  const gift = JSON.stringify({ integral: 50, balance: 1_00, coupons: [1], cards: [1] });
  run('UPDATE mall_goods SET award = ? WHERE id = ?', gift, pears.goods);
  run('UPDATE mall_attrs SET price = 1, stock = 9999 WHERE id = ?', pears.id);
  const before = buyer.has();
  await buy(9999);
  // Points count as cents here. 5 % of 99.99 is 4.9995 and 2 % is 1.9998, which leaves 2.9997, so
  // 299 points are the most that can be given without a loss. The 0 says that the balance fell by
  // exactly 99.99, without the one yuan from the gift.
  const { money, points, coupons } = buyer.has();
  // The mall keeps 5 % of the 99.99 yuan; recharging them had brought a bonus of 2 %.
  expect([money - before.money + 99_99, points - before.points]).toEqual([0, 2_99]);
  expect(coupons).toBe(before.coupons);
  // Cheap goods and the usual freight: recharging the money for both had brought 2 %.
  for (const price of [1, 1_00, 5_00, 10_00, 22_25]) {
    run('UPDATE mall_attrs SET price = ?, stock = 1 WHERE id = ?', price, pears.id);
    const had = [buyer.has(), has()] as const;
    await buy(1);
    const now = [buyer.has(), has()] as const;
    // What the buyer got on top of the purchase: adding the price and the freight back to the new
    // balance leaves just the gifts of money, and the points are added as cents.
    const gifts = now[0].money + price + 6_00 - had[0].money + (now[0].points - had[0].points);
    // Buyer and merchant are counted as one person: gifts, the merchant's new `pending` and the 2
    // % bonus, less what was paid. For goods of 1 cent, 6.01 is paid, the bonus is 12.02 cents and
    // the merchant gets 5.88, so without gifts the result is −0.98 cents. This `gains` hides the
    // helper of the same name inside the loop.
    const gains = gifts + now[1].pending - had[1].pending + (price + 6_00) * 0.02 - (price + 6_00);
    expect(gains, String(price)).toBeLessThanOrEqual(0);
  }
  // After a partial refund the merchant keeps the freight, with fewer goods to take the mall's share from.
  for (const part of [0.2, 0.5, 0.8, 0.95]) {
    run('UPDATE mall_attrs SET price = 6000, stock = 1 WHERE id = ?', pears.id);
    const had = [buyer.has(), has()] as const;
    deliver(await buy(1));
    const { id } = linesOf(buyer.last())[0]!;
    // At 0.95, 57.00 goes back and 9.00 stays spent, 6.00 of it freight. 5 % of the remaining 3.00
    // is 15 cents, but the recharge bonus on 9.00 is 18 cents, so a share taken from the goods
    // alone would leave the merchant a profit.
    const back = Math.round(60_00 * part);
    const asked = {
      id,
      type: 3,
      goods_status: '已收到货',
      refund_price: centsText(back),
      ...unwanted,
    } as const;
    const refund = (await buyer.askMall(applyForRefund, asked)).id;
    approveRefund(refund);
    completeRefund(refund);
    const now = [buyer.has(), has()] as const;
    const spent = 66_00 - back;
    const gifts = now[0].money + spent - had[0].money + (now[0].points - had[0].points);
    const gains = gifts + now[1].pending - had[1].pending + spent * 0.02 - spent;
    expect(gains, String(part)).toBeLessThanOrEqual(0);
  }
  run('UPDATE mall_goods SET award = ? WHERE id = ?', award, pears.goods);
  // Goods for one cent with the usual freight, which was recharged money, too.
  run('UPDATE mall_attrs SET price = 1, stock = 1 WHERE id = ?', pears.id);
  // 5 % of one cent wouldn't cover the recharge bonus. 2 % of 6.01 is 12.02 cents, rounded up to
  // the 13 that the mall keeps.
  expect(await gains(() => buy(1))).toEqual([`pending ${6_01 - 13}`]);

  run('UPDATE mall_attrs SET price = 2225, stock = 3 WHERE id = ?', pears.id);
  await buyer.order([buyer.shop(pears, 1)]);
  const order = buyer.last();
  changePrice(order, { goods: 1, freight: 28_24 });
  // The order was made for another amount, so it is paid through a new payment asked for after the
  // change of price.
  const { id } = await buyer.askMall(payOneOrder, { id: order });
  // Moving the price into the freight doesn't lower the mall's share: 1.12 is 5 % of the 22.25
  // that the goods cost before, not of the one cent they cost now.
  expect(await gains(() => buyer.pay(id))).toEqual([`pending ${28_25 - 1_12}`]);
});

test('a shop earns nothing on cancelled orders, or on goods of other shops', async () => {
  expect(
    await gains(async () => {
      // `gains` compares just the start and the end, so the `pending` money of this order has to
      // be gone again after the cancellation for the list to be empty.
      const order = await buy(1);
      await buyer.askMall(requestCancel, { ...unwanted, id: order });
      acceptCancellation(order);
      await buyer.pay(await buyer.order([buyer.shop(ours, 1), buyer.shop(rice, 1)]));
    }),
  ).toEqual([]);
});

test('a merchant’s goods can not be paid on delivery, at the counter, or together with those of other shops', async () => {
  // Gives the ways to pay that are stored with the payment, as text, so `toContain` looks for a
  // part of that text. Several kinds go into one payment, which is how the mixed case is made.
  const roadsOf = async (...kinds: Kind[]) => {
    const payment = await buyer.order(kinds.map((kind) => buyer.shop(kind, 1)));
    return row<{ roads: string }>('SELECT roads FROM payments WHERE id = ?', payment)!.roads;
  };
  expect(await roadsOf(ours)).toContain('huodao');
  expect(await roadsOf(pears)).not.toContain('huodao');
  expect(await roadsOf(ours, pears)).not.toContain('huodao');
});

const cash = { money: '20', type: 'balance' as const, use_qrcode: 0 };
/**
 * The amount of a request is `money` in `cash`. The server's form for `type_data` has no
 * `cash_money`, so tests that ask for another amount can leave this one at 20.
 */
const nobody = { cash_money: '20', nickname: '', account: '', bank_name: '', qrcode: '' };
const ask = (more: object = {}, by = token) =>
  askMall(askForShopCash, { ...cash, type_data: nobody, mch_id: String(SHOP), ...more }, by);

/**
 * With the usual three pieces the buyer pays 66.75 without freight. The mall's 3.3375 is rounded
 * up to 3.34, so 63.41 becomes available once the order is finished.
 */
async function sell(num = 3) {
  const order = await buy(num, atStore());
  handOver(order);
  finishOrder(order);
}

test('the money of a finished order is paid out to the owner’s balance once, and is in the logs', async () => {
  await sell();
  const before = mallMoney.balance(owner.id);
  // The repeated requests share one key and count as one: 20.00 is taken from `free` a single
  // time. It stays in `held` until the payout.
  expect(await gains(() => often(() => ask({ key: 'k1' })))).toEqual(['free -2000', 'held 2000']);
  officeWorks(2);
  expect(mallMoney.balance(owner.id) - before).toBe(20_00);
  // Either limit may answer first, the one for a single request or the one for the day, so the
  // pattern accepts both messages.
  expect(await ask({ money: '5000.01' })).toMatch(/^(最多|今日还)可提现/);
  expect(await ask({ type: 'wx' })).toBe('请输入微信昵称');
  // The account is typed with spaces on purpose; it is expected back without them.
  const bank = { ...nobody, nickname: '方橙', account: '6222 0212 3456 7890', bank_name: '工商银行' };
  await ask({ money: '1', type: 'bank', type_data: bank });
  const { setting } = await askMall(shopCashSetting, { mch_id: String(SHOP) }, token);
  expect(setting.last_cash_list.bank.type_data).toMatchObject({
    nickname: '方橙',
    account: '6222021234567890',
  });

  const page = { ...asShop, date, page: 1 };
  const { list: cashes } = await askMall(shopCashes, page, token);
  expect(cashes.slice(0, 2)).toMatchObject([
    { status: '0', money: '1.00' },
    { status: '1', transfer_status: '1', money: '20.00' },
  ]);
  const { list: changes } = await askMall(shopChanges, page, token);
  // Newest first. The two requests that were refused above left no entry, and amounts are shown
  // without a sign, so `type` alone tells income (1) from expense (2).
  expect(changes.slice(0, 3)).toMatchObject([
    { desc: '申请提现', type: 2, money: '1.00' },
    { desc: '申请提现', type: 2, money: '20.00' },
    { desc: expect.stringMatching(/^订单结算 \d{16}$/), type: 1, money: '63.41' },
  ]);
  expect(await askMall(shopChanges, { ...page, page: 99 }, token)).toEqual({ list: [] });
  const { list: incomes } = await askMall(shopIncomes, { ...asShop, is_transfer: 1, page: 1 }, token);
  expect(incomes[0]).toMatchObject({ total_pay_price: '66.75', money: '63.41' });
});

test('only the owner can see and withdraw a shop’s money, also after the mall has closed the shop', async () => {
  await sell();
  const { free } = await askMall(shopMoney, asShop, token);
  // A second shop gives the buyer an office login that is valid, but for another shop than the one
  // asked about.
  const neighbours = insert('mall_shops', {
    name: '隔壁',
    owner: buyer.id,
    opening: '{"hours":[]}',
    ways: '{}',
    face: '{}',
    cat_style: '1',
  });
  // Each call gets a complete form, so that the answer comes from the check of the login and not
  // from a missing field. The cast gives the calls one type, which lets a single loop run them.
  for (const [call, asked] of [
    [shopMoney, asShop],
    [shopIncomes, { ...asShop, is_transfer: 1 }],
    [shopChanges, { ...asShop, date, page: 1 }],
    [shopCashes, { ...asShop, date, page: 1 }],
    [shopCashSetting, asShop],
    [askForShopCash, { ...cash, type_data: nobody, ...asShop }],
  ] as [typeof shopMoney, typeof asShop][]) {
    expect(await askMall(call, asked, openOffice(neighbours))).toBe('无权查看其他店铺');
    expect(await askMall(call, asked, newSession(buyer.id))).toEqual({ office: 'closed' });
  }
  run('UPDATE mall_shops SET shut = 1 WHERE id = ?', SHOP);
  expect(await askMall(shopMoney, asShop, token)).toMatchObject({ free });
  expect(await ask({ money: '1' })).toBe('提现申请已提交');
});

test('a new password of the shop cancels its pending payouts to cards, even known ones, and no others', async () => {
  const type_data = { ...nobody, nickname: '方橙', account: '6222021234567890', bank_name: '工商银行' };
  await sell();
  // This payout makes the card a known one. Its 5.00 is no longer held when the password changes,
  // and so isn't among the money returned below.
  await ask({ money: '5', type: 'bank', type_data });
  officeWorks(2);
  insert('outside_accounts', { provider: 'weixin', key: 'orchard', account: owner.id });
  // Three requests wait when the password changes: 4.00 to the card, 2.00 and 1.00 by other ways.
  // The 4.00 alone comes back.
  for (const [money, payee] of [
    ['4', { type: 'bank', type_data }],
    ['2', { type: 'auto' }],
    ['1', { type: 'balance' }],
  ] as const)
    expect(await ask({ money, ...payee })).toBe('提现申请已提交');
  // Other earnings of the owner aren't affected.
  earnedPurse('share', 'free').change(owner.id, 10_00, '商城订单');
  const card = { type: 'bank', name: '方橙', bank_name: '工商银行', mobile: '6222028888888888' } as const;
  await owner.askMall(askForCash.share, { price: '10', ...card });

  const password = 'orange-tree';
  expect(await gains(() => askMall(changeShopPassword, { mch_id: SHOP, password }, token))).toEqual([
    'free 400',
    'held -400',
  ]);
  expect(owner.heard().at(-2)).toMatch('4.00元没有通过审核（设置了新密码，为了资金安全已退回）');
  const { setting } = await askMall(shopCashSetting, { mch_id: String(SHOP) }, token);
  // The remembered payees are forgotten as well, so the form no longer offers the old card.
  expect(setting.last_cash_list).toEqual({});
  officeWorks(2);
  expect(earnedBy('share', owner.id)).toMatchObject({ held: 0, paid: 10_00 });
});

test('the mall’s office accepts, pays and refuses payouts, each once, and only the office sees the payees', async () => {
  await person(demo.merchant).ask('/local/office', { phone: demo.merchant });
  await sell();
  const list = async (status: 0 | 1, more: object = {}) => {
    // The list runs from old to new, so a page of 100 is asked for to have the newest requests at
    // its end, where `slice(-2)` and `at(-1)` look for them.
    const asked = { type: 'mch' as const, status, keyword: '', page: 1, size: 100, ...more };
    return (await admin.askMall(cashReviews, asked)) as { list: ReviewedCash[]; tabs: { count: number }[] };
  };
  const before = (await list(0)).tabs[1]!.count;
  const payee = { ...nobody, nickname: '方橙', account: 'fangcheng' };
  for (const money of ['3', '4']) await ask({ money, type: 'wx', type_data: payee });
  const { list: waiting, tabs } = await list(0, { keyword: '橙子家' });
  expect(tabs[1]).toMatchObject({ key: 'mch', name: '入驻商', count: before + 2 });
  const [one, two] = waiting.slice(-2);
  expect(one).toMatchObject({
    pay_type: '微信线下转账',
    extra: { name: '方橙' },
    user: { nickname: '橙子家果铺' },
    cash: { price: '3.00', service_charge: '0.01', actual_price: '2.99' },
  });
  expect((await list(0, { keyword: '没有这个人' })).list).toEqual([]);

  // `status` is the step to take: 1 accepts, 2 records the payment and 3 refuses, which needs a
  // remark. A step that doesn't fit the request's present state is answered with `late`, such as
  // paying before accepting.
  const take = (id: number, status: 1 | 2 | 3, remark = '') =>
    admin.askMall(switchCash, { id, status, remark });
  const late = '该申请已处理，请刷新后查看';
  expect(await take(one!.id, 2)).toBe(late);
  expect((await often(() => take(one!.id, 1))).filter((told) => told === '已通过')).toHaveLength(1);
  officeWorks(2);
  // A transfer made by hand isn't done by `officeWorks`: the request is still just accepted, and
  // becomes paid by step 2.
  expect((await list(1)).list.at(-1)).toMatchObject({ id: one!.id, status: 1 });
  // The whole 3.00 leaves `held`, including the charge of 0.01 that the payee doesn't receive.
  expect(await gains(() => often(() => take(one!.id, 2)))).toEqual(['held -300', 'paid 300']);
  expect(await take(two!.id, 3)).toBe('请填写拒绝理由');
  expect(await gains(() => take(two!.id, 3, '微信号搜不到'))).toEqual(['free 400', 'held -400']);
  expect(await take(two!.id, 1)).toBe(late);
  const { list: cashes } = await askMall(shopCashes, { ...asShop, date, page: 1 }, token);
  expect(cashes[0]).toMatchObject({ status: '2', content: { reject_content: '微信号搜不到' } });
  await ask({ money: '5', type: 'wx', type_data: payee });
  const { id } = (await list(0)).list.at(-1)!;
  // Refusing after accepting is shown to the merchant as "1" and "2", unlike the "2" of a request
  // refused at once.
  for (const step of [1, 3] as const) await take(id, step, '对方拒收');
  const { list: after } = await askMall(shopCashes, { ...asShop, date, page: 1 }, token);
  expect(after[0]).toMatchObject({ status: '1', transfer_status: '2', money: '5.00' });

  const asked = { type: 'mch' as const, status: 0 as const, keyword: '', page: 1 };
  for (const other of [owner, buyer]) {
    expect(await other.askMall(cashReviews, asked)).toBe('您没有商城管理权限');
    expect(await other.askMall(switchCash, { id: two!.id, status: 1 })).toBe('您没有商城管理权限');
  }
});
