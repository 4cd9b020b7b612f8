import { trigger } from './events';
import { baseUrl, oneUrl, settings } from './settings';
import { sendOnce } from './idempotency';
import { getStorageSync, lastUserId } from './storage';
import { normalizeAnswer, loadAnswerTypes } from './normalizeAnswer';
import { atPort, type Call } from '@/resources/base/call';
import { checkSubmission } from '@/resources/base/sent';

/** Whether a server's message says that the call needs a login. */
export const saysLoginRequired = (words: string) => /登录已过期|请先登录|未登录/.test(words);

/** "Log in first": also ends actions whose user declines to. It isn't shown, as the login prompt has said it. */
export const LOGIN_FIRST = '请先登录';

/** The server refuses a request, with a message for the user. */
export class Refused extends Error {
  readonly needsLogin = saysLoginRequired(this.message);
  constructor(
    words: string,
    /** Further fields of the answer, by which a screen can tell refusals apart. */
    readonly data: Record<string, unknown> = {},
    /** A retry would be refused as well: the record doesn't exist, or the user may not see it. */
    readonly forGood = false,
  ) {
    super(words);
  }
}

/** The separate login of a shop's office has expired. */
class OfficeClosed extends Refused {
  constructor() {
    super('店铺登录已失效，请重新登录', { office: 'closed' }, true);
  }
}

/**
 * Ends the second try to send a form: the first one has succeeded, only its answer was lost. If another page had sent
 * that one (`own` is false), this page's form is still unsent.
 */
export class AlreadySubmitted extends Refused {
  constructor(readonly own = false) {
    super('上次已提交成功。还要提交，请再点一次');
  }
}

/** No answer came, or one that our servers didn't write, such as a gateway's error page. The user has been told. */
export class Unreachable extends Error {
  readonly code = 400;
  constructor(
    words?: string,
    options?: ErrorOptions,
    readonly mayBeProcessed = false,
  ) {
    super(words, options);
  }
}

/** The server is overloaded or has crashed. Its message is shown in place of the dialog about the network. */
export class ServerBusy extends Unreachable {}

/** After this time without an answer the network counts as down. */
const REQUEST_TIMEOUT_MS = 60_000;

/** Whether the server may have processed the request although no answer came. */
export const mayBeProcessed = (error: unknown) => error instanceof Unreachable && error.mayBeProcessed;

/**
 * Whether a failed form has certainly created no record. For a resend (`again`) only a refusal proves that, as the
 * first request may have arrived; status 429 refuses the resend alone.
 */
export const isSurelyUnprocessed = (error: unknown, again: boolean) =>
  again ? isRefusal(error) && error.data.status !== 429 : !mayBeProcessed(error);

let formIds: string[] = [];
/** Ids of submitted forms, which the mall wants in a header of the next request. */
export const pushFormId = (id: string) => void formIds.push(id);
function takeFormIds() {
  const all = formIds;
  formIds = [];
  return all;
}

let notifyFailure: (failure: Unreachable) => void = () => {};
/** Set at the start: networkError.ts shows the dialog about the network. */
export const onTransportFailure = (tell: typeof notifyFailure) => void (notifyFailure = tell);

/** Tells the user that the network has failed, unless `quiet`, and answers the error to throw. */
export function reportNetworkFailure(error: unknown, quiet = false, mayBeProcessed = false) {
  const words = error instanceof Error ? error.message : String(error);
  const failure = new Unreachable(words, { cause: error }, mayBeProcessed);
  if (!quiet) notifyFailure(failure);
  return failure;
}

let confirmResend: () => Promise<unknown> = async () => {};
/** Set at the start: networkError.ts asks the user whether to resend something that may have arrived. */
export const onUncertainResend = (askPerson: typeof confirmResend) => void (confirmResend = askPerson);

/** Exchanges the own server's login for one of the mall. Set at the start by session/mallToken.ts. */
interface MallLogin {
  /** Pending while the first token is being fetched. */
  arrival: () => Promise<unknown> | undefined;
  /** Fetches a new token and answers whether there is one; `again`: the renewed token was refused as well. */
  renew: (refused: string, again: boolean) => Promise<boolean>;
}
let mallLogin: MallLogin = { arrival: () => undefined, renew: async () => false };
export const onMallLogin = (how: MallLogin) => void (mallLogin = how);

type Values = Record<string, unknown>;

/**
 * The URL of a call, and the values that its path doesn't use. A value whose name has a "+" in the path is also sent as
 * a parameter.
 */
