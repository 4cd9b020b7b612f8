import { trigger } from './events';
import { baseUrl, oneUrl, settings } from './settings';
import { sendOnce } from './idempotency';
import { getStorageSync, lastUserId } from './storage';
import { normalizeAnswer, ensureAnswerType } from './normalizeAnswer';
import { atPort, type Call } from '@/resources/base/call';
import { checkSubmission } from '@/resources/base/sent';

/**
 * Requests to the servers: `ask` sends a call and returns the answer, or throws one of the errors below. The steps:
 *
 * 1. `askIdempotently` adds an idempotency key to a form that creates a record.
 * 2. `askNow` waits for the mall's token, and repeats the request if that token has expired.
 * 3. `prepare` makes the URL, the headers and the body, and `send` sends them.
 * 4. `readAnswer` refuses answers that don't come from our servers, such as a gateway's error page.
 * 5. `unwrapAnswer` returns the data in the answer, or throws the server's refusal.
 */

/** The values that a request sends, by name. */
type Values = Record<string, unknown>;

interface RequestOptions {
  /** If the network fails, the user isn't told. */
  quiet?: boolean;
  /** Token of a login that isn't complete yet, and so isn't stored. */
  token?: string;
}
/** The arguments of `ask` after the call; a call without required values needs none. */
type AskArguments<Asked> = undefined extends Asked
  ? [asked?: Asked, options?: RequestOptions]
  : [asked: Asked, options?: RequestOptions];

/**
 * Sends a request, and resolves with the server's data. If the server refuses, it throws `Refused` with the server's
 * message. If the network fails, it tells the user, and throws `Unreachable`.
 */
export function ask<Asked, Told>(
  call: Call<Asked, Told>,
  ...[asked, options]: AskArguments<Asked>
): Promise<Told> {
  const values = (asked ?? {}) as Values;
  // Callers that pass an idempotency key themselves also handle resends.
  return call.once && !('key' in values) ? askIdempotently(call, values) : askNow(call, values, options);
}

/** Whether a server's message says that the call needs a login. */
export const saysLoginRequired = (words: string) => /登录已过期|请先登录|未登录/.test(words);

/**
 * "Log in first": the message of an error that ends an action for want of a login. No toast shows it, as the login
 * prompt says the same.
 */
export const LOGIN_FIRST = '请先登录';

/** A server's refusal, or the app's own, with a message for the user. */
export class Refused extends Error {
  readonly needsLogin = saysLoginRequired(this.message);
  constructor(
    message: string,
    /** Further fields of the answer, by which a screen can tell refusals apart; `status` is the HTTP status. */
    readonly data: Record<string, unknown> = {},
    /** A retry would be refused as well: the record doesn't exist, or the user may not see it. */
    readonly forGood = false,
  ) {
    super(message);
  }
}

/** The login to a merchant's shop has expired. Its office needs this login besides the user's. */
class OfficeClosed extends Refused {
  constructor() {
    super('店铺登录已失效，请重新登录', { office: 'closed' }, true);
  }
}

/**
 * Ends an action before it sends its form: an earlier submission has succeeded, which the user may not know. `own`: it
 * came from this page, maybe with other values. Otherwise it came from another page, and this page's form is still
 * unsent.
 */
export class AlreadySubmitted extends Refused {
  constructor(readonly own = false) {
    super('上次已提交成功。还要提交，请再点一次');
  }
}

/**
 * A network failure: no answer came, or one that our servers didn't write, such as a gateway's error page. A dialog has
 * told the user, unless the request was `quiet`.
 */
export class Unreachable extends Error {
  /** Always 400: part of the error details that users can copy from the dialog. */
  readonly code = 400;
  constructor(
    message?: string,
    options?: ErrorOptions,
    /** The server may have processed the request although no answer came. */
    readonly mayBeProcessed = false,
  ) {
    super(message, options);
  }
}

/** The server is overloaded or has crashed. The user's action then shows this message, in place of the dialog. */
export class ServerBusy extends Unreachable {}

