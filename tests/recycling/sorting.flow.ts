/*
 * Checks how a user finds out where an item belongs: by typing, by a photo, by speech and in a
 * quiz. `recordSearches` notes the names sent to the server, so tests can also prove that no
 * search took place. `simulateSpeech` replaces the browser's recogniser and leaves two handles on
 * `window`, through which the test speaks and sees how listening ended. Init scripts and the fake
 * clock have to be installed before the page loads, or the app would pick up the real ones.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, open, settled, tap, toast, top } from '../app';
import { categories, type Question, type SortingAnswer } from '@/resources/recycling/sorting';

const GUIDE = 'pages/garbage/recognition/recognition';
const KNOWLEDGE = 'pages/garbage/index/index';

const box = (page: Page) => top(page).getByRole('search').getByRole('textbox');
const results = (page: Page) => top(page).getByRole('list', { name: '搜索结果' }).getByRole('listitem');

/** Records the names that the app searches for, from now on. */
function recordSearches(page: Page) {
  const requests: (string | null)[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith('/shooting/rubbish'))
      requests.push(new URLSearchParams(request.postData() ?? '').get('rubbish'));
  });
  return requests;
}

async function choosePhoto(page: Page, button: string, picture: string) {
  // The wait starts before the click, because the file chooser opens during it.
  const picker = page.waitForEvent('filechooser');
  await top(page).getByRole('button', { name: button }).click();
  await (await picker).setFiles(`server/images/${picture}.png`);
}

test('an item is found by its name, with the way to throw it away', async ({ page }) => {
  await open(page, GUIDE);
  const searchedNames = recordSearches(page);
  await box(page).fill('旧电池');
  await box(page).press('Enter');
  await expect(box(page)).toHaveValue('电池（有害）');
  await expect(results(page).first()).toHaveText('电池（有害）');

  // Leaving the search field only searches if the text has changed, and never for the category.
  await box(page).focus();
  // The text hasn't changed since the last search, so this sends nothing. The tap on 搜索 does send
  // one, for 电池 without the category in brackets; hence two names in all.
  await box(page).blur();
  await tap(page, '搜索');
  await expect.poll(() => searchedNames).toEqual(['旧电池', '电池']);
  await box(page).fill('宇宙飞船');
  await box(page).blur();
  await toast(page, '数据为空');

  await box(page).fill('电池');
  await box(page).press('Enter');
  await expect(results(page)).not.toHaveCount(0);
  // "Back" closes the results before the page.
  await page.goBack();
  await expect(results(page)).toHaveCount(0);
  // The text has stayed in the field after the results were closed, so Enter alone searches again.
  await box(page).press('Enter');
  await results(page).first().getByRole('button').click();
  await expect(top(page).getByRole('heading', { name: '电池' })).toBeVisible();
  await expect(top(page).getByText('属于有害垃圾')).toBeVisible();
  await expect(top(page).getByText('用胶带贴住两极')).toBeVisible();
  await page.goBack();
  // Coming back from an item's page is different from closing the results: the field is empty
  // then.
  await expect(box(page)).toHaveValue('');

  await top(page).getByRole('button', { name: '塑料袋' }).click();
  await expect(top(page).getByText('属于其他垃圾')).toBeVisible();
  await expect(top(page).getByRole('article').getByRole('listitem')).toHaveCount(3);
});

test("the app recognises an item in a photo, or tells why it can't", async ({ page }) => {
  await open(page, GUIDE);
  await choosePhoto(page, 'AI识别', 'items/can');
  await expect(results(page).first()).toHaveText('易拉罐（可回收）');
  await expect(box(page)).toHaveValue('易拉罐（可回收）');
  await results(page).first().getByRole('button').click();
  await expect(top(page).getByRole('article').getByRole('listitem')).toHaveCount(4);
  await page.goBack();
  // A picture that the recogniser doesn't know gives a message instead of results.
  await choosePhoto(page, 'AI识别', 'goods/teapot');
  await toast(page, '没有认出来，本机只认识示例图片');

  await open(page, KNOWLEDGE);
  const tab = (name: string) => top(page).getByRole('tab', { name });
  // Slides out of view are inert, so this matches the heading of the current slide alone.
  const slide = top(page).locator('article:not([inert] *) h3');
  await choosePhoto(page, '拍照', 'items/can');
  await expect(tab('可回收物')).toHaveAttribute('aria-selected', 'true');
  await expect(slide).toHaveText('可回收物');
  // This page already shows the category by its tab and slide, and the result lacks the suffix
  // seen on the guide page.
  await expect(results(page).first()).not.toHaveText('易拉罐（可回收）');
  await tab('有害垃圾').click();
  // Results belong to the search, so changing the tab clears them.
  await expect(results(page)).toHaveCount(0);
  await expect(slide).toHaveText('有害垃圾');
  await box(page).fill('香蕉皮');
  await box(page).press('Enter');
  await expect(slide).toHaveText('厨余垃圾');
});

