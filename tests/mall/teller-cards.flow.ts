/*
 * Plays both sides of two counters: a clerk who redeems uses of a customer's card, and a shop's
 * payment code with its amount and store. Each person has a page from `browser.newPage` or the
 * test's own, which keeps their logins apart. The codes aren't read from a picture: the `src` of
 * the image is compared, or its query is opened as a link. Codes for cards work once, so the last
 * step of the first test needs a fresh one.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, mallAs, open, openAs, people, register, tap, toast, top } from '../app';
import { shownToKeep } from '../poster';

/** Opens a code by its link, as any phone’s camera does. */
async function scan(page: Page, code: string) {
  // An address that differs only after the # doesn't load the page anew. The blank page between
  // makes each scan a fresh start, even with the same code.
  await page.goto('about:blank');
  await open(page, `pages/mall-index/mall-index?${code.split('?')[1]}`);
}

test('a clerk redeems uses of a card, its holder sees that, and the same code doesn’t work again', async ({
  browser,
}) => {
  const [holder, clerk] = [await browser.newPage(), await browser.newPage()];
  const { uuid } = await openAs(holder, await register(holder));
  // The card comes with five uses, as the refusal of 9 below confirms.
  await mallAs(holder, uuid)('card/give', { cardId: '200000000000001', receive: 1 });
  await open(holder, 'pages/card/index/index');
  await tap(holder, '二维码');
  const shown = holder.getByRole('dialog', { name: '卡券二维码' }).getByRole('img', { name: '二维码' });
  const code = (await shown.getAttribute('src'))!;

  await openAs(clerk, people.clerk);
  await scan(clerk, code);
  await expect(top(clerk)).toContainText('剩余次数');
  await tap(clerk, '核销卡券');
  const asked = clerk.getByRole('dialog', { name: '输入本次核销次数' });
  const number = asked.getByPlaceholder('核销次数');
  await expect(number).toBeFocused();
  // Each refusal must leave the dialog open, since the next value goes into the same field. None
  // may take a use: 3 of 5 still leaves 2 afterwards.
  for (const [typed, refused] of [
    ['', '请输入核销次数'],
    ['0', '核销次数须是大于0的整数'],
    ['-1', '核销次数须是大于0的整数'],
    ['1.5', '核销次数须是大于0的整数'],
    ['9', '该卡券只剩5次，不能核销9次'],
  ] as const) {
    await number.fill(typed);
    await asked.getByRole('button', { name: '确定' }).click();
    await toast(clerk, refused);
  }
  await number.fill('3');
  await asked.getByRole('button', { name: '确定' }).click();
  const message = clerk.getByRole('alertdialog');
  await expect(message).toContainText('核销成功，剩余2次');
  await message.getByRole('button', { name: '确认' }).click();
  await isAt(clerk, 'pages/mall-index/mall-index');

  const seen = holder.getByRole('alertdialog');
  // Nothing was tapped on the holder's phone in the meantime, so its page has to learn of this by
  // itself.
  await expect(seen).toContainText('已核销3次，剩余2次');
  await seen.getByRole('button', { name: '知道了' }).click();
  await expect(top(holder).getByRole('article')).toContainText('剩余2次');

  await scan(clerk, code);
  // Two uses are left on the card, so it is the code that is spent, not the card.
  await expect(message).toContainText('核销码已失效');
  await message.getByRole('button', { name: '确认' }).click();
  await isAt(clerk, 'pages/mall-index/mall-index');

  // A user who isn't a clerk is told so, and sees nothing of the card.
  await tap(holder, '二维码');
  // The locator reads the image again and gets the new code. With the old one, the refusal could
  // be due to the used code instead of the user.
  await scan(holder, (await shown.getAttribute('src'))!);
  await expect(top(holder)).toContainText('您不是核销员，不能核销');
});

test('a shop’s code asks for the amount that is set, and can be saved; with several stores, the chosen one is remembered', async ({
  page,
  browser,
}) => {
  const CODE = 'pages/app_admin/payment-code/payment-code?is_clerk_enter=1';
  const clerk = await browser.newPage();
  await openAs(clerk, people.clerk, CODE);
  await expect(top(clerk)).toContainText('滨江花园店');
  // With a single store there is nothing to choose, unlike for the admin below.
  await expect(top(clerk)).not.toContainText('收款门店');
  await top(clerk)
    .getByRole('button', { name: /全店收款/ })
    .click();
  await isAt(clerk, 'plugins/clerk/statics/statics');

  await openAs(page, people.admin, 'pages/app_admin/index/index');
  await tap(page, '收款码');
  const place = top(page).getByRole('button', { name: '收款门店' });
  const choose = async (store: string) => {
    await place.click();
    await page.getByRole('radio', { name: store }).click();
    await expect(place).toContainText(store);
  };
  await choose('和平里店');
  const code = top(page).getByRole('img', { name: '收款码' });
  // Kept as the code without a sum: it must differ once 8 is set, and be the same again when the
  // sum is cleared.
  const shown = (await code.getAttribute('src'))!;
  const asked = page.getByRole('dialog', { name: '设置金额' });
  const set = async (sum: string) => {
    await asked.getByPlaceholder('不填由顾客输入').fill(sum);
    await asked.getByRole('button', { name: '确定' }).click();
  };
  await tap(page, '设置金额');
  // The refusal leaves the dialog open, so 8 is typed without opening it again.
  await set('0');
  await toast(page, '金额应大于0，最多两位小数');
  await set('8');
  await expect(top(page)).toContainText('¥8.00');
  await expect(code).not.toHaveAttribute('src', shown);
  await tap(page, '保存图片');
  expect(await shownToKeep(page)).not.toHaveLength(0);
  await tap(page, '设置金额');
  // Empty isn't refused as 0 is: it leaves the sum to the customer.
  await set('');
  await expect(code).toHaveAttribute('src', shown);

  const customer = await browser.newPage();
  await openAs(customer, await register(customer), 'plugins/teller/index/index');
  const digits = (await top(customer)
    .getByText(/^\d{4} \d{4} \d{4}$/)
    .textContent())!;
  await open(page, `plugins/clerk/charge/charge?pay_code=${digits.replaceAll(' ', '')}`);
  // The store chosen on the page of the payment code also holds on this one, and the choice made
  // here holds there.
  await expect(place).toContainText('和平里店');
  await choose('江南店');
  await open(page, CODE);
  await expect(top(page).getByRole('heading', { name: '江南店' })).toBeVisible();
});