/** Whether something was refused for want of a login. */
export const needsLogin = (error: unknown) => error instanceof Refused && error.needsLogin;
/** Whether something was refused for another reason than a missing login. */
export const isRefusal = (error: unknown): error is Refused => error instanceof Refused && !error.needsLogin;

/** Matches browsers' messages about a request, or a piece of the app's code, that couldn't be loaded. */
const FETCH_ERROR = /fetch|load failed|dynamically imported|importing a module|preload css/i;
export const isNetworkError = (error: unknown) => error instanceof Error && FETCH_ERROR.test(error.message);

/** The message that tells the user why something failed; empty if the network has failed, as a dialog says so. */
export function refusalText(error: unknown): string {
  if (typeof error === 'string') return error;
  if (error instanceof Unreachable && !(error instanceof ServerBusy)) return '';
  if (error instanceof Error) return isNetworkError(error) ? '' : error.message;
  // Payments fail with a record of this form.
  const { errMsg } = Object(error) as { errMsg?: string };
  return errMsg ?? '操作失败，请稍后重试';
}

/** Whether the error's field `mayBeProcessed` is set; false for refusals, which have no such field. */
export const mayBeProcessed = (error: unknown) => error instanceof Unreachable && error.mayBeProcessed;

/**
 * Whether the error proves that the form has created no record:
 *
 * - After the first request, any error does, unless the server may have processed the request (`mayBeProcessed`).
 * - After a resend, only a refusal does, as the first request may have arrived. A missing login (which `isRefusal`
 *   excludes) and status 429 (too many requests) are no proof: they only refuse the resend.
 */
export const isSurelyUnprocessed = (error: unknown, isResend: boolean) =>
  isResend ? isRefusal(error) && error.data.status !== 429 : !mayBeProcessed(error);

let notifyFailure: (failure: Unreachable) => void = () => {};
/**
 * Sets what tells the user about a network failure. App.vue calls it at the start, with the dialog of networkError.ts.
 */
export const onTransportFailure = (notify: typeof notifyFailure) => void (notifyFailure = notify);

/** Tells the user that the network has failed, unless `quiet`, and returns the error to throw. */
export function reportNetworkFailure(error: unknown, quiet = false, mayBeProcessed = false) {
  const message = error instanceof Error ? error.message : String(error);
  const failure = new Unreachable(message, { cause: error }, mayBeProcessed);
  if (!quiet) notifyFailure(failure);
  return failure;
}

let confirmResend: () => Promise<unknown> = async () => {};
/**
 * Sets what asks the user whether to resend a form that may have arrived; it throws if the user declines. App.vue calls
 * this at the start, with the question of networkError.ts.
 */
export const onUncertainResend = (askUser: typeof confirmResend) => void (confirmResend = askUser);

/** Exchanges the own server's token for one of the mall. session/mallToken.ts provides this at the start. */
interface MallLogin {
  /** Returns a promise while the mall's token is being fetched, otherwise undefined. */
  arrival: () => Promise<unknown> | undefined;
  /**
   * Fetches a new token in place of a `refused` one, and returns whether there is one. `again`: the refused token was
   * already such a new one.
   */
  renew: (refused: string, again: boolean) => Promise<boolean>;
}
let mallLogin: MallLogin = { arrival: () => undefined, renew: async () => false };
/** Sets how the app gets the mall's token. */
export const provideMallLogin = (login: MallLogin) => void (mallLogin = login);

/** Sends a form that creates a record with an idempotency key. */
const askIdempotently = <Told>(call: Call<never, Told>, values: Values) =>
  // The first argument is the scope: a form can only be a resend of one with the same call and the same subject
  // (`about`), such as the goods' id.
  sendOnce(call.about ? `${call.path} ${String(call.about(values as never))}` : call.path, values, {
    send: (key) => {
      // If the values are a list, its first entry carries the key.
      const keyed = Array.isArray(values) ? [{ ...values[0], key }, ...values.slice(1)] : { ...values, key };
      return askNow(call, keyed as Values);
    },
    checkEarlier: checkBeforeResend,
    reportEarlier: (own) => {
      throw new AlreadySubmitted(own);
    },
    isSurelyUnprocessed,
  });

