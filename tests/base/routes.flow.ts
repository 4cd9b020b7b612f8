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

/** What a server says no with to a question of the app's. */
async function refusalOf(request: Request) {
  if (request.resourceType() !== 'fetch') return;
  const answer = await request.response().catch(() => null);
  const { code = 0, message, msg } = Object(await answer?.json().catch(() => undefined));
  if (answer && (!answer.ok() || (code !== 0 && code !== 200))) return `${request.url()}: ${message || msg}`;
}

/** What stands where a page has failed, and where there is nothing to see. */
const failed = ['.failed[role=alert]', '[role=alertdialog]'];
const nothing = ['img[src*="/none/none-"]', 'img[src*="/no-goods."]', 'img[src*="/order-empty."]'];

/** They lead on before anybody sees them. */
const leadingOn = ['pages/init/init', 'pages/full_reduce/index/index'];

/** They open with this month's records, and the demo's may all be of the month before. */
const byMonth = [
  'pages/balance/balance',
  'pages/recycler-about/recycler-withdrawal/recycler-withdrawal',
  'pages/user-recycling-func/protection-fund/protection-fund',
  'pages/user-recycling-func/recovery-record/recovery-record',
  'plugins/mch/mch/account-log/account-log',
  'plugins/mch/mch/cash-log/cash-log',
];
const isMonthNew = new Date().getDate() < 10;

/** An app that runs already opens a screen in a fraction of its start. */
const AT_ONCE = 15;

// On one host the app would find its own pictures among the servers', and theirs among its own.
test.beforeAll(buildApart);
// To a browser, an app on this machine that asks a server on it is a stranger in the house.
test.use({ permissions: ['geolocation', 'local-network-access'] });

for (const person of Object.values(people)) {
  const theirs = screens.filter((screen) => screen.person === person);
  for (let from = 0; from < theirs.length; from += AT_ONCE) {
    const some = theirs.slice(from, from + AT_ONCE);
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
      // Pictures far below come only once somebody is near.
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
      // Of a visit to a bin that is over, only the photo shows.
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
        if (!leadingOn.includes(route)) await isAt(page, route);
        await expect(top(page)).toHaveText(/\S/);
        // The sheet of all widgets has one that always loads.
        const isSheet = route === 'workshop/widgets/widgets';
        if (!isSheet) await expect(top(page).locator('.blocks:not([inert] *)')).toHaveCount(0);
        // An answer is drawn, or leads to the next question.
        do {
          await Promise.all(questions.splice(0));
          await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
        } while (questions.length);
        if (isSheet) {
          // By these marks other pages are judged: here each of them has to be found.
          for (const mark of [...failed, ...nothing])
            await expect(top(page).locator(mark)).not.toHaveCount(0);
          continue;
        }
        for (const text of await page.locator(failed.join()).filter({ visible: true }).allInnerTexts())
          faults.push(`${route}: ${text}`);
        const mayBeEmpty = screen.empty || (isMonthNew && byMonth.includes(route));
        if (!mayBeEmpty && (await top(page).locator(nothing.join()).count()))
          faults.push(`${route}: shows nothing`);
      }
      expect(faults).toEqual([]);
    });
  }
}
