import { openPage } from './pages';
import { parsedParamName, Refused } from './request';
import { oneUrl } from './settings';
import { mall, type Call } from '@/resources/base/call';

/** The URL of a mall call: one page hands it to another, which sends the request, maybe with more parameters. */
export function mallAddress<Asked>({ path }: Call<Asked, unknown>, asked?: Partial<Asked>) {
  const url = new URL(`${oneUrl}&r=${path}`);
  for (const [key, value] of Object.entries(asked ?? {})) url.searchParams.set(key, String(value));
  return url.href;
}

/** Opens a text of the mall on the page for rules: `path` names the field of the answer that holds it. */
export const openRules = <Asked>(
  call: Call<Asked, unknown>,
  path: [string] | [string, string],
  title?: string,
  asked?: Partial<Asked>,
) =>
  openPage('pages/rules/index', {
    url: mallAddress(call),
    ...(path.length > 1 ? { keys: JSON.stringify(path) } : { key: path[0] }),
    data: asked && JSON.stringify(asked),
    title,
  });

/** Calls that a page's address may name. Anybody can write such an address, so they must not change anything. */
export const readOnlyCalls = {
  rules: /^(\w+\.(index|config|setting|detail)|fission\.activity|pick\.goods_list)$/,
  posters:
    /^(poster\.\w+|\w+\.(order_)?poster(_config|_generate)?|\w+\.goods_(poster|config|generate)|exchange\.qrcode)$/,
};

/**
 * Parses a URL of `mallAddress` into a call and its parameters; `more` has further ones. The request will carry the
 * user's login: so only the mall's own URL and the calls that match `allowed` are accepted.
 */
export function callFromAddress<Told>(address: string, allowed: RegExp, more: object = {}) {
  const said = address.startsWith(`${oneUrl}&`) ? Object.fromEntries(new URL(address).searchParams) : {};
  const { r = '', ...all }: Record<string, string> = { ...said, ...more };
  const key = r.replace(/^api\//, '').replace('/', '.');
  if (!allowed.test(key)) throw new Refused('页面地址有误');
  // `is_open` would join the activity, not just read it.
  const asked = Object.fromEntries(
    Object.entries(all).filter(([name]) => parsedParamName(name) !== 'is_open'),
  );
  // Addresses don't name the method; one of these calls needs POST.
  return { call: mall<object, Told>(key, { method: key === 'topic.poster' ? 'POST' : 'GET' }), asked };
}
