import { parseRoute } from '@/core/routes';

type Place = ReturnType<typeof parseRoute>;

/** The place of the entry that leads to the page that is open; of several the one that says most. -1 without one. */
export function entryHere(urls: string[], { route, query }: Place) {
  const matches = urls.map((url) => {
    const entry = parseRoute(url);
    const values = Object.entries(entry.query);
    return entry.route === route && values.every(([key, value]) => query[key] === value) ? values.length : -1;
  });
  const best = Math.max(...matches);
  return best < 0 ? -1 : matches.indexOf(best);
}