/**
 * Called before a form is sent again: whether the server has processed it already. If the server can't tell, the user
 * decides: this returns false to go on, or throws.
 */
export async function checkBeforeResend(key: string) {
  const user = lastUserId();
  const isProcessed = await wasProcessed(key);
  if (isProcessed === undefined) await confirmResend();
  // Another user who has logged in meanwhile must not send the form.
  if (user !== lastUserId()) throw new Refused(LOGIN_FIRST);
  return isProcessed === true;
}

/**
 * Asks the own server whether it has processed the form with this idempotency key; undefined if the server can't tell,
 * as it doesn't know this call.
 */
export async function wasProcessed(key: string): Promise<boolean | undefined> {
  try {
    const told: unknown = await ask(checkSubmission, { key }, { quiet: true });
    return typeof told === 'boolean' ? told : undefined;
  } catch (error) {
    // Some servers refuse calls that they don't know, or crash.
    if (isRefusal(error) || error instanceof ServerBusy) return undefined;
    if (error instanceof Unreachable) {
      // `fetch` throws a TypeError both without a network and for an answer that it may not read.
      if (error.cause instanceof TypeError && (await isServerReachable(checkSubmission))) return undefined;
      notifyFailure(error);
    }
    throw error;
  }
}

/**
 * Whether the server responds at all. Some servers let the phone apps only read answers to calls that they know (CORS):
 * other calls then fail as if there were no network.
 */
const isServerReachable = (call: Call<never, unknown>) =>
  fetch(addressOf(call, {}).url, { mode: 'no-cors', signal: AbortSignal.timeout?.(REQUEST_TIMEOUT_MS) }).then(
    () => true,
    () => false,
  );

/** Throws a refusal as it is, and any other error as a network failure, which the user is told about unless `quiet`. */
function throwFailure(error: unknown, quiet?: boolean, mayBeProcessed = false): never {
  // The server was busy when the mall's token was renewed for a call: `mayBeProcessed` is about the call, not about the
  // request for the token.
  if (error instanceof ServerBusy) throw new ServerBusy(error.message, { cause: error }, mayBeProcessed);
  throw error instanceof Refused ? error : reportNetworkFailure(error, quiet, mayBeProcessed);
}

/**
 * Sends one request, without care for idempotency. If the server refuses for want of a login, that is one of three:
 *
 * - `token`, the login to the own server, also sent to the points service: it has expired (`loginEnded`).
 * - `mallToken`, the user's login to the mall: it is renewed, and the request is repeated once.
 * - `officeToken`, a merchant's login to their shop, in calls of its office: it can't be renewed here, and the office
 *   closes (`officeClosed`).
 */
async function askNow<Told>(
  call: Call<never, Told>,
  asked: Values,
  options: RequestOptions = {},
  /** The request is repeated with a renewed token of the mall. */
  isTokenRetry = false,
): Promise<Told> {
  const fail = (error: unknown) => throwFailure(error, options.quiet);
  // Another user may log in while this call waits for the mall's token: then the call isn't sent.
  const user = lastUserId();
  const tokenArrival = call.server === 'mall' && !call.login && mallLogin.arrival();
  if (tokenArrival) await tokenArrival;
  if (user !== lastUserId()) throw new Refused(LOGIN_FIRST);
  const prepared = await prepare(call, asked, options).catch(fail);
  try {
    return await requestData(call, prepared, options.quiet);
  } catch (error) {
    const {
      token,
      'X-Access-Token': mallToken,
      'Mch-Access-Token': officeToken = '',
    } = prepared.request.headers;
    let refusal = error;
    if (needsLogin(error) && !call.login) {
      if (token) trigger('loginEnded', token);
      // Calls of an office send the shop's token besides the user's. In other calls both headers have the same token.
      const isOfOffice = officeToken !== (mallToken ?? '');
      // In an office, "log in first" may be about either token. So first the user's token is renewed. If the mall
      // refuses again, the shop's token has expired.
      const canRenew = mallToken && user === lastUserId() && !(isOfOffice && isTokenRetry);
      if (canRenew && (await mallLogin.renew(mallToken, isTokenRetry).catch(fail)))
        return askNow(call, asked, options, true);
      if (isOfOffice) refusal = new OfficeClosed();
    }
    const { data, message: words } = refusal as Refused;
    // `OfficeClosed` has this field, and so has the mall's own refusal once a shop's login has ended.
    if (data?.office === 'closed') trigger('officeClosed', { token: officeToken, words });
    throw refusal;
  }
}

