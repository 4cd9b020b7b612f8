/*
 * Edits goods through the same requests that the two offices send, one for a merchant's shop and
 * one for the mall itself, and checks the results in the database, in the office's lists and in
 * what buyers see. Most tests add goods, open their form, change it and save it again; the form's
 * `edition` and the stock it was opened with decide what a save may do. The database and both
 * officers are set up once and shared, so a test that changes existing goods or a shop's settings
 * has to put them back for those after it.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import './goods';
import { openOffice } from './login';
import { sleep, workFor } from '../../tests/buyer';
import { fillShelves, newBuyer, ours, rice, unwanted, type Kind } from '../../tests/mallBuyer';
import { askMall, person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { mallServer, ownServer } from '../base/answer';
import { openDatabase, row, rows, run } from '../base/database';
import { findGoods, goodsOf, goodsForPicker } from '../mall/goods/goods';
import { sendNext } from '../mall/orders/simulatedOffice';
import { acceptCancellation, receiveOrder } from '../mall/orders/orderSteps';
import { categoriesOwnedBy } from '../mall/goods/shelves';
import type { OfficeCall } from '@/resources/office/call';
import {
  applyForGoods,
  destroyGoods,
  goodsSwitch,
  goodsToEdit,
  officeGoods,
  saveGoods,
  formToSend,
  type GoodsForm,
  type OfficeGoods,
} from '@/resources/office/goods';
import { addGroup, withGroups } from '@/resources/office/kinds';
import { addToMallCart } from '@/resources/mall/orders/cart';
import { reviewOf, reviewOrder } from '@/resources/mall/goods/comment';
import { requestCancel } from '@/resources/mall/orders/refund';
import { addMallFavourite } from '@/resources/mall/people/favourite';
import { footprints } from '@/resources/mall/people/foot';
import { goodsDetail, goodsList, type AttrGroup } from '@/resources/mall/goods/goods';
import { groupIndex } from '@/resources/mall/plugins/pintuan';

/**
 * The id of the shop whose office most tests use; its goods have this number as `mch`.
 */
const FRUIT = 3;

/** An officer who sends requests; a refusal is answered with its message. */
function officer(mch: number) {
  // With `mch` 0 the officer is the mall's administrator and calls `call.mall`. Any other number
  // opens that shop's office, whose requests carry a token and go to `call.shop`.
  const token = mch ? openOffice(mch) : '';
  const admin = mch ? undefined : person('13800000009');
  // `shop` can differ from the token's shop, which lets a test ask for goods in the name of
  // another one.
  return async <Asked>(call: OfficeCall<Asked, unknown>, asked: Asked, shop = mch) => {
    if (admin) return admin.askMall(call.mall, asked);
    const body = JSON.stringify({ ...asked, mch_id: shop });
    const headers = { 'Mch-Access-Token': token, 'content-type': 'application/json' };
    const answer = await mallServer.request(`/web/index.php?r=${call.shop.path}`, {
      method: 'POST',
      headers,
      body,
    });
    const { data, msg } = await answer.json();
    // A save that succeeds has no data, so its result is the empty message. That is why the tests
    // compare successful saves with ''.
    return data ?? msg;
  };
}
let shop: ReturnType<typeof officer>, mall: ReturnType<typeof officer>;

/**
 * The glob gives functions that import the modules only when called, so `beforeAll` has to call
 * each of them. Test files are left out, as importing them would run their own calls of `test`.
 */
const sales = import.meta.glob(['../mall/**/*.ts', '!../mall/**/*.test.ts']);
beforeAll(async () => {
  for (const load of Object.values(sales)) await load();
  openDatabase();
  fillShelves();
  [shop, mall] = [officer(FRUIT), officer(0)];
});

/**
 * Despite the type, a refusal comes back as a string; some tests compare the result with a
 * message.
 */
const open = (id: number, office = shop): Promise<GoodsForm> => office(goodsToEdit, { id });
/**
 * `formToSend` replaces each typed stock by its difference to the stock that the form was opened
 * with. `more` is sent beside the form, not in it.
 */
