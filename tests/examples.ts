import { existsSync, readFileSync } from 'node:fs';
import { test, type Page } from '@playwright/test';
import { logIn, people } from './app';
import { atPort } from '@/resources/base/call';

type Person = keyof typeof people;
type Told = Record<string, unknown>;

/** What a screen needs to be opened alone. It stands beside the screen: login.example.json */
export interface Example {
  /** `{id}` is a field of what `find` has found, `{store.id}` one of a record within it. */
  query?: string;
  as?: Person;
  /** Numbers are drawn, or change with the seeds: a record is found by what it is. Each search can use the one before. */
  find?: Search | Search[];
  /** What the page before hands over beside the address. */
  record?: object;
  /** The person has none of what the page lists. */
  empty?: boolean;
}

interface Search {
  /** The call of the mall that knows it, "order/list"; with a slash before it, one of the older points shop. */
  in: string;
  /** Who asks, if it isn't who looks at the screen. */
  by?: Person;
  /** Texts are part of the record's own. Without it, all of the answer is what was looked for. */
  like?: Told;
}

export function exampleFor(route: string): Example {
  const beside = `src/${route}.example.json`;
  return existsSync(beside) ? JSON.parse(readFileSync(beside, 'utf8')) : {};
}

/** All records of an answer, the outer ones first; a link is one of what its address says. */
function recordsIn(told: unknown): Told[] {
  if (typeof told === 'string')
    return told.includes('?') ? [Object.fromEntries(new URLSearchParams(told.split('?')[1]))] : [];
  return told && typeof told === 'object' ? [told as Told, ...Object.values(told).flatMap(recordsIn)] : [];
}

const isLike = (record: Told, like: Told): boolean =>
  Object.entries(like).every(([name, wanted]) => {
    if (!(name in record)) return false;
    if (typeof wanted === 'object') return recordsIn(record[name]).some((one) => isLike(one, wanted as Told));
    return typeof wanted === 'string' ? String(record[name]).includes(wanted) : record[name] === wanted;
  });

function field(record: unknown, name: string) {
  const holder = recordsIn(record).find((one) => name in one);
  if (!holder) throw new Error(`No "${name}" in ${JSON.stringify(record)}`);
  return holder[name];
}
const fill = (text: string, record: unknown) =>
  text.replace(/{([\w.]+)}/g, (_, path: string) =>
    encodeURIComponent(String(path.split('.').reduce(field, record))),
  );

/** What lists of the mall are asked besides; the path of an example comes first. */
const form = { page: 1, size: 10, status: 0, type: 0, cat_id: 0, keyword: '', date_start: '', date_end: '' };

/** The query of an example, for whoever these tokens let in. */
export async function queryOf({ query = '', find = [] }: Example, page: Page, own: Record<string, string>) {
  const origin = test.info().project.use.baseURL!;
  let found: unknown = { origin };
  for (const { in: call, by, like = {} } of [find].flat()) {
    const headers = by ? { 'X-Access-Token': (await logIn(page, people[by])).uuid } : own;
    const path = fill(call, found);
    const answer = path.startsWith('/')
      ? await page.request.post(atPort(origin, process.env.POINTS_PORT!) + path, { headers })
      : await page.request.post(`/web/index.php?r=api/${path}`, { headers, form });
    const told = await answer.json();
    // What is done and answers nothing is still about the same record.
    if (told.code === 0 && !told.data) continue;
    found = recordsIn(told.data).find((record) => isLike(record, like));
    if (!found) throw new Error(`${path} has nothing like ${JSON.stringify(like)}: ${JSON.stringify(told)}`);
  }
  return fill(query, found);
}
