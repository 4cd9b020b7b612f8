import { beforeAll, expect, test, vi } from 'vitest';
import { accountByPhone, demo, newSession } from './accountRecords';
import { openDatabase } from './database';
import { answerAll, mallServer, operations, ownServer, Refusal } from './answer';
import { mall } from '@/resources/base/call';

const resources = import.meta.glob(['../*/*.ts', '../*/*/*.ts', '!../**/*.test.ts']);

beforeAll(async () => {
  for (const load of Object.values(resources)) await load();
  openDatabase();
});

const nonsense = [
  ['application/json', '{"id":'],
  ['application/json', '[null]'],
  ['application/json', '{"id":{"toString":1},"phone":{"toString":1}}'],
  ['multipart/form-data', 'a=1'],
] as const;

test('nonsense is refused or passed over, and stops no path of the server', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const token = newSession(accountByPhone(demo.owner)!.id);
  const paths = ownServer.routes.filter(({ method }) => method === 'POST').map(({ path }) => path);
  for (const path of paths)
    for (const [type, body] of nonsense) {
      const headers = { token, 'content-type': type };
      const { status } = await ownServer.request(path, { method: 'POST', headers, body });
      expect([path, body, status < 500]).toEqual([path, body, true]);
    }
});

test('nor any of the mall', async () => {
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {});
  const token = newSession(accountByPhone(demo.owner)!.id);
  for (const path of operations.keys())
    for (const [type, body] of nonsense) {
      const headers = { 'X-Access-Token': token, 'content-type': type };
      await mallServer.request(`/web/index.php?r=${path}`, { method: 'POST', headers, body });
      expect([path, body, failed.mock.calls]).toEqual([path, body, []]);
    }
});

test('what the mall refuses can say more than words', async () => {
  const call = mall('test.refused');
  answerAll(call, () => {
    throw new Refusal('今日砍价次数已用完', 400, { error_type: 'limit' });
  });
  const answer = await mallServer.request(`/web/index.php?r=${call.path}`, { method: 'POST' });
  const told = { code: 1, msg: '今日砍价次数已用完', data: { error_type: 'limit' } };
  expect(await answer.json()).toEqual(told);
});