const save = (form: GoodsForm, office = shop, more = {}) =>
  office(saveGoods, { id: form.id, form: formToSend(form), ...more });
const listed = async (status = '', keyword = '', office = shop): Promise<OfficeGoods[]> =>
  (await office(officeGoods, { status, keyword, page: 1, size: 50 })).list;

const picture = '/images/mall/goods/leaf-oranges.png';
/** New goods of the fruit shop, as its form sends them. */
async function filled(name: string) {
  // The `id` 0 opens the form for new goods, with the shop's delivery methods already chosen.
  const form = await open(0);
  const [kind] = form.attr;
  return { ...form, name, pic_url: [picture], attr: [{ ...kind!, price: '9.90', stock: '5' }] };
}
async function add(name: string, more: Partial<GoodsForm> = {}) {
  // While the goods are saved, each picture address counts as `picture`, so no upload is needed.
  // The real check is back before the function returns.
  const known = vi.spyOn(await import('../base/upload'), 'localPicturePath').mockReturnValue(picture);
  expect(await save({ ...(await filled(name)), ...more })).toBe('');
  known.mockRestore();
  // The new goods are found by name, so each test needs a name of its own.
  return findGoods('name = ?', name)[0]!;
}
const value = (attr_id: number, attr_name: string) => ({ attr_id, attr_name, pic_url: '' });
/**
 * Builds the kinds that belong to `groups`. The tests pick ids by hand, so they also pass the
 * highest one they have used.
 */
const regroup = (form: GoodsForm, groups: AttrGroup[], last_id: number): GoodsForm => ({
  ...form,
  ...withGroups({ ...form, last_id }, groups),
});
const kindOf = ({ id }: { id: number }): Kind => ({
  id: goodsForPicker(id).attr[0]!.id,
  goods: id,
  mch: FRUIT,
});

test('new goods are added once, however often they are sent, and all users see them', async () => {
  const known = vi.spyOn(await import('../base/upload'), 'localPicturePath').mockReturnValue(picture);
  const name = '<b>冬日</b>烤橘子';
  // One category each of the mall, the fruit shop and another shop; a merchant may use the first
  // two, but not the third.
  const [ofMall, own, others] = [0, FRUIT, 1].map((mch) => ({
    value: categoriesOwnedBy(mch)[0]!.id,
    label: '',
  }));
  const cats = [ofMall!, own!];
  const form = { ...(await filled(name)), cats: [ofMall!], mch_cats: [own!] };
  // The categories are stored last, after the goods were inserted. Only the transaction keeps
  // these refused goods out of the table; otherwise they would turn up in `more` below.
  expect(await save({ ...form, mch_cats: [others!] }, shop)).toBe('所选的分类已停用或删除，请重新选择');
  // Ten equal requests at once, with the same `key`, must add the goods a single time.
  await Promise.all(Array.from({ length: 10 }, () => save(form, shop, { key: 'ten taps' })));
  known.mockRestore();
  const [goods, ...more] = findGoods('name = ?', name);
  expect([goods!.mch, goods!.stock, goods!.cheapest, more]).toEqual([FRUIT, 5, 990, []]);
  const inCategory = rows('SELECT category FROM mall_goods_categories WHERE goods = ? ORDER BY 1', goods!.id);
  // The rows are sorted by category id, so this expects the mall's category to have a lower id
  // than the shop's.
  expect(inCategory).toEqual(cats.map(({ value }) => ({ category: value })));
  const { list } = await person(demo.resident).askMall(goodsList, { keyword: name, page: 1 });
  expect(list).toMatchObject([{ name, price: '9.90' }]);
});

