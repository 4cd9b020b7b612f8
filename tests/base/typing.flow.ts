/*
 * Checks what fields do with text that isn't simply typed letter by letter: Chinese words from an
 * input method, pasted numbers, and corrections in the middle. write and choose speak to the
 * browser's debugging protocol, because keyboard.type can't produce underlined text. They belong
 * together in this order: write leaves the word underlined, and choose makes it final. The tests
 * watch the requests as well as the fields, since a word must not be sent before the user has
 * finished it.
 */
import { expect, test, type CDPSession, type Request } from '@playwright/test';
import { answered, newPhone, open, openAs, people, register, tap, top } from '../app';

/** Types a Chinese word by its Latin letters: they are underlined until the word is chosen. */
async function write(phone: CDPSession, letters: string, word: string) {
  // For "dami" this gives d, da, dam, dami. The loop then sets the Chinese word itself, which
  // stays underlined, as nothing has confirmed it yet.
  const underlined = [...letters].map((_, at) => letters.slice(0, at + 1));
  for (const text of [...underlined, word])
    await phone.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
}
/** Chooses the underlined word by the Enter key, which must not submit anything then. */
async function choose(phone: CDPSession, word: string) {
  // 229 is the key code that browsers report while an input method handles the key. The page can
  // tell by it that this Enter isn't meant for the form.
  const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 };
  await phone.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await phone.send('Input.insertText', { text: word });
}

// Each row makes one test. The last entry is optional: where it is given, the search is started by
// that button instead of the Enter key.
for (const [what, route, field, letters, word, magnifier] of [
  ['a search for orders', 'pages/app_admin/order/order?keyword=', /^请输入订单号/, 'dami', '大米'],
  ['a search for stores', 'pages/order-submit/store-pick?goods_id=1', /^搜索门店/, 'heping', '和平'],
  ['a search for articles', 'pages/topic/list', /^请输入关键词/, 'cha', '茶'],
  ['a search for garbage', 'pages/garbage/index/index', /^搜索正确物品/, 'dianchi', '电池', '搜索'],
  ['a comment', 'pages/forum/detail/detail?articleId=1', '写评论', 'mingtianjian', `明天见${newPhone()}`],
] as const)
  test(`a Chinese word is typed into ${what}, and sent once it is chosen`, async ({ page, context }) => {
    await openAs(page, people.admin, route);
    const sent: string[] = [];
    // The address and the body are decoded, so that the word is found in either of them in plain
    // Chinese. The listener is added after the page has opened, so requests from before don't
    // count.
    page.on('request', (request) => sent.push(decodeURIComponent(`${request.url()} ${request.postData()}`)));
    const withWord = () => sent.filter((said) => said.includes(word)).length;
    const place = top(page).getByPlaceholder(field);
    await place.click();

    const phone = await context.newCDPSession(page);
    await write(phone, letters, word);
    await answered(page);
    await expect(place).toBeFocused();
    await expect(place).toHaveValue(word);
    // Safari empties the field for a moment before it inserts the word: the list must not reload for that.
    const isHeard = await place.evaluate((field) => {
      // The own property hides the field's real value, so the page reads an empty text during this
      // event, and deleting it brings the real value back. The listener sits on the field itself:
      // if it hears nothing, the event was stopped on its way down to the field.
      let heard = false;
      field.addEventListener('input', () => (heard = true), { once: true });
      Object.defineProperty(field, 'value', { value: '', configurable: true });
      field.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }));
      delete (field as { value?: string }).value;
      return heard;
    });
    expect(isHeard).toBe(false);
    // The button is tapped while the word is still underlined, and must search for the whole word
    // nevertheless.
    if (magnifier) await tap(page, magnifier);
    else {
      await choose(phone, word);
      await answered(page);
      await expect(place).toHaveValue(word);
      // The Enter that chose the word has sent nothing. The next one is an ordinary Enter and
      // sends it.
      expect(withWord()).toBe(0);
      await page.keyboard.press('Enter');
    }
    await expect.poll(withWord).toBe(1);
    await expect(place).not.toBeFocused();
  });

test('text typed while a comment is being sent stays in the field', async ({ page, context }) => {
  await openAs(page, await register(page), 'pages/forum/detail/detail?articleId=1');
  let answer = () => {};
  // The promise stays open until answer is called, and keeps the request with the first comment
  // waiting. Other comments go on to the next handler.
  const released = new Promise<void>((resolve) => (answer = resolve));
  const first = `明天见${newPhone()}`;
  const sent = (request: Request) => Boolean(request.postData()?.includes(first));
  await page.route(/addComment/, (route) =>
    sent(route.request()) ? released.then(() => route.continue()) : route.fallback(),
  );
  const field = top(page).getByPlaceholder('写评论');
  await field.fill(first);
  // Starts waiting before Enter is pressed, as the request could otherwise be missed.
  const requestSent = page.waitForRequest(sent);
  await field.press('Enter');
  const phone = await context.newCDPSession(page);
  await write(phone, 'haode', '好的');
  answer();
  // Waits until the answer has arrived completely, while the second text is still underlined. That
  // is the moment at which the page could wrongly empty the field.
  await (await (await requestSent).response())!.finished();
  await answered(page);
  await choose(phone, '好的');
  // The field holds just the second text: the first is gone, and its late answer has taken nothing
  // away.
  await expect(field).toHaveValue('好的');
  await expect(field).toBeFocused();
});

