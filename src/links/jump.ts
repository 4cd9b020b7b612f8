import type { InjectionKey } from 'vue';
import { confirm, showToast } from '@/core/dialogs';
import type { Page } from '@/core/ownPage';
import { back, openPage, relaunch, remountPage, replacePage, stack, type PageToOpen } from '@/core/pages';
import { isRoute, isWebAddress, parseRoute } from '@/core/routes';
import { ask, pushFormId, isRefusal } from '@/core/request';
import { oneUrl } from '@/core/settings';
import { clearStorage, getStorageSync, setStorageSync } from '@/core/storage';
import { LOGIN_KEYS } from '@/session/lapse';
import { phone } from '@/phone';
import { readValue } from '@/resources/base/readValue';
import { customerService } from '@/resources/mall/pages/service';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';
import { reportActionError } from '@/core/actions';
import { withLogin } from '@/core/login';

interface Pair {
  key: string;
  value: string | number;
}

/** A link as the mall server and page templates write it: `open_type` says what the rest means. */
export interface Link {
  open_type?: string;
  url?: string;
  /** Pairs, or their JSON text. */
  params?: Pair[] | string;
  number?: string;
  appId?: string;
  path?: string;
  latitude?: string | number;
  longitude?: string | number;
  address?: string;
  id?: string | number;
  /** The next request sends the form id of the tap `e` (`collectFormId`). */
  form?: boolean;
  e?: { detail?: unknown };
}

/** Provided by a part of a page that opens links by its own rules. */
export const followKey: InjectionKey<(link: Link) => unknown> = Symbol('follow');

/** If the tap has submitted a form with an id, the next request sends that id to the mall. */
export function collectFormId(tap?: Link['e']) {
  const { formId } = Object(tap?.detail) as { formId?: string };
  if (formId) pushFormId(formId);
}

function pairsOf({ params = [] }: Link): Pair[] {
  if (typeof params !== 'string') return params;
  const pairs = readValue(params);
  return Array.isArray(pairs) ? pairs : [];
}

/** Doesn't wait for the page to open, so that a further tap can open another link instead. */
const openNext = (...place: PageToOpen) => void openPage(...place);

/**
 * Opens a page of the app, or a web page inside the app. Other addresses, such as scripts or other apps, are ignored.
 */
async function openAddress(url = '', open: (...place: PageToOpen) => unknown = openNext) {
  if (isRoute(url)) await open(url);
  else if (isWebAddress(url)) await open('pages/web/web', { url });
}

/** Opens a mini program. In `url` the id comes first, then the page: "app?app_id=wx12&path=pages/index". */
async function openMiniProgram(link: Link) {
  const { url, appId, path } = link;
  const pairs = url === 'app' ? pairsOf(link).map(({ value }) => String(value)) : [];
  const [id, page] = url ? [...Object.values(parseRoute(url).query), ...pairs] : [appId, path];
  if (id) await phone.openMiniProgram({ appId: id, path: page });
}

/** Opens the chat with customer service. */
export const openChat = (url?: string) =>
  openPage('pages/web/web', { url }, { record: { title: '在线客服' } });

async function openCustomerService(page: Page, id: Link['id'] = '') {
  const chat = await ask(customerService, { id }).catch((error: unknown) => {
    if (!isRefusal(error)) throw error;
  });
  if (page !== stack.top) return;
  // A mall without its own chat uses that of the own server.
  if (!chat?.url) return openPage('pages/web-view/web-view', { type: 'kf' });
  // The local server sends only the path of its chat.
  await openChat(new URL(chat.url, oneUrl).href);
}

