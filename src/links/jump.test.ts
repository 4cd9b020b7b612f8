/*
 * Runs links of many kinds through `jump`, `followButton` and `openLink` and checks what they make
 * the app do. The functions that open pages or use the phone are replaced by ones that write a
 * line of text into `done`, and each table row pairs a link with the line it should leave there.
 * Kinds that need an answer from the server have their own tests, which queue that answer first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { followButton, jump, openLink, type Link, type PageLink } from './jump';
import { ask } from '@/core/request';
import { clearStorage, getStorageSync, setStorageSync } from '@/core/storage';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/**
 * `vi.mock` factories run before this module's own constants are set, so what they use has to be
 * hoisted, too.
 */
const done = vi.hoisted(() => [] as string[]);
/**
 * Strings are noted as they are, all else as JSON without undefined fields:
 * `openPage('pages/web/web', { url: 'u' })` leaves `open pages/web/web {"url":"u"}`. The text is
 * stored during the call itself, so `done` is complete even where `openNext` doesn't wait.
 */
const note = vi.hoisted(
  () =>
    (name: string) =>
    async (...what: unknown[]) =>
      void done.push(
        [name, ...what.map((one) => (typeof one === 'string' ? one : JSON.stringify(one)))].join(' '),
      ),
);

vi.mock('@/core/pages', async (original) => ({
  ...(await original<object>()),
  openPage: note('open'),
  // Drops the page to be replaced, which would otherwise get into the noted text as JSON.
  replacePage: (_: unknown, ...place: unknown[]) => note('replace')(...place),
  relaunch: note('relaunch'),
  back: note('back'),
  remountPage: note('refresh'),
}));
vi.mock('@/phone', () => ({
  phone: { call: note('call'), openMap: note('map'), openMiniProgram: note('program') },
}));
vi.mock('@/core/request', async (original) => ({ ...(await original<object>()), ask: vi.fn() }));
vi.mock('@/session/mallUser', async (original) => ({ ...(await original<object>()), getInfo: vi.fn() }));
vi.mock('@/core/dialogs', async (original) => ({ ...(await original<object>()), confirm: async () => true }));

beforeEach(() => {
  // Empties the array in place, since the mocks keep writing to this same one.
  done.length = 0;
  clearStorage();
  store.user.hasLogin = false;
});

const goods = '/pages/goods/goods';
const pair = (key: string, value: string | number) => ({ key, value });
const web = (url: string) => `open pages/web/web ${JSON.stringify({ url })}`;

/**
 * A row without a text expects that nothing happens. A pair goes before `number`, and the id in
 * `url` before `appId`: "app?app_id=wx12&path=pages/index" gives the query values `wx12` and
 * `pages/index`, so `other` is unused.
 */
const both: [Link, string?][] = [
  [{ open_type: 'redirect', url: `${goods}?id=1` }, `replace ${goods}?id=1`],
  [{ open_type: 'navigate', url: `${goods}?id=1` }, `open ${goods}?id=1`],
  [{ open_type: 'navigate', url: 'https://vorn.example/a?b=1' }, web('https://vorn.example/a?b=1')],
  [{ open_type: 'web', url: 'http://vorn.example' }, web('http://vorn.example')],
  [{ open_type: 'navigate', url: 'javascript:alert(1)' }],
  [{ open_type: 'redirect', url: 'data:text/html,hi' }],
  [{ open_type: 'web', url: 'intent://scan/#Intent;end' }],
  [{ open_type: 'navigate', url: '//evil.example/pages/a' }],
  [{ open_type: 'navigate', url: '' }],
  [{ open_type: 'tel', params: [pair('tel', '010-1')], number: '2' }, 'call 010-1'],
  [{ open_type: 'tel', params: '[{"key":"tel","value":"010-1"}]' }, 'call 010-1'],
  [{ open_type: 'tel', number: '2' }, 'call 2'],
  [
    { open_type: 'map', latitude: '39.9', longitude: '116.4', address: '滨江公园' },
    'map {"latitude":"39.9","longitude":"116.4","name":"滨江公园","address":"滨江公园"}',
  ],
  [
    { open_type: 'app', url: 'app?app_id=wx12&path=pages/index', appId: 'other' },
    'program {"appId":"wx12","path":"pages/index"}',
  ],
  [{ open_type: 'app', appId: 'wx12', path: 'pages/a' }, 'program {"appId":"wx12","path":"pages/a"}'],
  [{ open_type: 'video_number', url: goods }],
];

/**
 * `follow` has no case for `reLaunch` and `back`, so `jump` ignores them.
 */
const jumpOnly: typeof both = [
  [{ open_type: 'reload' }, 'refresh'],
  [{ open_type: 'reLaunch', url: goods }],
  [{ open_type: 'back' }],
];

/**
 * With pairs, `navigate` opens the bare route: `id=1` of the address is gone and the pair's 5
 * counts. Params that aren't a list give no pairs, so the address keeps its query. `tel` uses a
 * pair only if it is the sole one; with two it falls back to `number`, then to the first query
 * value, here 110.
 */
