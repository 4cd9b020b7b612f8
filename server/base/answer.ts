import { Hono, type Context } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { cors } from 'hono/cors';
import * as v from 'valibot';
import { isExpired, userByToken, remainingAccountId, type AccountRow } from './accountRecords';
import { insert, row, table, transaction } from './database';
import type { Call } from '@/resources/base/call';
import { checkSubmission } from '@/resources/base/sent';

// The message for invalid parameters, if their schema has no other.
v.setGlobalMessage('填写的内容有误');

/** The app's own server. */
export const ownServer = new Hono();

/** The points service: the older points shop, which the app calls at another origin. */
export const pointsServer = new Hono();

/** The mall server: one address, with operations named by the parameter `r`. */
export const mallServer = new Hono();

// The pages of the phone apps have another origin. Calls are allowed from any origin, as only the token identifies a
// user.
const fromPhones = cors({ maxAge: 86_400 });
for (const server of [ownServer, pointsServer, mallServer]) server.use(fromPhones);

/** Refuses a call with a message that the app shows. The mall's pages can read further fields from `data`. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status: 400 | 401 | 403 | 404 | 409 | 413 | 429 = 400,
    readonly data: object | null = null,
  ) {
    super(message);
  }
}

/** Drops fields like `"toString": 1`: they would keep a record from being converted to a text or a number. */
const dropConversions = (key: string, value: unknown) =>
  /^(toString|valueOf)$/.test(key) ? undefined : value;

/** Parses a text as JSON; undefined if it isn't valid. */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text, dropConversions);
  } catch {
    return undefined;
  }
}

/** All parameters of a request: from its path, its query and its body. */
async function readParameters(c: Context) {
  const json = c.req.header('content-type')?.includes('json');
  const read = json ? c.req.text().then(readJson) : c.req.parseBody();
  // A body that is cut off, or isn't of the type that it declares, counts as empty.
  const body: unknown = c.req.method === 'GET' ? {} : await read.catch(() => undefined);
  return Array.isArray(body) ? body : { ...Object(body), ...c.req.query(), ...c.req.param() };
}

const originOf = (c: Context) => new URL(c.req.url).origin;

type Parameters = Awaited<ReturnType<typeof readParameters>>;
/**
 * Answers a request. `asked` are its parameters, `root` is the server's address as the client knows it, and `sharer`
 * the id of the user whose shared link has led the client to the mall.
 */
type Handler = (asked: Parameters, token: string | undefined, root: string, sharer?: string) => unknown;

const MB = 1024 * 1024;
/**
 * The largest body of a request. `file`: for calls that send a file, unless the call sets its own limit (`megabytes`).
 * `text`: for all other calls.
 */
const maxBytes = { file: 12 * MB, text: MB / 4 };
const tooLarge = () => {
  throw new Refusal('内容过大，无法提交', 413);
};
const limitBody = (maxSize: number) => bodyLimit({ maxSize, onError: tooLarge });
/** The limit for posted forms that belong to no declared call. */
export const limitFormBody = limitBody(maxBytes.text);

/** Makes a server run `handle` for a call, and wrap the result in that server's envelope. */
function register(
  { server, path, method = 'POST', sends, megabytes, bare, worded, merchant }: Call<never, unknown>,
  handle: Handler,
) {
  // The form around the file takes up to one more megabyte.
  const maxFileBytes = megabytes ? (megabytes + 1) * MB : maxBytes.file;
  const checkSize = limitBody(sends === 'file' ? maxFileBytes : maxBytes.text);
  if (server === 'mall') {
    const known = operations.get(path) ?? {};
    // A second handler would silently replace the first.
    if (known[method]) throw new Error(`Two files answer ${path}`);
    return void operations.set(path, {
      ...known,
      [method]: { handle, checkSize, worded, merchant },
    });
  }
  const app = server === 'own' ? ownServer : pointsServer;
  // Some calls have parameters in their `path`, behind the "?".
  app.on(method, path.split('?')[0]!, checkSize, async (c) => {
    const result = await handle(await readParameters(c), c.req.header('token'), originOf(c));
    if (bare) return typeof result === 'string' ? c.text(result) : c.json(result ?? null);
    return c.json(
      worded
        ? { code: 200, message: result, data: null }
        : { code: 200, message: '成功', data: result ?? null },
    );
  });
}

