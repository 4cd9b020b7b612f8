import { openPage } from './pages';
import { nameRead, Refused } from './request';
import { oneUrl } from './settings';
import { mall, type Call } from '@/resources/base/call';

/** A call of the mall as a whole address, by which one page hands it to another, which may ask for more. */
export function mallAddress<Asked>({ path }: Call<Asked, unknown>, asked?: Partial<Asked>) {
  const url = new URL(`${oneUrl}&r=${path}`);
  for (const [key, value] of Object.entries(asked ?? {})) url.searchParams.set(key, String(value));
  return url.href;
}

/** Opens the page with a text of the mall's: `path` leads to it in the answer of a call. */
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

/** Calls that pages may be handed in their own address, which anybody can write: they only tell something. */
export const tellingCalls = {
  rules: /^(\w+\.(index|config|setting|detail)|fission\.activity|pick\.goods_list)$/,
  posters:
    /^(poster\.\w+|\w+\.(order_)?poster(_config|_generate)?|\w+\.goods_(poster|config|generate)|exchange\.qrcode)$/,
};

/**
 * The call behind such an address, and what it asks, with what else the page's address says. Requests carry the person's
 * login, so they go nowhere else, and reach only the calls that the page is there for.
 */
export function callAt<Told>(address: string, allowed: RegExp, more: object = {}) {
  const said = address.startsWith(`${oneUrl}&`) ? Object.fromEntries(new URL(address).searchParams) : {};
  const { r = '', ...all }: Record<string, string> = { ...said, ...more };
  const key = r.replace(/^api\//, '').replace('/', '.');
  if (!allowed.test(key)) throw new Refused('页面地址有误');
  // With `is_open` an activity is taken part in, and not just told.
  const asked = Object.fromEntries(Object.entries(all).filter(([name]) => nameRead(name) !== 'is_open'));
  // An address doesn't say how it is asked for: there is one that is posted.
  return { call: mall<object, Told>(key, { method: key === 'topic.poster' ? 'POST' : 'GET' }), asked };
}
