/*
 * Checks how the app deals with the phone's position: at launch, after a refusal, while it takes
 * long and when it can't be had. The tests replace `getCurrentPosition` through init scripts, so
 * they have to do so before the app opens. They then read the results from the page and from two
 * values in `localStorage`: `localtions` with the position and `rejectLocal` with the refusal.
 * Because the app asks some time after its start, the tests poll these values instead of reading
 * them once.
 */
import { expect, test, type Page } from '@playwright/test';
import { answered, isAt, open, openAs, people, register, toast, toFront, top } from '../app';

declare global {
  interface Window {
    asked: number;
    find: () => void;
  }
}

/**
 * Values are stored as JSON, so a text has quotes around it in the storage. A missing key gives
 * null.
 */
const stored = (page: Page, key: string) =>
  page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? 'null') as string | null, key);
const now = () => Math.floor(Date.now() / 1000);

/** Opens the app with the refusal that an earlier launch has stored, and counts its requests for the position. */
async function launchApp(page: Page, rejectLocal?: string) {
  await page.addInitScript((rejectLocal) => {
    // Init scripts run again at every load. The check keeps a reload from overwriting a refusal
    // that the app has stored since.
    if (rejectLocal && !localStorage.getItem('rejectLocal'))
      localStorage.setItem('rejectLocal', JSON.stringify(rejectLocal));
    // Starts from zero at every load, so the count covers only the time since the last one.
    window.asked = 0;
    const { geolocation } = navigator;
    // The browser's function fails when it is called without its object, hence `bind`.
    const ask = geolocation.getCurrentPosition.bind(geolocation);
    geolocation.getCurrentPosition = (...how) => {
      window.asked++;
      ask(...how);
    };
  }, rejectLocal);
  await open(page, 'pages/about/index/index');
}
const positionRequests = (page: Page) => page.evaluate(() => window.asked);

test('the phone is located at launch', async ({ page }) => {
  // The two days after the refusal are over.
  await launchApp(page, 'true|1000');
  // The number after the bar is a time in seconds. 1000 is long past, so the app asks again and
  // removes the refusal once it has the position.
  await expect.poll(() => stored(page, 'district')).toBe('滨江街道');
  expect(await stored(page, 'localtions')).toBe('116.397|39.909');
  expect(await stored(page, 'rejectLocal')).toBeNull();
});

test.describe('a user who refuses to be located', () => {
  test.use({ permissions: [] });

  test("isn't asked again for two days", async ({ page }) => {
    await launchApp(page);
    await expect.poll(() => stored(page, 'rejectLocal')).toMatch(/^true\|\d+$/);
    const until = Number((await stored(page, 'rejectLocal'))!.split('|')[1]);
    // Two days are 2 × 86,400 = 172,800 seconds. The stored time may differ by up to a minute,
    // since `now()` runs later than the refusal.
    expect(Math.abs(until - now() - 172_800)).toBeLessThan(60);
    expect(await positionRequests(page)).toBe(1);
    // The clock has to be replaced before the reload, so that the timers the app sets at its start
    // follow it.
    await page.clock.install();
    await page.reload();
    // The app requests the position some time after its first page.
    await page.clock.runFor(10_000);
    // Twenty minutes, still well within the two days, before the app comes to the front again.
    await page.clock.fastForward('20:00');
    await toFront(page);
    await answered(page);
    expect(await positionRequests(page)).toBe(0);
  });
});

test('a tap that needs the position waits for a phone that is slow to determine it', async ({ page }) => {
  await page.addInitScript(() => {
    const { geolocation } = navigator;
    const ask = geolocation.getCurrentPosition.bind(geolocation);
    geolocation.getCurrentPosition = (...how) => setTimeout(() => ask(...how), 4000);
  });
  await openAs(page, await register(page), 'pages/owner/certification/certification');
  await page.getByRole('button', { name: /^小区/ }).click();
  await expect(page.getByText('定位中')).toBeVisible();
  await isAt(page, 'pages/map/index/index');
  await expect(page.getByText('请先开启定位服务')).toBeHidden();
});

/** The phone only tells its position once `window.find` is called. */
const holdPosition = (page: Page) =>
  page.addInitScript(() => {
    const { geolocation } = navigator;
    const ask = geolocation.getCurrentPosition.bind(geolocation);
    const held: (() => void)[] = [];
    geolocation.getCurrentPosition = (...how) => held.push(() => ask(...how));
    // `splice(0)` empties the list before the requests run, so each is passed on once, even if
    // `find` is called repeatedly.
    window.find = () => held.splice(0).forEach((look) => look());
  });

test('a form keeps its community if the phone is located while the user types', async ({ page }) => {
  await holdPosition(page);
  // An older position, with the quotes that JSON needs. It lets the form choose a community before
  // the phone answers.
  await page.addInitScript(() => localStorage.setItem('localtions', '"116.39|39.92"'));
  await openAs(page, await register(page), 'pages/household/add/add');
  const community = top(page).getByRole('button', { name: /^小区名称/ });
  await expect(community).not.toContainText('请添加');
  const before = (await community.textContent())!;
  await top(page).getByLabel('房间号').fill('101');
  await expect
    .poll(async () => {
      // Called at every poll, because the app may not have asked yet at the first one.
      await page.evaluate(() => window.find());
      return stored(page, 'localtions');
    })
    .toBe('116.397|39.909');
  // The new position has arrived by now, so a form that followed it would already show another
  // community.
  await answered(page);
  await expect(community).toHaveText(before);
});

