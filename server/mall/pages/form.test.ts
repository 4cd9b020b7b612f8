/*
 * Sends filled-in forms through the same calls as the app, and checks prices, stock, rewards and
 * refusals. `send` stores a submission and answers its id as `form_id`; `orderOf` wraps that id
 * into an order, which the checkout calls preview and submit, and whose payment makes the
 * submission count. The database is opened once and `forms` is one shared object, so bookings and
 * changed rewards outlast the test that made them. A new user for each test keeps balances and
 * lists apart, but not the rooms' stock. The imports without names are needed for what their
 * modules do on loading.
 */
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { definitionOf, pageOf } from './form';
import '../orders/cart';
import '../orders/simulatedOffice';
import '../orders/checkoutChoices';
import '../orders/order';
import '../orders/recentPurchases';
import '../plugins/diy';
import './template';
import { cardOffer, cardsHeld } from '../people/card';
import { rewardCoupon } from '../people/coupon';
import { levelOf, memberLevels } from '../member';
import { BAKING } from '../seeds/cards';
import { COURSE, DONATION, forms, OPINION, ROOM, TRIP } from '../seeds/forms';
import { person } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { lastCode } from '../../base/smsCode';
import { openDatabase, row, run } from '../../base/database';
import { mallMoney, mallPoints } from '../../base/payments';
import { dayIn } from '../../base/days';
import { DAY } from '@/resources/base/time';
import { callsOf, payData } from '@/resources/mall/orders/checkout';
import type { FormButton } from '@/resources/mall/pages/formPrice';
import { recentPurchases, type RecentPurchase } from '@/resources/mall/goods/goods';
import { cancelOrder, orderList, payOneOrder } from '@/resources/mall/orders/order';
import { payFromBalance } from '@/resources/base/payment';
import { formResult, sendForm, sendFormCode, sentForm, sentForms } from '@/resources/mall/pages/submission';

/**
 * Goes up across the whole run, so no two tests share an account. Padding to four digits keeps the
 * number at 11: the first is 13600000001.
 */
let phones = 0;
let me: ReturnType<typeof person>;
const next = () => person(`1360000${String(++phones).padStart(4, '0')}`);
beforeAll(openDatabase);
// Rows in `due` would otherwise carry over from one test to the next, as the database does.
beforeEach(() => {
  me = next();
  run('DELETE FROM due');
});

const say = (key: string, label: string, value: unknown) => ({ key, label, value });

/**
 * The order matters: the refusal tests drop the first entry to leave out the choice, and the last
 * to leave out the agreement. The markup in the text shows later that an answer is stored
 * unchanged.
 */
const opinion = [
  say('radio', '意见类型', '停车'),
  say('text', '您的意见', '<b>地库的灯</b>晚上关得太早'),
  say('agreement', '《意见征集说明》', { is_check: true }),
];
/**
 * Both ends of the period are booked, so the default takes three days: 3, 4 and 5 from today.
 * `more` overrides either end.
 */
const room = (num: unknown = 1, more: object = {}) => [
  say('input', '联系人', { text: '林晓梅' }),
  say('radio', '用途', '生日聚会'),
  say('calendar', '借用日期', { before: dayIn(3), after: dayIn(5), ...more }),
  say('agreement', '《邻里客厅使用须知》', { is_check: true }),
  say('button', '选择房间', { num }),
];
/** The order form that the page sends after a form that has to be paid. */
function orderOf(form_id: number) {
  // `goods` isn't in the form's settings: `definitionOf` adds it to the button, the last item of
  // this form. Its page id is only copied through, so 0 will do.
  const { id, attr_id } = (definitionOf(ROOM, 0).list.at(-1)!.data as FormButton).goods;
  return {
    mch_id: 0,
    send_type: '',
    store_id: 0,
    user_coupon_id: 0,
    use_integral: 0,
    remark: '',
    order_form: [],
    address_id: 0,
    form_id,
    goods_list: [{ id, attrs: [], num: 1, cat_id: 0, goods_attr_id: attr_id }],
  };
}
/**
 * `more` comes last and can thus replace the right `page_id` with a wrong one. The cast lets
 * malformed values through to the server's own checks.
 */
