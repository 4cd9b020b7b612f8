/*
 * Cash-outs are driven here from the request to the payout: a user with booked earnings asks
 * through the mall's calls, office steps then move the request on, and the outcome is read from
 * the purse, the records and the notices. An amount asked for goes from `free` to `held`, then to
 * `paid`, or back to `free` on refusal. The tests share one database, so each makes its own users.
 * Some let the simulated office act; others call the steps directly, as a person would.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { officeWorks, sleep } from '../../../tests/buyer';
import { often } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { changePassword, mergeAccounts } from '../../base/accountRecords';
import { insert, openDatabase, run } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { savePicture } from '../../base/upload';
import { cashSetting, approveCash, payCash, refuseCash } from './cashOut';
import { earnedPurse, earnedBy } from './ledger';
import { DAY } from '@/resources/base/time';
import {
  askForCash,
  cashRecords,
  shareCashSetting,
  type CashDay,
  type CashForm,
} from '@/resources/mall/earning/cashOut';
import type { EarningRole } from '@/resources/mall/earning/earning';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

/**
 * Makes every phone number new: the first is 13700000001. Tests would otherwise meet the cash-outs
 * and daily limits of earlier users.
 */
let phones = 0;
/** A user who has earned `cents`. */
function earner(cents: number, as: EarningRole = 'share') {
  const phone = `137${String(++phones).padStart(8, '0')}`;
  const { id, askMall, ask, heard } = person(phone);
  // Without a tied account 'auto' would be refused, and that is the way `asks` uses by default.
  insert('outside_accounts', { provider: 'weixin', key: phone, account: id });
  earnedPurse(as, 'free').change(id, cents, '商城订单');
  return {
    id,
    phone,
    ask,
    askMall,
    heard,
    has: () => earnedBy(as, id),
    asks: (price: string, more: Partial<CashForm> & { key?: string } = {}): Promise<string> =>
      askMall(askForCash[as], { price, type: 'auto', ...more }),
    records: async (status = -1) =>
      ((await askMall(cashRecords[as], { status })) as { list: CashDay[] }).list.flatMap(({ list }) => list),
    setting: async () => (await askMall(shareCashSetting, undefined)).config,
  };
}
const SENT = '提现申请已提交';

// `Number` would read '1e3', '0x10', '+5' and 'Infinity' as numbers, so they check that the amount
// is judged by how it is written.
test.each(['0', '-5', '0.001', '1e3', '', 'NaN', '１０', '0x10', '+5', 'Infinity'])(
  'an amount of %j yuan is refused with a reason',
  async (price) => {
    const me = earner(80_00);
    expect(await me.asks(price)).toMatch(price ? /^提现金额应大于0/ : '请输入提现金额');
    expect(me.has()).toEqual({ pending: 0, free: 80_00, held: 0, paid: 0 });
  },
);

test('a cash-out can’t exceed the earnings or the daily limit; refused ones don’t count towards it', async () => {
  const poor = earner(80_00);
  // The first request holds all 80 yuan, so the repeated ones find nothing free.
  expect((await often(() => poor.asks('80.00'))).filter((answer) => answer === SENT)).toHaveLength(1);
  expect(poor.has()).toMatchObject({ free: 0, held: 80_00 });

  const rich = earner(1500_00);
  expect(await rich.asks('500.01')).toBe('今日还可提现500.00元');
  // Earnings are ample here, so the limit of 500 decides: three times 150 makes 450, and a fourth
  // would make 600.
  expect((await often(() => rich.asks('150'))).filter((answer) => answer === SENT)).toHaveLength(3);
  expect(await rich.setting()).toMatchObject({ surplusCash: '50.00', cash_max_day: '500.00' });
  expect(await rich.asks('50')).toBe(SENT);
  expect(await rich.setting()).toMatchObject({ surplusCash: '0.00' });
  const [last] = await rich.records();
  // The latest record is the one of 50 yuan. Refused, it drops out of the day's sum, which falls
  // from 500 to 450.
  refuseCash(last!.id, '请换一种方式');
  expect(await rich.setting()).toMatchObject({ surplusCash: '50.00' });
  sleep(DAY);
  expect(await rich.asks('500')).toBe(SENT);
});

test('a cash-out whose answer was lost is stored once, however often it is sent', async () => {
  const me = earner(80_00);
  expect(new Set(await often(() => me.asks('20', { key: 'k1' })))).toEqual(new Set([SENT]));
  expect(me.has()).toMatchObject({ free: 60_00, held: 20_00 });
});