// In the envelope of these servers, `status` 500 is a refusal, and `code` 503 a failure of the server.
for (const server of [ownServer, pointsServer])
  server.onError((error, c) => {
    if (error instanceof Refusal) return c.json({ status: 500, message: error.message }, error.status);
    console.error(error);
    return c.json({ code: 503, message: '服务器开小差了，请稍后重试' }, 503);
  });

interface Operation extends Pick<Call, 'worded' | 'merchant'> {
  handle: Handler;
  checkSize: ReturnType<typeof limitBody>;
}
/**
 * The mall's operations by their routes. Some routes read by GET and change by POST. An operation that is declared for
 * POST never runs by GET: otherwise any link could start it.
 */
export const operations = new Map<string, { [method in NonNullable<Call['method']>]?: Operation }>();
const operationOf = (c: Context) => {
  const { GET, POST } = operations.get(c.req.query('r') ?? '') ?? {};
  return c.req.method === 'POST' ? (POST ?? GET) : GET;
};

let followSharedLink: (user: AccountRow, sharer: string) => void = () => {};
/** Registers a function that runs before each call of a logged-in user whom a shared link has led to the mall. */
export const onSharedLink = (follow: typeof followSharedLink) => void (followSharedLink = follow);

mallServer.all(
  '/web/index.php',
  (c, next) => operationOf(c)?.checkSize(c, next) ?? next(),
  async (c) => {
    const operation = operationOf(c);
    if (!operation) return c.json({ code: 1, msg: '尚未开放', data: null });
    // Calls of a merchant's office send the token of the shop's own login in `Mch-Access-Token`. All other calls send
    // the user's token in both headers, and one of them is enough.
    const officeToken = c.req.header('Mch-Access-Token');
    const token = operation.merchant ? officeToken : c.req.header('X-Access-Token') || officeToken;
    const sharerHeader = c.req.header('X-User-Id');
    // The sharer's account may have been merged into another one since.
    const sharer = sharerHeader && remainingAccountId(sharerHeader);
    const user = sharer && userByToken(token);
    if (user) followSharedLink(user, sharer);
    const result = await operation.handle(await readParameters(c), token, originOf(c), sharer);
    const { worded } = operation;
    // In the mall's envelope, `code` 0 is a success. The result of a `worded` call is the message for the user, or has
    // the message in the field that `worded` names.
    if (worded === true) return c.json({ code: 0, msg: result, data: null });
    return c.json({ code: 0, msg: worded ? Object(result)[worded] : '', data: result ?? null });
  },
);

mallServer.onError((error, c) => {
  if (error instanceof Refusal) {
    const { status, message: msg, data } = error;
    // `code` is -1 if the login is missing or has expired, and 1 for all other refusals. The HTTP status tells the app
    // which of them a retry can't change.
    return c.json(
      { code: status === 401 ? -1 : 1, msg, data },
      status === 403 || status === 404 ? status : 200,
    );
  }
  console.error(error);
  return c.json({ code: 1, msg: '商城开小差了，请稍后重试', data: null }, 500);
});

// The results of calls with an idempotency key (`told`, as JSON), for the case that the same call is sent again.
table(
  'CREATE TABLE sent (key TEXT, account INTEGER REFERENCES accounts, told TEXT NOT NULL, PRIMARY KEY (key, account));',
);
const storedAnswer = (key: string, account: number | null) =>
  row<{ told: string }>('SELECT told FROM sent WHERE key = ? AND account IS ?', key, account);

