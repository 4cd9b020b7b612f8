/*
 * Sends requests straight to the two server objects, without a network port, and checks how they
 * deal with bodies and methods that the app wouldn't normally send. The first two tests go through
 * the calls that the loaded modules have registered, so a new call is covered without a change
 * here. The others register small operations of their own under `test.` and look at the answers.
 * All share one database and one silenced `console.warn`, set up before them.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import * as v from 'valibot';
import { accountByPhone, demo, newSession } from './accountRecords';
import { openDatabase } from './database';
import { id, maybe, text, unread } from './shapes';
import { answerAll, mallServer, operations, ownServer, Refusal } from './answer';
import { mall } from '@/resources/base/call';

/**
 * The glob is lazy: it gives functions that import a module when called. Test files are left out,
 * as importing them would register their tests here too.
 */
const resources = import.meta.glob(['../*/*.ts', '../*/*/*.ts', '!../**/*.test.ts']);

// Modules declare their tables and calls while they load, so the database is opened only after the
// last import. The demo accounts used below come from those tables.
beforeAll(async () => {
  for (const load of Object.values(resources)) await load();
  openDatabase();
});

/**
 * In turn: JSON that breaks off, JSON that is an array instead of an object, fields that throw
 * when converted to a string because their `toString` is no function, and multipart without a
 * boundary.
 */
const malformedBodies = [
  ['application/json', '{"id":'],
  ['application/json', '[null]'],
  ['application/json', '{"id":{"toString":1},"phone":{"toString":1}}'],
  ['multipart/form-data', 'a=1'],
] as const;

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

test('a malformed body never breaks a call of the own server', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const token = newSession(accountByPhone(demo.owner)!.id);
  const paths = ownServer.routes.filter(({ method }) => method === 'POST').map(({ path }) => path);
  for (const path of paths)
    for (const [type, body] of malformedBodies) {
      const headers = { token, 'content-type': type };
      const { status } = await ownServer.request(path, { method: 'POST', headers, body });
      // A refusal with a 4xx status is fine. Path and body are compared as well, so that a failure
      // shows which request caused it.
      expect([path, body, status < 500]).toEqual([path, body, true]);
    }
});

test('a malformed body never breaks a call of the mall', async () => {
  // For the mall, a logged error is the sign of a failure, not the status.
  const failed = vi.spyOn(console, 'error').mockImplementation(() => {});
  const token = newSession(accountByPhone(demo.owner)!.id);
  for (const path of operations.keys())
    for (const [type, body] of malformedBodies) {
      const headers = { 'X-Access-Token': token, 'content-type': type };
      await mallServer.request(`/web/index.php?r=${path}`, { method: 'POST', headers, body });
      expect([path, body, failed.mock.calls]).toEqual([path, body, []]);
    }
});

test('a required parameter can be empty, but not left out; the console names the missing one', async () => {
  const call = mall<{ name: string; since: string; by: string; page?: number }, object>('test.needs');
  const shape = v.object({ name: text(9, '请输入姓名'), since: text(), by: unread, page: maybe(id()) });
  answerAll(call, shape, ({ asked }) => asked);
  // The spy may still hold warnings from earlier tests, which would spoil the exact comparison
  // below.
  const warned = vi.mocked(console.warn).mockClear();
  const told = async (asked: Record<string, string>) => {
    const body = new URLSearchParams(asked);
    const answer = await mallServer.request(`/web/index.php?r=${call.path}`, { method: 'POST', body });
    const { data, msg } = await answer.json();
    return data ?? msg;
  };
  // `page` was left out and becomes 0, while the empty `since` passes because its shape has no
  // message for that case.
  expect(await told({ name: '梅', since: '', by: '1' })).toEqual({ name: '梅', since: '', by: '1', page: 0 });
  expect(await told({ name: '', since: '', by: '' })).toBe('请输入姓名');
  expect(warned).not.toHaveBeenCalled();
  // A missing field gets the general message and a warning for the developer, unlike the empty
  // `name` above, which gets its own message and no warning.
  expect(await told({ name: '梅', by: '' })).toBe('填写的内容有误');
  expect(await told({ name: '梅', since: '' })).toBe('填写的内容有误');
  expect(warned.mock.calls).toEqual([
    ['api/test/needs was asked without "since"'],
    ['api/test/needs was asked without "by"'],
  ]);

  // @ts-expect-error: a required parameter can't be optional,
  answerAll(mall<{ name: string }, object>('test.open'), v.object({ name: maybe(text()) }), () => ({}));
  // @ts-expect-error: nor missing in the shape,
  answerAll(mall<{ name: string }, object>('test.passed'), v.object({}), () => ({}));
  // @ts-expect-error: and an optional one can't be required.
  answerAll(mall<{ name?: string }, object>('test.needed'), v.object({ name: text() }), () => ({}));
});

test('a refusal of the mall can have further fields', async () => {
  const call = mall('test.refused');
  answerAll(call, () => {
    throw new Refusal('今日砍价次数已用完', 400, { error_type: 'limit' });
  });
  const answer = await mallServer.request(`/web/index.php?r=${call.path}`, { method: 'POST' });
  // The third argument of `Refusal` arrives as `data`, next to the message.
  const told = { code: 1, msg: '今日砍价次数已用完', data: { error_type: 'limit' } };
  expect(await answer.json()).toEqual(told);
});

test('an operation declared for POST never runs by another method', async () => {
  const call = mall('test.posted');
  const done = vi.fn();
  answerAll(call, done);
  for (const method of ['GET', 'HEAD', 'PUT', 'POST'])
    await mallServer.request(`/web/index.php?r=${call.path}`, { method });
  // The one run comes from POST, which also proves that the path is right and the other three
  // methods weren't just sent to a wrong address.
  expect(done).toHaveBeenCalledOnce();
});