/** Simulates speech recognition: `say` in the page speaks, `heard` tells how it was stopped. */
const simulateSpeech = () => {
  class Recognition {
    onresult = (_: unknown) => {};
    /**
     * Never called by this class: a recognition that has ended without words must be noticed by
     * the app's own timer.
     */
    onend = () => {};
    start() {
      Object.assign(window, {
        heard: 'start',
        // Reads `onresult` when it is called, so the handler that the app has set by then gets the
        // words. It keeps working after `stop` and `abort`, which lets a test deliver words late.
        say: (transcript: string) => this.onresult({ results: [[{ transcript }]] }),
      });
    }
    stop = () => Object.assign(window, { heard: 'stop' });
    abort = () => Object.assign(window, { heard: 'abort' });
  }
  Object.assign(window, { SpeechRecognition: Recognition });
};

/**
 * Leaves the mouse button pressed on purpose. The caller must release it with `page.mouse.up()`,
 * as that is what ends the recording.
 */
async function holdToSpeak(page: Page) {
  await top(page).getByRole('button', { name: '语音' }).click();
  await top(page).getByRole('button', { name: '长按语音搜索' }).hover();
  await page.mouse.down();
}

test('spoken words are searched for once they were recognised', async ({ page, context }) => {
  await context.grantPermissions(['microphone']);
  await page.addInitScript(simulateSpeech);
  const heard = () => page.evaluate(() => (window as { heard?: string }).heard);
  const say = (words: string) =>
    page.evaluate((words) => (window as unknown as { say: (words: string) => void }).say(words), words);

  await open(page, GUIDE);
  const searchedNames = recordSearches(page);
  await holdToSpeak(page);
  await expect(top(page).getByText('识别中')).toBeVisible();
  await expect.poll(heard).toBe('start');
  await page.mouse.up();
  await expect.poll(heard).toBe('stop');
  await expect(top(page).getByRole('dialog')).toBeHidden();
  // Releasing the button merely stops the recording; the search has to wait for the words.
  expect(searchedNames).toEqual([]);
  await say('香蕉皮');
  await expect(box(page)).toHaveValue('香蕉皮（厨余）');
  expect(searchedNames).toEqual(['香蕉皮']);

  await settled(page);
  await top(page).getByRole('heading', { name: '垃圾分类指南' }).click();
  await holdToSpeak(page);
  await expect.poll(heard).toBe('start');
  // Leaves the page while the button is still held, which must abort the recognition, not stop it.
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await expect.poll(heard).toBe('abort');
  // Words that arrive after leaving are dropped, so the list of searches stays as it was.
  await say('电池');
  await page.mouse.up();
  expect(searchedNames).toEqual(['香蕉皮']);
});

test('without speech recognition, or if it never answers, the user types the words', async ({ page }) => {
  // Both names under which browsers offer recognition are removed, so the app has to ask for typed
  // words.
  await page.addInitScript(() =>
    Object.assign(window, { SpeechRecognition: undefined, webkitSpeechRecognition: undefined }),
  );
  await open(page, KNOWLEDGE);
  await holdToSpeak(page);
  await expect(top(page).getByText('识别中')).toBeVisible();
  await page.mouse.up();
  await expect(page.getByRole('alertdialog').getByRole('textbox')).toBeVisible();

  await page.addInitScript(simulateSpeech);
  // Installed before the reload, so the app's timers run on the fake clock and can be moved on.
  await page.clock.install();
  await page.reload();
  await holdToSpeak(page);
  await expect(top(page).getByText('识别中')).toBeVisible();
  await page.mouse.up();
  // The simulated recogniser stays silent after `stop`. Moving the clock 6 seconds on makes the
  // app give up and ask for the words.
  await page.clock.runFor(6000);
  await page.getByRole('alertdialog').getByRole('textbox').fill('大棒骨');
  await page.keyboard.press('Enter');
  await expect(box(page)).toHaveValue('大棒骨（其他）');
});

