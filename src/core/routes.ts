/**
 * Routes and addresses of pages. A route names a screen, "pages/activity/detail/detail"; the browser's address adds the
 * page's parameters, "#/pages/activity/detail/detail?id=1".
 */

export const HOME = 'pages/index/index';
/** The routes of the app's tab bar, in its order. */
export const tabs = [HOME, 'pages/mall-index/mall-index', 'pages/cart/cart', 'pages/my/my'];

/** The parameters in a page's address. */
export type Query = Record<string, string>;

/**
 * Whether a page is one of the app's tabs, which stay mounted when the user leaves them. The mall's tab has no
 * `page_id`, or 0: with any other, its screen shows another page of the mall, on top of the tabs.
 */
export const isTab = ({ route, query }: { route: string; query: Query }) =>
  tabs.includes(route) && !(Number(query.page_id) > 0);

/** Parameters for a page that is opened; those that are null or undefined are left out. */
export type Values = Record<string, string | number | boolean | null | undefined>;

/**
 * Removes text that chats have put right behind a link, as in "activityId=1，快来看看". Only numeric ids are cleaned: in
 * other values, such as the id "9a-b" or the list "1,2", nothing tells where such a text begins.
 */
const withoutChatText = (key: string, value: string) =>
  /id$/i.test(key) ? value.replace(/^(\d+)(?![\w-]|[.,]\d).*$/s, '$1') : value;

/** Parses an address such as "/pages/a/b?id=1". */
export function parseRoute(address: string) {
  const [path = '', ...rest] = address.replace(/^#?\/*/, '').split('?');
  // Some chats turn "&" into "&amp;", or append parameters of their own behind a second "?". The first of these becomes
  // part of the link's last value: `withoutChatText` removes it from ids.
  const params = new URLSearchParams(rest.join('?').replaceAll('&amp;', '&'));
  // An appended parameter may have a name that the link already has: `get` returns the first value, the link's own.
  const pairs = [...params.keys()].map((key) => [key, withoutChatText(key, params.get(key)!)]);
  // A chat's text may also follow the path: cut it off at the first character that no route has.
  return { route: path.replace(/[^\w/-].*$/s, ''), query: Object.fromEntries(pairs) as Query };
}

/** Whether an address from outside looks like one of the app's pages. */
export const isRoute = (address: string) => /^\/?(pages|plugins|subpack)\/[\w/-]+(\?|$)/.test(address);

export const isWebAddress = (address: string) => /^https?:\/\/[^/]/i.test(address);

/** A page's address in the browser. `target` is its route, maybe with parameters, which `values` add to or replace. */
export function toAddress(target: string, values: Values = {}) {
  const { route, query } = parseRoute(target);
  const params = new URLSearchParams(query);
  for (const [key, value] of Object.entries(values))
    if (value !== undefined && value !== null) params.set(key, String(value));
  return `#/${route}?${params}`.replace(/\?$/, '');
}