// The columns are the way, the office's steps, and the cents that reach the user's balance in the
// mall. Approval pays 'auto' at once; the other ways need a second step.
test.each([
  ['auto', 1, 0],
  ['wechat', 2, 0],
  ['balance', 2, 99_99],
] as const)('the office approves and pays %s in %i steps', async (type, steps, gained) => {
  const me = earner(100_00);
  await me.asks('99.99', { type, name: '小梅', mobile: 'linxiaomei' });
  expect(await me.records(0)).toHaveLength(1);
  if (steps > 1) {
    officeWorks();
    expect(await me.records(1)).toHaveLength(1);
  }
  officeWorks();
  const [paid] = await me.records(2);
  expect(me.has()).toEqual({ pending: 0, free: 1, held: 0, paid: 99_99 });
  expect(mallMoney.balance(me.id)).toBe(gained);
  // Payouts to the balance cost nothing. For the others the figures fit 0.6 percent rounded down:
  // 59.994 cents become 59, which leaves 99.40 yuan.
  const service_charge = gained ? '0.00' : '0.59';
  const actual_price = gained ? '99.99' : '99.40';
  expect(paid!.cash).toEqual({ price: '99.99', service_charge, actual_price });
});

test('automatic payouts need an account tied to WeChat or Alipay', async () => {
  const me = earner(80_00);
  expect((await me.setting()).pay_type).toContain('auto');
  run('DELETE FROM outside_accounts WHERE account = ?', me.id);
  expect((await me.setting()).pay_type).toEqual(['balance', 'wechat', 'alipay', 'bank']);
  // The way is checked before any money is held, so the earnings stay untouched.
  expect(await me.asks('20')).toMatch('没有绑定微信或支付宝');
  expect(me.has()).toMatchObject({ free: 80_00, held: 0 });
});

test('a new password stops all pending payouts, also to earlier payees, and forms forget the cards', async () => {
  const me = earner(80_00);
  const mobile = '6222021234567890123';
  const card = { type: 'bank', name: '林晓梅', bank_name: '工商银行', mobile } as const;
  await me.asks('5', card);
  officeWorks(2);
  await me.asks('3', { type: 'alipay', name: '小梅', mobile: '13700000000' });
  // A single step only approves the 3 yuan, so they are no longer waiting for review when the
  // password changes.
  officeWorks();
  await me.asks('20');
  await me.asks('10', { type: 'balance' });
  await me.asks('30', card);
  // Of the open cash-outs, this refuses the 20 to the tied account and the 30 to the card. The
  // approved 3 and the 10 to the balance go on, so with the 5 already paid, 18 are paid and 62 are
  // free.
  changePassword(me.phone, '');
  officeWorks(2);
  expect(me.has()).toEqual({ pending: 0, free: 62_00, held: 0, paid: 18_00 });
  // The first notice is about the 5 yuan paid earlier. Automatic cash-outs are refused before
  // those with a payee, hence this order.
  expect(me.heard().slice(1, 3)).toEqual([
    expect.stringMatching('20.00元没有通过审核（设置新密码后，微信和支付宝需要重新绑定），可以重新申请'),
    expect.stringMatching('30.00元没有通过审核（设置了新密码，为了资金安全已退回），可以重新申请'),
  ]);
  expect(cashSetting('share', me.id).last_cash_list).toEqual({});
  // The new password has also ended the login.
  await person(me.phone).askMall(askForCash.share, { price: '1', ...card });
  expect(cashSetting('share', me.id).last_cash_list).toMatchObject({ bank: { extra: { mobile } } });
});

test('a wrong card number is refused with the reason, and the money can be cashed out again', async () => {
  const me = earner(80_00, 'region');
  const card = { type: 'bank', name: '林晓梅', bank_name: '工商银行' } as const;
  // Without its spaces the number has 12 digits. The request is still accepted, as the length is
  // checked only in the office's review.
  await me.asks('30', { ...card, mobile: '6222 0212 3456' });
  officeWorks();
  // The number is offered again, as perhaps only a digit is wrong.
  expect(cashSetting('region', me.id).last_cash_list.bank!.extra.mobile).toBe('622202123456');
  await me.asks('20', { ...card, mobile: '6222 0212 3456 7890 123' });
  officeWorks(2);
  const [good, bad] = await me.records();
  expect(good).toMatchObject({ status: 2, pay_type: 'bank', extra: { mobile: '6222021234567890123' } });
  expect(bad).toMatchObject({
    status_text: '已驳回',
    content: { reject_content: '银行卡号应为16到19位数字' },
  });
  expect(me.has()).toEqual({ pending: 0, free: 60_00, held: 0, paid: 20_00 });
  const way = '<a href="/plugins/region/cash-detail/cash-detail">查看详情</a>';
  expect(me.heard()).toEqual([
    `您申请提现的30.00元没有通过审核（银行卡号应为16到19位数字），可以重新申请。${way}`,
    `您申请提现的20.00元已打款，扣除手续费后是19.88元。${way}`,
  ]);
});

