import { parseRoute } from '@/core/routes';

/** The route and the query of an address. */
type ParsedAddress = ReturnType<typeof parseRoute>;

/**
 * The index of the entry in a store's tab bar that leads to the open page, or -1 if none does. Such an entry has the
 * page's route, and each of its parameters has the same value on the page. Of several such entries, the one with the
 * most parameters counts. `urls` are the addresses of the entries.
 */
export function currentEntry(urls: string[], { route, query }: ParsedAddress) {
  // The number of matching parameters, or -1 for an entry that leads to another page.
  const scores = urls.map((url) => {
    const entry = parseRoute(url);
    const parameters = Object.entries(entry.query);
    const isMatch = entry.route === route && parameters.every(([key, value]) => query[key] === value);
    return isMatch ? parameters.length : -1;
  });
  const best = Math.max(...scores);
  return best < 0 ? -1 : scores.indexOf(best);
}
