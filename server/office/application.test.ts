/*
 * Plays a merchant's application through from both sides on one database, which is opened once for
 * both tests. One test follows a new buyer from refused forms over a refused application to an
 * admitted shop, which it then reads through the calls that buyers use. There the simulated office
 * decides, and only when `officeWorks` is called. The other test answers applications as an admin,
 * so it needs two that the simulated office leaves to people.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../mall/pages/merchant';
import '../mall/pages/template';
import { smsCreditsOf } from './reminders';
import './review';
import './seeds/merchants';
import { officeWorks } from '../../tests/buyer';
import { newBuyer, often, type MallBuyer } from '../../tests/mallBuyer';
import { person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { insert, openDatabase, rows, run } from '../base/database';
import '../mall/goods/category';
import { shopOf } from '../mall/goods/shops';
import { merchantStatus } from '@/resources/account/account';
import { shopCategoryStyle } from '@/resources/mall/goods/category';
import { moduleShops } from '@/resources/mall/pages/shop';
import { storePage } from '@/resources/mall/pages/storePage';
import {
  answerMerchant,
  applyAsMerchant,
  merchantApplication,
  merchantList,
  merchantReview,
  type MerchantReview,
} from '@/resources/office/application';

beforeAll(openDatabase);
// Puts the real clock back if a test has replaced it, so that the next one doesn't inherit it.
afterEach(() => void vi.useRealTimers());

/**
 * Passes every check of the form. A case that replaces one field can therefore be refused for that
 * field alone.
 */
const complete = {
  name: '豆花小铺',
  realname: '周小满',
  mobile: '13900002468',
  wechat: '',
  scope: '豆花和豆浆',
  cat_name: '粮油调味',
  service_mobile: '13900002468',
  district_id: 110101,
  address: '和平路8号',
  latitude: 39.9,
  longitude: 116.4,
  password: 'tofu-tofu',
  form_data: [{ key: 'radio', label: '货从哪里来', value: '自己做的' }],
};
const apply = (who: MallBuyer, more = {}) => who.askMall(applyAsMerchant, { ...complete, ...more });
const statusOf = async (who: MallBuyer) => (await who.askMall(merchantApplication, undefined)).detail;

test('a refused applicant can apply again, and gets a shop with a store that users find', async () => {
  const me = await newBuyer();
  expect(await statusOf(me)).toBeNull();
  // These refusals are thrown before `addApplication` runs, so no case leaves a pending
  // application that would block the next.
  for (const [missing, why] of [
    [{ name: ' ' }, '请输入店铺名称'],
    [{ cat_name: '军火' }, '请选择所售类目'],
    [{ latitude: 0 }, '请在地图上选择店铺位置'],
    [{ district_id: 1 }, '请选择所在地区'],
    [{ form_data: [] }, '请选择货从哪里来'],
    [{ password: '123' }, '密码长度为6至64位'],
  ] as const)
    expect(await apply(me, missing)).toBe(why);

  // A mall without categories doesn't ask for one.
  run('UPDATE mall_categories SET is_show = 0 WHERE mch = 0');
  // The name "豆" isn't empty, so the form accepts it. But `lettersOf` finds 1 character in it,
  // fewer than 2, and the office refuses. The applicant's own name has 3, so the reason is about
  // the shop's name.
  expect(await apply(me, { name: '豆', cat_name: '' })).toBe('申请已提交，请等待审核');
  run('UPDATE mall_categories SET is_show = 1 WHERE mch = 0');
  officeWorks();
  expect(await statusOf(me)).toMatchObject({
    review_status: 2,
    review_remark: expect.stringMatching('名称'),
  });

  // The first call replaces the refused application. The others then find a pending one: that
  // check and the insert share a transaction, which starts after the password is hashed.
  const told = await often(() => apply(me));
  expect(told.filter((said) => said === '申请已提交，请等待审核')).toHaveLength(1);
  expect(await me.askMall(merchantStatus, { is_review_status: 1 })).toMatchObject({
    mch: { review_status: 0 },
  });
  officeWorks();
  // One notice for each decision, the refusal first. The repeated calls above added none.
  expect(me.heard()).toEqual(['没有', '已'].map((how) => expect.stringContaining(`入驻商城${how}通过审核`)));
  const { mch, token } = await me.askMall(merchantStatus, { is_review_status: 1 });
  expect(mch).toMatchObject({ name: '豆花小铺', review_status: 1 });
  expect(token).toBeTruthy();
  // It is the shop that blocks another application. The status wouldn't, as `addApplication` stops
  // only at a pending one.
  expect(await apply(me)).toMatch('已经有店铺');

  // The simulated office names no rate, so `USUAL_RATE` applies: 50 thousandths, or 5%.
  expect(shopOf(mch.id)).toMatchObject({ transfer_rate: 50, ways: { express: {}, offline: {} } });
  expect(smsCreditsOf(mch.id)).toBeGreaterThan(0);
  // The page of the shop's categories has a layout for each number of levels.
  const layouts: string[] = [];
  // Each round puts a category below the one from the round before, so the shop has 1, 2 and then
  // 3 levels. Its stored `cat_style` stays empty, which lets the layout follow them.
  for (let parent: number | null = null; layouts.length < 3;) {
    parent = insert('mall_categories', {
      mch: mch.id,
      parent,
      name: '豆花',
      picture: '',
      wide: '',
      advert: '',
    });
    layouts.push((await me.askMall(shopCategoryStyle, { mch_id: String(mch.id) })).setting.cat_style);
  }
  expect(layouts).toEqual(['3', '4', '7']);
  const page = await me.askMall(storePage, { mch_id: mch.id });
  expect(page.data[0].data).toMatchObject({ has_bg: 1, bg_pic: expect.stringMatching('png') });
  expect(page.mch).toMatchObject({ name: '豆花小铺', address: '和平路8号', latitude: '39.9' });
  expect(page.data.map(({ id }: { id: string }) => id)).toEqual(['mch-home', 'search', 'goods']);
  const shops = await me.askMall(moduleShops, {
    type: 'mch',
    key: 0,
    page_id: 0,
    index: 0,
    longitude: '',
    latitude: '',
  } as never);
  expect(shops.map(({ name }: { name: string }) => name)).toContain('豆花小铺');
});