const send = (form: number, form_data: unknown[], more: object = {}, who = me) =>
  who.askMall(sendForm, { form_list_id: form, page_id: pageOf(form), form_data, ...more } as never);

test('a free form counts at once, and brings its reward once for each user', async () => {
  const sent = await send(OPINION, opinion, { key: 'my opinion' });
  // The repeated key brings back the first answer, and no second submission is stored: the list
  // below has a single entry.
  expect(await send(OPINION, opinion, { key: 'my opinion' })).toEqual(sent);
  expect(await me.askMall(sentForms, { page: 1 })).toMatchObject({ list: [{ id: sent.form_id }] });
  const { detail } = await me.askMall(sentForm, { form_id: sent.form_id });
  expect(detail.form_data[1].value).toBe('<b>地库的灯</b>晚上关得太早');
  expect(await next().askMall(sentForm, { form_id: sent.form_id })).toBe('表单不存在');

  const mobile = '13600009999';
  // `index` has to be the position of the phone field in the course's form, or no code is sent.
  const asked = { mobile, form_id: COURSE, index: 1 };
  const { validate_code_id: id } = await me.askMall(sendFormCode, asked);
  const check = lastCode(mobile)!;
  const course = (value: object) => [
    say('input', '姓名', { text: '小满' }),
    say('phone', '手机号', value),
    say('select', '想做的东西', ['茶杯']),
  ];
  // The order of these attempts matters. Another user with the right code passes `checkCodes`,
  // which keeps the code, and fails in `confirmNumber`, as the code was issued to a different
  // account. So the code still works for its owner in the next attempt, and only that one uses it
  // up.
  const before = mallPoints.balance(me.id);
  expect(await send(COURSE, course({ mobile, id, check: '000000' }))).toBe('验证码错误或已过期');
  expect(await send(COURSE, course({ mobile: '13600009998', id, check }))).toBe('验证码错误或已过期');
  expect(await send(COURSE, course({ mobile, id, check }), {}, next())).toBe('请重新获取验证码');
  expect((await send(COURSE, course({ mobile, id, check }))).is_pay).toBe(0);
  expect(await send(COURSE, course({ mobile, id, check }))).toMatch(/验证码已使用/);
  expect(mallPoints.balance(me.id)).toBe(before + 50);
});

test.each(['one of them', 'both'])(
  'when two accounts become one, a free form that %s sent has brought one reward',
  async (who) => {
    // This replaces the reward for the tests that follow, too.
    forms[OPINION]!.reward = { integral: 50, cards: [BAKING] };
    const other = next();
    const thanks = () => [mallPoints.balance(me.id), cardsHeld(me.id)];
    const before = thanks();
    const [points, cards] = [mallPoints.balance(other.id), cardsHeld(other.id)];
    if (who === 'both') await send(OPINION, opinion);
    await send(OPINION, opinion, {}, other);
    mergeAccounts(other.id, me.id);
    // If both have sent the form, the merged account first holds 100 points and two cards from it;
    // the merge takes one reward back. If only one has, nothing is taken back. Either way 50
    // points and one card stay on top of both opening balances.
    const once = [before[0]! + points + 50, before[1]! + cards + 1];
    expect(thanks()).toEqual(once);
    await send(OPINION, opinion);
    // The rewarded submission now belongs to the merged account, so `hasGotReward` finds it and a
    // further form brings nothing.
    expect(thanks()).toEqual(once);
  },
);

test('the reward of a form shows on the result page and with the sent form', async () => {
  const [coupon, card] = [1, BAKING];
  forms[OPINION]!.reward = { coupons: [coupon], cards: [card], level: 2 };
  const { form_id } = await send(OPINION, opinion);
  const names = [rewardCoupon(coupon).name, cardOffer(card).name, memberLevels[1]!.name];
  // The rows follow the fixed order in `rewardRows`, level before coupons before cards, not the
  // order in which the reward was written.
  expect((await me.askMall(formResult, { form_id })).send_data).toEqual([
    { label: '赠送会员', value: names[2] },
    { label: '赠送优惠券', value: `1张${names[0]}` },
    { label: '赠送卡券', value: `1张${names[1]}` },
  ]);
  const { detail } = await me.askMall(sentForm, { form_id });
  expect(detail.extra_attributes.new_send_data).toMatchObject({
    send_member_name: names[2],
    send_card_list: [{ num: 1, name: names[1] }],
  });
  expect([cardsHeld(me.id), levelOf(me)]).toEqual([1, 2]);
});

