import { readdirSync } from 'node:fs';
import { expect, test, type Request } from '@playwright/test';
import { buildApart, keepApart, ORIGIN } from '../apart';
import { isAt, openAs, openOfficeAs, people, top } from '../app';
import { exampleFor, queryOf } from '../examples';

const screens = ['pages', 'plugins', 'subpack', 'workshop'].flatMap((folder) =>
  readdirSync(`src/${folder}`, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(^|\/)([a-z][\w-]*|\w+-[\w-]+)\.vue$/.test(file))
    .map((file) => {
      const route = `${folder}/${file.slice(0, -4)}`;
      const example = exampleFor(route);
      return { ...example, route, person: people[example.as ?? 'resident'] };
    }),
);

/** The message of a server that has refused a request. */
async function refusalOf(request: Request) {
  if (request.resourceType() !== 'fetch') return;
  const answer = await request.response().catch(() => null);
  const { code = 0, message, msg } = Object(await answer?.json().catch(() => undefined));
  if (answer && (!answer.ok() || (code !== 0 && code !== 200))) return `${request.url()}: ${message || msg}`;
}

/** Elements that show a failure, and those of an empty page. */
const failed = ['.failed[role=alert]', '[role=alertdialog]'];
const nothing = ['img[src*="/none/none-"]', 'img[src*="/no-goods."]', 'img[src*="/order-empty."]'];

/** Screens that redirect at once. */
const redirecting = ['pages/init/init', 'pages/full_reduce/index/index'];

/** Screens that show the current month, for which the demo data may have no records yet. */
const showingMonth = [
  'pages/balance/balance',
  'pages/recycler-about/recycler-withdrawal/recycler-withdrawal',
  'pages/user-recycling-func/protection-fund/protection-fund',
  'pages/user-recycling-func/recovery-record/recovery-record',
  'plugins/mch/mch/account-log/account-log',
  'plugins/mch/mch/cash-log/cash-log',
];
const isMonthNew = new Date().getDate() < 10;

/** The number of screens per test: in a running app they open much faster than after a start. */
const SCREENS_PER_TEST = 15;

// Serves the app from an origin of its own. Otherwise it would also find the servers' pictures among its own.
test.beforeAll(buildApart);
// Browsers ask for this permission if an app on this machine calls a server on it.
test.use({ permissions: ['geolocation', 'local-network-access'] });

for (const person of Object.values(people)) {
  const theirs = screens.filter((screen) => screen.person === person);
  for (let from = 0; from < theirs.length; from += SCREENS_PER_TEST) {
    const some = theirs.slice(from, from + SCREENS_PER_TEST);
    test(`${some[0]!.route} and the next ${some.length - 1} open`, async ({ page }) => {
      let route = '';
      const faults: string[] = [];
      page.on('pageerror', (error) => faults.push(`${route}: ${error.message}`));
      page.on('console', (message) => {
        if (message.type() === 'error') faults.push(`${route}: ${message.text()}`);
      });
      const questions: Promise<unknown>[] = [];
      page.on('request', (request) => {
        const by = route;
        questions.push(
          refusalOf(request).then((refusal) => refusal && faults.push(`${by}: refused, ${refusal}`)),
        );
      });
      page.on('response', (response) => {
        if (response.request().resourceType() === 'image' && response.status() >= 400)
          faults.push(`${route}: no picture at ${response.url()}`);
      });
      await keepApart(page);
      // A high viewport, as pictures only load near the visible part.
      await page.setViewportSize({ width: 390, height: 3000 });
      const session = await (person === people.merchant ? openOfficeAs : openAs)(
        page,
        person,
        undefined,
        ORIGIN,
      );
      const own = {
        'X-Access-Token': session.uuid,
        'Mch-Access-Token': Object(session).token ?? session.uuid,
      };
      // The page after a visit to a smart bin shows the photo that the visit has stored.
      const photo = `${test.info().project.use.baseURL}/images/drops/1.png`;
      await page.evaluate(
        (message) => localStorage.setItem('delivered', JSON.stringify({ btnIndex: 0, message })),
        photo,
      );
      for (const screen of some) {
        const query = await queryOf(screen, page, own);
        route = screen.route;
        if (screen.record)
          await page.evaluate(([route, record]) => void window.vorn.openPage(route, {}, { record }), [
            route,
            screen.record,
          ] as const);
        else await page.evaluate((address) => (location.hash = address), `/${route}?${query}`);
        if (!redirecting.includes(route)) await isAt(page, route);
        await expect(top(page)).toHaveText(/\S/);
        // The workshop always shows an example of a loading page.
        const isSheet = route === 'workshop/widgets/widgets';
        if (!isSheet) await expect(top(page).locator('.blocks:not([inert] *)')).toHaveCount(0);
        // Waits for the answers and for further requests that they cause.
        do {
          await Promise.all(questions.splice(0));
          await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
        } while (questions.length);
        if (isSheet) {
          // The workshop shows all these elements: this proves that the selectors still find them.
          for (const mark of [...failed, ...nothing])
            await expect(top(page).locator(mark)).not.toHaveCount(0);
          continue;
        }
        for (const text of await page.locator(failed.join()).filter({ visible: true }).allInnerTexts())
          faults.push(`${route}: ${text}`);
        const mayBeEmpty = screen.empty || (isMonthNew && showingMonth.includes(route));
        if (!mayBeEmpty && (await top(page).locator(nothing.join()).count()))
          faults.push(`${route}: shows nothing`);
      }
      expect(faults).toEqual([]);
    });
  }
}
