import { row, rows } from './database';
import type { PageAsked } from '@/resources/base/call';

/** A requested page or size as a whole number from 1 on; `fallback` if the request has none. */
const atLeastOne = (value: unknown, fallback: number) => Math.max(1, Math.floor(Number(value)) || fallback);

/**
 * The requested page of a list, and the number of its last page; pages count from 1. Without a `size`, a page has 10
 * entries.
 */
export function pageOf<T>(all: T[], asked: { page?: unknown; size?: unknown }) {
  const [page, size] = [atLeastOne(asked.page, 1), atLeastOne(asked.size, 10)];
  return { list: all.slice((page - 1) * size, page * size), lastPage: Math.ceil(all.length / size) };
}

/** The result of `pageOf` in the mall's format. */
export function mallPageOf<T>(all: T[], asked: { page?: unknown; size?: unknown }) {
  const { list, lastPage } = pageOf(all, asked);
  return { list, pagination: { page_count: lastPage } };
}

/** The values for the question marks of a query. */
type Values = (string | number | null)[];

/** The values of `LIMIT ? OFFSET ?` for a page. */
export const limitAndOffset = ({ page, size }: PageAsked) => [size, (page - 1) * size] as const;

/**
 * The requested page of a query's rows, the number of the last page, and the number of all rows. The query has an order
 * and no limit.
 */
export function pageOfRows<T>(asked: PageAsked, sql: string, ...values: Values) {
  const list = rows<T>(`${sql} LIMIT ? OFFSET ?`, ...values, ...limitAndOffset(asked));
  // `ORDER BY 1` replaces the query's own order: the database then counts the rows without sorting them.
  const { total } = row<{ total: number }>(`SELECT count(*) AS total FROM (${sql}) ORDER BY 1`, ...values)!;
  return { list, total, lastPage: Math.ceil(total / asked.size) };
}

/** The result of `pageOfRows` in the mall's format. */
export function mallPageOfRows<T>(asked: PageAsked, sql: string, ...values: Values) {
  const { list, lastPage } = pageOfRows<T>(asked, sql, ...values);
  return { list, pagination: { page_count: lastPage } };
}
