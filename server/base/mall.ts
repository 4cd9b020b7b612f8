/*
 * Answers the mall's calls, which all come to one path and name their operation in the query
 * parameter `r`. Modules fill the map of operations through `openMall` and `mall`. The entry looks
 * the route up, finds the caller by a token header, and wraps the result or a refusal in `code`,
 * `msg` and `data`.
 */
import { Hono } from 'hono';
import { personOf, type AccountRow } from './accounts';
import { readBody, Refusal, type Call } from './own';

/** The mall server: one entry, and operations by their route. */
export const mallServer = new Hono();

type Handler = (call: Call & { me?: AccountRow }) => unknown;
const operations = new Map<string, Handler>();

/** An operation that anybody may call. */
export const openMall = (route: string, handle: Handler) => void operations.set(`api/${route}`, handle);

/** An operation for people who are logged in. */
export function mall(route: string, handle: (call: Call & { me: AccountRow }) => unknown) {
  openMall(route, ({ me, ...call }) => {
    if (!me) throw new Refusal('请先登录', 401);
    return handle({ ...call, me });
  });
}

mallServer.all('/web/index.php', async (c) => {
  const handle = operations.get(c.req.query('r') ?? '');
  if (!handle) return c.json({ code: 1, msg: '尚未开放', data: null });
  const me = personOf(c.req.header('X-Access-Token') || c.req.header('Mch-Access-Token'));
  try {
    const data = await handle({ body: await readBody(c), query: c.req.query(), path: {}, me });
    return c.json({ code: 0, msg: '', data: data ?? null });
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // The HTTP status stays 200 even for refusals; `code` tells them apart: -1 for a 401, and 1
    // for the others.
    return c.json({ code: error.status === 401 ? -1 : 1, msg: error.message, data: null });
  }
});

mallServer.onError((error, c) => {
  console.error(error);
  return c.json({ code: 1, msg: '商城开小差了，请稍后重试', data: null });
});
