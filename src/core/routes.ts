/** Where pages are: their routes, and the addresses by which the browser knows them. */

export const HOME = 'pages/index/index';
export const tabs = [HOME, 'pages/mall-index/mall-index', 'pages/cart/cart', 'pages/my/my'];

export type Query = Record<string, string>;

/**
 * Whether a page is one of the app's tabs, which stay mounted when the user leaves them. With a `page_id`, the mall's
 * screen shows another page of the mall, and is no tab.
 */
export const isTab = ({ route, query }: { route: string; query: Query }) =>
  tabs.includes(route) && !(Number(query.page_id) > 0);
export type Values = Record<string, string | number | boolean | null | undefined>;

/** Removes text that chats have put right behind a link: "activityId=1，快来看看" */
const withoutTail = (key: string, value: string) =>
  /id$/i.test(key) ? value.replace(/^(\d+)(?![\w-]|[.,]\d).*$/s, '$1') : value;

/** Parses an address such as "/pages/a/b?id=1". */
export function parseRoute(address: string) {
  const [path = '', ...rest] = address.replace(/^#?\/*/, '').split('?');
  const said = new URLSearchParams(rest.join('?').replaceAll('&amp;', '&'));
  // Chats append their own parameters, sometimes with a name that the link already has: the first value counts.
  const pairs = [...said.keys()].map((key) => [key, withoutTail(key, said.get(key)!)]);
  return { route: path.replace(/[^\w/-].*$/s, ''), query: Object.fromEntries(pairs) as Query };
}

/** Whether an address from outside looks like one of the app's pages. */
export const isRoute = (address: string) => /^\/?(pages|plugins|subpack)\/[\w/-]+(\?|$)/.test(address);

export const isWebAddress = (address: string) => /^https?:\/\/[^/]/i.test(address);

/** A page's address in the browser. */
export function toAddress(target: string, values: Values = {}) {
  const { route, query } = parseRoute(target);
  const params = new URLSearchParams(query);
  for (const [key, value] of Object.entries(values))
    if (value !== undefined && value !== null) params.set(key, String(value));
  return `#/${route}?${params}`.replace(/\?$/, '');
}
