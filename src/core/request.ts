import { trigger } from './events';
import { baseUrl, oneUrl, settings } from './settings';
import { sendOnce } from './once';
import { getStorageSync, lastPerson } from './storage';
import { atPort, type Call } from '@/resources/base/call';
import { sentBefore } from '@/resources/base/sent';

/** Whether a server's words mean that only somebody who is logged in may ask. */
export const asksForLogin = (words: string) => /登录已过期|请先登录|未登录/.test(words);

/** Why something ends for whoever declines to log in: the prompt has said it. */
export const LOGIN_FIRST = '请先登录';

/** The server says no, in words for the person. */
export class Refused extends Error {
  readonly needsLogin = asksForLogin(this.message);
  constructor(
    words: string,
    /** What the answer says besides, by which a screen may tell one no from another. */
    readonly data: Record<string, unknown> = {},
    /** Asking again brings the same no: it isn't there, or isn't theirs to see. */
    readonly forGood = false,
  ) {
    super(words);
  }
}

/** The office of a shop has a login of its own, which isn't taken any more. */
class OfficeClosed extends Refused {
  constructor() {
    super('店铺登录已失效，请重新登录', { office: 'closed' }, true);
  }
}

/** Whoever sends a form anew hears that the earlier one, whose answer got lost, has come through. */
export class SentBefore extends Refused {
  constructor() {
    super('上一次的提交已经成功；这一次还没有提交，需要时请再点一次');
  }
}

/** No answer came, or one that no server of ours wrote. The person has been told. */
export class Unreachable extends Error {
  readonly code = 400;
}

/** A network that swallows requests is down as well. */
const PATIENCE_MS = 60_000;

let formIds: string[] = [];
/** Ids of tapped forms travel with the next request. */
export const pushFormId = (id: string) => void formIds.push(id);
function popAll() {
  const all = formIds;
  formIds = [];
  return all;
}

let tellFailure: (failure: Unreachable) => void = () => {};
/** Start-up says here how a person is told that the network is down: networkError.ts. */
export const onTransportFailure = (tell: typeof tellFailure) => void (tellFailure = tell);

/** Tells the person that the network failed, and gives the error to end with. */
export function reportFailure(error: unknown, quiet = false) {
  const failure = new Unreachable(error instanceof Error ? error.message : String(error), { cause: error });
  if (!quiet) tellFailure(failure);
  return failure;
}

/** The home tab stands before this comes, but no answer is read without it. */
const reader = import('./told');
let unread: unknown;
reader.catch((error) => (unread = error));

/** How the mall comes to know who is logged in: session/mallToken.ts, which says so at the start. */
interface MallLogin {
  /** Its token is on the way. */
  arrival: () => Promise<unknown> | undefined;
  /** Whether there is another token by now than the one that was refused; `again`: the second one, too. */
  renew: (refused: string, again: boolean) => Promise<boolean>;
}
let mallLogin: MallLogin = { arrival: () => undefined, renew: async () => false };
export const onMallLogin = (how: MallLogin) => void (mallLogin = how);

type Values = Record<string, unknown>;

/** Where a call goes; the values that its path takes are gone from the rest, unless they are marked to stay. */
function addressOf({ server, path }: Call<never, unknown>, values: Values) {
  const rest = { ...values };
  const filled = path.replace(/:([a-z]\w*)(\+?)/gi, (_, name: string, stays: string) => {
    if (!stays) delete rest[name];
    return encodeURIComponent(String(values[name] ?? ''));
  });
  const root = server === 'points' ? atPort(baseUrl, settings.pointsPort) : baseUrl;
  // A key is one value, whatever it has been put together from: it brings no others.
  const route = encodeURIComponent(filled).replaceAll('%2F', '/');
  return { url: new URL(server === 'mall' ? `${oneUrl}&r=${route}` : root + filled), rest };
}

/** Each server gets the token that it has given out itself: the mall's stands in "accessToken" once it has one. */
export const ownToken = (): string => getStorageSync('ownToken') || getStorageSync('accessToken') || '';

