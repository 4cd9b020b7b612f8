import { expect, test } from 'vitest';
import { idOf, readParams, targetOf } from './target';

test.each<[unknown, number]>([
  ['12', 12],
  [7, 7],
  ...['0', '-3', '1.5', '1e3', '0x1f', 'abc', '', undefined, null, [3, 4], '9'.repeat(20)].map(
    (odd): [unknown, number] => [odd, 0],
  ),
])('%j is the id %i', (text, id) => expect(idOf(text)).toBe(id));

const home = '/pages/mall-index/mall-index';
const season = ['pages/mall-index/mall-index', { page_id: 1 }];

test.each([
  ['{"path":"/pages/goods/goods","id":9,"user_id":12}', ['/pages/goods/goods', { id: 9 }]],
  ['{"path":"/pages/goods/goods?id=9"}', ['/pages/goods/goods?id=9', {}]],
  ['{"path":"/pages/goods/goods","id":{"a":1},"b":[2]}', undefined],
  [`{"path":"${home}","page_id":1,"user_id":12}`, season],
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
