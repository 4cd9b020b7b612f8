import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { expect, test } from '@playwright/test';
import { openAs, people, top } from '../app';

/** What a screen needs to be opened by its address alone. It stands beside the screen: login.example.json */
interface Example {
  query?: string;
  as?: keyof typeof people;
}

const routes = ['pages', 'plugins', 'subpack', 'workshop'].flatMap((folder) =>
  existsSync(`src/${folder}`)
    ? (readdirSync(`src/${folder}`, { recursive: true }) as string[])
        .filter((file) => /(^|\/)[a-z][\w-]*\.vue$/.test(file))
        .map((file) => `${folder}/${file.slice(0, -4)}`)
    : [],
);

for (const route of routes) {
  test(`${route} opens`, async ({ page }) => {
    const beside = `src/${route}.example.json`;
    const example: Example = existsSync(beside) ? JSON.parse(readFileSync(beside, 'utf8')) : {};
    const faults: string[] = [];
    page.on('pageerror', (error) => faults.push(error.message));
    page.on('console', (message) => {
      if (message.type() !== 'error') return;
      // A server may refuse; a screen that can't take it fails in other ways.
      if (/Failed to load resource.* 4\d\d/.test(message.text())) console.warn(`${route}: ${message.text()}`);
      else faults.push(message.text());
    });

    await openAs(page, people[example.as ?? 'resident'], `${route}?${example.query ?? ''}`);
    await page.waitForLoadState('networkidle');
    const broken = await page
      .locator('img')
      .evaluateAll((pictures) =>
        (pictures as HTMLImageElement[])
          .filter((picture) => picture.complete && !picture.naturalWidth)
          .map((picture) => `No picture at ${picture.src}`),
      );
    expect([...faults, ...broken]).toEqual([]);
    await expect(top(page)).toHaveText(/\S/);
  });
}
