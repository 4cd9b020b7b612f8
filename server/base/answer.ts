import { Hono, type Context } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { cors } from 'hono/cors';
import * as v from 'valibot';
import { hasRunOut, personOf, remaining, type AccountRow } from './accountRecords';
import { insert, row, table, transaction } from './database';
import type { Call } from '@/resources/base/call';
import { sentBefore } from '@/resources/base/sent';

// What no piece has words for.
v.setGlobalMessage('填写的内容有误');

/** The product's own server. */
export const ownServer = new Hono();

/** The older points shop: a service of its own, which the app calls from another origin. */
export const pointsServer = new Hono();

/** The mall server: one entry, and operations by their route. */
export const mallServer = new Hono();

// Phone apps bring their pages along, from an origin of their own. Who asks is the token's to say.
const fromPhones = cors({ maxAge: 86_400 });
for (const server of [ownServer, pointsServer, mallServer]) server.use(fromPhones);

/** Says no, in words that the app shows; pages of the mall can read more of it in `data`. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status: 400 | 401 | 403 | 404 | 409 | 413 | 429 = 400,
    readonly data: object | null = null,
  ) {
    super(message);
  }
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

/** Everything that a call says, wherever it stands: in its path, its query or its body. */
async function readAsked(c: Context) {
  const json = c.req.header('content-type')?.includes('json');
  const read = json ? c.req.text().then(readJson) : c.req.parseBody();
  // Half a body, or one of another kind than it says, counts as nothing said.
  const body: unknown = c.req.method === 'GET' ? {} : await read.catch(() => undefined);
  return Array.isArray(body) ? body : { ...Object(body), ...c.req.query(), ...c.req.param() };
}

const rootOf = (c: Context) => new URL(c.req.url).origin;

type Asked = Awaited<ReturnType<typeof readAsked>>;
/**
 * Answers what is asked, by whoever the token names, under the address at which they know the server. The mall also
 * hears whose link has led them there.
 */
type Handler = (asked: Asked, token: string | undefined, root: string, sharer?: string) => unknown;

const MB = 1024 * 1024;
/** Uploads are photos, unless a call says otherwise; everything else is short. */
const limits = { file: 12 * MB, text: MB / 4 };
const tooLarge = () => {
  throw new Refusal('内容过大，无法提交', 413);
};
const limit = (maxSize: number) => bodyLimit({ maxSize, onError: tooLarge });
/** For forms that no call declares. */
export const shortBody = limit(limits.text);

function register(
  { server, path, method = 'POST', sends, megabytes, bare, worded, merchant }: Call<never, unknown>,
  handle: Handler,
) {
  // The form around a file takes some room as well.
  const file = megabytes ? (megabytes + 1) * MB : limits.file;
  const limited = limit(sends === 'file' ? file : limits.text);
  if (server === 'mall') {
    const known = operations.get(path) ?? {};
    // The second answer would silently take the place of the first.
    if (known[method]) throw new Error(`Two files answer ${path}`);
    return void operations.set(path, { ...known, [method]: { handle, limited, worded, merchant } });
  }
  const app = server === 'own' ? ownServer : pointsServer;
  app.on(method, path.split('?')[0]!, limited, async (c) => {
    const told = await handle(await readAsked(c), c.req.header('token'), rootOf(c));
    if (bare) return typeof told === 'string' ? c.text(told) : c.json(told ?? null);
    return c.json(
      worded ? { code: 200, message: told, data: null } : { code: 200, message: '成功', data: told ?? null },
    );
  });
}

for (const server of [ownServer, pointsServer])
  server.onError((error, c) => {
    if (error instanceof Refusal) return c.json({ status: 500, message: error.message }, error.status);
    console.error(error);
    return c.json({ code: 503, message: '服务器开小差了，请稍后重试' }, 503);
  });

interface Operation extends Pick<Call, 'worded' | 'merchant'> {
  handle: Handler;
  limited: ReturnType<typeof limit>;
}
/**
 * The mall's, by their routes; some tell by GET what is changed by POST. What is posted is never answered to GET, which any
 * link can ask.
 */
export const operations = new Map<string, { [method in NonNullable<Call['method']>]?: Operation }>();
const operationOf = (c: Context) => {
  const { GET, POST } = operations.get(c.req.query('r') ?? '') ?? {};
  return c.req.method === 'POST' ? (POST ?? GET) : GET;
};

