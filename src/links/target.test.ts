import { expect, test } from 'vitest';
import { idOf, readParams, targetOf } from './target';
import { parseRoute, toAddress } from '@/core/routes';

const long = '12345678901234567890';
test.each<[unknown, number | string]>([
  ['12', 12],
  [7, 7],
  [long, long],
  // As a number it has lost digits before anybody reads it.
  ...['0', '-3', '1.5', '1e3', '0x1f', 'abc', '', undefined, null, [3, 4], Number(long)].map(
    (odd): [unknown, number] => [odd, 0],
  ),
])('%j is the id %s', (text, id) => expect(idOf(text)).toBe(id));

const home = '/pages/mall-index/mall-index';
const season = ['pages/mall-index/mall-index', { page_id: 1 }];

test.each([
  ['{"path":"/pages/goods/goods","id":9,"user_id":12}', ['/pages/goods/goods', { id: 9 }]],
  ['{"path":"/pages/goods/goods?id=9"}', ['/pages/goods/goods?id=9', {}]],
  ['{"path":"/pages/goods/goods","id":{"a":1},"b":[2]}', undefined],
  // What a code's record has besides.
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
test.each([
  link,
  ...['。', '，快来看看', ' 快来看看', '?from=singlemessage', '&from=timeline'].map((tail) => link + tail),
  link.replaceAll('&', '&amp;'),
  link.replace(/params=(.*)/, (_, params) => `params=${encodeURIComponent(params)}。`),
])('a chat makes %s of a link, which still says the same', (changed) =>
  expect(readParams(parseRoute(changed).query.params!)).toEqual(gift),
);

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
