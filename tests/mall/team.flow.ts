import { expect, test, type Page } from '@playwright/test';
import { newPhone, open, openAs, PASSWORD, people, smsCode, toLogin, top } from '../app';
import { inFull } from '../inFull';
import { linkIn, shownToKeep } from '../poster';

const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first().click();
const fill = (page: Page, field: string, text: string) => top(page).getByPlaceholder(field).fill(text);

/** What the code on the poster opens. */
async function linkOf(page: Page) {
  await openAs(page, people.resident, 'pages/share/qrcode/qrcode');
  await tap(page, '保存图片');
  return linkIn(await shownToKeep(page));
}

async function registerHere(page: Page) {
  const phone = newPhone();
  await toLogin(page);
  await tap(page, '新用户注册');
  await expect(top(page)).toHaveAttribute('data-route', 'pages/owner/register/register');
  await fill(page, '请输入手机号', phone);
  await tap(page, '发送验证码');
  await expect(top(page).getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await fill(page, '请输入验证码', await smsCode(page, phone));
  await fill(page, '请输入密码', PASSWORD);
  await fill(page, '确认新密码', PASSWORD);
  await top(page).getByLabel('同意协议').check({ force: true });
  await tap(page, '完成');
  return phone;
}

/** What the neighbour does without the screens, which other flows look at. */
async function mall(page: Page, route: string, form: Record<string, string | number> = {}) {
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('accessToken')!));
  const headers = { 'X-Access-Token': token };
  const answer = await page.request.post(`/web/index.php?r=api/${route}`, {
    headers,
    form: inFull(route, form),
  });
  const { code, msg, data } = await answer.json();
  expect(code, msg).toBe(0);
  return data;
}

test('a neighbour who comes by the poster stands in the team at once; what they buy and return is told to the cent', async ({
  browser,
}) => {
  const [resident, neighbour] = await Promise.all(
    [1, 2].map(async () => (await browser.newContext()).newPage()),
  );
  const link = await linkOf(resident!);
  await neighbour!.goto(link);
  await expect(top(neighbour!)).toHaveAttribute('data-route', 'pages/mall-index/mall-index');
  await expect(neighbour!).not.toHaveURL(/scene=/);
  await open(neighbour!, 'pages/goods/goods?id=1');
  await tap(neighbour!, '收藏');
  await registerHere(neighbour!);
  await expect(top(neighbour!).getByRole('button', { name: '收藏', pressed: true })).toBeVisible();
  const { nickname } = await mall(neighbour!, 'user/user_info');

  await open(resident!, 'pages/share/team/team');
  const member = top(resident!).getByRole('button', { name: nickname });
  await expect(member).toContainText('还没有下单');

  // Two things, together at a store.
  const goods_list = [
    { id: 12, goods_attr_id: 41 },
    { id: 1, goods_attr_id: 1 },
  ].map((line) => ({ ...line, attrs: [], num: 1, cat_id: 0 }));
  const list = [{ mch_id: 0, send_type: 'offline', store_id: 0, order_form: [], goods_list }];
  const form_data = JSON.stringify({
    list,
    name: '周小满',
    mobile: '13900001357',
    key: `team-${Date.now()}`,
  });
  const made = await mall(neighbour!, 'order/submit', { form_data });
  const { id } = await mall(neighbour!, 'order/pay_data', made);
  await mall(neighbour!, 'payment/pay_data', { id, pay_type: 'alipay' });
  await neighbour!.request.post('/local/provider/pay', { data: { no: made.token, provider: 'alipay' } });
  const order = async () => (await mall(neighbour!, 'order/list', { status: 0, page: 1 })).list[0];
  const bought = await order();

  await open(resident!, 'pages/share/order/order');
  const entry = top(resident!).locator('article').filter({ hasText: bought.order_no });
  /** What the silver level has of the first. */
  const part = (...prices: string[]) =>
    prices.reduce((sum, price) => sum + Math.floor(Number(price) * 7 + 1e-6), 0) / 100;
  const [oranges, scarf] = bought.detail.map((line: { total_price: string }) => line.total_price);
  await expect(entry).toContainText(`预计佣金:${part(oranges, scarf).toFixed(2)}元`);
  await expect(entry).toContainText('已付款');

  await mall(neighbour!, `order/clerk_qr_code&id=${bought.id}`);
  await expect.poll(async () => (await order()).is_confirm).toBe(1);
  const refund = await mall(neighbour!, 'order/refund_submit', {
    id: bought.detail[1].id,
    type: 1,
    refund_price: scarf,
    cause: '不想要了',
  });
  const state = async () =>
    (await mall(neighbour!, `order/refund_detail&id=${refund.id}`)).detail.status_text;
  await expect.poll(state).toBe('退款成功');

  await resident!.reload();
  await expect(entry).toContainText(`预计佣金:${part(oranges).toFixed(2)}元`);
  await resident!.request.post('/local/finish', { data: { no: bought.order_no } });
  await resident!.reload();
  await expect(entry).toContainText(`已得佣金:${part(oranges).toFixed(2)}元`);
  await expect(entry).toContainText('已完成');

  await open(resident!, 'pages/share/team/team');
  await expect(member).toContainText(`下单1次${part(oranges).toFixed(2)}元`);
  await member.click();
  await tap(resident!, /^现摘蜜橘/);
  await expect(resident!).toHaveURL(/goods\/goods\?id=12$/);
});
