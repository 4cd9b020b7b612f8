import { Hono, type Context } from 'hono';
import { personOf, type AccountRow } from './accounts';

/** The product's own server. */
export const ownServer = new Hono();

/** Says no, in words that the app shows. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status: 400 | 401 | 403 | 404 | 409 | 413 | 429 = 400,
  ) {
    super(message);
  }
}

export interface Call {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- comes from outside: each handler checks what it reads
  body: Record<string, any>;
  query: Record<string, string>;
  /** Named pieces of the path. */
  path: Record<string, string>;
}

/** An answer without the usual envelope. */
export class Bare {
  constructor(readonly answer: unknown) {}
}

/** A record like {"toString":1} breaks whoever reads it as text or as a number. */
const harmless = (key: string, value: unknown) => (/^(toString|valueOf)$/.test(key) ? undefined : value);

/** What a JSON text says; nothing for any other text. */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text, harmless);
  } catch {
    return undefined;
  }
}

export async function readBody(c: Context): Promise<Call['body']> {
  if (c.req.method === 'GET') return {};
  const json = c.req.header('content-type')?.includes('json');
  const body = json ? c.req.text().then(readJson) : c.req.parseBody();
  // Half a body, or one of another kind than it says, counts as nothing said.
  return Object(await body.catch(() => undefined));
}

async function answer(c: Context, handle: (call: Call) => unknown) {
  const data = await handle({ body: await readBody(c), query: c.req.query(), path: c.req.param() });
  if (!(data instanceof Bare)) return c.json({ code: 200, message: '成功', data: data ?? null });
  return typeof data.answer === 'string' ? c.text(data.answer) : c.json(data.answer as object);
}

/** Registers the paths of a server; both the own server and the points service speak this way. */
export function pathsOf(server: Hono) {
  server.onError((error, c) => {
    if (error instanceof Refusal) return c.json({ status: 500, message: error.message }, error.status);
    console.error(error);
    return c.json({ status: 500, message: '服务器开小差了，请稍后重试' }, 500);
  });

  return {
    /** A path that anybody may call. */
    open(path: string, handle: (call: Call) => unknown) {
      server.on(['GET', 'POST'], path, (c) => answer(c, handle));
    },
    /** A path for people who are logged in; who they are is the token's to say, never the body's. */
    own(path: string, handle: (call: Call & { me: AccountRow }) => unknown) {
      server.on(['GET', 'POST'], path, (c) => {
        const me = personOf(c.req.header('token'));
        if (!me) throw new Refusal('登录已过期', 401);
        return answer(c, (call) => handle({ ...call, me }));
      });
    },
  };
}

export const { open, own } = pathsOf(ownServer);
