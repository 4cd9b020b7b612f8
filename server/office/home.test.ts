/*
 * Tests the office calls of a shop and of the mall: sales figures, text messages, settings, the
 * poster and the login on a computer. The imports without a name run modules for their side
 * effects, such as registering answers to calls. The tests share one database, office token, buyer
 * and admin, set up once, so sales and settings of one test are still there in the next. That is
 * why figures are compared with an earlier reading, and why the tests on messages empty their
 * tables first.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../mall/pages/config';
import './home';
import './poster';
import './seeds/figures';
import './setting';
import './webOffice';
import '../storefront/goods';
import { openOffice } from './login';
import { addSmsCredits } from './reminders';
import { sleep } from '../../tests/buyer';
import { newBuyer, stock, unwanted, type MallBuyer } from '../../tests/mallBuyer';
import { askMall, person } from '../../tests/person';
import { demo, type AccountRow } from '../base/accountRecords';
import { ownServer } from '../base/answer';
import { openDatabase, row, run } from '../base/database';
import { completePayment } from '../base/payments';
import { orderAtCounter } from '../mall/counter/counterSale';
import '../mall/counter/scanCodePay';
import { findOrder, linesOf } from '../mall/orderRecords';
import { sendNext } from '../mall/orders/simulatedOffice';
import { approveRefund } from '../mall/orders/refund';
import { goodsDetail } from '@/resources/mall/goods/goods';
import { applyForRefund, requestCancel, withdrawCancelRequest } from '@/resources/mall/orders/refund';
import { mallStatus } from '@/resources/mall/pages/shop';
import { storePage } from '@/resources/mall/pages/storePage';
import { addReminder, officeCount, officeHome, saveSelfPoster, selfPoster } from '@/resources/office/home';
import {
  changeOpenTime,
  changeSetting,
  openTime,
  shopSetting,
  type ShopSetting,
} from '@/resources/office/setting';

const [GRAIN, FRUIT] = [1, 3];
let token: string;
let buyer: MallBuyer;
beforeAll(async () => {
  openDatabase();
  token = openOffice(FRUIT);
  admin = person(demo.admin);
  buyer = await newBuyer();
});
// Runs after failed tests too, so a fake clock, a silenced console or a closed shop doesn't reach
// the next test. Other changes to the database stay.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  run('UPDATE mall_shops SET shut = 0');
});

const asShop = { mch_id: FRUIT };
const home = async () => (await askMall(officeHome.shop, asShop, token)).detail;
let admin: ReturnType<typeof person>;

test('the home shows the paid orders of the day, and the number of different visitors', async () => {
  // The shop's figures may already be above zero, so the test checks their growth. The mall's have
  // to stay the same: its office counts closed shops and those without an owner, and this shop is
  // neither.
  const [before, mall] = [await home(), (await admin.askMall(officeHome.mall, undefined)).detail];
  const pears = stock('雪花香梨', 22_00);
  // Three page views by one account on one day add one visit, since the figures count distinct
  // pairs of day and account.
  for (const id of [pears.goods, pears.goods]) await buyer.askMall(goodsDetail, { id });
  await buyer.askMall(storePage, asShop);
  // This order stays unpaid and must add nothing: the growth of 1 order and 2 pieces comes from
  // the next one alone.
  await buyer.order([buyer.shop(pears, 1)]);
  await buyer.pay(await buyer.order([buyer.shop(pears, 2)]));

  const after = await home();
  const grown = (of: 'order_pay_count' | 'order_goods_count' | 'visit_count') => after[of] - before[of];
  expect([grown('order_pay_count'), grown('order_goods_count'), grown('visit_count')]).toEqual([1, 2, 1]);
  // The amounts are texts in yuan, so they are converted before the subtraction. Two pieces at
  // 22.00 make 44.00, and the freight brings that to 50.00.
  const paid = Number(after.day_order_pay_price_count) - Number(before.day_order_pay_price_count);
  // 6 yuan of it are freight.
  expect(paid).toBeCloseTo(50);
  expect((await admin.askMall(officeHome.mall, undefined)).detail).toEqual(mall);

  const { detail, list } = await askMall(officeCount.shop, { ...asShop, days: 30 }, token);
  expect(detail.order_pay_count).toBeGreaterThan(after.order_pay_count);
  expect(list).toHaveLength(10);

  // Payments at the counter count as income, but not as sold goods.
  const { id: store } = row<{ id: number }>('SELECT id FROM mall_stores WHERE mch = ?', FRUIT)!;
  const payer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', buyer.id)!;
  for (let times = 0; times < 9; times++)
    completePayment(orderAtCounter('scan_code_pay', payer, { store, cents: 1_00, clerk: null }), 'alipay');
  const today = await askMall(officeCount.shop, { ...asShop, days: 1 }, token);
  expect(Number(today.detail.order_pay_count)).toBe(after.order_pay_count + 9);
  expect(today.list.map(({ name }: { name: string }) => name)).not.toContain('到店付款');
});

test('the office of a closed shop shows its home, and nothing else', async () => {
  run('UPDATE mall_shops SET shut = 1 WHERE id = ?', FRUIT);
  expect(await home()).toMatchObject({ status: '0', order_pay_count: expect.any(Number) });
  expect(await askMall(shopSetting.shop, asShop, token)).toEqual({ office: 'closed' });
  // The home accepts the token of a closed shop, so this refusal comes from comparing `mch_id` 1
  // with the token's shop 3.
  expect(await askMall(officeHome.shop, { mch_id: GRAIN }, token)).toBe('无权查看其他店铺');
  expect(await buyer.askMall(officeHome.mall, undefined)).toBe('您没有商城管理权限');
});

test('each new order uses one SMS credit, and without credits no message is sent', async () => {
  run('DELETE FROM office_reminders');
  run('DELETE FROM due');
  const { form_id_count } = await askMall(addReminder, asShop, token);
  expect(form_id_count).toBe(1);
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  const pears = stock('雪花香梨', 22_00);
  // The first order uses the only credit and the second finds none left, so two paid orders lead
  // to one message. Its 28.00 are 22.00 for the pears and 6.00 freight.
  for (let orders = 0; orders < 2; orders++) {
    await buyer.pay(await buyer.order([buyer.shop(pears, 1)]));
    sleep(1);
  }
  const told = said.mock.calls.flat().filter((line) => /新订单/.test(line));
  expect(told).toEqual([
    expect.stringMatching(`^SMS to ${demo.merchant}: 橙子家果铺有新订单\\d+，共1件，实付28.00元`),
  ]);
  addSmsCredits(FRUIT);
});

test('a merchant gets a message for each open request to cancel or refund', async () => {
  run('DELETE FROM office_reminders');
  run('DELETE FROM due');
  // The first order's message leaves 8 credits, the refund request 7, the second order 6 and the
  // cancel request 5. The texts expected below state the 7 and the 5.
  addSmsCredits(FRUIT, 9);
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  const buy = async () => {
    await buyer.pay(await buyer.order([buyer.shop(stock('雪花香梨', 22_00), 1, { send_type: 'express' })]));
    sleep(1);
    // Drops the message about the new order from the record, so `told` starts with what follows.
    // The spy stays in place, and the credit stays used.
    said.mockClear();
    return findOrder(buyer.last())!;
  };
  const told = () => said.mock.calls.flat().filter((line) => /^SMS/.test(line));

  const sent = await buy();
  sendNext(sent.id);
  const [line] = linesOf(sent.id);
  const asked = { id: line!.id, type: 1, goods_status: '', refund_price: '22.00', ...unwanted } as const;
  const { id } = await buyer.askMall(applyForRefund, asked);
  sleep(1);
  approveRefund(id);
  sleep(1);
  expect(told()).toEqual([
    `SMS to ${demo.merchant}: 橙子家果铺的订单${sent.no}，买家申请退货退款（不想要了），请尽快处理。还能收7条提醒。`,
  ]);

  const called = await buy();
  await buyer.askMall(requestCancel, { id: called.id, ...unwanted });
  sleep(1);
  expect(told()).toEqual([
    `SMS to ${demo.merchant}: 橙子家果铺的订单${called.no}，买家申请取消并退款（不想要了），请尽快处理。还能收5条提醒。`,
  ]);
  // The same request made again after a withdrawal sends no second message.
  await buyer.askMall(withdrawCancelRequest, { id: called.id });
  await buyer.askMall(requestCancel, { id: called.id, ...unwanted });
  sleep(1);
  // The record hasn't been cleared since the order was made, so it still holds the message of the
  // first request. A length of 1 therefore means that the second request added none.
  expect([findOrder(called.id)!.cancel_status, told().length]).toEqual([2, 1]);
});

test('the settings of a shop apply at once, and nothing is sold outside the opening hours', async () => {
  const set = (asked: Partial<ShopSetting>) => askMall(changeSetting.shop, { ...asShop, ...asked }, token);
  await set({ name: '橙子<家>', wechat: 'chengzi', service_mobile: '13900000088' });
  expect((await askMall(shopSetting.shop, asShop, token)).config).toMatchObject({
    name: '橙子<家>',
    description: '每天清晨五点进货，当天的果子当天卖',
  });
  expect((await buyer.askMall(storePage, asShop)).mch).toMatchObject({
    name: '橙子<家>',
    wechat: 'chengzi',
    mobile: '13900000088',
  });
  for (const [asked, fault] of [
    [{ name: ' ' }, '请输入店铺名称'],
    [{ service_mobile: '12' }, '请输入正确的联系电话'],
    [{ closed_until: '2020-01-01' }, '请选择今天以后的日期'],
    [{ cover_url: 'https://elsewhere.example/a.png' }, '请重新上传店铺头像'],
  ] as const)
    expect(await set(asked)).toBe(fault);
  // A later test looks for this name on the computer's page, and `afterEach` doesn't restore it.
  await set({ name: '橙子家果铺' });

  const list = [{ value: ['08:00:00', '20:00:00'] as [string, string] }];
  const open = (hours: typeof list) => askMall(changeOpenTime.shop, { ...asShop, list: hours }, token);
  await open(list);
  expect(await askMall(openTime.shop, asShop, token)).toEqual({ list });
  // Sets the clock to 21:00 today, an hour after closing time. Faking `Date` alone lets real
  // timers run on, so that requests that wait for one can still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(21, 0, 0, 0) });
  const status = async () => (await buyer.askMall(mallStatus, { mch_id_list: [FRUIT] }))[1];
  expect(await status()).toMatchObject({ is_open: 2, auto_open_text: '明天08:00开始营业' });
  expect(await buyer.submit([buyer.shop(stock('雪花香梨', 22_00), 1)])).toMatch(/已打烊/);
  // Without any period the shop has no closing time: at the same faked 21:00 it counts as open.
  await open([]);
  expect(await status()).toMatchObject({ is_open: 1 });

  // A new name is sent as well, but the mall keeps its own; of the two, just the phone number
  // changes.
  await admin.askMall(changeSetting.mall, { name: '别的名字', service_mobile: '010-7654321' });
  expect((await admin.askMall(shopSetting.mall, undefined)).config).toMatchObject({
    name: '邻里商城',
    service_mobile: '010-7654321',
  });
});

test('only the current poster of the shop can be saved', async () => {
  const { config } = await askMall(selfPoster, asShop, token);
  const save = (pic_url: string) => askMall(saveSelfPoster, { ...asShop, pic_url }, token);
  expect(await save(config.card_pic)).toEqual({ pic_url: config.card_pic });
  expect(await save('http://localhost/uploads/posters/other.png')).toBe('海报已更新，请重新打开');
});

test('the office on a computer shows a code, and after its confirmation the shop', async () => {
  const opened = (await ownServer.request('/service/office')).headers.get('location')!;
  const page = async () => (await ownServer.request(opened)).text();
  expect(await page()).toContain('mall-index?scene=');
  // Takes the place of a merchant's scan, which fills in the same column.
  run('UPDATE office_web_logins SET mch = ?', FRUIT);
  expect(await page()).toContain('<h1>橙子家果铺</h1>');
});