/** Sends a prepared request, and returns the data in the answer. */
async function requestData<Told>(call: Call<never, Told>, prepared: PreparedRequest, quiet?: boolean) {
  // If the phone was offline before, and `fetch` fails with a TypeError, the request has never left the phone.
  const isOffline = navigator.onLine === false;
  const { status, answer } = await send(call, prepared).catch((error) =>
    throwFailure(error, quiet, mayChangeData(call) && !(isOffline && error instanceof TypeError)),
  );
  const told = unwrapAnswer(call, status, answer);
  const missing = missingText(call, told);
  if (missing) throw new Refused(missing, {}, true);
  await prepared.answerTypes?.catch((error) => throwFailure(error, quiet, mayChangeData(call)));
  return normalizeAnswer(call, told) as Told;
}

/**
 * The URL of a call, and the `rest` of the values, which its path doesn't use. The path "/order/:id" is filled with the
 * value `id`. With a "+", as in "/order/:id+", the value is in the `rest` as well.
 */
function addressOf({ server, path }: Call<never, unknown>, values: Values) {
  const rest = { ...values };
  const filled = path.replace(/:([a-z]\w*)(\+?)/gi, (_, name: string, plus: string) => {
    if (!plus) delete rest[name];
    return encodeURIComponent(String(values[name] ?? ''));
  });
  const root = server === 'points' ? atPort(baseUrl, settings.pointsPort) : baseUrl;
  // An encoded route can't smuggle further parameters into the address.
  const route = encodeURIComponent(filled).replaceAll('%2F', '/');
  return { url: new URL(server === 'mall' ? `${oneUrl}&r=${route}` : root + filled), rest };
}

/** The own server's token. The key "accessToken" also holds it until the mall has sent its own token. */
export const ownToken = (): string => getStorageSync('ownToken') || getStorageSync('accessToken') || '';

/** Ids of submitted forms, which the next request sends in a header, for the mall. */
let formIds: string[] = [];
export const pushFormId = (id: string) => void formIds.push(id);
function takeFormIds() {
  const ids = formIds;
  formIds = [];
  return ids;
}

function headersFor({ server, sends, merchant: forMerchants }: Call<never, unknown>) {
  // These headers are for the real servers, and fixed but for the form ids. The local servers ignore them.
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
  // The id of the user whose shared link has led here: the mall may pay them commission.
  const referrer = getStorageSync('tempParentId');
  // The login of a merchant's shop.
  const merchant = getStorageSync('MCH2019');
  return {
    ...headers,
    ...(token && { 'X-Access-Token': token }),
    ...(referrer && { 'X-User-Id': String(referrer) }),
    // Always the same, like most headers above.
    type: '1',
    // The merchant's token for calls of an office, otherwise that of the user.
    'Mch-Access-Token': forMerchants && merchant ? merchant.token : token,
  };
}

