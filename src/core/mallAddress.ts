import { openPage } from './pages';
import { parsedParamName, Refused } from './request';
import { oneUrl } from './settings';
import { mall, type Call } from '@/resources/base/call';

/**
 * The URL of a mall call with its parameters. A page passes it to a shared page, such as that for rules, which then
 * sends the request, maybe with more parameters.
 */
export function mallAddress<Asked>({ path }: Call<Asked, unknown>, asked?: Partial<Asked>) {
  // All calls of the mall have the address `oneUrl`; the parameter `r` tells which call is meant.
  const url = new URL(`${oneUrl}&r=${path}`);
  for (const [key, value] of Object.entries(asked ?? {})) url.searchParams.set(key, String(value));
  return url.href;
}

/**
 * Opens the page for rules with a text of the mall. `path` names the field of the call's answer that holds the text: a
 * field, or a field and one inside it.
 */
export const openRules = <Asked>(
  call: Call<Asked, unknown>,
  path: [string] | [string, string],
  title?: string,
  asked?: Partial<Asked>,
) =>
  openPage('pages/rules/index', {
    url: mallAddress(call),
    // The page's parameters: `keys` for a field inside another one, `key` for any other.
    ...(path.length > 1 ? { keys: JSON.stringify(path) } : { key: path[0] }),
    // The parameters with which the page sends the call.
    data: asked && JSON.stringify(asked),
    title,
  });

/**
 * The calls that a page's address may name, by their keys such as "goods.poster". Anybody can write such an address, so
 * only calls that change nothing on the server are allowed.
 */
export const readOnlyCalls = {
  rules: /^(\w+\.(index|config|setting|detail)|fission\.activity|pick\.goods_list)$/,
  posters:
    /^(poster\.\w+|\w+\.(order_)?poster(_config|_generate)?|\w+\.goods_(poster|config|generate)|exchange\.qrcode)$/,
};

/**
 * Parses a URL that `mallAddress` has made into a call and its parameters. `more` has further parameters, which replace
 * those of the same name.
 *
 * Anybody can write a link with another URL and other parameters, and the request will carry the user's login. So only
 * the mall's own URL is accepted, and only calls whose key matches `allowed`.
 */
export function callFromAddress<Told>(address: string, allowed: RegExp, more: object = {}) {
  const isOfMall = address.startsWith(`${oneUrl}&`);
  // Nothing is read from another URL: without a route, the call is refused below.
  const inAddress = isOfMall ? Object.fromEntries(new URL(address).searchParams) : {};
  // `r` is the call's route: "api/goods/poster".
  const { r = '', ...params }: Record<string, string> = { ...inAddress, ...more };
  const key = r.replace(/^api\//, '').replace('/', '.');
  if (!allowed.test(key)) throw new Refused('页面地址有误');
  // With `is_open`, the call `fission.activity` would also claim a reward, not just read the activity. Servers also
  // accept other spellings of the name, such as "is.open": `parsedParamName` converts them to the usual one.
  const asked = Object.fromEntries(
    Object.entries(params).filter(([name]) => parsedParamName(name) !== 'is_open'),
  );
  // The URL doesn't tell the method. Of the `readOnlyCalls`, only this one needs POST.
  return { call: mall<object, Told>(key, { method: key === 'topic.poster' ? 'POST' : 'GET' }), asked };
}
