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
