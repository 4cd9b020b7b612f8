import { row, rows } from './database';
import type { PageAsked } from '@/resources/base/call';

const count = (value: unknown, usual: number) => Math.max(1, Math.floor(Number(value)) || usual);

/** One page of a list, as a call asks for it, and the number of the last page; they count from 1. */
export function pageOf<T>(all: T[], asked: { page?: unknown; size?: unknown }) {
  const [page, size] = [count(asked.page, 1), count(asked.size, 10)];
  return { list: all.slice((page - 1) * size, page * size), lastPage: Math.ceil(all.length / size) };
}

/** The same as the mall tells it. */
export function mallPageOf<T>(all: T[], asked: { page?: unknown; size?: unknown }) {
  const { list, lastPage } = pageOf(all, asked);
  return { list, pagination: { page_count: lastPage } };
}

type Values = (string | number | null)[];

/** What a page gives to `LIMIT ? OFFSET ?`, for queries whose rows nobody counts. */
export const limitOf = ({ page, size }: PageAsked) => [size, (page - 1) * size] as const;

/**
 * One page of what a query finds, the number of the last page, and how many rows there are on all of them. The query names
 * their order, and no limit.
 */
export function pageOfRows<T>(asked: PageAsked, sql: string, ...values: Values) {
  const list = rows<T>(`${sql} LIMIT ? OFFSET ?`, ...values, ...limitOf(asked));
  // Asked for an order of its own, the database doesn't sort the rows that it counts.
  const { total } = row<{ total: number }>(`SELECT count(*) AS total FROM (${sql}) ORDER BY 1`, ...values)!;
  return { list, total, lastPage: Math.ceil(total / asked.size) };
}

/** The same as the mall tells it. */
export function mallPageOfRows<T>(asked: PageAsked, sql: string, ...values: Values) {
  const { list, lastPage } = pageOfRows<T>(asked, sql, ...values);
  return { list, pagination: { page_count: lastPage } };
}