test('the admin answers the two waiting applications once each, and sets the rate', async () => {
  const [admin, stranger] = [person(demo.admin), person(demo.resident)];
  // Both applications must still be pending after the simulated office has had its turn.
  officeWorks();
  const { list } = await admin.askMall(merchantList, { page: 1, size: 10 });
  const [first, second] = list as MerchantReview[];
  expect([first!.review_status, second!.review_status]).toEqual([0, 0]);
  const form = (await admin.askMall(merchantReview, { id: first!.id })).detail as MerchantReview;
  expect(form).toMatchObject({ name: first!.name, districts: '北京市东城区', transfer_rate: null });

  // `user_id` carries the id of the application, not of an account.
  const answerAs = (who: typeof admin, status: 1 | 2, more: object = {}, user_id = first!.id) =>
    who.askMall(answerMerchant, { type: 1, status, form: { ...form, ...more }, user_id });
  for (const call of [merchantList, merchantReview])
    expect(await stranger.askMall(call as typeof merchantReview, { id: first!.id })).toMatch(
      '没有商城管理权限',
    );
  expect(await answerAs(stranger, 1)).toMatch('没有商城管理权限');
  // With a lower rate, merchants could gain by buying from their own shop with recharged money.
  for (const transfer_rate of [-5, 0, 19, 1001, 20.5])
    expect(await answerAs(admin, 1, { transfer_rate })).toBe('费率是20到1000的整数');
  expect(await answerAs(admin, 2, { review_remark: ' ' })).toBe('请填写拒绝理由');

  const before = rows('SELECT id FROM mall_shops').length;
  // `decide` updates only a pending application, so one of the 20 calls gets through. The other
  // name in the form must have no effect: the shop takes its name from the stored application.
  const told = await often(() => answerAs(admin, 1, { transfer_rate: 80, name: '别的名字' }));
  expect(told.filter((said) => said === '申请已经处理过了')).toHaveLength(19);
  // A refusal adds no shop, so `added` must hold just the one from the first application.
  expect(await answerAs(admin, 2, { review_remark: '资料不全' }, second!.id)).toBe('');
  const added = rows<{ id: number }>('SELECT id FROM mall_shops').slice(before);
  expect(added.map(({ id }) => shopOf(id))).toMatchObject([{ name: first!.name, transfer_rate: 80 }]);
});
