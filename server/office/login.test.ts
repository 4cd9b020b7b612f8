/*
 * Tests how logins to shops' offices begin and end: by the shop's password, from the owner's own
 * login, and by a code scanned for a computer. Whether an office token still works is tested
 * through `scan`, which confirms a computer's login with it and otherwise gets the answer that the
 * office is closed. The database is opened once, so passwords, owners of shops and counted wrong
 * passwords carry over from one test to the next.
 */
import { setImmediate as nextStep } from 'node:timers/promises';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../account/account';
import '../account/outsideLogin';
import { openOffice, shopAtWeb, webLogin } from './login';
import { askMall, person } from '../../tests/person';
import { accountByPhone, changePassword, demo, newSession, userByToken } from '../base/accountRecords';
import { openDatabase, run } from '../base/database';
import { hashPassword, isRateLimited } from '../base/password';
import { settings } from '../base/settings';
import { exchangeToken, merchantStatus, mallLogout, shopLogout } from '@/resources/account/account';
import { LOGIN_TTL } from '@/resources/base/password';
import { DAY } from '@/resources/base/time';
import { changeShopPassword, confirmWebLogin, shopLogin } from '@/resources/office/login';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

const ORCHARD = 3;
const closed = { office: 'closed' };
/**
 * The default begins a new computer login at each call, so the result depends on the shop's token
 * alone and not on a code used before.
 */
const scan = (shopToken: string, token = webLogin().token) => askMall(confirmWebLogin, { token }, shopToken);
const login = (password: string, username = demo.merchant, by = '') =>
  askMall(shopLogin, { username, password }, by);

test("a shop's password opens its office, and a new one closes all others", async () => {
  const [here, there] = [await login(settings.demoPassword), await login(settings.demoPassword)];
  expect(here.mch).toEqual({ id: ORCHARD, name: '橙子家果铺', review_status: 1, is_shut: 0 });
  expect(await scan(here.token)).toMatch('登录成功');

  const change = (password: string, mch_id = ORCHARD) =>
    askMall(changeShopPassword, { mch_id, password }, here.token);
  expect(await change('orange-tree', 1)).toBe('无权查看其他店铺');
  expect(await change('short')).toMatch('6至64位');
  expect(await change('orange-tree')).toBe('密码修改成功');
  expect(await scan(there.token)).toEqual(closed);
  expect(await scan(here.token)).toMatch('登录成功');
  expect(await login(settings.demoPassword)).toBe('账号或密码错误');
  expect(await login('orange-tree')).toMatchObject({ mch: { id: ORCHARD } });
  // The owner is notified, as an intruder in the owner's account may have set it.
  const [told] = (await person(demo.merchant).ask('/notice/inform', {})).list;
  expect(told.content).toMatch(/“橙子家果铺”设置了新的店铺密码.*“修改密码”/);

  // After five wrong passwords even the right one is refused. They are counted per phone number,
  // so the resident below isn't held up, but without a shop gets the same answer as for a wrong
  // password.
  for (let wrong = 0; wrong < 5; wrong++) await login('apple-tree');
  expect(await login('orange-tree')).toMatch('十分钟后再试');
  expect(await login(settings.demoPassword, demo.resident)).toBe('账号或密码错误');
});

test("a new password of the owner's ends the office's logins, and those by 微信", async () => {
  const owner = person(demo.merchant);
  const codeOf = async (key: string) =>
    (await owner.ask(`/local/outside?provider=weixin&key=${key}`)).code as string;
  const byWeixin = async () =>
    owner.ask('/wx/loginbypt', { code: await codeOf('stranger'), openid: '', xcxOpenid: '', xcxOpenId: '' });
  run(`INSERT INTO outside_accounts VALUES ('weixin', 'stranger', ?)`, owner.id);
  expect(await byWeixin()).toMatchObject({ phone: demo.merchant });
  const computer = webLogin().token;
  // Opened without the owner's own token, this login isn't tied to a session. It ends below
  // because the new password closes the offices of the owner's shops; shop 1, which has another
  // owner, keeps its login.
  const office = openOffice(ORCHARD);
  await scan(office, computer);
  run('UPDATE mall_shops SET owner = ? WHERE id = 1', person(demo.owner).id);
  const others = openOffice(1);

  changePassword(demo.merchant, await hashPassword('plum-tree'));
  expect(await scan(office)).toEqual(closed);
  expect(shopAtWeb(computer)).toBeUndefined();
  expect(await scan(others)).toMatch('登录成功');
  expect(await byWeixin()).toMatchObject({ phone: '0' });
});