function headersFor({ server, sends, merchant: forMerchants }: Call<never, unknown>) {
  const headers: Record<string, string> = {
    'X-App-Platform': 'wxapp',
    'X-Form-Id-List': JSON.stringify(popAll()),
    'X-App-Version': '4.5.14',
    'X-Requested-With': 'XMLHttpRequest',
  };
  if (sends !== 'file')
    headers['content-type'] = sends === 'json' ? 'application/json' : 'application/x-www-form-urlencoded';
  if (server !== 'mall') return { ...headers, token: ownToken() };

  const token: string = getStorageSync('accessToken') || '';
  const referrer = getStorageSync('tempParentId');
  const merchant = getStorageSync('MCH2019');
  return {
    ...headers,
    ...(token && { 'X-Access-Token': token }),
    ...(referrer && { 'X-User-Id': String(referrer) }),
    type: '1',
    'Mch-Access-Token': forMerchants && merchant ? merchant.token : token,
  };
}

function formBody(values: Values) {
  const form = new URLSearchParams();
  for (const [key, value] of Object.entries(values))
    if (value !== undefined)
      form.set(
        key,
        value !== null && typeof value === 'object' ? JSON.stringify(value) : String(value ?? ''),
      );
  return form;
}

function fileBody(file: Blob, field = 'file', beside: Values = {}) {
  const body = new FormData();
  formBody(beside).forEach((value, key) => body.set(key, value));
  const name = `photo.${file.type.split('/')[1] ?? 'jpeg'}`;
  body.set(field, file, name);
  // The mall asks for it.
  body.set('file_name', name);
  return body;
}

async function send(call: Call<never, unknown>, asked: Values) {
  // Nobody could read the answer.
  if (unread) throw unread;
  const method = call.method ?? 'POST';
  const headers = headersFor(call);
  const { url, rest } = addressOf(call, asked);
  let body: BodyInit | undefined;
  let patience = PATIENCE_MS;
  if (method === 'GET' || call.sends === 'query')
    formBody(rest).forEach((value, key) => url.searchParams.set(key, value));
  else if (call.sends === 'file') {
    // The phone has given out an address for it.
    const { file: picked, ...beside } = rest;
    const file = await (await fetch(String(picked))).blob();
    body = fileBody(file, call.field, beside);
    // A video takes its time on a slow line.
    patience += file.size / 100;
  } else if (call.sends === 'form') body = formBody(rest);
  else body = JSON.stringify(Array.isArray(asked) ? asked : rest);
  const signal = AbortSignal.timeout?.(patience);
  const response = await fetch(url, { method, headers, body, signal, keepalive: call.lasting });
  return { status: response.status, answer: await readAnswer(response), headers };
}

/** What is null isn't there; only in a list it keeps its place. */
function withoutNull(this: unknown, _: string, value: unknown) {
  return value === null && !Array.isArray(this) ? undefined : value;
}

async function readAnswer(response: Response) {
  const text = await response.text();
  try {
    return text ? JSON.parse(text, withoutNull) : undefined;
  } catch {
    // A gateway's own page, not an answer of the server behind it.
    if (response.status >= 502 && response.status <= 504) throw new Error(`HTTP ${response.status}`);
    return text;
  }
}

/** What an answer that says no tells the person. */
export function wordsOf(answer: unknown): string {
  const { message, msg } = Object(answer);
  return message || msg || '操作失败，请稍后重试';
}

/** What people read where the thing that they asked for isn't in the answer. */
function goneText({ gone }: Call<never, unknown>, told: unknown) {
  const [field, words] = typeof gone === 'object' ? Object.entries(gone)[0]! : ['', gone];
  const thing: unknown = field ? Object(told)[field] : told;
  return Object.keys(Object(thing)).length ? undefined : words;
}

/** The answer inside its envelope; a no ends the caller. Yes is 200 at the own server and 0 at the mall. */
function judge(
  { server, bare, accepts, worded, login }: Call<never, unknown>,
  status: number,
  answer: unknown,
) {
  const { code, message, msg, data } = Object(answer);
  const said = wordsOf(answer);
  // Where somebody logs in, it's the password that is wrong.
  const isUnknown = !login && [status, Number(code)].includes(401);
  const words = isUnknown && !asksForLogin(said) ? LOGIN_FIRST : said;
  const refused = () => new Refused(words, Object(data), status === 403 || status === 404);
  if (status >= 400) throw refused();
  // A no has its envelope all the same.
  if (bare && !(Number(code) >= 400)) return answer;
  if (String(code) !== (server === 'mall' ? '0' : '200') && !accepts?.(answer)) throw refused();
  if (typeof worded === 'string') return { ...data, [worded]: message || msg || '' };
  return worded ? message || msg || '操作成功' : data;
}