function addressOf({ server, path }: Call<never, unknown>, values: Values) {
  const rest = { ...values };
  const filled = path.replace(/:([a-z]\w*)(\+?)/gi, (_, name: string, stays: string) => {
    if (!stays) delete rest[name];
    return encodeURIComponent(String(values[name] ?? ''));
  });
  const root = server === 'points' ? atPort(baseUrl, settings.pointsPort) : baseUrl;
  // An encoded route can't smuggle further parameters into the address.
  const route = encodeURIComponent(filled).replaceAll('%2F', '/');
  return { url: new URL(server === 'mall' ? `${oneUrl}&r=${route}` : root + filled), rest };
}

/** The own server's token. "accessToken" holds the mall's as soon as the mall has given one. */
export const ownToken = (): string => getStorageSync('ownToken') || getStorageSync('accessToken') || '';

function headersFor({ server, sends, merchant: forMerchants }: Call<never, unknown>) {
  const headers: Record<string, string> = {
    'X-App-Platform': 'wxapp',
    'X-Form-Id-List': JSON.stringify(takeFormIds()),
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

/**
 * A parameter's name as servers may parse it: to some " r", "r[]" and "r" are the same, as are "_mall.id" and
 * "_mall_id".
 */
export const parsedParamName = (name: string) =>
  name.replace(/^\s+|\0.*|\[.*\].*/gs, '').replace(/[ .[]/g, '_');

/**
 * Values may come from a page's address, which anybody can write: they must not override the parameters of the call.
 */
function dropReservedParams({ searchParams }: URL, said: URLSearchParams) {
  for (const name of [...said.keys()]) if (searchParams.has(parsedParamName(name))) said.delete(name);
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

/** File extensions that differ from the MIME subtype. */
const endings: Record<string, string> = { mpeg: 'mp3', quicktime: 'mov' };

function fileBody(file: Blob, field = 'file', beside: Values = {}) {
  const body = new FormData();
  formBody(beside).forEach((value, key) => body.set(key, value));
  const [, kind = 'jpeg'] = file.type.split('/');
  const name = `photo.${endings[kind] ?? kind}`;
  body.set(field, file, name);
  // The mall requires it.
  body.set('file_name', name);
  return body;
}

async function prepare(call: Call<never, unknown>, asked: Values, { token }: RequestOptions) {
  // Loads the answer's types beside the request; `askNow` waits for them. If that is known to fail, nothing is sent.
  const reader = loadAnswerTypes(call);
  const method = call.method ?? 'POST';
  const headers = headersFor(call);
  if (token) headers.token = token;
  const { url, rest } = addressOf(call, asked);
  let body: BodyInit | undefined;
  let timeout = REQUEST_TIMEOUT_MS;
  if (method === 'GET' || call.sends === 'query')
    dropReservedParams(url, formBody(rest)).forEach((value, key) => url.searchParams.set(key, value));
  else if (call.sends === 'file') {
    // The phone names picked files by a blob address.
    const { file: picked, ...beside } = rest;
    const file = await (await fetch(String(picked))).blob();
    body = fileBody(file, call.field, beside);
    // 10 s for each megabyte: videos are slow to upload.
    timeout += Math.round(file.size / 100);
  } else if (call.sends === 'form') body = dropReservedParams(url, formBody(rest));
  else body = JSON.stringify(Array.isArray(asked) ? asked : rest);
  return { reader, url, timeout, request: { method, headers, body, keepalive: call.lasting } };
}

/** Whether a call changes data on the server. */
const mayChangeData = ({ method, once, changes = once || method !== 'GET' }: Call<never, unknown>) => changes;

async function send(
  call: Call<never, unknown>,
  { url, timeout, request }: Awaited<ReturnType<typeof prepare>>,
) {
  const response = await fetch(url, { ...request, signal: AbortSignal.timeout?.(timeout) });
  return { status: response.status, answer: await readAnswer(call, response) };
}

/** Drops fields that are null; entries of lists keep their place. */
function withoutNull(this: unknown, _: string, value: unknown) {
  return value === null && !Array.isArray(this) ? undefined : value;
}

/** Tells our servers' answers from the error pages of gateways and from answers that were cut off. */
function isFromOurServer(
  { bare, accepts }: Call<never, unknown>,
  { ok, status }: Response,
  text: string,
  answer: unknown,
) {
  if (status >= 502) return Object(answer).code !== undefined;
  // During a release, or in a network with its own login, an HTML page comes instead.
  if (status === 401 || status === 403) return !/^\s*</.test(text);
  if (!ok || accepts?.(answer)) return true;
  if (/^\s*<(!doctype|html)/i.test(text)) return false;
  // Calls with `accepts` may be answered in plain text.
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
  if (!isFromOurServer(call, response, text, answer)) throw new Error(`HTTP ${response.status}`);
  return answer;
}

/** The message of a refusal. */
export function refusalWords(answer: unknown, otherwise = '操作失败，请稍后重试'): string {
  const { message, msg } = Object(answer);
  return message || msg || otherwise;
}

/** The text to show if the answer lacks the record that was asked for. */
function missingText({ gone }: Call<never, unknown>, told: unknown) {
  const [field, words] = typeof gone === 'object' ? Object.entries(gone)[0]! : ['', gone];
  const thing: unknown = field ? Object(told)[field] : told;
  return Object.keys(Object(thing)).length ? undefined : words;
}

/** Messages for users are Chinese; those of a crash aren't. */
const HAS_WORDS = /\p{Script=Han}/u;

/**
 * Takes the answer out of its envelope, and throws if it is a refusal. Success is code 200 at the own server and 0 at
 * the mall. The own server may also refuse with status 429 or 500: then a Chinese message tells that from an overload.
 */
function unwrapAnswer(call: Call<never, unknown>, status: number, answer: unknown) {
  // See `Manner` in resources/base/call.ts for these options.
  const { server, bare, accepts, worded, login } = call;
  const { code, data } = Object(answer);
  const hasWords = HAS_WORDS.test(refusalWords(answer, ''));
  const isWordedRefusal = server !== 'mall' && status <= 500 && hasWords;
  if ((status === 429 || status >= 500) && !isWordedRefusal) {
    // Status 429 means that the request wasn't processed.
    const mayBeProcessed = status !== 429 && mayChangeData(call);
    throw new ServerBusy(hasWords ? refusalWords(answer) : '系统繁忙，请稍后重试', undefined, mayBeProcessed);
  }
  const said = refusalWords(answer);
  // In a login 401 means a wrong password.
  const isLoggedOut = !login && [status, Number(code)].includes(401);
  const words = isLoggedOut && !saysLoginRequired(said) ? LOGIN_FIRST : said;
  const isFinal = hasWords && (status === 403 || status === 404);
  const refused = () => new Refused(words, { ...data, status }, isFinal);
  if (status >= 400) throw refused();
  // Refusals have an envelope even where successful answers have none.
  if (bare && !(Number(code) >= 400)) return answer;
  if (String(code) !== (server === 'mall' ? '0' : '200') && !accepts?.(answer)) throw refused();
  if (typeof worded === 'string') return { ...data, [worded]: refusalWords(answer, '') };
  return worded ? refusalWords(answer, '操作成功') : data;
}

interface RequestOptions {
  /** Doesn't tell the user if the network fails. */
  quiet?: boolean;
  /** Token of a login that isn't complete yet, and so isn't stored. */
  token?: string;
}
type Question<Asked> = undefined extends Asked
  ? [asked?: Asked, how?: RequestOptions]
  : [asked: Asked, how?: RequestOptions];

/**
 * Sends a request and answers the server's data. A refusal throws `Refused` with the server's message, a failed network
 * `Unreachable` once the user has been told.
 */
export function ask<Asked, Told>(call: Call<Asked, Told>, ...[asked, how]: Question<Asked>): Promise<Told> {
  const values = (asked ?? {}) as Values;
  // Callers that pass a key handle resends themselves.
  return call.once && !('key' in values) ? askIdempotently(call, values) : askNow(call, values, how);
}

/** Whether the server responds at all: some allow the phone apps (CORS) to read only the calls that they know. */
const isServerReachable = (call: Call<never, unknown>) =>
  fetch(addressOf(call, {}).url, { mode: 'no-cors', signal: AbortSignal.timeout?.(REQUEST_TIMEOUT_MS) }).then(
    () => true,
    () => false,
  );

/**
 * Asks whether the request with this idempotency key was processed. Answers undefined if the server doesn't know this
 * question.
 */
export async function wasProcessed(key: string): Promise<boolean | undefined> {
  try {
    const told: unknown = await ask(checkSubmission, { key }, { quiet: true });
    return typeof told === 'boolean' ? told : undefined;
  } catch (error) {
    // Some servers crash on calls that they don't know.
    if (isRefusal(error) || error instanceof ServerBusy) return undefined;
    if (error instanceof Unreachable) {
      if (error.cause instanceof TypeError && (await isServerReachable(checkSubmission))) return undefined;
      notifyFailure(error);
    }
    throw error;
  }
}

/** Asks `wasProcessed` before a resend. If the server can't tell, the user decides whether to go on. */
export async function checkBeforeResend(key: string) {
  const user = lastUserId();
  const isProcessed = await wasProcessed(key);
  if (isProcessed === undefined) await confirmResend();
  // Another user who has logged in meanwhile must not send it.
  if (user !== lastUserId()) throw new Refused(LOGIN_FIRST);
  return isProcessed === true;
}

/** Sends a form that creates a record with an idempotency key. */
const askIdempotently = <Told>(call: Call<never, Told>, values: Values) =>
  sendOnce(call.about ? `${call.path} ${String(call.about(values as never))}` : call.path, values, {
    // In a list the first entry carries the key.
    send: (key) => {
      const keyed = Array.isArray(values) ? [{ ...values[0], key }, ...values.slice(1)] : { ...values, key };
      return askNow(call, keyed as Values);
    },
    wasProcessed: checkBeforeResend,
    reportEarlier: (own) => {
      throw new AlreadySubmitted(own);
    },
    isSurelyUnprocessed,
  });

async function askNow<Told>(
  call: Call<never, Told>,
  asked: Values,
  how: RequestOptions = {},
  /** The request is repeated with a renewed token of the mall. */
  isTokenRetry = false,
): Promise<Told> {
  const failed = (error: unknown, mayBeProcessed = false): never => {
    // The mall's login, for which this call has waited, met a busy server.
    if (error instanceof ServerBusy) throw new ServerBusy(error.message, { cause: error }, mayBeProcessed);
    throw error instanceof Refused ? error : reportNetworkFailure(error, how.quiet, mayBeProcessed);
  };
  // Another user may log in while this call waits for the mall's token: then it isn't sent.
  const user = lastUserId();
  const arrival = call.server === 'mall' && !call.login && mallLogin.arrival();
  if (arrival) await arrival;
  if (user !== lastUserId()) throw new Refused(LOGIN_FIRST);
  const ready = await prepare(call, asked, how).catch(failed);
  // Offline, the request has never left the phone.
  const isOffline = navigator.onLine === false;
  const sent = await send(call, ready).catch((error) =>
    failed(error, mayChangeData(call) && !(isOffline && error instanceof TypeError)),
  );
  try {
    const told = unwrapAnswer(call, sent.status, sent.answer);
    const gone = missingText(call, told);
    if (gone) throw new Refused(gone, {}, true);
    await ready.reader?.catch((error) => failed(error, mayChangeData(call)));
    return normalizeAnswer(call, told) as Told;
  } catch (error) {
    const {
      token,
      'X-Access-Token': mallToken,
      'Mch-Access-Token': officeToken = '',
    } = ready.request.headers;
    const isLoggedOut = needsLogin(error) && !call.login;
    // Offices send the shop's login as a second token.
    const isInOffice = isLoggedOut && officeToken !== (mallToken ?? '');
    // The own server's login has expired.
    if (isLoggedOut && token) trigger('loginEnded', token);
    // In an office the second refusal concerns the shop's login, which can't be renewed here.
    const canRenew = isLoggedOut && mallToken && user === lastUserId() && !(isInOffice && isTokenRetry);
    if (canRenew && (await mallLogin.renew(mallToken, isTokenRetry).catch(failed)))
      return askNow(call, asked, how, true);
    const refusal = isInOffice ? new OfficeClosed() : error;
    const { data, message: words } = refusal as Refused;
    if (data?.office === 'closed') trigger('officeClosed', { token: officeToken, words });
    throw refusal;
  }
}

/** Browsers' messages for a file, or a chunk of the app, that couldn't be fetched. */
const FETCH_ERROR = /fetch|load failed|dynamically imported|importing a module|preload css/i;
export const isNetworkError = (error: unknown) => error instanceof Error && FETCH_ERROR.test(error.message);

/** The message that tells the user why something failed; empty if the network did, which a dialog has said. */
export function refusalText(error: unknown): string {
  if (typeof error === 'string') return error;
  if (error instanceof Unreachable && !(error instanceof ServerBusy)) return '';
  if (error instanceof Error) return isNetworkError(error) ? '' : error.message;
  const { errMsg } = Object(error) as { errMsg?: string };
  return errMsg ?? '操作失败，请稍后重试';
}

export const needsLogin = (error: unknown) => error instanceof Refused && error.needsLogin;
/** Whether the server has refused the request itself, and not for want of a login. */
export const isRefusal = (error: unknown): error is Refused => error instanceof Refused && !error.needsLogin;