const buttonOnly: typeof both = [
  [{ open_type: 'reLaunch', url: goods }, `relaunch ${goods}`],
  [{ open_type: 'back' }, 'back'],
  [{ open_type: 'reload' }],
  [
    { open_type: 'navigate', url: `${goods}?id=1`, params: [pair('id', 5), pair('from', 'A&B')] },
    'open pages/goods/goods {"id":5,"from":"A&B"}',
  ],
  [{ open_type: 'navigate', url: `${goods}?id=1`, params: '""' }, `open ${goods}?id=1`],
  [{ open_type: 'tel', url: 'tel?tel=110', params: [pair('a', '1'), pair('b', '2')] }, 'call 110'],
  [
    { open_type: 'web', url: '/pages/web/web', params: [pair('url', 'https://vorn.example/?a=1')] },
    'open /pages/web/web {"url":"https://vorn.example/?a=1"}',
  ],
  [{ open_type: 'web', url: '/pages/web/web', params: [pair('url', 'javascript:alert(1)')] }],
  [
    { open_type: 'app', url: 'app', params: [pair('app_id', 'wx12'), pair('path', 'pages/a')] },
    'program {"appId":"wx12","path":"pages/a"}',
  ],
];

test.each([...both, ...jumpOnly])('$jump of %j', async (link, expected) => {
  await jump(link);
  // `flatMap` turns a missing expectation into an empty list, so such a row fails as soon as
  // anything is noted.
  expect(done).toEqual([expected].flatMap((one) => one ?? []));
});

test.each([...both, ...buttonOnly])('a button with %j', async (link, expected) => {
  await followButton(link);
  expect(done).toEqual([expected].flatMap((one) => one ?? []));
});

/**
 * `reLaunch` and `redirect` take their address from the first pair and ignore `page_url`. `tel`
 * and `web` need a first pair, and `map` has no entry in `openLink`, so it does nothing. For
 * `web`, `page_url` loses its `?x=1`, while the pair's address is passed on whole, with its own
 * `&`.
 */
const ofCategories: [PageLink, string?][] = [
  [{ open_type: 'reLaunch', page_url: '/pages/a', params: [pair('url', goods)] }, `relaunch ${goods}`],
  [{ open_type: 'redirect', params: `[{"key":"url","value":"${goods}?id=1"}]` }, `replace ${goods}?id=1`],
  [{ open_type: 'redirect', page_url: goods }],
  [{ open_type: 'navigate', page_url: `${goods}?id=1`, params: [] }, `open ${goods}?id=1`],
  [
    { open_type: 'navigate', page_url: `${goods}?a=1`, params: [pair('id', 5)] },
    'open pages/goods/goods {"id":5}',
  ],
  [{ open_type: 'navigate', page_url: goods, params: '[{"key"' }],
  [{ open_type: 'back' }, 'back'],
  [{ open_type: 'tel', params: [pair('tel', '010-1'), pair('tel', '2')] }, 'call 010-1'],
  [{ open_type: 'tel', page_url: 'tel?tel=110' }],
  [
    {
      open_type: 'web',
      page_url: '/pages/web/web?x=1',
      params: [pair('url', 'https://vorn.example/?a=1&b=2')],
    },
    'open /pages/web/web {"url":"https://vorn.example/?a=1&b=2"}',
  ],
  [{ open_type: 'web', page_url: '/pages/web/web' }],
  [
    { open_type: 'app', params: [pair('app_id', 'wx12'), pair('path', 'pages/a')] },
    'program {"appId":"wx12","path":"pages/a"}',
  ],
  [{ open_type: 'map', params: [pair('latitude', 1)] }],
  [{ page_url: goods }],
];

test.each(ofCategories)('a category with %j', async (link, expected) => {
  await openLink(link);
  expect(done).toEqual([expected].flatMap((one) => one ?? []));
});

test('pages for administrators open for them alone', async () => {
  const link = { open_type: 'app_admin', url: '/pages/app_admin/index' };
  await followButton(link);
  store.user.hasLogin = true;
  vi.mocked(getInfo).mockResolvedValueOnce({ identity: { is_admin: 0 } } as never);
  await jump(link);
  // Covers both attempts so far: the visitor, for whom the check ends before `getInfo` is called,
  // and the user with `is_admin` 0.
  expect(done).toEqual([]);
  vi.mocked(getInfo).mockResolvedValueOnce({ identity: { is_admin: 1 } } as never);
  await followButton(link);
  expect(done).toEqual(['open /pages/app_admin/index']);
});

// The id comes from the pair named `id`, not from the first one, and stays a number; from the
// address it is a text.
test.each([
  [{ params: [pair('url', 'x'), pair('id', 7)] }, 7],
  [{ url: 'customer?url=x&id=7' }, '7'],
])('customer service of %j', async (link, id) => {
  vi.mocked(ask).mockResolvedValueOnce({ url: '/service/chat?groupid=7' });
  await followButton({ open_type: 'customer_service', ...link });
  expect(vi.mocked(ask).mock.lastCall![1]).toEqual({ id });
  // `openChat` also passes a title for the page, so the noted line goes on after the address.
  expect(done).toEqual([expect.stringContaining(web('http://127.0.0.1/service/chat?groupid=7'))]);
});

test('cleaning the cache by a button keeps the login, and payments without a result', async () => {
  store.user.hasLogin = true;
  const stored = { accessToken: 'token', identity: '业主', payments: [7], other: 1 };
  for (const [key, value] of Object.entries(stored)) setStorageSync(key, value);
  store.user.identity = '业主';
  // `cleanCache` puts the kept values back before it waits for `actionResetConfig`, so a failure
  // in that step can't lose them.
  vi.mocked(ask).mockRejectedValueOnce('offline');
  await followButton({ open_type: 'clear_cache' });
  expect(Object.keys(stored).map(getStorageSync)).toEqual(['token', '业主', [7], '']);
  // `jump` goes through `follow`, which deletes everything without asking, even for a user who is
  // logged in.
  await jump({ open_type: 'clear_cache' });
  expect(getStorageSync('accessToken')).toBe('');
});