interface How {
  /** Nobody is told when the network fails: the screen does without the answer. */
  quiet?: boolean;
}
type Question<Asked> = undefined extends Asked ? [asked?: Asked, how?: How] : [asked: Asked, how?: How];

/**
 * Asks a server, and answers what it tells. A no ends the caller with the server's words, a network that is
 * down with a failure that the person has been told of.
 */
export function ask<Asked, Told>(call: Call<Asked, Told>, ...[asked, how]: Question<Asked>): Promise<Told> {
  const values = (asked ?? {}) as Values;
  // Who brings a key knows by themselves what has been sent.
  return call.once && !('key' in values) ? askOnce(call, values) : askNow(call, values, how);
}

/**
 * Whether what was sent with this key has arrived, after its answer was lost. A server that doesn't know the question
 * refuses it: then nobody can say, and it counts as not arrived. Who has to log in first asks again after that.
 */
export const hasArrived = (key: string) =>
  ask(sentBefore, { key }).catch((error: unknown) => {
    if (error instanceof Refused && !error.needsLogin) return false;
    throw error;
  });

/** Sends a form that makes a record, so that it makes one. */
const askOnce = <Told>(call: Call<never, Told>, values: Values) =>
  sendOnce(call.path, values, {
    // A list has room for the key in its first entry.
    send: (key) => {
      const keyed = Array.isArray(values) ? [{ ...values[0], key }, ...values.slice(1)] : { ...values, key };
      return askNow(call, keyed as Values);
    },
    hasArrived,
    tellOfEarlier: () => {
      throw new SentBefore();
    },
    // Who has to log in first sends it again.
    isLost: (error) => error instanceof Unreachable || needsLogin(error),
  });

async function askNow<Told>(
  call: Call<never, Told>,
  asked: Values,
  how: How = {},
  again = false,
): Promise<Told> {
  const failed = (error: unknown) => {
    throw reportFailure(error, how.quiet);
  };
  // Nothing is sent in the name of somebody else, who has logged in while it waited.
  const by = lastPerson();
  const arrival = call.server === 'mall' && !call.login && mallLogin.arrival();
  if (arrival) await arrival;
  if (by !== lastPerson()) throw new Refused(LOGIN_FIRST);
  const sent = await send(call, asked).catch(failed);
  try {
    const told = judge(call, sent.status, sent.answer);
    const gone = goneText(call, told);
    if (gone) throw new Refused(gone, {}, true);
    return (await reader.catch(failed)).asTyped(call, told) as Told;
  } catch (error) {
    const { token, 'X-Access-Token': mallToken, 'Mch-Access-Token': officeToken = '' } = sent.headers;
    const asksForShop = needsLogin(error) && officeToken !== (mallToken ?? '');
    const refusal = asksForShop && !call.login ? new OfficeClosed() : error;
    const { data, message: words } = refusal as Refused;
    if (data?.office === 'closed') trigger('officeClosed', { token: officeToken, words });
    if (!needsLogin(refusal) || call.login) throw refusal;
    // The own server takes this login no more.
    if (token) trigger('loginEnded', token);
    if (mallToken && by === lastPerson() && (await mallLogin.renew(mallToken, again).catch(failed)))
      return askNow(call, asked, how, true);
    throw refusal;
  }
}

/** A browser's own words for a file, or a piece of the app, that didn't come through. */
const unfetched = /fetch|load failed|dynamically imported|importing a module|preload css/i;
export const isNetworkError = (error: unknown) => error instanceof Error && unfetched.test(error.message);

/** The text that tells a person why something was refused; empty where the network is to blame. */
export function refusalText(error: unknown): string {
  if (typeof error === 'string') return error;
  if (error instanceof Unreachable) return '';
  if (error instanceof Error) return isNetworkError(error) ? '' : error.message;
  const { errMsg } = Object(error) as { errMsg?: string };
  return errMsg ?? '操作失败，请稍后重试';
}

export const needsLogin = (error: unknown) => error instanceof Refused && error.needsLogin;
