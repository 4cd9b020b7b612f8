/**
 * The addresses of the app's servers, and other settings of a build; README.md explains the variables. By default the
 * servers have the origin of the page.
 */
const env = (import.meta.env ?? {}) as Record<string, string | undefined>;
/** Tests run without a page. */
const origin = typeof location === 'undefined' ? 'http://127.0.0.1' : location.origin;
/** The address that a variable holds, without a slash at its end; `byDefault` if the variable isn't set. */
const root = (url: string | undefined, byDefault: string) => url?.replace(/\/+$/, '') || byDefault;
const mallRoot = root(env.VITE_MALL_URL, origin);

/** The root of the own server, without a trailing slash. */
export const baseUrl = root(env.VITE_BASE_URL, origin);

/**
 * The one address of all calls of the mall, to which a call's route is added: "&r=api/goods/detail". `_mall_id` is
 * always 1.
 */
export const oneUrl = `${mallRoot}/web/index.php?_mall_id=1`;

export const settings = {
  pointsPort: env.POINTS_PORT || '9003',
  binPort: env.BIN_PORT || '40001',
  /** Web pages outside the app: customer-service chat, government services and the mall's website. */
  chatUrl: env.VITE_CHAT_URL || `${baseUrl}/service/chat`,
  governmentUrl: env.VITE_GOVERNMENT_URL || `${baseUrl}/service/government`,
  // The mall server has its website at this fixed path.
  shopUrl: env.VITE_SHOP_URL || `${mallRoot}/plugins/mobile/h5/mall/3/#/`,
  contactPhone: env.VITE_CONTACT_PHONE || '010-01234567',
  officeAddress: env.VITE_OFFICE_ADDRESS || '滨江街道和平路36号',
};

/** Local stand-ins for services of other companies, such as the map's tiles. */
export const localUrl = `${baseUrl}/local`;

/** The app's address in browsers, for shared links. */
export const appUrl = root(env.VITE_APP_URL, baseUrl);

/** The paths of the app's own pictures. All other paths are relative to the own server's root. */
const inApp = /^\/(static|pages)\//;

/**
 * The address from which a page loads a picture; empty if there is no picture. A `path` with "http" in it is a whole
 * address already, and stays as it is.
 */
export function pictureUrl(path?: string | null) {
  if (!path) return '';
  return path.includes('http') || inApp.test(path) ? path : baseUrl + path;
}
