/*
 * Checks the smart bins on the real server and one database, which is opened once and keeps its
 * data from test to test. Drops are recorded directly or through the form's address, and the
 * effects are read back as notices, cleaning records and points. Time is moved by faking only
 * `Date`; the real clock returns after each test.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { points } from './drop';
import { recordDrop } from './simulatedBins';
import { accountByPhone, demo, newSession } from '../base/accountRecords';
import { ownServer } from '../base/answer';
import { openDatabase } from '../base/database';
import { runDueJobs } from '../base/due';
import { assignRole } from '../account/role';
import { roles } from '@/resources/account/account';
import { QR_CODE_TTL } from '@/resources/community/residentCode';

beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

const person = (phone: string) => {
  const { id } = accountByPhone(phone)!;
  return { id, token: newSession(id) };
};

test('when a bin is full, the cleaners are notified, and soon after it is emptied', async () => {
  const { id, token } = person(demo.recycler);
  // Notices and cleaning records go to the accounts with this role. Here one account both drops
  // the waste and cleans.
  assignRole({ id }, roles.cleaner, { name: '陈师傅', idNumber: '', phone: '' }, { street: '滨江街道' });
  const newest = async (path: string) => {
    const answer = await ownServer.request(`${path}?id=&page=1&size=10`, {
      method: 'POST',
      headers: { token },
    });
    return (await answer.json()).data.list[0];
  };
  // Nine drops here and one at another bin make ten in all, but each bin has its own count. So
  // nobody is notified until the tenth drop at `bin-2`.
  for (let drop = 0; drop < 9; drop++) recordDrop('bin-2', id, 0);
  recordDrop('bin-3', id, 0);
  expect(await newest('/notice/inform')).toBeUndefined();
  recordDrop('bin-2', id, 0);
  const full = { headline: '满溢通知', content: '和平里小区 南门的智能回收箱已满，请及时清理。' };
  expect(await newest('/notice/inform')).toMatchObject(full);

  expect(await newest('/wx//cleanRecord/1/10')).not.toMatchObject({ address: '和平里小区 南门' });
  // The emptying is a scheduled job, so it is missing from the records until its time has come.
  // The 4 seconds must exceed `settings.operatorDelay`.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 4000 });
  runDueJobs();
  expect(await newest('/wx//cleanRecord/1/10')).toMatchObject({ address: '和平里小区 南门' });
});

test("a resident's QR code expires after some minutes, and other values are not accepted as codes", async () => {
  const { id, token } = person(demo.resident);
  const path = await (await ownServer.request('/code/jpg', { headers: { token } })).text();
  const code = path.split('/').at(-1)!;
  const before = points.balance(id);
  // Answers the points gained since the start of the test, not those of this drop. A refused drop
  // therefore leaves the result at 2.
  const drop = async (code: string, bin = 'bin-1') => {
    await ownServer.request('/local/bins', { method: 'POST', body: new URLSearchParams({ code, bin }) });
    return points.balance(id) - before;
  };
  expect(await drop(code)).toBe(2);
  expect(await drop(code, 'elsewhere')).toBe(2);
  // A form without a code arrives as the text "undefined", because the server converts the field
  // with `String`.
  for (const guess of ['', 'undefined', token, String(id), demo.resident]) expect(await drop(guess)).toBe(2);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + QR_CODE_TTL + 1 });
  expect(await drop(code)).toBe(2);
  expect((await ownServer.request(path)).status).toBe(404);
});
