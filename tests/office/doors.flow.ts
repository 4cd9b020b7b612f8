/*
 * Goes through the ways into a shop's office: an application with its refusal and approval, the
 * login that follows, and a login that has lapsed. The first test works with two browser contexts,
 * one for the applicant and one for the mall's admin, and switches the simulated office off and on
 * in between. The second spoils the stored login and checks where the pages lead from there.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  fault,
  isAt,
  open,
  openAs,
  openOfficeAs,
  PASSWORD,
  people,
  register,
  reload,
  toast,
  top,
} from '../app';

const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).click();
const fill = (page: Page, label: string, text: string) => top(page).getByLabel(label).fill(text);
const LOGIN = 'plugins/mch/mch/login/login';
const HOME = 'plugins/mch/mch/myshop/myshop';

test("a merchant applies, is approved, and logs in to the shop's office", async ({ page, browser }) => {
  const phone = await register(page);
  const shop = `巷口豆花${phone}`;
  // Without `simulated`, this request keeps the simulated office from deciding on this user's
  // application, so it stays in review until the admin refuses it below.
  await page.request.post('/local/office', { form: { phone } });
  await openAs(page, phone, 'pages/user-center/user-center');
  await tap(page, '入驻商');
  await isAt(page, LOGIN);
  await tap(page, '用商城账号登录');
  await toast(page, '账户不存在或账户异常');
  await tap(page, '申请入驻');

  await tap(page, '提交申请');
  for (const missing of ['请输入店铺名称', '请选择货从哪里来']) await fault(page, missing);
  await fill(page, '店铺名称', shop);
  await tap(page, /^所售类目/);
  await page.getByRole('dialog', { name: '所售类目' }).getByRole('button', { name: '确定' }).click();
  await fill(page, '经营内容', '豆花和豆浆');
  await tap(page, /^店铺位置/);
  await isAt(page, 'pages/map/place/place');
  // The shop's name and the other values were entered before this reload. The application is
  // accepted with them later, so they have to outlast it.
  await reload(page);
  await top(page).getByText('滨江花园', { exact: true }).first().click();
  await tap(page, '完成');
  await expect(top(page).getByLabel('详细地址')).toHaveValue(/滨江/);
  await expect(top(page)).toContainText('北京市东城区');
  await fill(page, '客服电话', phone);
  await fill(page, '真实姓名', '周小满');
  await top(page).getByText('自己做的').click();
  await fill(page, '后台密码', 'tofu-tofu');
  await tap(page, '提交申请');
  await expect(top(page)).toContainText('申请正在审核');

  // A context of its own has its own storage, so the admin's login doesn't replace the
  // applicant's.
  const admin = await (await browser.newContext()).newPage();
  await openAs(admin, people.admin, 'pages/app_admin/mch-list/mch-list');
  await tap(admin, shop);
  await tap(admin, '拒绝');
  const question = admin.getByRole('dialog', { name: '拒绝申请' });
  await question.getByRole('textbox').fill('请写明豆子从哪里来');
  await question.getByRole('button', { name: '确认' }).click();
  // From here on the simulated office handles this user again. The second application is approved
  // without another tap by the admin.
  await page.request.post('/local/office', { form: { phone, simulated: 1 } });

  // The refusal arrives while the page is open. The next application has all values of the first, except for the
  // password.
  await expect(top(page)).toContainText('请写明豆子从哪里来');
  await tap(page, '再次申请');
  await fill(page, '后台密码', 'tofu-tofu');
  await tap(page, '提交申请');
  await expect(top(page)).toContainText(`${shop}已开张`);

  await tap(page, '去登录');
  await top(page)
    .getByPlaceholder(/请输入账号/)
    .fill(phone);
  await top(page).getByPlaceholder('请输入店铺密码').fill('tofu-tofu');
  await tap(page, /^登录$/);
  await isAt(page, HOME);
});

test('without its login, an office shows the login page in place of all pages, and then its home', async ({
  page,
}) => {
  const phone = people.merchant;
  await openOfficeAs(page, phone);
  await isAt(page, HOME);
  await open(page, 'plugins/mch/mch/password/password?mch_id=3');
  // Only the token is replaced, so the page still finds a login and shows the form. The request to
  // save is what reveals that the login no longer holds.
  const other = {
    ...JSON.parse((await page.evaluate(() => localStorage.getItem('MCH2019')))!),
    token: 'gone',
  };
  await page.evaluate((login) => localStorage.setItem('MCH2019', JSON.stringify(login)), other);
  await fill(page, '新密码', PASSWORD);
  await fill(page, '确认密码', PASSWORD);
  await tap(page, '保存');
  await isAt(page, LOGIN);
  await toast(page, '店铺登录已失效，请重新登录');
  await tap(page, '用商城账号登录');
  await isAt(page, HOME);
  // Going back has to lead out of the office, not to one of its pages that were open under the old
  // login.
  await page.goBack();
  await expect(top(page)).not.toHaveAttribute('data-route', /^plugins\/mch/);
});
