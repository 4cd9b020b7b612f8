/*
 * Checks that the address of a page's QR code carries a `scene` which `codeMeaning` turns back
 * into that page, and that unknown ones are refused.
 */
import { beforeAll, expect, test } from 'vitest';
import { codeFor } from './scene';
import { askMall } from '../../tests/person';
import { openDatabase } from '../base/database';
import { codeMeaning } from '@/resources/mall/posters/poster';

beforeAll(openDatabase);

const ROOT = 'http://mall.example';
const codeOf = (path: string, id: number) => new URL(codeFor(ROOT, { path, data: { id } }));
const sceneOf = (code: URL) => code.searchParams.get('scene')!;

test('a code opens one page, also without a login', async () => {
  const goods = codeOf('pages/goods/goods', 7);
  expect(goods.origin).toBe(ROOT);
  expect(await askMall(codeMeaning, { token: sceneOf(goods) })).toEqual({
    detail: { path: 'pages/goods/goods', data: { id: 7 } },
  });
  // The repeated insert conflicts on (path, data) and updates only `until`, so the first random
  // `scene` stays.
  expect(codeOf('pages/goods/goods', 7).href).toBe(goods.href);
  expect(codeOf('pages/goods/goods', 8).href).not.toBe(goods.href);
  expect(codeOf('pages/topic/topic', 7).href).not.toBe(goods.href);
});

// The last token would match every row if it were pasted into the SQL instead of bound as a
// parameter.
test.each(['', 'nobody', "' OR 1 --"])('the code %j is refused', async (token) => {
  expect(await askMall(codeMeaning, { token })).toBe('二维码已失效');
});