test('a user who leaves while the phone is being located is led nowhere afterwards', async ({ page }) => {
  await holdPosition(page);
  const home = 'pages/index/index';
  await openAs(page, await register(page), home);
  for (const route of ['pages/owner/certification/certification', 'pages/drop-point/drop-point']) {
    await page.evaluate((route) => (location.hash = `/${route}`), route);
    await isAt(page, route);
    await top(page).getByRole('button', { name: /小区/ }).first().click();
    // Leaves while the position is still held back, so that the answer comes too late for the tap.
    await page.goBack();
    // The app asks the phone a moment after its start.
    await expect
      .poll(async () => {
        await page.evaluate(() => window.find());
        return stored(page, 'localtions');
      })
      .not.toBeNull();
    await answered(page);
    await isAt(page, home);
    await expect(page.getByRole('button', { name: '复制地址' })).toBeHidden();
  }
});

test('the address form shows that the phone is being located, until it is', async ({ page }) => {
  let found = () => {};
  // Holds back the answer about the address rather than the position itself, so the form has to
  // show that it's locating during this step too.
  const looks = new Promise<void>((resolve) => (found = resolve));
  await page.route('**/local/geocode?**', async (route) => {
    await looks;
    await route.continue();
  });
  await openAs(page, await register(page), 'pages/shop/receiving-address/receiving-address');
  await expect(page.getByText('正在定位')).toBeVisible();
  await expect(page.getByText('请先开启定位服务')).toBeHidden();
  found();
  await expect(page.getByText('正在定位')).toBeHidden();
});

test.describe('a user who has to allow the location first', () => {
  test.use({ permissions: [] });

  test('then gets to the map, which begins at the place on the page', async ({ page, context }) => {
    const button = (name: string | RegExp) => top(page).getByRole('button', { name });
    await openAs(page, people.recycler, 'pages/repair/record/record?machineId=VB20260012');
    const place = button(/^投放点/);
    await expect(place).toContainText('金桂家园');
    // Waits until the refusal is stored, so that the tap meets a user who has already said no.
    await expect.poll(() => stored(page, 'rejectLocal')).not.toBeNull();
    await place.click();
    await expect(page.getByText('请先开启定位服务')).toBeVisible();
    await page.getByRole('button', { name: '去开启' }).click();
    const toSettings = page.getByRole('button', { name: '知道了' });
    await expect(toSettings).toBeVisible();
    // Allows the position while the hint is still open, as a user would in the settings before
    // coming back and closing it.
    await context.grantPermissions(['geolocation']);
    await toSettings.click();
    await isAt(page, 'pages/map/index/index');
    const chosen = top(page).locator('[aria-pressed=true]');
    await expect(chosen).toContainText('金桂家园');
    await expect(chosen).toBeInViewport({ ratio: 0.9 });
    await button('完成').click();
    await expect(place).toContainText('金桂家园');
  });
});

test.describe("a phone that may be located, but can't be, as indoors,", () => {
  const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
  test.beforeEach(({ page }) =>
    page.addInitScript(() => {
      // Code 3 means that time ran out. A refusal would be code 1, which the app would have to
      // treat differently.
      navigator.geolocation.getCurrentPosition = (_, fail) => fail!({ code: 3 } as GeolocationPositionError);
    }),
  );

  test('still lets its user be certified', async ({ page }) => {
    await openAs(page, await register(page), 'pages/owner/certification/certification');
    await button(page, /^小区/).click();
    await isAt(page, 'pages/map/index/index');
    // No community is near, so none is preselected.
    await expect(button(page, '完成')).toBeDisabled();
    await top(page).getByRole('searchbox').fill('和平');
    await page.keyboard.press('Enter');
    const found = (name: RegExp) => top(page).getByRole('button', { name, pressed: true });
    await expect(found(/和平里小区/)).toBeVisible();
    // A changed search text is searched for first, before a community can be confirmed.
    await top(page).getByRole('searchbox').fill('金桂');
    // The first tap only carries out the search for the new text, and the second one confirms the
    // community found.
    await button(page, '完成').click();
    await expect(found(/金桂家园/)).toBeVisible();
    await button(page, '完成').click();
    await expect(button(page, /^小区/)).toContainText('金桂家园');
    await expect(top(page).getByLabel('房号')).toBeVisible();
  });

  test('uses its last known position', async ({ page }) => {
    // The position of an earlier launch. As the phone always fails here, the distances can only
    // come from this value.
    await page.addInitScript(() => localStorage.setItem('localtions', '"116.397|39.909"'));
    await openAs(page, people.resident, 'plugins/book/index/index');
    await button(page, '到店服务').click();
    await top(page).getByRole('article').last().getByRole('button', { name: '预约' }).click();
    await expect(top(page).getByRole('region', { name: '可预约门店' })).toContainText('滨江花园店');

    await open(page, 'pages/drop-point/drop-point');
    await button(page, /和平里小区/).click();
    await page.getByRole('button', { name: '复制地址' }).click();

    await open(page, 'pages/map/index/index');
    await button(page, '回到我的位置').click();
    // The last known position isn't enough for this button: it has to say that the phone can't be
    // located now.
    await toast(page, '暂时无法定位，请检查手机的定位服务');
  });
});

test('the map lists the communities nearby, nearest first', async ({ page }) => {
  await launchApp(page);
  // The map is opened only after the position is stored, so that it can sort by distance from the
  // start.
  await expect.poll(() => stored(page, 'localtions')).not.toBeNull();
  await page.evaluate(() => (location.hash = '/pages/map/index/index'));
  const communities = page.getByRole('button', { name: /距离你/ });
  // The nearest community is some metres away and the last one kilometres, so the units show which
  // end of the list is near.
  await expect(communities.first()).toContainText(/和平里小区.*距离你\d+m/);
  await expect(communities.last()).toContainText(/km/);
});
