import { parseRoute } from '@/core/routes';

type Place = ReturnType<typeof parseRoute>;

/**
 * The index of the entry that leads to the open page, or -1. If several do, the one with the most matching parameters.
 */
export function currentEntry(urls: string[], { route, query }: Place) {
  const matches = urls.map((url) => {
    const entry = parseRoute(url);
    const values = Object.entries(entry.query);
    return entry.route === route && values.every(([key, value]) => query[key] === value) ? values.length : -1;
  });
  const best = Math.max(...matches);
  return best < 0 ? -1 : matches.indexOf(best);
}
