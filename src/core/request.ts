import { showToast } from './dialogs';
import { baseUrl, atPort, settings } from './settings';
import { getStorageSync } from './storage';
import { useUser } from '@/store/user';

export interface RequestOptions {
  /** A path of `$api` for the own server, a whole address of `$mallApi` for the mall. */
  url: string;
  method?: string;
  data?: unknown;
  header?: { contentType?: string; 'X-App-Platform'?: string; 'X-Requested-With'?: string };
  /** Nobody is told when the network fails: the screen does without the answer. */
  quiet?: boolean;
}

/** Own server: a refusal, with the server's words at `data.data.message`. */
export interface Refusal {
  status: number;
  data: { statusCode: number; data: { status?: number; message?: string } };
}

/** No answer came, or one that no server of ours wrote. */
export interface TransportFailure {
  code: 400;
  msg: string;
  data: unknown;
}

/** The answers of both servers. */
export interface Answer<T = unknown> {
  code: number;
  message: string;
  msg: string;
  data: T;
}

/** A network that swallows requests is down as well. */
const PATIENCE_MS = 60_000;

/** What an answer brings. One that says no ends the caller with the server's words. */
export function accepted<T>({ code, message, msg, data }: Answer<T>) {
  // Yes is 200 at the own server and 0 at the mall.
  if (code !== 200 && code !== 0) throw message || msg;
  return data;
}

export const platform = 'wxapp';
export const JSON_BODY = { contentType: 'application/json' };

const merchantRoutes = new Set<string>();
/** Mall routes that a merchant's own login opens. */
export const addMerchantRoutes = (routes: string[]) => routes.forEach((route) => merchantRoutes.add(route));

let formIds: string[] = [];
/** Ids of tapped forms travel with the next request. */
export const pushFormId = (id: string) => void formIds.push(id);
function popAll() {
  const all = formIds;
  formIds = [];
  return all;
}

let tellFailure: (failure: TransportFailure) => void = () => {};
/** Start-up says here how a person is told that the network is down. */
export const onTransportFailure = (tell: typeof tellFailure) => void (tellFailure = tell);

/** Tells the person that the network failed, and gives the record to reject with. */
export function reportFailure(error: unknown, quiet = false): TransportFailure {
  const { name, message } = error instanceof Error ? error : new Error(String(error));
  const failure: TransportFailure = { code: 400, msg: message, data: { name, message } };
  if (!quiet) tellFailure(failure);
  return failure;
}

function ownUrl(path: string) {
  const port = /^:(\d+)(?=\/)/.exec(path);
  if (!port) return baseUrl + path;
  return atPort(baseUrl, port[1] === '9003' ? settings.pointsPort : port[1]!) + path.slice(port[0].length);
}

function headersFor(options: RequestOptions, backend: number): Record<string, string> {
  const given = options.header ?? {};
  const headers: Record<string, string> = {
    'X-App-Platform': given['X-App-Platform'] || platform,
    'X-Form-Id-List': JSON.stringify(popAll()),
    'X-App-Version': '4.5.14',
    'X-Requested-With': given['X-Requested-With'] || 'XMLHttpRequest',
    'content-type': given.contentType || 'application/x-www-form-urlencoded',
  };
  const token = getStorageSync('accessToken') || '';
  if (backend === 1) return { ...headers, token };

  const user = useUser();
  if (user.accessToken) headers['X-Access-Token'] = user.accessToken;
  if (user.tempParentId !== 0) headers['X-User-Id'] = String(user.tempParentId);
  const merchant = getStorageSync('MCH2019');
  const route = new URL(options.url).searchParams.get('r') ?? '';
  return {
    ...headers,
    type: '1',
    'Mch-Access-Token': merchant && merchantRoutes.has(route) ? merchant.token : token,
  };
}

function formBody(data: unknown) {
  const form = new URLSearchParams();
  for (const [key, value] of Object.entries(data ?? {}))
    if (value !== undefined)
      form.set(
        key,
        value !== null && typeof value === 'object' ? JSON.stringify(value) : String(value ?? ''),
      );
  return form;
}

/**
 * The one road to both servers: 1 is the own server, 2 the mall. Resolves with the server's answer, also
 * when its `code` says no; rejects with a refusal, with the mall's "请先登录", or when nothing came through.
 */
export async function request<T = Answer>(options: RequestOptions, backend = 1): Promise<T> {
  const method = (options.method || 'post').toUpperCase();
  const headers = headersFor(options, backend);
  const url = new URL(backend === 1 ? ownUrl(options.url) : options.url);
  let body: BodyInit | undefined;
  if (method === 'GET') formBody(options.data).forEach((value, key) => url.searchParams.set(key, value));
  else if (headers['content-type']!.startsWith('application/json')) body = JSON.stringify(options.data ?? {});
  else body = formBody(options.data);

  let response: Response;
  let answer: unknown;
  try {
    response = await fetch(url, { method, headers, body, signal: AbortSignal.timeout?.(PATIENCE_MS) });
    answer = await readAnswer(response);
  } catch (error) {
    throw reportFailure(error, options.quiet);
  }
  try {
    return judge(answer, response.status, backend) as T;
  } catch (refusal) {
    if (isLoginExpired(refusal)) endLogin(headers.token);
    throw refusal;
  }
}

/** The own server takes this login no more. */
export const isLoginExpired = (error: unknown) => refusalText(error).includes('登录已过期');

/** Ends it for the whole app, unless the person has logged in anew meanwhile. */
function endLogin(token?: string) {
  const user = useUser();
  if (!user.hasLogin || token !== getStorageSync('accessToken')) return;
  user.userLogout();
  showToast({ title: '登录已过期', icon: 'none' });
}

async function readAnswer(response: Response) {
  const text = await response.text();
  try {
    return text ? JSON.parse(text) : null;
  } catch {
    // A gateway's own page, not an answer of the server behind it.
    if (response.status >= 502 && response.status <= 504) throw new Error(`HTTP ${response.status}`);
    return text;
  }
}

function judge(answer: unknown, status: number, backend: number) {
  if (status >= 400) {
    const refusal: Refusal = {
      status,
      data: { statusCode: status, data: answer !== null && typeof answer === 'object' ? answer : {} },
    };
    throw refusal;
  }
  if (backend !== 1 && (answer as Answer | null)?.code === -1) throw (answer as Answer).msg;
  return answer;
}

/** A browser's own words for a file, or a piece of the app, that didn't come through. */
const unfetched = /fetch|load failed|dynamically imported|importing a module|preload css/i;
export const isNetworkError = (error: unknown) => error instanceof Error && unfetched.test(error.message);

/** The text that tells a person why something was refused; empty where the network is to blame. */
export function refusalText(error: unknown): string {
  if (typeof error === 'string') return error;
  if (error instanceof Error) return isNetworkError(error) ? '' : error.message;
  const { code, msg, errMsg, data } = (error ?? {}) as Partial<TransportFailure> & { errMsg?: string };
  if (code === 400 && data !== undefined) return '';
  return (data as Refusal['data'] | undefined)?.data?.message || msg || errMsg || '操作失败，请稍后重试';
}