test('users served by people wait for them, and each of their steps happens once', async () => {
  const me = earner(80_00);
  // From here on people serve this user, so the simulated steps leave both cash-outs in review.
  await me.ask('/local/office', { phone: me.phone });
  await me.asks('30', { type: 'balance' });
  await me.asks('20', { type: 'balance' });
  officeWorks(3);
  const [two, one] = await me.records(0);
  // Paying requires an approved cash-out, so this does nothing yet.
  payCash(one!.id);
  expect(me.has().paid).toBe(0);
  // The second round finds the cash-out already paid and changes nothing; otherwise the balance
  // would grow twice.
  for (let again = 0; again < 2; again++) [approveCash, payCash].forEach((step) => step(one!.id));
  refuseCash(one!.id, '已经打款');
  approveCash(two!.id);
  // An approved cash-out can still be refused. The repeated refusal must not free the 20 yuan a
  // second time.
  refuseCash(two!.id, '账户异常');
  refuseCash(two!.id, '账户异常');
  expect(me.has()).toEqual({ pending: 0, free: 50_00, held: 0, paid: 30_00 });
  expect(mallMoney.balance(me.id)).toBe(30_00);
});

test('the simulated office doesn’t change a person’s decision', async () => {
  const me = earner(80_00);
  // The simulated review would refuse so short a card number, which shows whether it overrides the
  // person's approval.
  await me.asks('30', { type: 'bank', name: '林晓梅', bank_name: '工商银行', mobile: '6222' });
  const [cash] = await me.records();
  approveCash(cash!.id);
  officeWorks(2);
  expect(me.has()).toEqual({ pending: 0, free: 50_00, held: 0, paid: 30_00 });
});

test('two accounts that become one keep every cent, and their open cash-outs go on', async () => {
  const [old, me] = [earner(80_00), earner(50_00)];
  await old.asks('30', { type: 'balance' });
  await me.asks('10', { type: 'balance' });
  // Together they earned 130 yuan, of which 40 are held at this moment. Both cash-outs must then
  // be paid to the remaining account.
  mergeAccounts(old.id, me.id);
  officeWorks(2);
  expect(me.has()).toEqual({ pending: 0, free: 90_00, held: 0, paid: 40_00 });
  expect(mallMoney.balance(me.id)).toBe(40_00);
  expect(await me.records(2)).toHaveLength(2);
});

test('the office pays by hand to a complete payee, whom no other user can read', async () => {
  const [me, other] = [earner(80_00), earner(80_00)];
  // The bytes of a PNG signature. 'latin1' keeps each character one byte, while UTF-8 would turn
  // the first into two.
  const picture = new File([Buffer.from('\x89PNG\r\n\x1a\n0000', 'latin1')], 'code.png');
  const qrcode = await savePicture(picture);
  const byCode = { type: 'wechat', use_qrcode: 1 } as const;
  expect(await me.asks('1', { type: 'cash' as never })).toBe('请选择提现方式');
  expect(await me.asks('1', { type: 'wechat', name: '小梅' })).toBe('请输入微信号');
  // A bank payout can't go by QR code, so `use_qrcode` is ignored and the name of the bank is
  // still required.
  expect(await me.asks('1', { type: 'bank', name: '小梅', mobile: '1', use_qrcode: 1, qrcode })).toBe(
    '请输入开户行',
  );
  expect(await me.asks('1', { ...byCode, qrcode: 'https://elsewhere.example/code.png' })).toBe(
    '请上传收款码',
  );
  // A full link to an uploaded picture is accepted, but only its path is stored.
  expect(await me.asks('1', { ...byCode, qrcode: `http://localhost${qrcode}` })).toBe(SENT);
  const extra = { name: '', mobile: '', bank_name: '', qrcode };
  expect((await me.setting()).last_cash_list).toEqual({ wechat: { use_qrcode: true, extra } });
  expect((await other.setting()).last_cash_list).toEqual({});
  expect(await other.records()).toEqual([]);
  expect(await me.askMall(cashRecords.community, { status: -1, model: 'community' })).toEqual({ list: [] });
});

test('the cash-outs of a day can continue on the next page', async () => {
  const me = earner(80_00);
  // Twelve cash-outs of 1 to 12 cents, 78 in all, stay far below the earnings and the daily limit.
  for (let cents = 1; cents < 13; cents++) await me.asks(`0.${String(cents).padStart(2, '0')}`);
  const pages = await Promise.all(
    [1, 2, 3].map((page) => me.askMall(cashRecords.share, { status: -1, page })),
  );
  const sizes = pages.map(({ list }: { list: CashDay[] }) => list.map((day) => day.list.length));
  // Pages count cash-outs, not days: ten fill the first, and the same day appears again on the
  // second with the other two.
  expect(sizes).toEqual([[10], [2], []]);
});
