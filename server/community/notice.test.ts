/*
 * Checks notices from storage to the app's answers, mixing direct calls such as `notify` with
 * requests to `ownServer`. A user's session token goes into a request function, which returns
 * either the data or the refusal's text. The tests share one database, so read marks and notices
 * left by one test are still there in the next.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { answerRequest, notify, notifyLater, hasPendingRequest, noticeHtml } from './notice';
import { accountByPhone, demo, newSession } from '../base/accountRecords';
import { ownServer } from '../base/answer';
import { openDatabase } from '../base/database';
import { noticeTime, type Notice } from '@/resources/community/notice';

beforeAll(openDatabase);

const person = (phone: string) => {
  const { id } = accountByPhone(phone)!;
  return { id, ask: as(newSession(id)) };
};
/**
 * A failed request doesn't throw: it yields the message, so tests can compare refusals as plain
 * strings.
 */
const as =
  (token = '') =>
  async (path: string, data: object = { page: 1, size: 10 }) => {
    const headers = { token, 'content-type': 'application/json' };
    const answer = await ownServer.request(path, { method: 'POST', headers, body: JSON.stringify(data) });
    const { data: told, message } = await answer.json();
    return answer.ok ? told : message;
  };
const visitor = as();

/**
 * `haveRead` is 1 for a notice that is still unread, so the filter counts unread ones, on the
 * first page of ten only.
 */
const unread = async (ask: typeof visitor, path: string) =>
  (await ask(path)).list.filter(({ haveRead }: Notice) => haveRead).length;

test('all users get announcements, and each user has own unread marks', async () => {
  const [reader, other] = [person(demo.resident), person(demo.owner)];
  const { list, lastPage } = await visitor('/notice/system', { page: 2, size: 4 });
  // Seven announcements in pages of four leave three on page 2.
  expect([list.length, lastPage]).toEqual([3, 2]);
  expect(list[0].time).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.0$/);
  expect(await unread(visitor, '/notice/system')).toBe(0);

  // Fetching the details marks this one announcement as read, hence 6 of 7 below.
  const { headline } = await reader.ask('/notice/InformDetails', { id: list[0].id });
  expect(headline).toBe(list[0].headline);
  expect(await unread(reader.ask, '/notice/system')).toBe(6);
  await reader.ask('/notice/readSystem');
  expect(await unread(reader.ask, '/notice/system')).toBe(0);
  expect(await unread(other.ask, '/notice/system')).toBe(7);
});

test('a personal notice is visible only to its reader', async () => {
  const [reader, other] = [person(demo.resident), person(demo.owner)];
  // Clears the marks of earlier notices, so that the final count of 1 can only be the new notice.
  await reader.ask('/notice/readInform');
  notify(reader.id, 'system', '您好');
  const [notice] = (await reader.ask('/notice/inform')).list;
  expect(notice).toMatchObject({ headline: '系统通知', content: '您好', haveRead: 1 });
  expect((await other.ask('/notice/inform')).list).toEqual([]);
  expect((await visitor('/notice/inform')).list).toEqual([]);
  expect(await other.ask('/notice/InformDetails', { id: notice.id })).toBe('消息不存在');
  expect(await visitor('/notice/InformDetails', { id: notice.id })).toBe('请先登录');
  await other.ask('/notice/readInform');
  expect(await unread(reader.ask, '/notice/inform')).toBe(1);
});

test('a delayed notice appears only after the office has taken its time', async () => {
  const { id, ask } = person(demo.recycler);
  notifyLater(id, 'certification', '认证已通过');
  expect((await ask('/notice/inform')).list).toEqual([]);
  // The notice is stored at once, but queries skip it until its time has come. The jump must
  // exceed `settings.operatorDelay`; only `Date` is faked, so real timers keep running during the
  // request.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 4000 });
  expect((await ask('/notice/inform')).list).toHaveLength(1);
  vi.useRealTimers();
});

test('a request is answered only once, and only by the user who was asked', async () => {
  const [asked, sender] = [person(demo.resident), person(demo.owner)];
  notify(asked.id, 'binding', '申请', { from: sender.id, roomId: 1, joinsAs: 3 });
  // Times have whole seconds, so notices may tie; the higher id then comes first.
  const { id } = (await asked.ask('/notice/inform')).list[0];
  expect(await asked.ask('/notice/InformDetails', { id })).toMatchObject({
    oppositeId: sender.id,
    isRefuse: 2,
  });
  expect(hasPendingRequest(sender.id, asked.id)).toBe(true);
  // The request is looked up by its receiver, so even its sender finds none.
  expect(() => answerRequest(id, sender.id, 0)).toThrow('申请不存在');
  expect(answerRequest(id, asked.id, 0)).toMatchObject({ from: sender.id, roomId: 1, joinsAs: 3 });
  expect(() => answerRequest(id, asked.id, 1)).toThrow('该申请已处理');
  expect(await asked.ask('/notice/InformDetails', { id })).toMatchObject({ isRefuse: 0 });
  expect(hasPendingRequest(sender.id, asked.id)).toBe(false);
});

test("HTML in a user's name is escaped in a notice", () => {
  const name = '<a href="/pages/web/web?url=http://evil.example">点这里</a>';
  // Only inserted values are escaped, not the template's own tags. The expected text relies on
  // `escapeHtml` leaving `>` and quotes unchanged.
  expect(noticeHtml`<h2>${name}</h2>来了`).toBe(`<h2>${name.replaceAll('<', '&lt;')}</h2>来了`);
});

// The year is left out when it equals the second argument.
test.each([
  ['2026-12-24 08:05:00.0', '12.24 08:05'],
  ['2025-12-24 08:05:00.0', '2025.12.24 08:05'],
])('in 2026 %s reads %s', (time, text) => expect(noticeTime(time, 2026)).toBe(text));