let meet: (user: AccountRow, sharer: string) => void = () => {};
/** Runs before each call of somebody who is logged in, and whom a shared link has led to the mall. */
export const onShared = (follow: typeof meet) => void (meet = follow);

mallServer.all(
  '/web/index.php',
  (c, next) => operationOf(c)?.limited(c, next) ?? next(),
  async (c) => {
    const operation = operationOf(c);
    if (!operation) return c.json({ code: 1, msg: '尚未开放', data: null });
    const shopToken = c.req.header('Mch-Access-Token');
    const token = operation.merchant ? shopToken : c.req.header('X-Access-Token') || shopToken;
    const link = c.req.header('X-User-Id');
    const sharer = link && remaining(link);
    const user = sharer && personOf(token);
    if (user) meet(user, sharer);
    const told = await operation.handle(await readAsked(c), token, rootOf(c), sharer);
    const { worded } = operation;
    if (worded === true) return c.json({ code: 0, msg: told, data: null });
    return c.json({ code: 0, msg: worded ? Object(told)[worded] : '', data: told ?? null });
  },
);

mallServer.onError((error, c) => {
  if (error instanceof Refusal) {
    const { status, message: msg, data } = error;
    // Its envelope has one code for every no; the line's tells which of them are for good.
    return c.json(
      { code: status === 401 ? -1 : 1, msg, data },
      status === 403 || status === 404 ? status : 200,
    );
  }
  console.error(error);
  return c.json({ code: 1, msg: '商城开小差了，请稍后重试', data: null }, 500);
});

table(
  'CREATE TABLE sent (key TEXT, account INTEGER REFERENCES accounts, told TEXT NOT NULL, PRIMARY KEY (key, account));',
);
const toldFor = (key: string, account: number | null) =>
  row<{ told: string }>('SELECT told FROM sent WHERE key = ? AND account IS ?', key, account);

/** Makes a record once for each key, however often it is sent. What `before` does stands, whatever comes of it. */
export function doOnce<Told>(
  account: number | null,
  asked: unknown,
  make: () => Told,
  before?: () => void,
): Told {
  // A list has it in its first entry.
  const { key: said } = Object(Array.isArray(asked) ? asked[0] : asked) as { key?: unknown };
  const key = said === undefined ? '' : String(said).slice(0, 100);
  if (!key || !toldFor(key, account)) before?.();
  if (!key) return make();
  return transaction(() => {
    const known = toldFor(key, account);
    if (known) return JSON.parse(known.told);
    const told = make();
    insert('sent', { key, account, told: JSON.stringify(told ?? null) });
    return told;
  });
}

/** What a handler gives back: just what the call declares. */
export type Reply<Told> = [Told] extends [null] ? unknown : NoInfer<Told> | Promise<NoInfer<Told>>;

/** What has to be said, though it may be empty: all that a call doesn't leave open, but for what `Seen` names. */
type Needed<Asked, Seen> = undefined extends Asked
  ? unknown
  : Asked extends readonly unknown[]
    ? unknown
    : { [K in keyof Asked as undefined extends Asked[K] ? never : K extends Seen ? never : K]: unknown };

/**
 * Describes what a call says. It names all that has to be said, leaves open what the call leaves open, and knows no
 * names but those that are declared.
 */
export type Shape<Asked, Read, Seen = never> = v.GenericSchema<Needed<NoInfer<Asked>, Seen>, Read> & {
  entries?: {
    [K in keyof Read]: K extends keyof NonNullable<Asked>
      ? undefined extends Asked | NonNullable<Asked>[K]
        ? { type: 'optional' }
        : unknown
      : never;
  };
};

const nothing = v.object({});

/** What a handler is given: who asks, by what token, and what they ask. */
export interface Given<User> {
  user: User;
  token: string;
  /** The address at which they know the server. */
  root: string;
  /** By whose link they have come to the mall; 0 for nobody's. */
  sharer: number;
}

type WhoMay<User> = (token: string | undefined, said: unknown) => User;

