/*
 * Follows one user from the list of tasks to the state of a distributor: a purchase meets the
 * condition, a first application is turned down, and a second one is accepted. Each step needs the
 * state left by the one before, so their order can't be changed. The end shows that the result
 * outlasts a reload without an answer.
 */
import { expect, test, type Page } from '@playwright/test';
import { agree, comesLater, fault, isAt, openAs, payBy, register, toast, top } from '../app';

const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).click();
const fill = (page: Page, label: string, text: string) => top(page).getByLabel(label).fill(text);

test('a new user sees the tasks, buys, is invited after paying, applies, and becomes a distributor', async ({
  page,
}) => {
  const phone = await register(page);
  await openAs(page, phone, 'pages/user-center/user-center');
  await tap(page, '分销中心');
  await expect(top(page)).toContainText('完成以下任一任务，可申请成为分销商');
  await expect(top(page)).toContainText('单次消费（0元/299元）');
  await tap(page, '去完成');
  await top(page).getByText('茉莉花茶').click();
  await tap(page, '立即购买');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('button', { name: '100克' }).click();
  // The goods' page has a button of the same name, so this one is looked for within the picker.
  await picker.getByRole('button', { name: '立即购买' }).click();
  // Waits for the checkout first: the goods' page has "到店自提", too.
  await isAt(page, 'pages/order-submit/order-submit');
  await tap(page, '到店自提');
  await top(page).getByPlaceholder('请输入姓名').fill('周小满');
  await top(page).getByPlaceholder('提货时核对').fill('13900001357');
  await tap(page, '提交订单');
  await payBy(page, '支付宝');

  const invitation = page.getByRole('dialog', { name: '成为分销商' });
  await expect(invitation).toContainText('您购买的商品已达到条件');
  await invitation.getByRole('button', { name: '立即申请' }).click();
  await expect(top(page)).toContainText('购买指定商品');
  await tap(page, '申请成为分销商');

  await isAt(page, 'pages/share/add/add');
  await tap(page, '申请成为分销商');
  await toast(page, '请填写推广渠道');
  // The toast named just the first fault, but the form marks all four.
  for (const text of ['请填写推广渠道', '请先查看分销协议并同意', '请输入真实姓名', '请输入手机号码'])
    await fault(page, text);
  await fill(page, '推广渠道', '小区微信群');
  // The channel is filled in before the agreement opens and isn't entered again, so the form has
  // to keep it during the visit.
  await tap(page, '《分销协议》');
  await expect(top(page)).toContainText('佣金怎么算');
  await page.goBack();
  await agree(top(page), '同意《分销协议》');
  // A name of one character passes the form and is turned down only by the later answer.
  await fill(page, '真实姓名', '满');
  // Ten digits, one fewer than the valid number below.
  await fill(page, '手机号码', '1390000135');
  await tap(page, '申请成为分销商');
  await toast(page, '请输入正确的手机号码');
  await fill(page, '手机号码', '13900001357');
  await tap(page, '申请成为分销商');
  await toast(page, '申请已提交，请等待审核');
  await isAt(page, 'pages/share/index/index');
  await comesLater(page, '姓名不完整，请填写真实姓名');
  await tap(page, '再次申请');
  await fill(page, '推广渠道', '小区微信群');
  await agree(top(page), '同意《分销协议》');
  await fill(page, '真实姓名', '周小满');
  await fill(page, '手机号码', '13900001357');
  await tap(page, '申请成为分销商');
  await toast(page, '申请已提交，请等待审核');
  await isAt(page, 'pages/share/index/index');
  await comesLater(page, '普通分销商');
  await expect(top(page)).toContainText('周小满');

  // The last known content is shown before the mall answers.
  await page.route(/share(%2F|\/)index/, () => {});
  // The empty handler above leaves the request pending, so the text can't come from a new answer
  // to it.
  await page.reload();
  await expect(top(page)).toContainText('普通分销商');
});