test('after a change of the options, carts keep the remaining kinds, and show the removed ones as unavailable', async () => {
  const goods = await add('炭烤栗子');
  // Ids of new groups and options must be above the highest one in use. `addGroup` gives 3 to the
  // next group, so 4 and 5 are free for its options.
  const weight = {
    attr_group_id: 3,
    attr_group_name: '重量',
    attr_list: [value(4, '一斤'), value(5, '两斤')],
  };
  const opened = await open(goods.id);
  expect(addGroup(opened, '重量').last_id).toBe(3);
  await save(regroup(opened, [weight], 5));
  const kinds = goodsForPicker(goods.id).attr;
  // The first option takes over the stock of the only kind there was before; the added one starts
  // at 0.
  expect(kinds.map(({ attr_list, stock }) => [attr_list[0]!.attr_name, stock])).toEqual([
    ['一斤', 5],
    ['两斤', 0],
  ]);
  // Puts both kinds in stock directly, so that both can go into the cart.
  run('UPDATE mall_attrs SET stock = 5 WHERE goods = ?', goods.id);

  const me = await newBuyer();
  for (const { id } of kinds) await me.askMall(addToMallCart, { goods_id: goods.id, attr: id, num: 1 });
  const form = await open(goods.id);
  // Option 4 stays under a new name, 5 is removed, and 6 is new.
  const groups = [{ ...weight, attr_list: [value(4, '500克'), value(6, '三斤')] }];
  await save({
    ...regroup(form, groups, 6),
    attr: regroup(form, groups, 6).attr.map((kind) => ({ ...kind, price: '12.00', stock: '5' })),
  });
  // The remaining kind follows the new name and price. The removed one keeps the option names that
  // `saveKinds` stored in `gone`, and its old price.
  const [{ goods_list }] = (await me.cart()) as [Awaited<ReturnType<typeof me.cart>>[number]];
  expect(
    goods_list.map(({ attr_list, price, invalid }) => [attr_list[0]!.attr_name, price, invalid]),
  ).toEqual([
    ['500克', '12.00', ''],
    ['两斤', '9.90', '该规格已下架'],
  ]);
  expect(await me.submit([me.shop({ id: kinds[1]!.id, goods: goods.id, mch: FRUIT }, 1)])).toContain(
    '该规格已下架',
  );
  // 5 of the remaining kind and 5 of the new one; the removed kind's stock no longer counts.
  expect(goodsOf(goods.id).stock).toBe(10);
  // The id of the deleted option is never used again.
  const after = await open(goods.id);
  expect(after.last_id).toBe(6);
  // Option 5 is no longer known in its group and isn't above `last_id` 6, so `readGroups` refuses
  // it. Otherwise old carts could show it under another name.
  const reused = [{ ...weight, attr_list: [value(4, '500克'), value(6, '三斤'), value(5, '四斤')] }];
  expect(await save(regroup(after, reused, 6))).toContain('商品规格有误');
});

test('saving keeps the stock that was sold meanwhile, and does not overwrite changes made elsewhere', async () => {
  const goods = await add('十只大闸蟹', {
    attr: [{ ...(await filled('')).attr[0]!, price: '99', stock: '10' }],
  });
  const form = await open(goods.id);
  // Opened at the same `edition` as `form`, so it is out of date as soon as `form` is saved.
  const stale = await open(goods.id);
  const me = await newBuyer();
  // Ordering takes 3 of the 10 at once, before any payment, and leaves 7.
  await me.submit([me.shop(kindOf(goods), 3)]);
  const typed = (stock: string) => ({ ...form, attr: [{ ...form.attr[0]!, stock }] });
  // The form was opened with a stock of 10, so typing 15 sends +5, and 7 + 5 = 12. Sales don't
  // raise `edition`, so this save is accepted.
  await save(typed('15'));
  expect(goodsOf(goods.id).stock).toBe(12);
  expect(await save({ ...stale, name: '九只大闸蟹' })).toContain('刚刚在别处改过');
  const now = await open(goods.id);
  run('UPDATE mall_attrs SET stock = 2 WHERE goods = ?', goods.id);
  // The form was opened at 12, so typing 5 sends -7. With only 2 left the sum would be -5, and the
  // stock stops at 0. The old name shows that the stale form stored nothing.
  await save({ ...now, attr: [{ ...now.attr[0]!, stock: '5' }] });
  expect(goodsOf(goods.id)).toMatchObject({ stock: 0, name: '十只大闸蟹' });
});

