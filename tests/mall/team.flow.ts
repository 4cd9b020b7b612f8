/*
 * Follows one invitation from the poster to the commission, with the resident who invites and the
 * neighbour who joins in separate browsers. The neighbour registers on the screens, then buys,
 * collects and returns goods by requests, while the resident's pages are reloaded or reopened to
 * see the effect. The steps depend on each other: the order must be paid before it is collected,
 * collected before the refund, and refunded before it is finished. The expected commission is
 * worked out from the prices in the order itself.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  agree,
  isAt,
  logIn,
  mallAs,
  newPhone,
  open,
  openAs,
  orderGoods,
  PASSWORD,
  payOutside,
  people,
  smsCode,
  toLogin,
  top,
} from '../app';
import { linkIn, shownToKeep } from '../poster';

const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first().click();
const fill = (page: Page, field: string, text: string) => top(page).getByPlaceholder(field).fill(text);

/** Opens the poster, and answers the link in its code. */
async function linkOf(page: Page) {
  await openAs(page, people.resident, 'pages/share/qrcode/qrcode');
  await tap(page, '保存图片');
  return linkIn(await shownToKeep(page));
}

/**
 * Registers through the form, starting from a page that has just asked for a login. It answers the
 * phone number, with which the caller can log in again by request.
 */
async function registerHere(page: Page) {
  const phone = newPhone();
  await toLogin(page);
  await tap(page, '新用户注册');
  await isAt(page, 'pages/owner/register/register');
  await fill(page, '请输入手机号', phone);
  await tap(page, '发送验证码');
  // The countdown on the button shows that the code was sent, so only then is it looked up.
  await expect(top(page).getByRole('button', { name: /^\d+秒$/ })).toBeVisible();
  await fill(page, '请输入验证码', await smsCode(page, phone));
  await fill(page, '请输入密码', PASSWORD);
  await fill(page, '确认新密码', PASSWORD);
  await agree(top(page));
  await tap(page, '完成');
  return phone;
}

test('a neighbour who follows the poster joins the team at once, which shows their purchases and returns to the cent', async ({
  browser,
}) => {
  const [resident, neighbour] = await Promise.all(
    [1, 2].map(async () => (await browser.newContext()).newPage()),
  );
  const link = await linkOf(resident!);
  await neighbour!.goto(link);
  await isAt(neighbour!, 'pages/mall-index/mall-index');
  // The invitation leaves the address at once, so it has to be remembered until the registration,
  // which comes two pages later.
  await expect(neighbour!).not.toHaveURL(/scene=/);
  await open(neighbour!, 'pages/goods/goods?id=1');
  await tap(neighbour!, '收藏');
  const phone = await registerHere(neighbour!);
  // The goods are marked without a second tap: the one made as a visitor is carried out after the
  // registration.
  await expect(top(neighbour!).getByRole('button', { name: '收藏', pressed: true })).toBeVisible();
  // The neighbour does the rest by requests, as other tests check these screens.
  const { uuid } = await logIn(neighbour!, phone);
  const mall = mallAs(neighbour!, uuid);
  // The default names have a part of the phone number, which several users may share.
  const name = `邻居${phone}`;
  await neighbour!.request.post('/attestation/updatepersonal', { headers: { token: uuid }, data: { name } });

  await open(resident!, 'pages/share/team/team');
  const member = top(resident!).getByRole('button', { name });
  // Checked before the purchase, so that the order counted at the end is known to be this one.
  await expect(member).toContainText('还没有下单');

  // Two goods, to pick up at a store.
  const lines = [
    { id: 12, goods_attr_id: 41 },
    { id: 1, goods_attr_id: 1 },
  ];
  await payOutside(neighbour!, mall, await orderGoods(mall, lines, { send_type: 'offline' }));
  const order = async () => (await mall('order/list', { status: 0, page: 1 })).list[0];
  const bought = await order();

  await open(resident!, 'pages/share/order/order');
  const entry = top(resident!).locator('article').filter({ hasText: bought.order_no });
  /** The commission that a distributor of the silver level gets for these prices. */
  const part = (...prices: string[]) =>
    prices.reduce((sum, price) => sum + Math.floor(Number(price) * 7 + 1e-6), 0) / 100;
  // The scarf is the second line, the one that is returned below by detail[1]. The two positions
  // must stay in step.
  const [oranges, scarf] = bought.detail.map((line: { total_price: string }) => line.total_price);
  await expect(entry).toContainText(`预计佣金:${part(oranges, scarf).toFixed(2)}元`);
  await expect(entry).toContainText('已付款');

  await mall(`order/clerk_qr_code&id=${bought.id}`);
  // The collection isn't confirmed by the answer to the request, so the order is asked for until
  // it says so.
  await expect.poll(async () => (await order()).is_confirm).toBe(1);
  const refund = await mall('order/refund_submit', {
    id: bought.detail[1].id,
    type: 1,
    refund_price: scarf,
    cause: '不想要了',
  });
  const state = async () => (await mall(`order/refund_detail&id=${refund.id}`)).detail.status_text;
  await expect.poll(state).toBe('退款成功');

  await resident!.reload();
  // The returned scarf no longer counts, and the commission is still only expected.
  await expect(entry).toContainText(`预计佣金:${part(oranges).toFixed(2)}元`);
  // Finishing the order turns the expected commission into an earned one.
  await resident!.request.post('/local/finish', { data: { no: bought.order_no } });
  await resident!.reload();
  await expect(entry).toContainText(`已得佣金:${part(oranges).toFixed(2)}元`);
  await expect(entry).toContainText('已完成');

  await open(resident!, 'pages/share/team/team');
  // The order still counts once after the partial return, with the commission for the oranges
  // alone.
  await expect(member).toContainText(`下单1次${part(oranges).toFixed(2)}元`);
  await member.click();
  await tap(resident!, /^现摘蜜橘/);
  await expect(resident!).toHaveURL(/goods\/goods\?id=12$/);
});