test('a room costs by the day, is ordered, and counts once it is paid', async () => {
  mallMoney.change(me.id, 1000_00, '余额充值');
  const { form_id, is_pay } = await send(ROOM, room());
  expect(is_pay).toBe(1);
  const entry = orderOf(form_id);
  const form = { form_data: { address_id: 0, list: [entry] } } as never;
  // This call takes the entry itself, not a list of entries. Form id 0 names no submission.
  expect(
    await me.askMall(callsOf('diy').coupons, {
      form_data: { ...entry, form_id: 0 },
      is_cant_use_list: 0,
    } as never),
  ).toMatch(/^表单不存在/);
  // Three days for 450.00 make 150.00 a day. The dates come first among the options because
  // `chosenOptions` puts them there.
  expect(await me.askMall(callsOf('diy').preview, form)).toMatchObject({
    total_price: '450.00',
    mch_list: [
      { goods_list: [{ attr_list: [{ attr_group_name: '日期' }, { attr_name: '大客厅，坐得下20人' }] }] },
    ],
  });
  const submitted = await me.askMall(callsOf('diy').submit, form);
  expect(await me.askMall(formResult, { form_id })).toBe('表单还未付款');
  // One of the two rooms is booked, only on these days, and the page shows that.
  const left = Object.fromEntries([3, 4, 5].map((days) => [dayIn(days), 1]));
  // `stock_num` stays at 2, since bookings by the day never lower the stored stock; `left_on` is
  // worked out from the submissions as 2 - 1 = 1.
  expect(definitionOf(ROOM, 0).list.at(-1)!.data.pay_price_list).toMatchObject([
    { stock_num: 2, left_on: left },
    { stock_num: 3, left_on: {} },
  ]);
  // Day 5 has one room left, so two are refused, while one still fits. That accepted form has no
  // order yet and takes nothing away. Days 6 and 7 are still free for two.
  const full = '所选日期已约满，请改选其他日期';
  expect(await send(ROOM, room(2, { before: dayIn(5), after: dayIn(6) }))).toBe(full);
  expect(await send(ROOM, room(1))).toMatchObject({ is_pay: 1 });
  expect(await send(ROOM, room(2, { before: dayIn(6), after: dayIn(7) }))).toMatchObject({ is_pay: 1 });
  expect(await me.askMall(callsOf('diy').submit, form)).toBe('表单已提交，请到我的订单付款');
  expect((await me.askMall(sentForms, { page: 1 })).list).toEqual([]);

  const order = (await me.askMall(orderList, { status: 1, page: 1 })).list[0];
  await me.askMall(cancelOrder, { id: order.id });
  // Two rooms on days 3 to 5 are only possible if the cancelled order no longer holds its one.
  expect(await send(ROOM, room(2))).toMatchObject({ is_pay: 1 });

  // Points take off a part: the page shows the amount paid.
  mallPoints.change(me.id, 500, '新会员注册赠送');
  // `form` contains this same object, so the next submit sends the change as well. The 500 points
  // take off 5.00: 450.00 becomes 445.00.
  Object.assign(entry, { use_integral: 1 });
  const again = await me.askMall(callsOf('diy').submit, form);
  const { id } = await me.askMall(payData, again);
  expect(submitted).not.toEqual(again);
  await me.askMall(payFromBalance, { id, pay_password: '', is_need_pay_password: 0 });
  // After a payment the page knows only the payment's id, from which `submissionPaidBy` finds the
  // submission.
  expect(await me.askMall(formResult, { token: String(id) })).toMatchObject({
    pay_price: '445.00',
    is_pay: 1,
    send_data: [{ label: '赠送积分', value: '50积分' }],
  });
  const [paid] = (await me.askMall(orderList, { status: 4, page: 1 })).list;
  expect(paid).toMatchObject({ sign: 'diy', is_confirm: 1, plugin_data: { diy_form_id: form_id } });
  expect([paid.action_status.is_show_comment, paid.detail[0].is_show_apply_refund]).toEqual([0, false]);
  const purchases: RecentPurchase[] = await me.askMall(recentPurchases, undefined);
  expect(purchases.filter(({ content }) => content.includes(forms[ROOM]!.name))).toEqual([]);
});