test('tapping an earlier search replaces the text that is being typed', async ({ page, context }) => {
  // Stored before the page's own scripts run, so the search page finds one earlier search when it
  // starts.
  await page.addInitScript(() => localStorage.setItem('GOODS_SEARCH', '["煎锅"]'));
  await open(page, 'pages/search/search');
  await top(page).getByRole('searchbox').click();
  // The word is never chosen here: it is still underlined when the earlier search is tapped, and
  // must not come back into the field.
  await write(await context.newCDPSession(page), 'pingguo', '苹果');
  await tap(page, '煎锅');
  await expect(top(page).getByRole('article')).toHaveText([/不粘煎锅/]);
  await expect(top(page).getByRole('searchbox')).toHaveValue('煎锅');
});

test('fields convert pasted numbers, and digits of other keyboards', async ({ page }) => {
  await openAs(page, await register(page), 'pages/owner/login/login');
  // Phone numbers lose the country code and the spaces, while a verification code keeps its
  // leading 86. Wide and Arabic digits become plain ones. In amounts, the comma in 1,200 separates
  // thousands and the one in 1,5 is a decimal point. 1,20,0 fits neither pattern and stays as it
  // is.
  for (const [route, field, pasted, taken] of [
    ['pages/owner/login/login', '请输入手机号', '+86 138 0000 0001', '13800000001'],
    ['pages/owner/register/register?type=register', '请输入验证码', '验证码 861-２٣٤۵', '8612345'],
    ['pages/address/address-edit', '请输入手机号', '010-８６１２3456', '010-86123456'],
    ['pages/balance/recharge', /^手动输入/, '￥ 1,200', '1200'],
    ['pages/balance/recharge', /^手动输入/, '1,5', '1.5'],
    ['pages/balance/recharge', /^手动输入/, '1,20,0', '1,20,0'],
  ] as const) {
    await open(page, route);
    const place = top(page).getByPlaceholder(field);
    // Opening the same address again keeps the page and its input.
    await place.clear();
    // Inserts the text in one piece and without key events, as pasting does. The value is compared
    // after the field has lost the focus.
    await page.keyboard.insertText(pasted);
    await place.blur();
    await expect(place, pasted).toHaveValue(taken);
  }

  // The number of pieces is typed with the same keyboard, but isn't converted like a phone number.
  await open(page, 'pages/activity/create-activity/create-activity');
  const places = top(page).getByRole('spinbutton');
  await places.fill('');
  // As a phone number, this could lose its 86 as a country code and leave 12.
  await places.pressSequentially('8612');
  await places.blur();
  await expect(places).toHaveValue('8612');
});

test('a digit of a phone number can be corrected in its place', async ({ page }) => {
  await open(page, 'pages/owner/login/login');
  const phone = top(page).getByPlaceholder('请输入手机号');
  await phone.pressSequentially('13800000001');
  // Five steps back from the end put the cursor after the sixth of the eleven digits:
  // 138000|00001. Backspace then removes the sixth digit, and the 9 takes its place: 13800900001.
  for (let steps = 0; steps < 5; steps++) await phone.press('ArrowLeft');
  // The number is complete: a further digit is ignored, and doesn't push out the last one.
  await phone.press('9');
  await expect(phone).toHaveValue('13800000001');
  await phone.press('Backspace');
  await phone.press('9');
  await expect(phone).toHaveValue('13800900001');
});

test("Enter moves on to the next field of a form, and doesn't send it", async ({ page }) => {
  await openAs(page, await register(page), 'pages/investment/investment');
  const field = (name: string) => top(page).getByLabel(name);
  await field('企业名称：').fill('滨江物业');
  // fill has left the focus in the first field, so each Enter must move it to the next name in
  // this order.
  for (const name of ['联系人姓名：', '联系人电话：', '意向开展的省份：', '意向开展的城市：']) {
    await page.keyboard.press('Enter');
    await expect(field(name)).toBeFocused();
  }
  // After the last field, Enter just takes the focus away. Sending the form with its empty fields
  // would show alerts.
  await page.keyboard.press('Enter');
  await expect(field('意向开展的城市：')).not.toBeFocused();
  await expect(top(page).getByRole('alert')).toHaveCount(0);

  // A second tap right after sending is ignored, so the empty form shows no errors.
  await field('联系人姓名：').fill('许静怡');
  await field('联系人电话：').fill('13900139000');
  await top(page).getByRole('button', { name: '提交资料' }).click();
  await expect(field('联系人姓名：')).toHaveValue('');
  await top(page).getByRole('button', { name: '提交资料' }).click();
  await expect(top(page).getByRole('alert')).toHaveCount(0);
});