/** Reads what is asked. Where a field is missing, it's the app that has to be mended: its developers read which one. */
function read<Read>({ path }: Call<never, unknown>, shape: v.GenericSchema<unknown, Read>, said: unknown) {
  const { success, output, issues } = v.safeParse(shape, said, { abortEarly: true });
  if (success) return output;
  const [issue] = issues;
  const at = issue.path?.at(-1);
  if (at && !(String(at.key) in Object(at.input)))
    console.warn(`${path} was asked without "${v.getDotPath(issue)}"`);
  throw new Refusal(issue.message);
}

function serve<User>(
  whoMay: WhoMay<User>,
  seen: v.GenericSchema,
  call: Call<never, unknown>,
  [shape, handle]: [v.GenericSchema<unknown, unknown>, (given: Given<User> & { asked: never }) => unknown],
) {
  register(call, (said, token = '', root, sharer) => {
    const user = whoMay(token, said);
    read(call, seen, said);
    const asked = read(call, shape, said) as never;
    const run = () => handle({ asked, user, token, root, sharer: Number(sharer) || 0 });
    return call.once ? doOnce((user as AccountRow | undefined)?.id ?? null, said, run) : run();
  });
}

/** Only calls that have nothing to say are answered without a shape. */
export type Unread<Asked, Seen = never> = [keyof Needed<Asked, Seen>] extends [never] ? [] : [shape: never];

/** Answers a call of those whom it is for: `shape` describes what they ask, where they ask something. */
interface Answer<User, Seen> {
  <Asked, Told>(
    call: Call<Asked, Told>,
    handle: (given: Given<User>) => Reply<Told>,
    ...needsShape: Unread<Asked, Seen>
  ): void;
  <Asked, Told, Read>(
    call: Call<Asked, Told>,
    shape: Shape<Asked, Read, Seen>,
    handle: (given: Given<User> & { asked: Read }) => Reply<Told>,
  ): void;
}

/**
 * Has calls answered to whoever `whoMay` knows by their token; it refuses all others. What it reads itself, under the
 * names in `seen`, all these calls have to say.
 */
export function answerFor<User, Seen extends string = never>(
  whoMay: WhoMay<User>,
  ...seen: Seen[]
): Answer<User, Seen> {
  const all = v.object(Object.fromEntries(seen.map((name) => [name, v.unknown()])));
  return (call: Call<never, unknown>, ...how: unknown[]) =>
    serve(whoMay, all, call, (how.length > 1 ? how : [nothing, ...how]) as never);
}

/** Nobody is logged in by this token: what people hear of it says whether somebody has ended the login. */
export const notLoggedIn = (token = '') =>
  new Refusal(token && hasRunOut(token) ? '登录已过期' : '请先登录', 401);

/** Answers a call of people who are logged in. Who they are is the token's to say, never the body's. */
export const answer = answerFor((token): AccountRow => {
  const user = personOf(token);
  if (!user) throw notLoggedIn(token);
  return user;
});

/** Answers a call of everybody; whoever is logged in is known as well. */
export const answerAll = answerFor(personOf);

// The key is known to whoever has sent it, by whichever of their logins.
answerAll(sentBefore, v.object({ key: v.string() }), ({ asked }) =>
  Boolean(row('SELECT 1 FROM sent WHERE key = ?', asked.key)),
);

/** Nothing, under each name that has to be there. */
export const emptyOf = ({ entries }: { entries: v.ObjectEntries }): Record<string, null> =>
  Object.fromEntries(
    Object.entries(entries).flatMap(([name, { type }]) => (type === 'optional' ? [] : [[name, null]])),
  );

/**
 * Answers a path that only the local servers have, to GET and POST alike: what stands for services of others, and
 * helps to try the app. With `bare` there is no envelope around the answer. Who types an address by hand may leave out
 * whatever can be empty.
 */
export function local<Read>(
  path: string,
  shape: v.GenericSchema<unknown, Read> & { entries: v.ObjectEntries },
  handle: (asked: Read) => unknown,
  { bare = false } = {},
) {
  const filled = v.pipe(
    v.unknown(),
    v.transform((said) => ({ ...emptyOf(shape), ...Object(said) })),
    shape,
  );
  for (const method of ['GET', 'POST'] as const)
    answerAll<unknown, unknown, Read>({ server: 'own', path, method, bare }, filled as never, ({ asked }) =>
      handle(asked),
    );
}
