import { trigger } from './events';
import { baseUrl, oneUrl, settings } from './settings';
import { sendOnce } from './once';
import { getStorageSync, lastPerson } from './storage';
import { asTyped, readerFor } from './told';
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

/**
 * Whoever sends a form anew hears that the earlier one, whose answer got lost, has come through. Where it wasn't this page's
 * `own`, this one is still to be sent.
 */
export class SentBefore extends Refused {
  constructor(readonly own = false) {
    super('上次已提交成功。还要提交，请再点一次');
  }
}

/** Nobody has said yes or no: no answer came, or one that no server of ours wrote. The person has been told. */
export class Unreachable extends Error {
  readonly code = 400;
  constructor(
    words?: string,
    options?: ErrorOptions,
    readonly mayBeDone = false,
  ) {
    super(words, options);
  }
}

/** The server has too much to do, or has broken down over it. People read its words, and no dialog tells of the network. */
export class Busy extends Unreachable {}

/** A network that swallows requests is down as well. */
const PATIENCE_MS = 60_000;

/** Only the answer got lost: what was asked for may be done all the same. */
export const mayBeDone = (error: unknown) => error instanceof Unreachable && error.mayBeDone;

/**
 * Whether nothing has become of a form that failed. Whoever has to log in first, or has no network, hasn't sent it; where it
 * went out `again`, the earlier one may still have arrived: a no to what comes too soon says nothing of that.
 */
export const cameToNothing = (error: unknown, again: boolean) =>
  again ? saysNo(error) && error.data.status !== 429 : !mayBeDone(error);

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
export function reportFailure(error: unknown, quiet = false, mayBeDone = false) {
  const words = error instanceof Error ? error.message : String(error);
  const failure = new Unreachable(words, { cause: error }, mayBeDone);
  if (!quiet) tellFailure(failure);
  return failure;
}

let askWhetherAgain: () => Promise<unknown> = async () => {};
/** Start-up says here how a person is asked whether something goes out again that may have arrived: networkError.ts. */
export const onUnsure = (askPerson: typeof askWhetherAgain) => void (askWhetherAgain = askPerson);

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