/** Opens a link that was tapped on `page`. */
async function follow(page: Page, link: Link) {
  const { url, latitude = 0, longitude = 0, address } = link;
  switch (link.open_type) {
    case 'navigate':
    case 'web':
      return openAddress(url);
    case 'redirect':
      return openAddress(url, (...place) => replacePage(page, ...place));
    // The mall's own office, only for its administrators.
    case 'app_admin':
      if (store.user.hasLogin && Number((await getInfo()).identity?.is_admin) === 1 && page === stack.top)
        await openAddress(url);
      return;
    case 'tel':
      return phone.call(pairsOf(link)[0]?.value ?? link.number);
    case 'app':
      return openMiniProgram(link);
    // Deletes everything that is stored, also the login. For buttons, `cleanCache` asks first, and keeps the login.
    case 'clear_cache':
      return clearStorage();
    case 'map':
      return phone.openMap({ latitude, longitude, name: address, address });
    case 'reload':
      return remountPage();
    case 'customer_service':
      return openCustomerService(page, link.id);
  }
}

/** Opens a link that a screen has built or received from the server. */
export async function jump(link: Link) {
  const page = stack.top!;
  if (link.form) collectFormId(link.e);
  await withLogin(() => follow(page, link)).catch(reportActionError);
}

/**
 * What a user who is logged in keeps when the cache is cleaned: the login with the user's id (`lastPerson`), and what is
 * unfinished: payments without a result, changes of the cart that weren't sent yet, and forms without an answer.
 */
const KEPT_KEYS = [...LOGIN_KEYS, 'lastPerson', 'payments', 'cartChanges', 'unanswered'];

async function cleanCache() {
  if (!(await confirm('确定要清理缓存？', { confirmText: '确认' }))) return;
  const kept = KEPT_KEYS.map((key) => [key, getStorageSync(key)] as const);
  clearStorage();
  if (store.user.hasLogin) kept.forEach(([key, value]) => setStorageSync(key, value));
  await store.mallConfig.actionResetConfig();
  showToast({ title: '清理完成', duration: 1000 });
}

/** Opens the link of a tapped `app-jump-button`. Page templates have their own rules for some kinds of links. */
export async function followButton(link: Link) {
  const page = stack.top!;
  const { open_type, url = '' } = link;
  const pairs = pairsOf(link);
  const { route, query } = parseRoute(url);
  switch (open_type) {
    case 'reLaunch':
      return openAddress(url, relaunch);
    case 'back':
      return back();
    case 'navigate':
      // Pairs replace the address's own query.
      if (!pairs.length || !isRoute(url)) return openAddress(url);
      return openNext(route, Object.fromEntries(pairs.map(({ key, value }) => [key, value])));
    case 'web':
      if (!pairs.length) return openAddress(url);
      // The first pair has the web address; `url` may name the page that shows it.
      if (isWebAddress(String(pairs[0]!.value)))
        openNext(isRoute(url) ? url : 'pages/web/web', { url: pairs[0]!.value });
      return;
    case 'tel':
      // `query`: the address may have the number, as in "tel?tel=110".
      return phone.call((pairs.length === 1 && pairs[0]!.value) || link.number || Object.values(query)[0]);
    case 'clear_cache':
      return cleanCache();
    case 'customer_service': {
      const id = pairs.length ? pairs.find(({ key }) => key === 'id')?.value : query.id;
      return follow(page, { open_type, id });
    }
    case 'redirect':
    case 'app':
    case 'map':
    case 'app_admin':
      return follow(page, link);
  }
}

/** A link as it is stored in a category: most kinds have their address or number in the first pair. */
export interface PageLink extends Pick<Link, 'open_type' | 'params'> {
  page_url?: string;
}

/** Opens a link of a category. */
export async function openLink({ open_type = '', params = [], page_url = '' }: PageLink) {
  // Ignores links with unreadable pairs.
  if (params && typeof params === 'string' && !Array.isArray(readValue(params))) return;
  const pairs = pairsOf({ params });
  const [first] = pairs;
  const value = String(first?.value ?? '');
  // "web": the address in the first pair replaces the query of `page_url`.
  const links: Record<string, Link | undefined> = {
    reLaunch: { url: value },
    redirect: { url: value },
    back: {},
    clear_cache: {},
    navigate: { url: page_url, params: pairs },
    app: { url: 'app', params: pairs },
    ...(first && { tel: { params: [first] }, web: { url: page_url.split('?')[0], params: [first] } }),
  };
  if (links[open_type]) await followButton({ open_type, ...links[open_type] });
}
