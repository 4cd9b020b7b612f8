/*
 * Checks activities from publishing to signing up and repeating, by sending the requests that the
 * app sends. `person` gives a user whose `ask` returns either the answer or the text of a refusal.
 * The tests share one database with its seeded activities, so what one test publishes is still
 * there in the next.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import './activity';
import { demo } from '../base/accountRecords';
import { openDatabase } from '../base/database';
import { runDueJobs } from '../base/due';
import { savePicture } from '../base/upload';
import { person } from '../../tests/person';
import { dayIn } from '../base/days';
import { newActivity, type Activity, type Joined } from '@/resources/community/activity';
import { timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

beforeAll(openDatabase);

/**
 * Far enough ahead that the form's end isn't past; cases override the times if they need others.
 */
const day = dayIn(9);
const publisher = {
  userName: '林晓梅',
  phone: '13800000001',
  identity: '110101199003070021',
  address: '滨江花园',
};
/**
 * A valid form with a single place, so that one sign-up fills the activity. Each case changes only
 * what it tests.
 */
const form = {
  ...newActivity(),
  publisher,
  headline: '天台观星',
  detail: '带上毯子',
  activityCode: '1',
  num: 1,
  adress: '滨江街道和平路36号',
  startTime: `${day} 19:00`,
  endTime: `${day} 21:00`,
};

async function publish(change: object = {}) {
  const owner = person(demo.resident);
  const told = await owner.ask('/activity/add', { ...form, ...change });
  // The list puts the highest id first, so the first entry is the new activity. After a refusal it
  // is an older one, so the refusal cases look only at `told`.
  return { told, activity: (await owner.ask('/activity/getActivity', {}))[0] };
}

// The checks run in order, so a change must pass the earlier ones to reach its own message. That
// is why the past end comes with a past start: otherwise the start would be after the end, and the
// first message would appear.
test.each([
  ['an end before the start', { endTime: `${day} 18:00` }, '结束时间不能小与开始时间'],
  [
    'an end that is past',
    { startTime: '2020-01-01 08:00', endTime: '2020-01-01 09:00' },
    '结束时间已过，请重新选择',
  ],
  ['a date that does not exist', { startTime: '2027-02-31 08:00' }, '时间有误'],
  ['no place for anybody', { num: 0 }, '报名人数至少为1'],
  ['a picture from elsewhere', { imga: 'https://elsewhere.example/a.png' }, '图片有误，请重新上传'],
  [
    'no publisher',
    { publisher: { userName: '', phone: '', identity: '', address: '' } },
    '请填写完整发布者信息',
  ],
])('an activity with %s is refused', async (_case, change, reason) =>
  expect((await publish(change)).told).toBe(reason),
);

test('of ten users who sign up for the last place at once, one gets it', async () => {
  const { activity } = await publish();
  const people = Array.from({ length: 10 }, (_, at) => person(`1370000000${at}`));
  const signUp = { activityId: activity.id, userName: '邻居', phone: '13700000000' };
  // All ten requests start before any is awaited, so that they compete for the place.
  const told = await Promise.all(people.map(({ ask }) => ask('/apply/join', signUp)));
  expect(told.filter((said) => said === '报名人数已满')).toHaveLength(9);
  const shown = await Promise.all(people.map(({ ask }) => ask('/activity/getActivity', {})));
  expect(shown.filter(([{ joined }]) => joined)).toHaveLength(1);
  expect(shown.map(([{ left }]) => left)).toEqual(people.map(() => 0));
  const joined = await Promise.all(people.map(({ ask }) => ask('/apply/my', {})));
  // The ten lists are joined into one: a single entry in it proves that no refused user has a
  // sign-up stored.
  expect(joined.flat()).toMatchObject([{ activityId: activity.id, headline: '天台观星' }]);
});

test('the text of an activity is escaped, and the personal data of its publisher are not sent', async () => {
  const detail = '第一行 <script>alert(1)</script>\n第二行 & 完';
  // In `latin1` the character \x89 stays one byte; UTF-8 would turn it into two, and the file
  // would no longer begin like a PNG.
  const path = await savePicture(new File([Buffer.from('\x89PNG\r\n', 'latin1')], 'a.png'));
  // The address names a server, but the answer below must have only the path.
  const { activity } = await publish({ detail, imga: `http://127.0.0.1:5173${path}` });
  const told = await person(demo.tenant).ask('/activity/getActivityData', { id: activity.id });
  expect(told).toMatchObject({
    detail: '<p>第一行 &lt;script>alert(1)&lt;/script></p><p>第二行 &amp; 完</p>',
    imgs: [path],
    price: '0.00',
    startTime: `${day} 19:00:00`,
  });
  // Searches the whole answer as text, so the number would be found in a nested field too.
  expect(JSON.stringify(told)).not.toContain(publisher.identity);
});

// Id 1 is the last activity of `hot`, as the seeds are inserted in reverse.
test('an activity of the office is repeated with new sign-ups', async () => {
  const { ask } = person(demo.tenant);
  const told = async (): Promise<Activity> => ask('/activity/getActivityData', { id: 1 });
  const before = await told();
  const signUp = { activityId: 1, userName: '刘洋', phone: '13700000000', startTime: before.startTime };
  await ask('/apply/join', signUp);
  expect(await told()).toMatchObject({ joined: true, left: before.left! - 1 });

  // Only `Date` is faked, so real timers still run while requests are awaited. Eight days after
  // the end, a repeat one week later would be over already, so the activity must move by two
  // weeks.
  vi.useFakeTimers({ toFake: ['Date'], now: timeOf(before.endTime!) + 8 * DAY });
  runDueJobs();
  const after = await told();
  expect(timeOf(after.startTime) - timeOf(before.startTime)).toBe(14 * DAY);
  expect(after).toMatchObject({ joined: false, left: after.num });
  // A page that was open since then still sends the old date.
  expect(await ask('/apply/join', signUp)).toBe('活动已结束');
  await ask('/apply/join', { ...signUp, startTime: after.startTime });
  const joined: Joined[] = await ask('/apply/my', {});
  // Both dates remain, as each sign-up stores its own times.
  expect(joined.map(({ startTime }) => startTime)).toEqual([before.startTime, after.startTime]);
  // Without this, later tests in this file would run on the shifted clock.
  vi.useRealTimers();
});