test('saving a form does not change any data that the form has no field for', async () => {
  // The columns that a save changes here: the test alters the name, each save raises `edition`,
  // and the last two may move with the kinds.
  const changed = new Set(['edition', 'name', 'stock', 'cheapest']);
  const rest = (id: number) => {
    // The mall's office writes both lists even if they are empty, so goods whose `award` lacks
    // them would seem changed without these defaults.
    const award = { cards: [], coupons: [], ...JSON.parse(goodsOf(id).award) };
    const all = Object.entries({ ...goodsOf(id), award });
    return Object.fromEntries(all.filter(([column]) => !changed.has(column)));
  };
  // Goods with the page '{}' are left out, since `formFor` needs the page's list of pictures.
  for (const [office, mch] of [
    [shop, FRUIT],
    [mall, 0],
  ] as const)
    for (const { id, name } of findGoods(
      `mch = ? AND id <> ? AND page <> '{}' AND sold > 0`,
      mch,
      ours.goods,
    )) {
      const form = await open(id, office);
      // A refusal is a string and has no `name`. `findGoods` also returns goods that no office may
      // edit, such as a payment at the counter.
      if (!form.name) continue;
      const [before, kinds] = [rest(id), goodsForPicker(id)];
      // Descriptions are lists of blocks.
      run(`UPDATE mall_goods SET page = json_set(page, '$.detail', json('[]')) WHERE id = ?`, id);
      // Read again after the description was emptied, because `before` still has the old page.
      const { page } = goodsOf(id);
      // The changed name makes sure that there is something to save. `localPicturePath` isn't
      // replaced here, so the stored pictures have to pass the real check.
      expect(await save({ ...form, detail: [], name: `${name}！` }, office), name).toBe('');
      expect(rest(id), name).toEqual({ ...before, page });
      // The kinds must keep their ids, prices and stock, as the difference sent for each is 0.
      expect(goodsForPicker(id).attr, name).toEqual(kinds.attr);
      run('UPDATE mall_goods SET name = ? WHERE id = ?', name, id);
    }
});

test('deleted goods are in no list, unavailable in carts, and still delivered if they were ordered before', async () => {
  const goods = await add('限量草莓塔');
  const me = await newBuyer();
  const kind = kindOf(goods);
  await me.pay(await me.order([me.shop(kind, 2)]));
  // The order that is already paid when the goods are deleted; it is cancelled at the end.
  const called = me.last();
  // This second order stays unpaid until after the deletion.
  const payment = await me.order([me.shop(kind, 1)]);
  await me.askMall(addToMallCart, { goods_id: goods.id, attr: kindOf(goods).id, num: 1 });
  await me.askMall(addMallFavourite, { goods_id: goods.id });
  // Opening the page leaves a footprint, which has to vanish with the goods.
  await me.askMall(goodsDetail, { id: goods.id });
  await shop(destroyGoods, { id: goods.id });
  // The page of deleted goods still opens, but says that the sale is over.
  expect((await me.askMall(goodsDetail, { id: goods.id })).goods.is_finish_sell).toBe(true);
  expect((await me.askMall(footprints, { start: '', end: '', page: 1, size: 10 })).list).toEqual([]);
  expect(row('SELECT 1 FROM mall_favourites WHERE account = ?', me.id)).toBeUndefined();
  expect(findGoods('id = ?', goods.id)).toEqual([]);
  expect(await listed('', '草莓塔')).toEqual([]);
  const { list } = await me.askMall(goodsList, { keyword: '草莓塔', page: 1 });
  expect(list).toEqual([]);
  expect((await me.cart())[0]!.goods_list).toMatchObject([{ name: '限量草莓塔', invalid: '该商品已下架' }]);
  // An order made before the deletion can still be paid, sent, received and reviewed.
  await me.pay(payment);
  const id = me.last();
  sendNext(id);
  receiveOrder({ id, is_confirm: 0 });
  const order = await me.detail();
  expect(order).toMatchObject({ is_pay: 1, is_confirm: 1, detail: [{ goods_info: { name: '限量草莓塔' } }] });
  await me.askMall(reviewOrder, { order_id: id, appraiseData: [reviewOf(order.detail[0]!)] } as never);
  expect((await me.detail()).action_status.is_show_comment).toBe(0);
  const money = me.has().money;
  await me.askMall(requestCancel, { id: called, ...unwanted });
  acceptCancellation(called);
  // The refund for the first order must work without the goods being for sale.
  expect(me.has().money).toBeGreaterThan(money);
  expect(await open(goods.id)).toBe('商品不存在');
});

