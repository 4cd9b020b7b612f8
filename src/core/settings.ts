/**
 * Where the app's servers are. By default the page's own origin; a build for phones names them in the
 * environment (see README.md).
 */
const env = (import.meta.env ?? {}) as Record<string, string | undefined>;
const origin = typeof location === 'undefined' ? 'http://127.0.0.1' : location.origin;
/** Addresses are often written with a last slash. */
const root = (url: string | undefined, otherwise: string) => url?.replace(/\/+$/, '') || otherwise;
const mallRoot = root(env.VITE_MALL_URL, origin);

/** The own server's root, with no trailing slash. */
export const baseUrl = root(env.VITE_BASE_URL, origin);

/** The mall server's entry: routes are added as "&r=". */
export const oneUrl = `${mallRoot}/web/index.php?_mall_id=1`;

export const settings = {
  pointsPort: env.POINTS_PORT || '9003',
  binPort: env.BIN_PORT || '40001',
  /** Web pages of others: customer-service chat, government services and the mall's storefront. */
  chatUrl: env.VITE_CHAT_URL || `${baseUrl}/service/chat`,
  governmentUrl: env.VITE_GOVERNMENT_URL || `${baseUrl}/service/government`,
  shopUrl: env.VITE_SHOP_URL || `${mallRoot}/plugins/mobile/h5/mall/3/#/`,
  contactPhone: env.VITE_CONTACT_PHONE || '010-01234567',
  officeAddress: env.VITE_OFFICE_ADDRESS || '滨江街道和平路36号',
};

/** What stands for services of others, on the own server. */
export const localUrl = `${baseUrl}/local`;

/** Where a shared link opens the app in a browser. */
export const appUrl = root(env.VITE_APP_URL, baseUrl);

/** The app's own pictures; the paths of all others are relative to the own server's root. */
const inApp = /^\/(static|pages)\//;

/** A picture as a page shows it; nothing where there is none. */
export function pictureUrl(path?: string | null) {
  if (!path) return '';
  return path.includes('http') || inApp.test(path) ? path : baseUrl + path;
}