test("if the browser doesn't answer whether it may use the microphone, the app once shows how to allow it", async ({
  page,
}) => {
  await page.addInitScript(() => {
    // A promise that never settles, like a permission prompt that nobody answers.
    navigator.mediaDevices.getUserMedia = () => new Promise(() => {});
  });
  await page.clock.install();
  await open(page, GUIDE);
  await holdToSpeak(page);
  await page.mouse.up();
  // A second hold while the first still waits must not bring a second dialog; after 取消 none may be
  // left.
  await page.mouse.down();
  await page.mouse.up();
  await page.clock.runFor(20_000);
  const question = page.getByRole('alertdialog', { name: '是否前往设置打开权限' });
  await question.getByRole('button', { name: '取消' }).click();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  // A user who has gone on isn't asked.
  await page.mouse.down();
  await page.mouse.up();
  // Leaves before the waiting time is over, so the question has lost its point when the clock
  // moves on.
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await isAt(page, 'pages/about/index/index');
  await page.clock.runFor(20_000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('the quiz shows right and wrong answers, and counts them', async ({ page }) => {
  const options = { 可回收: '可回收物', 有害: '有害垃圾', 厨余: '厨余垃圾', 其他: '其他垃圾' };
  const types = new Map<string, number>();
  // Set before the page opens, to catch the answer that brings the questions. It maps each item's
  // name to its category number, from which the test knows the solution.
  page.on('response', async (response) => {
    if (!response.url().endsWith('/shooting/choice')) return;
    const { newslist } = (await response.json()) as SortingAnswer<Question>;
    newslist!.forEach(({ name, type }) => types.set(name, type));
  });
  const button = (name: string) => top(page).getByRole('button', { name });
  const option = (name: string) => top(page).getByRole('radio', { name });
  const question = top(page).getByRole('heading', { name: '是属于什么垃圾' });
  async function rightOption() {
    // Takes the item out of the heading: "1. 香蕉皮是属于什么垃圾" gives 香蕉皮. Its number leads through
    // `categories` to the short name, and `options` turns that into the label of the answer.
    const name = /\d\. (.*)是属于/.exec(await question.innerText())![1]!;
    return options[categories[types.get(name)!]!];
  }

  await open(page, 'pages/knowledge/index/index');
  await expect(question).toContainText('1. ');
  await button('上一题').click();
  await toast(page, '当前是第一题');
  await expect(button('确定')).toBeDisabled();

  const right = await rightOption();
  // The first label that isn't right: 有害垃圾 if 可回收物 is the solution, otherwise 可回收物.
  const wrong = Object.values(options).find((name) => name !== right)!;
  await option(wrong).click();
  await button('确定').click();
  await expect(option(right)).toHaveCSS('border-color', 'rgb(63, 126, 255)');
  await expect(option(wrong)).toHaveCSS('border-color', 'rgb(230, 51, 30)');
  // After 确定 the answer is final, so tapping the right option must not change the choice.
  await option(right).click();
  await expect(option(wrong)).toBeChecked();

  // Questions 2 to 5 are answered rightly and the first wrongly, which makes the 4 that the result
  // reports.
  for (let number = 2; number <= 5; number++) {
    await button('下一题').click();
    await expect(question).toContainText(`${number}. `);
    await option(await rightOption()).click();
    await button('确定').click();
  }
  expect(types.size).toBe(5);
  await button('上一题').click();
  // Going back shows the earlier choice again, so answers are kept for each question.
  await expect(option(await rightOption())).toBeChecked();
  await button('下一题').click();
  await button('查看结果').click();
  await expect(top(page).getByText('恭喜答对4题')).toBeVisible();
  await button('再答一次').click();
  await expect(question).toContainText('1. ');
  // A new round must not carry over a choice from the last one.
  await expect(top(page).getByRole('radio', { checked: true })).toHaveCount(0);
});