test('pages and sales of the mall still work after their goods were renamed or deleted', async () => {
  const index = () => askMall(groupIndex, undefined);
  const before = await index();
  expect(before.banners[0].page_url).toContain(`goods_id=${rice.goods}`);
  // Sets the columns directly, so `reportDeletedGoods` isn't called as it would be by
  // `destroyGoods`. The sale's page has to stay the same on its own.
  run("UPDATE mall_goods SET name = '陈米', gone = 1 WHERE id = ?", rice.goods);
  expect(await index()).toEqual(before);
  run("UPDATE mall_goods SET name = '当季新米', gone = 0 WHERE id = ?", rice.goods);
});

test('the mall has to approve a merchant’s goods, if that is set for the shop', async () => {
  // Sets whether the shop's goods need approval; with 1, `save` stores new goods as not for sale.
  const audit = (is_goods_audit: number) =>
    ownServer.request(`/local/shop?id=${FRUIT}&is_goods_audit=${is_goods_audit}`);
  await audit(1);
  const bare = await add('没有说明的柿子');
  const told = await add('有说明的柿子', { detail: [{ type: 'text', text: '软的，甜的。' }] });
  // The pair is `onShelf` and `approval`, so [0, 0] means not on sale and not applied for.
  const stateOf = (id: number) => (({ onShelf, approval }) => [onShelf, approval])(goodsOf(id));
  expect(stateOf(told.id)).toEqual([0, 0]);
  expect(await shop(goodsSwitch, { id: told.id, status: 1 })).toBe('请先申请上架');
  // Only shops have this call, so it is a single one, not a pair for both offices. It is wrapped
  // to fit what `officer` expects.
  const apply = (id: number) => shop({ mall: applyForGoods, shop: applyForGoods }, { id, mch_id: FRUIT });
  for (const { id } of [bare, told]) await apply(id);
  expect(await apply(told.id)).toBe('正在审核，请耐心等待');
  expect(await listed('0', '说明的柿子')).toMatchObject([
    { mch_goods: { status: 1 } },
    { mch_goods: { status: 1 } },
  ]);
  // The simulated office answers some time later, so this repeats the check for up to 20 seconds.
  // Goods without a description end as refused (3), the others as approved (2) and on sale.
  await vi.waitFor(
    () =>
      expect([stateOf(bare.id), stateOf(told.id)]).toEqual([
        [0, 3],
        [1, 2],
      ]),
    20_000,
  );
  expect(await listed('0', '没有说明的柿子')).toMatchObject([
    { mch_goods: { status: 3, reason: expect.stringContaining('商品描述') } },
  ]);
  // Taking goods off the shelf also cancels their approval, so they would have to be applied for
  // again.
  await shop(goodsSwitch, { id: told.id, status: 0 });
  expect(stateOf(told.id)).toEqual([0, 0]);
  // From here a shop may put goods on sale itself, even those that were refused. The list test
  // below needs this too, as its goods must be for sale at once.
  await audit(0);
  await shop(goodsSwitch, { id: bare.id, status: 1 });
  expect(goodsOf(bare.id).onShelf).toBe(1);
});

