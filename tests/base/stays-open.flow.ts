/*
 * Checks that pages which stay open catch up when the user returns to them: distances, notices,
 * and the current month and day. Two of the tests install a simulated clock before the app opens,
 * and returnAfter moves it forward before it brings the page to the front, so that the page finds
 * a later time on its return.
 */
import { expect, test, type Page } from '@playwright/test';
import { answered, button, isAt, open, openAs, people, register, tap, toFront, top } from '../app';
import { DAY } from '@/resources/base/time';

/** Simulates that the app was in the background for this time. */
async function returnAfter(page: Page, time: number | string) {
  await page.clock.fastForward(time);
  await toFront(page);
  await answered(page);
}

test('distances are updated when the user returns to the app in another place', async ({ page, context }) => {
  await page.clock.install();
  // The browser reuses a position for a minute of real time, which the simulated clock doesn't change.
  await page.addInitScript(() => {
    const { geolocation } = navigator;
    const ask = geolocation.getCurrentPosition.bind(geolocation);
    geolocation.getCurrentPosition = (found, fail, how) => ask(found, fail, { ...how, maximumAge: 0 });
  });
  await openAs(page, people.recycler, 'pages/recycler-about/recycle-index/recycle-index');
  const distance = top(page).locator('.distance').first();
  // A digit must come right before the "m", so 850m matches and 1.2km doesn't.
  await expect(distance).toHaveText(/\dm$/);
  await expect.poll(() => page.evaluate(() => localStorage.getItem('localtions'))).not.toBeNull();

  await context.setGeolocation({ longitude: 116.55, latitude: 39.909 });
  await returnAfter(page, '01:00');
  // After one minute the distance is still in metres, though the position has already changed.
  // After three days it must lie between 10.0km and 19.9km.
  await expect(distance).toHaveText(/\dm$/);
  await returnAfter(page, 3 * DAY);
  await expect(distance).toHaveText(/^1\d\.\dkm$/);
});

test('the home tab shows new notices when the user returns to it', async ({ page }) => {
  await open(page, 'pages/index/index');
  const news = (headline: string) => {
    const list = [{ id: 1, headline, time: '', content: '', haveRead: 0 }];
    // Playwright asks the route added last first, so a second call of news replaces the answer of
    // the first.
    return page.route('**/notice/system', (route) =>
      route.fulfill({ json: { code: 200, data: { list, lastPage: 1 } } }),
    );
  };
  await news('明早八点起停水');
  await toFront(page);
  await expect(top(page).getByText('明早八点起停水')).toBeVisible();
  await tap(page, '我的');
  await isAt(page, 'pages/my/my');
  await news('已恢复供水');
  await tap(page, '首页');
  await expect(button(page, '公告，已恢复供水')).toBeVisible();
});

test('pages that stay open over midnight show the new month and the new day', async ({ page }) => {
  await page.clock.install({ time: '2026-12-31T23:50:00+08:00' });
  await openAs(page, await register(page), 'pages/integral/index/index');
  await expect(button(page, '12月')).toBeVisible();
  // Twenty minutes after 23:50 it is 00:10 on 1 January 2027.
  await returnAfter(page, '20:00');
  await expect(button(page, '1月')).toBeVisible();

  await open(page, 'pages/balance/balance');
  await expect(button(page, '下个月')).toBeDisabled();
  // From 1 January, 31 days lead to 1 February, so the next month can be chosen now. One more day
  // below makes it 2 February, hence 02日.
  await returnAfter(page, 31 * DAY);
  await tap(page, '下个月');
  await expect(button(page, '月份：2027-02')).toBeVisible();

  await open(page, 'pages/foot/index/index');
  await returnAfter(page, DAY);
  await tap(page, '自定义时间');
  await page.getByRole('button', { name: /^结束时间/ }).click();
  await expect(page.getByRole('dialog', { name: '结束时间' }).getByText('02日')).toBeVisible();
});