/**
 * Runs `make` once for each idempotency key (the parameter `key`), and answers a resend with the stored result. `make`
 * can't be asynchronous, as its result is stored at once, in the same transaction. Except for a resend, `before` runs
 * first, outside the transaction: what it changes stays even if `make` fails.
 */
export function doOnce<Told>(
  account: number | null,
  asked: unknown,
  make: () => Told,
  before?: () => void,
): Told {
  // If the parameters are a list, its first entry has the key.
  const { key: sentKey } = Object(Array.isArray(asked) ? asked[0] : asked) as { key?: unknown };
  const key = sentKey === undefined ? '' : String(sentKey).slice(0, 100);
  if (!key || !storedAnswer(key, account)) before?.();
  if (!key) return make();
  return transaction(() => {
    const known = storedAnswer(key, account);
    if (known) return JSON.parse(known.told);
    const result = make();
    insert('sent', { key, account, told: JSON.stringify(result ?? null) });
    return result;
  });
}

// The rest of this file registers calls: `answerFor` makes functions such as `answer`. They call `serve`, which calls
// `register`. In the types, `Asked` are a call's parameters as the app sends them, `Read` the same after their
// validation, and `Told` is the answer.

/** The result of a handler: exactly what the call declares, or anything if the call declares no answer. */
export type Reply<Told> = [Told] extends [null] ? unknown : NoInfer<Told> | Promise<NoInfer<Told>>;

/**
 * The parameters that the schema of a call must have: all that the app has to send, without those in `Checked`, which
 * are validated elsewhere. `unknown` stands for none: if all parameters can be left out, or if the call sends a list.
 */
type RequiredParameters<Asked, Checked> = undefined extends Asked
  ? unknown
  : Asked extends readonly unknown[]
    ? unknown
    : { [K in keyof Asked as undefined extends Asked[K] ? never : K extends Checked ? never : K]: unknown };

/**
 * The schema for the parameters of a call. It must have all required parameters, declare optional ones by `maybe(…)`,
 * and have no parameter that the call doesn't declare.
 */
export type Shape<Asked, Read, Checked = never> = v.GenericSchema<
  RequiredParameters<NoInfer<Asked>, Checked>,
  Read
> & {
  entries?: {
    [K in keyof Read]: K extends keyof NonNullable<Asked>
      ? undefined extends Asked | NonNullable<Asked>[K]
        ? { type: 'optional' }
        : unknown
      : never;
  };
};

const noParameters = v.object({});

/** What a handler knows about a request, besides its parameters. */
export interface RequestContext<User> {
  user: User;
  token: string;
  /** The server's address as the client knows it. */
  root: string;
  /** The id of the user whose shared link has led here; 0 without one. */
  sharer: number;
}

/** Finds the user by the token, or refuses the request. */
type Authenticate<User> = (token: string | undefined, parameters: unknown) => User;

/** Validates the parameters. If one is missing, the app has a bug: the console tells its developers which one. */
function validate<Read>(
  { path }: Call<never, unknown>,
  shape: v.GenericSchema<unknown, Read>,
  parameters: unknown,
) {
  const { success, output, issues } = v.safeParse(shape, parameters, { abortEarly: true });
  if (success) return output;
  const [issue] = issues;
  const invalidField = issue.path?.at(-1);
  const isMissing = invalidField && !(String(invalidField.key) in Object(invalidField.input));
  if (isMissing) console.warn(`${path} was asked without "${v.getDotPath(issue)}"`);
  throw new Refusal(issue.message);
}

/**
 * Registers a call: finds the user, validates the parameters, and then runs the handler. `checkedShape` is the schema
 * of the parameters that `authenticate` reads.
 */
function serve<User>(
  authenticate: Authenticate<User>,
  checkedShape: v.GenericSchema,
  call: Call<never, unknown>,
  [shape, handle]: [
    v.GenericSchema<unknown, unknown>,
    (request: RequestContext<User> & { asked: never }) => unknown,
  ],
) {
  register(call, (parameters, token = '', root, sharer) => {
    const user = authenticate(token, parameters);
    validate(call, checkedShape, parameters);
    const asked = validate(call, shape, parameters) as never;
    const run = () => handle({ asked, user, token, root, sharer: Number(sharer) || 0 });
    return call.once ? doOnce((user as AccountRow | undefined)?.id ?? null, parameters, run) : run();
  });
}

