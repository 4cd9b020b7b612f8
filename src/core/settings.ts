/**
 * Where the app's servers are. By default the page's own origin; a build for phones names them in the
 * environment (see README.md). The local servers import some modules of the app, hence the guards.
 */
const env = (import.meta.env ?? {}) as Record<string, string | undefined>;
const origin = typeof location === 'undefined' ? 'http://127.0.0.1' : location.origin;
const mallRoot = env.VITE_MALL_URL || origin;

/** The own server's root, with no trailing slash. */
export const baseUrl = env.VITE_BASE_URL || origin;

/** The mall server's entry: routes are added as "&r=". */
export const oneUrl = `${mallRoot}/web/index.php?_mall_id=1`;

export const settings = {
  pointsPort: env.VITE_POINTS_PORT || '9003',
  binPort: env.VITE_BIN_PORT || '40001',
};

/** The same host at another port: the points service and the smart bins live there. */
export function atPort(root: string, port: string) {
  const url = new URL(root);
  url.port = port;
  return url.origin;
}

/** A picture as a page shows it: the own server names pictures by paths relative to its root. */
export function pictureUrl(path: string) {
  return path.includes('http') || path.startsWith('/static/') ? path : baseUrl + path;
}
