import { existsSync, readFileSync } from 'node:fs';
import { test, type Page } from '@playwright/test';
import { logIn, people } from './app';
import { atPort } from '@/resources/base/call';

type Person = keyof typeof people;
type Values = Record<string, unknown>;

/**
 * The content of a file `login.example.json` beside a screen: the parameters that the screen needs to open by itself.
 */
export interface Example {
  /**
   * The address's query. `{id}` is a field of the record that `find` has found, `{store.id}` one of a record within it.
   */
  query?: string;
  as?: Person;
  /**
   * Searches a record by its content, as ids are random or change with the demo data. A search can use the record that
   * the previous one has found.
   */
  find?: Search | Search[];
  /** The page record, which the previous page passes outside the address. */
  record?: object;
  /** The demo user has no records for the page's list, so that the list is empty. */
  empty?: boolean;
}

interface Search {
  /**
   * The call whose answer is searched: "order/list" of the mall; with a slash before it, one of the older points shop.
   */
  in: string;
  /** The user who calls it, if it isn't the screen's user. */
  by?: Person;
  /** Values of the wanted record; of texts a part is enough. Without this field, the whole answer is the record. */
  like?: Values;
}

export function exampleFor(route: string): Example {
  const beside = `src/${route}.example.json`;
  return existsSync(beside) ? JSON.parse(readFileSync(beside, 'utf8')) : {};
}

/** All records in an answer, the outer ones first. A link counts as a record of its parameters. */
function recordsIn(value: unknown): Values[] {
  if (typeof value === 'string')
    return value.includes('?') ? [Object.fromEntries(new URLSearchParams(value.split('?')[1]))] : [];
  return value && typeof value === 'object'
    ? [value as Values, ...Object.values(value).flatMap(recordsIn)]
    : [];
}

const isLike = (record: Values, like: Values): boolean =>
  Object.entries(like).every(([name, wanted]) => {
    if (!(name in record)) return false;
    if (typeof wanted === 'object')
      return recordsIn(record[name]).some((one) => isLike(one, wanted as Values));
    return typeof wanted === 'string' ? String(record[name]).includes(wanted) : record[name] === wanted;
  });

function field(record: unknown, name: string) {
  const holder = recordsIn(record).find((one) => name in one);
  if (!holder) throw new Error(`No "${name}" in ${JSON.stringify(record)}`);
  return holder[name];
}
/** Replaces `{name}` and `{record.name}` by fields of the record. */
const fill = (text: string, record: unknown) =>
  text.replace(/{([\w.]+)}/g, (_, path: string) =>
    encodeURIComponent(String(path.split('.').reduce(field, record))),
  );

/** Values that the mall's lists require; an example's `in` can set others in its path. */
const form = { page: 1, size: 10, status: 0, type: 0, cat_id: 0, keyword: '', date_start: '', date_end: '' };

/** The query of an example, for the user whose login tokens stand in `ownHeaders`. */
export async function queryOf(
  { query = '', find = [] }: Example,
  page: Page,
  ownHeaders: Record<string, string>,
) {
  const origin = test.info().project.use.baseURL!;
  let found: unknown = { origin };
  for (const { in: call, by, like = {} } of [find].flat()) {
    const headers = by ? { 'X-Access-Token': (await logIn(page, people[by])).uuid } : ownHeaders;
    const path = fill(call, found);
    const answer = path.startsWith('/')
      ? await page.request.post(atPort(origin, process.env.POINTS_PORT!) + path, { headers })
      : await page.request.post(`/web/index.php?r=api/${path}`, { headers, form });
    const result = await answer.json();
    // A call that only changes the record answers nothing: the next search goes on with the same record.
    if (result.code === 0 && !result.data) continue;
    found = recordsIn(result.data).find((record) => isLike(record, like));
    if (!found)
      throw new Error(`${path} has nothing like ${JSON.stringify(like)}: ${JSON.stringify(result)}`);
  }
  return fill(query, found);
}