/** Makes the compiler refuse a handler without a shape if the call has required parameters: nothing fits `never`. */
export type ShapeIfNeeded<Asked, Checked = never> = [keyof RequiredParameters<Asked, Checked>] extends [never]
  ? []
  : [shape: never];

/** Registers the handler of a call. `shape` validates the parameters, if the call has any. */
interface Answer<User, Checked> {
  <Asked, Told>(
    call: Call<Asked, Told>,
    handle: (request: RequestContext<User>) => Reply<Told>,
    ...needsShape: ShapeIfNeeded<Asked, Checked>
  ): void;
  <Asked, Told, Read>(
    call: Call<Asked, Told>,
    shape: Shape<Asked, Read, Checked>,
    handle: (request: RequestContext<User> & { asked: Read }) => Reply<Told>,
  ): void;
}

/**
 * Makes an `answer` function for certain users, such as merchants: `authenticate` finds the user by the token, or
 * refuses. `checked` names the parameters that `authenticate` reads itself: all calls of this kind must have them.
 */
export function answerFor<User, Checked extends string = never>(
  authenticate: Authenticate<User>,
  ...checked: Checked[]
): Answer<User, Checked> {
  const checkedShape = v.object(Object.fromEntries(checked.map((name) => [name, v.unknown()])));
  return (call: Call<never, unknown>, ...args: unknown[]) => {
    const hasShape = args.length > 1;
    const shapeAndHandler = hasShape ? args : [noParameters, ...args];
    serve(authenticate, checkedShape, call, shapeAndHandler as never);
  };
}

/** The refusal for a token without a valid login; its message tells an expired login from an ended or missing one. */
export const notLoggedIn = (token = '') =>
  new Refusal(token && isExpired(token) ? '登录已过期' : '请先登录', 401);

/** Answers a call that requires a login. Only the token identifies the user, never a parameter. */
export const answer = answerFor((token): AccountRow => {
  const user = userByToken(token);
  if (!user) throw notLoggedIn(token);
  return user;
});

/** Answers a call that visitors can make, too; for them `user` is undefined. */
export const answerAll = answerFor(userByToken);

// Tells whether a form with this idempotency key has arrived. Finds it for any account, as the user may have logged in
// with another one since; only the sender knows the key.
answerAll(checkSubmission, v.object({ key: v.string() }), ({ asked }) =>
  Boolean(row('SELECT 1 FROM sent WHERE key = ?', asked.key)),
);

/** An object with null for each required field of a shape. The schemas in `shapes.ts` read null as empty. */
export const emptyOf = ({ entries }: { entries: v.ObjectEntries }): Record<string, null> =>
  Object.fromEntries(
    Object.entries(entries).flatMap(([name, { type }]) => (type === 'optional' ? [] : [[name, null]])),
  );

/**
 * Answers GET and POST at a path that only the local servers have: a stand-in for another company's service, or a help
 * to try the app. A `bare` answer has no envelope. Fields that may be empty may also be left out, which shortens
 * addresses typed by hand.
 */
export function local<Read>(
  path: string,
  shape: v.GenericSchema<unknown, Read> & { entries: v.ObjectEntries },
  handle: (asked: Read) => unknown,
  { bare = false } = {},
) {
  const filled = v.pipe(
    v.unknown(),
    v.transform((parameters) => ({ ...emptyOf(shape), ...Object(parameters) })),
    shape,
  );
  for (const method of ['GET', 'POST'] as const)
    answerAll<unknown, unknown, Read>({ server: 'own', path, method, bare }, filled as never, ({ asked }) =>
      handle(asked),
    );
}
