import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { expect, test, type Page } from '@playwright/test';
import { openAs, openOfficeAs, people, top } from '../app';

/** What a screen needs to be opened by its address alone. It stands beside the screen: login.example.json */
interface Example {
  query?: string;
  as?: keyof typeof people;
  /** The sale of which the person has an order: that one's id stands in the address, too. */
  order?: string;
}

const screens = ['pages', 'plugins', 'subpack', 'workshop']
  .filter((folder) => existsSync(`src/${folder}`))
  .flatMap((folder) =>
    readdirSync(`src/${folder}`, { recursive: true, encoding: 'utf8' })
      .filter((file) => /(^|\/)([a-z][\w-]*|\w+-[\w-]+)\.vue$/.test(file))
      .map((file) => {
        const route = `${folder}/${file.slice(0, -4)}`;
        const beside = `src/${route}.example.json`;
        const example: Example = existsSync(beside) ? JSON.parse(readFileSync(beside, 'utf8')) : {};
        return { query: '', ...example, route, person: people[example.as ?? 'resident'] };
      }),
  );

async function orderIn(page: Page, uuid: string, sale: string) {
  const headers = { 'X-Access-Token': uuid };
  const form = { status: 0, page: 1, size: 100 };
  const { data } = await (
    await page.request.post('/web/index.php?r=api/order/list', { headers, form })
  ).json();
  return (data.list as { id: number; sign: string }[]).find(({ sign }) => sign === sale)!.id;
}

/** An app that runs already opens a screen in a fraction of its start. */
const AT_ONCE = 15;

for (const person of Object.values(people)) {
  const theirs = screens.filter((screen) => screen.person === person);
  for (let from = 0; from < theirs.length; from += AT_ONCE) {
    const some = theirs.slice(from, from + AT_ONCE);
    test(`${some[0]!.route} and the next ${some.length - 1} open`, async ({ page }) => {
      let route = '';
      const faults: string[] = [];
      page.on('pageerror', (error) => faults.push(`${route}: ${error.message}`));
      page.on('console', (message) => {
        if (message.type() !== 'error') return;
        // A server may refuse; a screen that can't take it fails in other ways.
        if (/Failed to load resource.* 4\d\d/.test(message.text()))
          console.warn(`${route}: ${message.text()}`);
        else faults.push(`${route}: ${message.text()}`);
      });
      page.on('response', (response) => {
        if (response.request().resourceType() === 'image' && response.status() >= 400)
          faults.push(`${route}: no picture at ${response.url()}`);
      });
      const { uuid } = await (person === people.merchant ? openOfficeAs : openAs)(page, person);
      for (const screen of some) {
        route = screen.route;
        const query =
          screen.query + (screen.order ? `&order_id=${await orderIn(page, uuid, screen.order)}` : '');
        await page.evaluate((address) => (location.hash = address), `/${route}?${query}`);
        // Some lead on at once.
        if (route !== 'pages/init/init') await expect(top(page)).toHaveAttribute('data-route', route);
        await expect(top(page)).toHaveText(/\S/);
        // The sheet of all widgets has one that always loads.
        if (!route.startsWith('workshop'))
          await expect(top(page).locator('.blocks:not([inert] *)')).toHaveCount(0);
      }
      expect(faults).toEqual([]);
    });
  }
}