/** A parameter's name as servers may parse it: some read " r" and "r[]" as "r", and "_mall.id" as "_mall_id". */
export const parsedParamName = (name: string) =>
  name.replace(/^\s+|\0.*|\[.*\].*/gs, '').replace(/[ .[]/g, '_');

/**
 * Drops parameters that the call's own URL has already, such as the mall's route `r`. Values may come from a page's
 * address, which anybody can write: they must not turn the request into another call.
 */
function dropReservedParams({ searchParams }: URL, params: URLSearchParams) {
  for (const name of [...params.keys()]) if (searchParams.has(parsedParamName(name))) params.delete(name);
  return params;
}

/** The values as a form; lists and records as JSON. */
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
const extensions: Record<string, string> = { mpeg: 'mp3', quicktime: 'mov' };

/** A form with a file in `field`, and further values. */
function fileBody(file: Blob, field = 'file', otherValues: Values = {}) {
  const body = new FormData();
  formBody(otherValues).forEach((value, key) => body.set(key, value));
  const [, subtype = 'jpeg'] = file.type.split('/');
  const name = `photo.${extensions[subtype] ?? subtype}`;
  body.set(field, file, name);
  // The mall requires the name as a field, too.
  body.set('file_name', name);
  return body;
}

/** After this time without an answer the network counts as down. */
const REQUEST_TIMEOUT_MS = 60_000;

/** Everything that `send` needs for a request. */
async function prepare(call: Call<never, unknown>, asked: Values, { token }: RequestOptions) {
  // Starts to load the types by which the answer is converted; `requestData` waits for them after the answer. If
  // loading them has failed before, this throws, and nothing is sent.
  const answerTypes = ensureAnswerType(call);
  const method = call.method ?? 'POST';
  const headers = headersFor(call);
  if (token) headers.token = token;
  const { url, rest } = addressOf(call, asked);
  let body: BodyInit | undefined;
  let timeout = REQUEST_TIMEOUT_MS;
  if (method === 'GET' || call.sends === 'query')
    dropReservedParams(url, formBody(rest)).forEach((value, key) => url.searchParams.set(key, value));
  else if (call.sends === 'file') {
    // The value is the address (`blob:…`) under which the phone keeps the chosen file.
    const { file: fileAddress, ...otherValues } = rest;
    const file = await (await fetch(String(fileAddress))).blob();
    body = fileBody(file, call.field, otherValues);
    // 10 s more for each megabyte, as videos are slow to upload: 1 ms for 100 bytes.
    timeout += Math.round(file.size / 100);
  } else if (call.sends === 'form') body = dropReservedParams(url, formBody(rest));
  // `rest` is always a record: a list is sent as it is.
  else body = JSON.stringify(Array.isArray(asked) ? asked : rest);
  // `lasting`: the browser completes the request even if the app is being closed.
  return { answerTypes, url, timeout, request: { method, headers, body, keepalive: call.lasting } };
}

type PreparedRequest = Awaited<ReturnType<typeof prepare>>;

/**
 * Whether a call may change data on the server. If the call doesn't declare this by `changes`, those that create a
 * record (`once`) count as changes, and all methods but GET.
 */
const mayChangeData = ({ method, once, changes = once || method !== 'GET' }: Call<never, unknown>) => changes;

async function send(call: Call<never, unknown>, { url, timeout, request }: PreparedRequest) {
  const response = await fetch(url, { ...request, signal: AbortSignal.timeout?.(timeout) });
  return { status: response.status, answer: await readAnswer(call, response) };
}

/** For `JSON.parse`: drops fields that are null. In lists null stays, so that the other entries keep their place. */
function withoutNull(this: unknown, _: string, value: unknown) {
  return value === null && !Array.isArray(this) ? undefined : value;
}

/**
 * Whether one of our servers has written this answer: not a gateway's error page, and not cut off.
 *
 * `bare`: a successful answer has no envelope, `{ code, data, message }`. `accepts` recognises a successful answer that
 * lacks the usual code.
 */
function isFromOurServer(
  { bare, accepts }: Call<never, unknown>,
  { ok, status }: Response,
  text: string,
  answer: unknown,
) {
  // From status 502 on, the answer is usually a gateway's error page. Answers of our servers have the field `code`.
  if (status >= 502) return Object(answer).code !== undefined;
  // Our servers refuse in JSON. An HTML page with this status comes from a gateway during a release, or from a Wi-Fi
  // that needs a login.
  if (status === 401 || status === 403) return !/^\s*</.test(text);
  // Other errors count as our server's: `unwrapAnswer` tells what they mean.
  if (!ok || accepts?.(answer)) return true;
  if (/^\s*<(!doctype|html)/i.test(text)) return false;
  // With `bare`, a successful answer may be anything else, even empty. Otherwise it must be JSON; only calls with
  // `accepts` may also be refused in plain text, which is then the `answer`.
  const isJson = answer !== text;
  return bare || (answer !== undefined && (isJson || Boolean(accepts)));
}

/** Parses an answer. Throws if it doesn't come from one of our servers. */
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

/** The server's message in an answer; the servers name it differently. */
export function serverMessageOf(answer: unknown, byDefault = '操作失败，请稍后重试'): string {
  const { message, msg } = Object(answer);
  return message || msg || byDefault;
}

/**
 * The message for the user if the answer lacks the record that was asked for; undefined if the record is there, or the
 * call declares no message. Its `gone` is the message. If only a field of the answer must hold the record, `gone` also
 * names that field, as in `{ detail: '商品不存在' }`.
 */
function missingText({ gone }: Call<never, unknown>, told: unknown) {
  const [field, message] = typeof gone === 'object' ? Object.entries(gone)[0]! : ['', gone];
  const record: unknown = field ? Object(told)[field] : told;
  return Object.keys(Object(record)).length ? undefined : message;
}

/** Matches texts with Chinese letters: messages for users have them, those of a crashed server don't. */
const CHINESE = /\p{Script=Han}/u;

/**
 * Takes the data out of an answer's envelope, `{ code, data, message }`, or throws the refusal. Success is code 0 at
 * the mall, and 200 at the own server and the points service. These two may refuse with HTTP status 429 or 500, which
 * also stand for an overload: a refusal then has a Chinese message.
 */
function unwrapAnswer(call: Call<never, unknown>, status: number, answer: unknown) {
  // `bare` and `accepts`: as in `isFromOurServer`. `worded`: the server's message is the result, or the field of that
  // name in it. `login`: the call is part of a login.
  const { server, bare, accepts, worded, login } = call;
  const { code, data } = Object(answer);
  const hasMessage = CHINESE.test(serverMessageOf(answer, ''));
  const isRefusalByStatus = server !== 'mall' && status <= 500 && hasMessage;
  if ((status === 429 || status >= 500) && !isRefusalByStatus) {
    // Status 429 (too many requests) means that the request wasn't processed.
    const mayBeProcessed = status !== 429 && mayChangeData(call);
    throw new ServerBusy(
      hasMessage ? serverMessageOf(answer) : '系统繁忙，请稍后重试',
      undefined,
      mayBeProcessed,
    );
  }
  const serverMessage = serverMessageOf(answer);
  // In a login, 401 means a wrong password; in other calls, an expired or missing login.
  const isLoggedOut = !login && [status, Number(code)].includes(401);
  // `Refused` recognises a missing login by its message: replace messages that don't say so.
  const message = isLoggedOut && !saysLoginRequired(serverMessage) ? LOGIN_FIRST : serverMessage;
  // The user may not see the record (403), or it doesn't exist (404): a retry can't succeed. Without a Chinese message,
  // the status may have another cause.
  const isFinal = hasMessage && (status === 403 || status === 404);
  const refused = () => new Refused(message, { ...data, status }, isFinal);
  if (status >= 400) throw refused();
  // Refusals have an envelope even where successful answers have none.
  if (bare && !(Number(code) >= 400)) return answer;
  if (String(code) !== (server === 'mall' ? '0' : '200') && !accepts?.(answer)) throw refused();
  if (typeof worded === 'string') return { ...data, [worded]: serverMessageOf(answer, '') };
  return worded ? serverMessageOf(answer, '操作成功') : data;
}
