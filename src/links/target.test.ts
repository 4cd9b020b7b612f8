/*
 * Checks how links and scanned codes are read: their ids, their `params`, the page they name and
 * the token that only the mall can resolve. The first tests take these steps one by one; the later
 * ones send whole codes through `scannedPage` and `pageByToken`, with `ask` standing in for the
 * mall, to show who may open the pages for staff.
 */
import { expect, test, vi } from 'vitest';
import { idOf, meaningOf, pageByToken, readParams, scannedPage, targetOf, tokenIn } from './target';
import { ask } from '@/core/request';
import { parseRoute, toAddress } from '@/core/routes';
import { clerkCode } from '@/resources/mall/counter/clerk';
import { codeMeaning } from '@/resources/mall/posters/poster';

vi.mock('@/core/request', async (load) => ({ ...(await load<object>()), ask: vi.fn() }));
// Every page counts as existing, so an undefined result comes from the rules for links, not from a
// missing screen.
vi.mock('@/core/screens', async (load) => ({ ...(await load<object>()), screenExists: async () => true }));

const long = '12345678901234567890';
// "1e3" and "0x1f" would be numbers for `Number`, but the pattern accepts digits only. `long` is
// beyond the safe integers and therefore comes back as text. `Number(long)` still passes the
// pattern; `isSafeInteger` is what turns it away.
test.each<[unknown, number | string]>([
  ['12', 12],
  [7, 7],
  [long, long],
  // `Number(long)` has lost digits already.
  ...['0', '-3', '1.5', '1e3', '0x1f', 'abc', '', undefined, null, [3, 4], Number(long)].map(
    (odd): [unknown, number] => [odd, 0],
  ),
])('%j is the id %s', (text, id) => expect(idOf(text)).toBe(id));

const home = '/pages/mall-index/mall-index';
const season = ['pages/mall-index/mall-index', { page_id: 1 }];

// An `id` that is an object or null rejects the whole link, while other fields that aren't plain
// are just dropped. `user_id` is kept only for the coupon gift. The mall's home needs a valid
// `page_id`, from the values or else from the query of `path`, and then counts as a target, with
// "1" turned into 1.
test.each([
  ['{"path":"/pages/goods/goods","id":9,"user_id":12}', ['/pages/goods/goods', { id: 9 }]],
  ['{"path":"/pages/goods/goods?id=9"}', ['/pages/goods/goods?id=9', {}]],
  ['{"path":"/pages/goods/goods","id":{"a":1},"b":[2]}', undefined],
  // Codes have further fields, which are ignored.
  ['{"path":"/pages/goods/goods","id":9,"is_new":true,"shop":{"id":1}}', ['/pages/goods/goods', { id: 9 }]],
  ['{"path":"/pages/goods/goods","id":null}', undefined],
  [
    '{"path":"pages/coupon/give/give","coupon_id":1,"user_id":12}',
    ['pages/coupon/give/give', { coupon_id: 1, user_id: 12 }],
  ],
  [`{"path":"${home}","page_id":1,"user_id":12}`, season],
  [`{"path":"${home}","page_id":"${long}"}`, ['pages/mall-index/mall-index', { page_id: long }]],
  [`{"path":"${home}?page_id=1"}`, season],
  ['{"path":"pages/index/index","page_id":"1"}', season],
  ...[`{"path":"${home}","page_id":"x"}`, `{"path":"${home}"}`, '{"path":"pages/index/index"}'].map((one) => [
    one,
    undefined,
  ]),
  ...['{"path":5}', '{"id":9}', '[]', 'null', '"/pages/goods/goods"', '{"path":', ''].map((one) => [
    one,
    undefined,
  ]),
] as [string, unknown][])('a link that says %s', (params, target) =>
  expect(targetOf(readParams(params))).toEqual(target),
);

const gift = { path: '/plugins/gift/index/index', gift_id: '9', user_id: 12 };
const link = toAddress(home, { scene: 'share', params: JSON.stringify(gift) });
// Text behind the JSON is cut off after the last brace. Params that were encoded twice contain no
// brace yet, so `readParams` decodes them once more before it cuts.
test.each([
  link,
  ...['。', '，快来看看', ' 快来看看', '?from=singlemessage', '&from=timeline'].map((tail) => link + tail),
  link.replaceAll('&', '&amp;'),
  link.replace(/params=(.*)/, (_, params) => `params=${encodeURIComponent(params)}。`),
])('a chat makes %s of a link, which still says the same', (changed) =>
  expect(readParams(parseRoute(changed).query.params!)).toEqual(gift),
);