test('made-up dates still fit after months: a room can be booked, and the course is open', async () => {
  // Only `Date` is faked, so timers that the awaited calls may use keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 100 * DAY });
  onTestFinished(() => void vi.useRealTimers());
  me = next();
  expect(await send(ROOM, room())).toMatchObject({ is_pay: 1 });
  // The closing time is checked before the answers, so a complaint about the missing name proves
  // that the course is open.
  expect(await send(COURSE, [])).toBe('请填写姓名');
});

test('two rooms count as two pieces, and the result page names the next step', async () => {
  mallMoney.change(me.id, 1000_00, '余额充值');
  // These days avoid 3 to 5, where the paid order of an earlier test keeps one of the two rooms.
  const { form_id } = await send(ROOM, room(2, { before: dayIn(8), after: dayIn(10) }));
  const form = { form_data: { address_id: 0, list: [orderOf(form_id)] } } as never;
  // The order entry says `num: 1`; the 2 comes from the submission. The price is 2 rooms × 3 days
  // × 150.00.
  const line = { num: 2, total_original_price: '900.00' };
  expect((await me.askMall(callsOf('diy').preview, form)).mch_list[0].goods_list).toMatchObject([line]);
  const payment = await me.askMall(payData, await me.askMall(callsOf('diy').submit, form));
  const [order] = (await me.askMall(orderList, { status: 1, page: 1 })).list;
  expect(order).toMatchObject({ total_pay_price: '900.00', detail: [{ num: 2 }] });
  // The same page follows a later payment from the order list.
  for (const { id, result_page_url } of [payment, await me.askMall(payOneOrder, { id: order.id })])
    expect(result_page_url).toBe(`/plugins/diy/form-success?token=${id}`);
});

// Each request is wrapped in a function because the table is built on loading, before `beforeEach`
// has set `me`. Nine rooms exceed the option's whole stock of 2, which is checked before the
// dates, so the reason is the stock and not a booked-up day.
test.each<[string, () => unknown, string | RegExp]>([
  ['a page without it', () => send(OPINION, opinion, { page_id: 0 }), '表单不存在'],
  ['a closed form', () => send(TRIP, [say('input', '姓名', { text: '小满' })]), '活动已结束'],
  ['a missing field', () => send(OPINION, opinion.slice(1)), '请选择意见类型'],
  [
    'an option that isn’t there',
    () => send(OPINION, [say('radio', '意见类型', '别的'), ...opinion.slice(1)]),
    '请选择意见类型',
  ],
  ['no agreement', () => send(OPINION, opinion.slice(0, 2)), /^请阅读并勾选/],
  ...[0, -1, 1.5, 'x', null, { toString: 1 }].map(
    (num) => [`${JSON.stringify(num)} rooms`, () => send(ROOM, room(num)), '数量有误'] as never,
  ),
  ['more rooms than there are', () => send(ROOM, room(9)), '库存不足'],
  ['no such room', () => send(ROOM, room(), { new_index: 7 }), '请选择'],
  ['days that end before they begin', () => send(ROOM, room(1, { after: dayIn(1) })), '请选择借用日期'],
  ['a price of one’s own', () => send(ROOM, room(), { new_price: 1 }), '价格不能修改'],
])('%s is refused', async (_, ask, reason) => expect(await ask()).toMatch(reason));

test('a donation costs the amount that the user enters, or the suggested one', async () => {
  // An unpaid submission appears in no list, so the price is read from its row.
  const price = async (new_price: unknown) => {
    const { form_id } = await send(DONATION, [say('button', '捐助金额', { num: 1 })], { new_price });
    return row<{ cents: number }>('SELECT cents FROM mall_submissions WHERE id = ?', form_id)!.cents;
  };
  // 0 counts as no price and gives the suggested 20.00. Of 12.345 the third decimal is dropped,
  // not rounded up, which leaves 1234 cents.
  expect([await price(0), await price(12.345), await price('0.01')]).toEqual([20_00, 12_34, 1]);
});