test('an office can not read or change goods of other shops, and invalid goods are refused', async () => {
  const goods = await add('守门的柚子');
  const form = await open(goods.id);
  const [kind] = form.attr;
  // A copy of the goods and their kinds, to show that none of the refused requests left a trace.
  const before = JSON.stringify([goodsOf(goods.id), goodsForPicker(goods.id).attr]);
  // Another shop's goods are refused with the same words as missing ones, which doesn't tell
  // whether they exist.
  expect(await open(ours.goods)).toBe('商品不存在');
  expect(await shop(destroyGoods, { id: ours.goods })).toBe('商品不存在');
  // The token belongs to the fruit shop but the request names shop 4, so it fails before any goods
  // are looked up.
  expect(await shop(destroyGoods, { id: goods.id }, 4)).toBe('无权查看其他店铺');
  // The mall's office sees only goods with `mch` 0, so it can't delete a merchant's goods either.
  expect(await mall(destroyGoods, { id: goods.id })).toBe('商品不存在');
  expect(await person(demo.resident).askMall(destroyGoods.mall, { id: ours.goods })).toBe(
    '您没有商城管理权限',
  );
  // Each case spoils one field of a valid form. The wrong prices and the foreign kind are only
  // noticed in `saveKinds`, after the row in `mall_goods` was updated, so the comparison at the
  // end also tests that the transaction is undone.
  for (const [wrong, why] of [
    [{ name: ' ' }, '请输入商品名称'],
    [{ pic_url: [] }, '请上传商品图片'],
    [{ pic_url: ['https://elsewhere.example/a.png'] }, '图片'],
    [{ detail: [{ type: 'img', pic_url: 'https://elsewhere.example/a.png' }] }, '图片'],
    [{ ways: [] }, '请选择配送方式'],
    [{ attr: [{ ...kind!, price: '0' }] }, '价格最低0.01元'],
    [{ attr: [{ ...kind!, price: '1.005' }] }, '价格最多两位小数'],
    [{ attr: [{ ...kind!, id: ours.id }] }, '商品规格有误'],
    [{ attr: [] }, '商品规格有误'],
    [{ attr: [kind!, kind!] }, '商品规格有误'],
  ] as [Partial<GoodsForm>, string][])
    expect(await save({ ...form, ...wrong }), why).toContain(why);
  expect(JSON.stringify([goodsOf(goods.id), goodsForPicker(goods.id).attr])).toBe(before);
  expect(row('SELECT 1 FROM mall_attrs WHERE id = ? AND goods = ?', ours.id, ours.goods)).toBeTruthy();
});

test('a list of 5,000 goods loads fast', async () => {
  // The columns that each copy takes from the model goods; the name is set apart, and the
  // remaining columns get their defaults.
  const columns =
    'mch, type, unit, cover, video, original, sold, negotiable, member, vip, shelved, sellAt, least, most, subsidised, groups, award, page';
  // Counts from 1 to 5000 and copies the one row from `add` for each number, named 果篮1 to 果篮5000.
  run(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 5000)
     INSERT INTO mall_goods (name, ${columns}) SELECT '果篮' || i, ${columns} FROM n JOIN mall_goods ON id = ?`,
    (await add('果篮')).id,
  );
  // The stock and the lowest price come from the kinds, so each copy needs one. The model goods
  // already have theirs and are left out by name.
  run(`INSERT INTO mall_attrs (goods, options, stock, price)
    SELECT id, '[2]', 1, 100 FROM mall_goods WHERE instr(name, '果篮') = 1 AND name <> '果篮'`);
  const time = await workFor(async () => {
    expect(await listed('1', '果篮4999')).toHaveLength(1);
    expect(await listed('1')).toHaveLength(50);
    // A page far down the list: with 50 on each, page 90 skips 4,450 goods.
    const { list } = await shop(officeGoods, { status: '', keyword: '', page: 90, size: 50 });
    expect(list).toHaveLength(50);
  });
  expect(time).toBeLessThan(500);
  await sleep(0);
});