test('a user can open the office of the own shop, which ends with the login of the user', async () => {
  const owner = person(demo.merchant);
  expect(await owner.askMall(merchantStatus, undefined)).toEqual({
    mch: expect.objectContaining({ id: ORCHARD }),
  });
  // This office login is tied to the owner's session, so logging out of the mall ends it too. The
  // one opened alone below has no such tie and needs `shopLogout`.
  const { token } = await owner.askMall(merchantStatus, { is_review_status: 1 });
  expect(await scan(token)).toMatch('登录成功');
  await owner.askMall(mallLogout, undefined);
  expect(await scan(token)).toEqual(closed);

  const alone = openOffice(ORCHARD);
  expect(await scan(alone)).toMatch('登录成功');
  await askMall(shopLogout, undefined, alone);
  expect(await scan(alone)).toEqual(closed);
  expect(await person(demo.resident).askMall(merchantStatus, { is_review_status: 1 })).toEqual({ mch: null });
});

test('a login fails if the password changes during its check', async () => {
  const phone = demo.owner;
  run('UPDATE mall_shops SET owner = ? WHERE id = 1', accountByPhone(phone)!.id);
  // Hashed in advance, so that the change can happen at once while the login's own check is still
  // running.
  const stored = await hashPassword('plum-tree');
  // Waits until one attempt is counted under this key, the sign that the check has begun.
  // `setImmediate` gives the event loop a turn between two looks, without which the login couldn't
  // go on.
  const isChecked = async (road: string) => {
    while (!isRateLimited(road, 1)) await nextStep();
  };

  const own = person(phone).ask('/phone/login', { phone, pws: settings.demoPassword });
  await isChecked(`login ${phone}`);
  changePassword(phone, stored);
  expect(userByToken((await own).uuid)).toBeUndefined();

  const office = login(settings.demoPassword, phone);
  await isChecked(`office ${phone}`);
  run('UPDATE mall_shops SET password = ? WHERE id = 1', stored);
  expect(await office).toBe('账号或密码错误');
});

test("the mall's token ends with the login that it was exchanged for, and closes no office", async () => {
  const since = Date.now();
  const later = (time: number) => vi.useFakeTimers({ toFake: ['Date'], now: since + time });
  later(0);
  const access_token = newSession(accountByPhone(demo.merchant)!.id);
  later(20 * DAY);
  const { access_token: mallToken } = await askMall(exchangeToken, { access_token });
  const { token } = await askMall(merchantStatus, { is_review_status: 1 }, mallToken);
  later(LOGIN_TTL - 1);
  expect(userByToken(mallToken)).toBeDefined();
  // The exchange took place on day 20, but the token's time runs from the first login at 0.
  later(LOGIN_TTL);
  expect(userByToken(mallToken)).toBeUndefined();
  expect(await askMall(exchangeToken, { access_token: mallToken })).toBe('请先登录');
  // `ownerOf` needs the session's row to exist and doesn't look at its age, so the office outlasts
  // the expired login. Its own limit, `OFFICE_LOGIN_TTL`, counts from day 20.
  expect(await scan(token)).toMatch('登录成功');
  // An ended login has another message than an expired one.
  expect(await askMall(merchantStatus, undefined, mallToken)).toBe('登录已过期');
  changePassword(demo.merchant, await hashPassword('plum-tree'));
  expect(await askMall(merchantStatus, undefined, mallToken)).toBe('请先登录');
});

test('a code logs in only one computer, within five minutes', async () => {
  const [{ token }, { token: old }] = [webLogin(), webLogin()];
  // The highest rowid is that of `old`, the second login begun. Five minutes are 300000 ms, so
  // 300001 puts its code just past the limit, while `token` stays fresh.
  run(
    'UPDATE office_web_logins SET at = at - 300001 WHERE rowid = (SELECT max(rowid) FROM office_web_logins)',
  );
  const shop = openOffice(ORCHARD);
  expect(shopAtWeb(token)).toBeUndefined();
  expect(await scan(shop, token)).toMatch('登录成功');
  expect(shopAtWeb(token)).toMatchObject({ name: '橙子家果铺' });
  // The answer to the first request may have been lost.
  expect(await scan(shop, token)).toMatch('登录成功');
  // The code already belongs to shop 3, so shop 1 can neither claim it nor pass as repeating its
  // own confirmation.
  expect(await scan(openOffice(1), token)).toMatch('二维码已失效');
  for (const gone of [old, '']) expect(await scan(shop, gone)).toMatch('二维码已失效');
  expect(shopAtWeb(old)).toBeUndefined();
});