/** The name that a server may read in this one: to some " r", "r[]" and "r" are the same, as are "_mall.id" and "_mall_id". */
export const nameRead = (name: string) => name.replace(/^\s+|\0.*|\[.*\].*/gs, '').replace(/[ .[]/g, '_');

/** Pages hand on what their own address says, which anybody can write: it never takes the place of what makes the call. */
function keepCall({ searchParams }: URL, said: URLSearchParams) {
  for (const name of [...said.keys()]) if (searchParams.has(nameRead(name))) said.delete(name);
  return said;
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

/** How files end whose type has another name. */
const endings: Record<string, string> = { mpeg: 'mp3', quicktime: 'mov' };

function fileBody(file: Blob, field = 'file', beside: Values = {}) {
  const body = new FormData();
  formBody(beside).forEach((value, key) => body.set(key, value));
  const [, kind = 'jpeg'] = file.type.split('/');
  const name = `photo.${endings[kind] ?? kind}`;
  body.set(field, file, name);
  // The mall asks for it.
  body.set('file_name', name);
  return body;
}

async function prepare(call: Call<never, unknown>, asked: Values, { token }: How) {
  // Nothing is sent whose answer nobody could read.
  const reader = readerFor(call);
  const method = call.method ?? 'POST';
  const headers = headersFor(call);
  if (token) headers.token = token;
  const { url, rest } = addressOf(call, asked);
  let body: BodyInit | undefined;
  let patience = PATIENCE_MS;
  if (method === 'GET' || call.sends === 'query')
    keepCall(url, formBody(rest)).forEach((value, key) => url.searchParams.set(key, value));
  else if (call.sends === 'file') {
    // The phone has given out an address for it.
    const { file: picked, ...beside } = rest;
    const file = await (await fetch(String(picked))).blob();
    body = fileBody(file, call.field, beside);
    // A video takes its time on a slow line.
    patience += Math.round(file.size / 100);
  } else if (call.sends === 'form') body = keepCall(url, formBody(rest));
  else body = JSON.stringify(Array.isArray(asked) ? asked : rest);
  return { reader, url, patience, request: { method, headers, body, keepalive: call.lasting } };
}

/** Whether something may have come of a call whose answer got lost. */
const changes = ({ method, once, changes = once || method !== 'GET' }: Call<never, unknown>) => changes;

async function send(
  call: Call<never, unknown>,
  { url, patience, request }: Awaited<ReturnType<typeof prepare>>,
) {
  const response = await fetch(url, { ...request, signal: AbortSignal.timeout?.(patience) });
  return { status: response.status, answer: await readAnswer(call, response) };
}

/** What is null isn't there; only in a list it keeps its place. */
function withoutNull(this: unknown, _: string, value: unknown) {
  return value === null && !Array.isArray(this) ? undefined : value;
}

/** Whether it is a server's yes or no, and neither a gateway's own words nor what is left of an answer. */
function isWhole(
  { bare, accepts }: Call<never, unknown>,
  { ok, status }: Response,
  text: string,
  answer: unknown,
) {
  if (status >= 502) return Object(answer).code !== undefined;
  // Where a release goes out, or a network has a login of its own, a page stands in the way.
  if (status === 401 || status === 403) return !/^\s*</.test(text);
  if (!ok || accepts?.(answer)) return true;
  if (/^\s*<(!doctype|html)/i.test(text)) return false;
  // Where a yes has words of its own, so may a no.
  return bare || (answer !== undefined && (answer !== text || Boolean(accepts)));
}

async function readAnswer(call: Call<never, unknown>, response: Response) {
  const text = await response.text();
  let answer: unknown;
  try {
    answer = text ? JSON.parse(text, withoutNull) : undefined;
  } catch {
    answer = text;
  }
  if (!isWhole(call, response, text, answer)) throw new Error(`HTTP ${response.status}`);
  return answer;
}

/** What an answer that says no tells the person. */
export function wordsOf(answer: unknown, otherwise = '操作失败，请稍后重试'): string {
  const { message, msg } = Object(answer);
  return message || msg || otherwise;
}

/** What people read where the thing that they asked for isn't in the answer. */
function goneText({ gone }: Call<never, unknown>, told: unknown) {
  const [field, words] = typeof gone === 'object' ? Object.entries(gone)[0]! : ['', gone];
  const thing: unknown = field ? Object(told)[field] : told;
  return Object.keys(Object(thing)).length ? undefined : words;
}

/** Whether a server has words for people: what it breaks down over is said in another language, if at all. */
const HAS_WORDS = /\p{Script=Han}/u;

/**
 * The answer inside its envelope; a no ends the caller. Yes is 200 at the own server and 0 at the mall. The own server may
 * also say no with the statuses of one that is busy, but then in words.
 */
function judge(call: Call<never, unknown>, status: number, answer: unknown) {
  const { server, bare, accepts, worded, login } = call;
  const { code, data } = Object(answer);
  const hasWords = HAS_WORDS.test(wordsOf(answer, ''));
  const mayBeNo = server !== 'mall' && status <= 500 && hasWords;
  if ((status === 429 || status >= 500) && !mayBeNo) {
    // What came too soon hasn't been looked at.
    const mayBeDone = status !== 429 && changes(call);
    throw new Busy(hasWords ? wordsOf(answer) : '系统繁忙，请稍后重试', undefined, mayBeDone);
  }
  const said = wordsOf(answer);
  // Where somebody logs in, it's the password that is wrong.
  const isUnknown = !login && [status, Number(code)].includes(401);
  const words = isUnknown && !asksForLogin(said) ? LOGIN_FIRST : said;
  const isForGood = hasWords && (status === 403 || status === 404);
  const refused = () => new Refused(words, { ...data, status }, isForGood);
  if (status >= 400) throw refused();
  // A no has its envelope all the same.
  if (bare && !(Number(code) >= 400)) return answer;
  if (String(code) !== (server === 'mall' ? '0' : '200') && !accepts?.(answer)) throw refused();
  if (typeof worded === 'string') return { ...data, [worded]: wordsOf(answer, '') };
  return worded ? wordsOf(answer, '操作成功') : data;
}

interface How {
  /** Nobody is told when the network fails: the screen does without the answer. */
  quiet?: boolean;
  /** Of a login on the own server that isn't complete yet: nobody is known by it so far. */
  token?: string;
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

/** Many servers let the phone apps read their own calls alone: then anything that comes from there is an answer, too. */
const answersUnread = (call: Call<never, unknown>) =>
  fetch(addressOf(call, {}).url, { mode: 'no-cors', signal: AbortSignal.timeout?.(PATIENCE_MS) }).then(
    () => true,
    () => false,
  );

/**
 * Whether what was sent with this key has arrived, after its answer was lost. A server that doesn't know the question
 * can't say: undefined. Who has to log in first asks again after that.
 */
export async function hasArrived(key: string): Promise<boolean | undefined> {
  try {
    const told: unknown = await ask(sentBefore, { key }, { quiet: true });
    return typeof told === 'boolean' ? told : undefined;
  } catch (error) {
    // Some break down over calls that they don't know.
    if (saysNo(error) || error instanceof Busy) return undefined;
    if (error instanceof Unreachable) {
      if (error.cause instanceof TypeError && (await answersUnread(sentBefore))) return undefined;
      tellFailure(error);
    }
    throw error;
  }
}

/** The same before something is sent again: where no server can say, the person decides whether it is. */
export async function arrivedBefore(key: string) {
  const by = lastPerson();
  const arrived = await hasArrived(key);
  if (arrived === undefined) await askWhetherAgain();
  // What follows would be sent in the name of whoever has logged in meanwhile.
  if (by !== lastPerson()) throw new Refused(LOGIN_FIRST);
  return arrived === true;
}

/** Sends a form that makes a record, so that it makes one. */
const askOnce = <Told>(call: Call<never, Told>, values: Values) =>
  sendOnce(call.about ? `${call.path} ${String(call.about(values as never))}` : call.path, values, {
    // A list has room for the key in its first entry.
    send: (key) => {
      const keyed = Array.isArray(values) ? [{ ...values[0], key }, ...values.slice(1)] : { ...values, key };
      return askNow(call, keyed as Values);
    },
    arrivedBefore,
    tellOfEarlier: (own) => {
      throw new SentBefore(own);
    },
    cameToNothing,
  });

async function askNow<Told>(
  call: Call<never, Told>,
  asked: Values,
  how: How = {},
  again = false,
): Promise<Told> {
  const failed = (error: unknown, mayBeDone = false): never => {
    // Another call was busy, which this one has waited for.
    if (error instanceof Busy) throw new Busy(error.message, { cause: error }, mayBeDone);
    throw error instanceof Refused ? error : reportFailure(error, how.quiet, mayBeDone);
  };
  // Nothing is sent in the name of somebody else, who has logged in while it waited.
  const by = lastPerson();
  const arrival = call.server === 'mall' && !call.login && mallLogin.arrival();
  if (arrival) await arrival;
  if (by !== lastPerson()) throw new Refused(LOGIN_FIRST);
  const ready = await prepare(call, asked, how).catch(failed);
  // Without a network it never leaves the phone.
  const isOffline = navigator.onLine === false;
  const sent = await send(call, ready).catch((error) =>
    failed(error, changes(call) && !(isOffline && error instanceof TypeError)),
  );
  try {
    const told = judge(call, sent.status, sent.answer);
    const gone = goneText(call, told);
    if (gone) throw new Refused(gone, {}, true);
    await ready.reader?.catch((error) => failed(error, changes(call)));
    return asTyped(call, told) as Told;
  } catch (error) {
    const {
      token,
      'X-Access-Token': mallToken,
      'Mch-Access-Token': officeToken = '',
    } = ready.request.headers;
    const isUnknown = needsLogin(error) && !call.login;
    const isInOffice = isUnknown && officeToken !== (mallToken ?? '');
    // The own server takes this login no more.
    if (isUnknown && token) trigger('loginEnded', token);
    // In an office a second no is about the shop's login, and says nothing about the mall's.
    const canRenew = isUnknown && mallToken && by === lastPerson() && !(isInOffice && again);
    if (canRenew && (await mallLogin.renew(mallToken, again).catch(failed)))
      return askNow(call, asked, how, true);
    const refusal = isInOffice ? new OfficeClosed() : error;
    const { data, message: words } = refusal as Refused;
    if (data?.office === 'closed') trigger('officeClosed', { token: officeToken, words });
    throw refusal;
  }
}

/** A browser's own words for a file, or a piece of the app, that didn't come through. */
const unfetched = /fetch|load failed|dynamically imported|importing a module|preload css/i;
export const isNetworkError = (error: unknown) => error instanceof Error && unfetched.test(error.message);

/** The text that tells a person why something was refused; empty where the network is to blame. */
export function refusalText(error: unknown): string {
  if (typeof error === 'string') return error;
  if (error instanceof Unreachable && !(error instanceof Busy)) return '';
  if (error instanceof Error) return isNetworkError(error) ? '' : error.message;
  const { errMsg } = Object(error) as { errMsg?: string };
  return errMsg ?? '操作失败，请稍后重试';
}

export const needsLogin = (error: unknown) => error instanceof Refused && error.needsLogin;
/** A no to what was asked, which no login would change. */
export const saysNo = (error: unknown): error is Refused => error instanceof Refused && !error.needsLogin;