// The full-width comma ends the id in "1，快来看看", but "1，2" stays whole. Of two `scene` parameters
// the first counts, so a `share` survives what a chat appends.
test.each([
  ['activityId=1，快来看看', { activityId: '1' }],
  ['from=a&amp;activityId=1?from=timeline', { from: 'a', activityId: '1' }],
  ['id=1.', { id: '1' }],
  ['scene=share&id=1&scene=1017', { scene: 'share', id: '1' }],
  // Nothing else is changed.
  [
    'id=0055&token_id=9a-b&cat_id=1,2&name=1，2',
    { id: '0055', token_id: '9a-b', cat_id: '1,2', name: '1，2' },
  ],
])('a page that is asked for by %s', (said, query) =>
  expect(parseRoute(`#/pages/activity/detail/detail?${said}`).query).toEqual(query),
);

test.each(['。', '，快来看看', '%E3%80%82', '&amp;from=timeline'])(
  'a page without a query, and %s behind it',
  (tail) => expect(parseRoute(`#/pages/my/my${tail}`)).toEqual({ route: 'pages/my/my', query: {} }),
);

const [order, card] = ['pages/order/clerk/clerk', 'pages/card/clerk/clerk'];
const app = 'https://vorn.example/#/';
const sharing = (said: object) => `scene=share&params=${encodeURIComponent(JSON.stringify(said))}`;

// The token stays encoded as it was. In "scene=scene=o12?from=1" the match ends at the second "?",
// and removing each "scene=" leaves "o12". In a link with "#", `scene` is a token only on the
// mall's home.
test.each([
  ['pages/index/index?scene=a+b%2F=', 'a+b%2F='],
  [`/${order}?scene=scene=o12?from=1`, 'o12'],
  [`${app}pages/mall-index/mall-index?scene=a`, 'a'],
  ['pages/index/index'],
  [`${app}pages/mall-index/mall-index?page_id=1`],
  [`${app}pages/shop/shop-product-detail/shop-product-detail?scene=1`],
  ['https://vorn.example/menu?scene=a'],
])('the token in the code "%s": %s', (text, token?) => expect(tokenIn(text)).toBe(token));

// The codes name a page for staff directly, inside shared `params`, or behind a "#". In the last
// one, `tokenIn` takes "id=57" for a token, which the mall then refuses.
test.each([
  `${app}${order}?id=57`,
  `${app}/${order}?id=57&scene=a`,
  `${app}${card}?cardId=57`,
  `${app}plugins/clerk/detail/detail?id=57`,
  `${app}pages/app_admin/clerk/clerk?id=57&store_id=1`,
  `${app}pages/app_admin/order-detail/order-detail?id=57`,
  `${app}plugins/mch/mch/order-detail/order-detail?id=57&mch_id=3`,
  `${app}pages/app_admin/order/order?keyword=林晓梅`,
  `${app}plugins/mch/mch/order/order?keyword=林晓梅`,
  `${app}plugins/community/order/order?keyword=林晓梅`,
  `${app}pages/app_admin/send/send?id=57`,
  `${app}plugins/mch/mch/send/send?id=57&mch_id=3`,
  `${app}pages/app_admin/cash/cash`,
  `${app}pages/recycler-about/order-detail/order-detail?id=57&confirmOrder=1`,
  `${app}pages/mall-index/mall-index?${sharing({ path: order, id: 57 })}`,
  `${app}pages/mall-index/mall-index?${sharing({ path: `/${order}?id=57` })}`,
  `${app}pages/mall-index/mall-index?${sharing({ path: card, cardId: 57 })}`,
  `pages/index/index?${sharing({ path: order, id: 57 })}`,
  `pages/index/index?scene=a#/${order}?id=57`,
  `${order}?id=57`,
])('nobody hands anything over for the home-made code "%s"', async (text) => {
  // The mall refuses every token, so a page could only come from the text of the code itself.
  vi.mocked(ask).mockRejectedValue('二维码已失效');
  for (const scanned of [scannedPage(text), pageByToken(text), pageByToken(text, clerkCode)])
    expect(await scanned.catch(() => undefined)).toBeUndefined();
});

test.each([`/${order}?id=57`, '/pages/recycler-about/order-detail/order-detail?id=57&confirmOrder=1'])(
  'nor does a shared link lead to %s',
  async (path) => expect(targetOf(await meaningOf('share', JSON.stringify({ path })))).toBeUndefined(),
);

test.each([`${app}pages/mall-index/mall-index?scene=a1`, 'pages/index/index?scene=a1'])(
  'where the mall’s own code "%s" leads, the mall says',
  async (text) => {
    // `meaningOf` merges this into `{ id: 57, path: order }`. The page is for staff, yet it opens,
    // because `findLinkedPage` skips that check for codes with a `scene`.
    vi.mocked(ask).mockResolvedValue({ detail: { path: order, data: { id: 57 } } });
    for (const call of [codeMeaning, clerkCode]) {
      expect(await pageByToken(text, call)).toEqual([order, { id: 57 }]);
      // Leaves out the third argument, the `quiet` option.
      expect(vi.mocked(ask).mock.lastCall!.slice(0, 2)).toEqual([call, { token: 'a1' }]);
    }
  },
);
