import * as v from 'valibot';
import './neighbourSeeds';
import { hot, online } from './activitySeeds';
import { notify, noticeHtml } from './notice';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, rows, run, table, transaction } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { paragraphs } from '../base/markup';
import { pageOf } from '../base/paging';
import { id, list, number, oneOf, phoneNumber, sizedPaging, text, unread, whole } from '../base/shapes';
import { uploadedPath } from '../base/upload';
import { idNumberReg } from '@/resources/base/checks';
import { minuteText, moneyText, timeChange, timeOf } from '@/resources/base/format';
import {
  activityDetails,
  activityKinds,
  closedBecause,
  nextTimes,
  findActivities,
  hotActivities,
  joinActivity,
  joinedActivities,
  MOST_PICTURES,
  onlineActivities,
  publishActivity,
  type Activity,
  type Joined,
} from '@/resources/community/activity';

const { 热门: HOT, 线上: ONLINE } = activityKinds;

interface ActivityRow extends Omit<Required<Activity>, 'left' | 'joined'> {
  /** The account that has published it; null for activities of the office. */
  account: number | null;
  detail: string;
  /** A JSON list of paths. */
  pictures: string;
  /** The number of users who have signed up for the current date. */
  taken: number;
  /** 1 if the user has signed up for the current date. */
  mine: 0 | 1;
}

// `num` is the number of people who can take part. `time` is the day for signing up that the publisher has chosen: it
// is stored, but no page shows it. `publisher` has personal data, which only the office may see. A sign-up is for one
// date, as the office repeats its activities.
table(
  `CREATE TABLE activities (
    id INTEGER PRIMARY KEY, account INTEGER REFERENCES accounts, headline TEXT NOT NULL, detail TEXT NOT NULL,
    activityCode TEXT NOT NULL, price TEXT NOT NULL, num INTEGER NOT NULL, address_name TEXT NOT NULL, adress TEXT NOT NULL,
    longitude TEXT NOT NULL DEFAULT '', latitude TEXT NOT NULL DEFAULT '', startTime TEXT NOT NULL, endTime TEXT NOT NULL,
    time TEXT NOT NULL DEFAULT '', pictures TEXT NOT NULL, publisher TEXT
  );
  CREATE TABLE sign_ups (
    activity INTEGER NOT NULL REFERENCES activities, account INTEGER NOT NULL REFERENCES accounts, startTime TEXT NOT NULL,
    endTime TEXT NOT NULL, userName TEXT NOT NULL, phone TEXT NOT NULL, company TEXT NOT NULL, email TEXT NOT NULL,
    PRIMARY KEY (activity, account, startTime)
  );
  CREATE INDEX sign_ups_of ON sign_ups (account);`,
  () => {
    const addSignUp = (
      activity: number,
      times: Pick<ActivityRow, 'startTime' | 'endTime'>,
      { id, name, phone }: { id: number; name: string; phone: string | null },
    ) =>
      insert('sign_ups', {
        activity,
        account: id,
        ...times,
        userName: name,
        phone: phone ?? '',
        company: '',
        email: '',
      });
    const resident = accountByPhone(demo.resident)!;
    const neighbours = rows<typeof resident>('SELECT * FROM accounts WHERE phone IS NULL ORDER BY id');
    const add = (activityCode: string, seeds: typeof hot) =>
      // Lists begin with the highest id, so the first activity is added last.
      seeds.reverse().forEach(({ date, from, to, picture, price = 0, taken = 0, ...activity }) => {
        const times = { startTime: `${date} ${from}:00`, endTime: `${date} ${to}:00` };
        const added = insert('activities', {
          ...activity,
          ...times,
          activityCode,
          price: moneyText(price),
          detail: paragraphs(activity.detail),
          pictures: JSON.stringify([`/images/activities/${picture}.png`]),
        });
        neighbours.slice(0, taken).forEach((neighbour) => addSignUp(added, times, neighbour));
        // The demo resident has taken part in the activities that are over.
        if (times.endTime < now()) addSignUp(added, times, resident);
        scheduleEnd({ id: added, ...times });
      });
    add(HOT, hot);
    add(ONLINE, online);
  },
);

const now = () => timeChange(Date.now());

/** The kind of job that runs when an activity of the office is over. */
const END = 'activity over';
const scheduleEnd = ({ id, endTime }: Pick<ActivityRow, 'id' | 'endTime'>) =>
  scheduleJob(timeOf(endTime) - Date.now(), END, id);

/** The office repeats its activities in a later week. They keep their ids, so that links to them stay valid. */
onJob(END, (id) => {
  const activity = activityOf(Number(id));
  const next = nextTimes(activity);
  run('UPDATE activities SET startTime = ?, endTime = ? WHERE id = ?', next.startTime, next.endTime, id);
  scheduleEnd({ ...activity, ...next });
});

/** The part of a query that finds the sign-ups for an activity's current date. */
const currentSignUps =
  'FROM sign_ups WHERE activity = activities.id AND sign_ups.startTime = activities.startTime';

/**
 * The activities that match the condition `where`, in which `value` replaces the question mark. Newest come first, and
 * those that are over last.
 */
const activitiesWhere = (where: string, value: string | number, user?: { id: number }) =>
  rows<ActivityRow>(
    `SELECT *, (SELECT count(*) ${currentSignUps}) AS taken, EXISTS (SELECT 1 ${currentSignUps} AND sign_ups.account = ?) AS mine
     FROM activities WHERE ${where} ORDER BY endTime < '${now()}', id DESC`,
    user?.id ?? 0,
    value,
  );

/** The first picture of an activity. */
const coverOf = ({ pictures }: Pick<ActivityRow, 'pictures'>): string => JSON.parse(pictures)[0] ?? '';

function shownActivity(activity: ActivityRow): Required<Activity> {
  const { id, headline, address_name, adress, startTime, endTime, price, activityCode, num, taken, mine } =
    activity;
  return {
    id,
    headline,
    imga: coverOf(activity),
    address_name,
    adress,
    startTime,
    endTime,
    price,
    activityCode,
    num,
    left: Math.max(0, num - taken),
    joined: Boolean(mine),
  };
}

answerAll(hotActivities, ({ user }) => activitiesWhere('activityCode = ?', HOT, user).map(shownActivity));

answerAll(onlineActivities, v.object(sizedPaging), ({ asked, user }) => {
  const all = activitiesWhere('activityCode = ?', ONLINE, user);
  return { list: pageOf(all, asked).list.map(shownActivity), total: all.length };
});

answerAll(findActivities, v.object({ headline: text() }), ({ asked, user }) =>
  activitiesWhere('instr(headline, ?)', asked.headline, user).slice(0, 50).map(shownActivity),
);

function activityOf(id: number, user?: { id: number }) {
  const [activity] = activitiesWhere('id = ?', id, user);
  if (!activity) throw new Refusal('活动不存在', 404);
  return activity;
}

answerAll(activityDetails, v.object({ id: id(), url: unread }), ({ asked, user }) => {
  const activity = activityOf(asked.id, user);
  return { ...shownActivity(activity), detail: activity.detail, imgs: JSON.parse(activity.pictures) };
});

/** A date and time that exists, such as "2026-12-24 18:30"; `messageIfEmpty` refuses an empty one. */
const dateAndTime = (messageIfEmpty: string) =>
  v.pipe(
    text(19, messageIfEmpty),
    v.transform(minuteText),
    // A day that doesn't exist, such as February 30, would become another one.
    v.check((time) => minuteText(timeChange(time.replace(' ', 'T'))) === time, '时间有误'),
    v.transform((time) => `${time}:00`),
  );

const publisher = v.object({
  userName: text(30, '请填写完整发布者信息'),
  phone: phoneNumber('手机号有误'),
  identity: v.pipe(text(18), v.check(idNumberReg, '身份证有误')),
  address: text(100, '请填写完整发布者信息'),
});
const picture = text(400);
const activityForm = v.object({
  publisher,
  headline: text(30, '活动名称不为空'),
  adress: text(400, '地址不为空'),
  startTime: dateAndTime('请选择开始时间'),
  endTime: dateAndTime('请选择结束时间'),
  detail: text(5000, '内容不为空'),
  activityCode: oneOf([HOT, ONLINE], '请选择活动类型'),
  num: whole('报名人数至少为1', 1, 100_000),
  price: number('价格有误', 0, 1e6),
  time: text(19),
  address_name: text(),
  longitude: text(24),
  latitude: text(24),
  // The pictures, in their order; empty if there are fewer.
  imga: picture,
  imgb: picture,
  imgc: picture,
  imgd: picture,
  imge: picture,
  imgs: list(picture, MOST_PICTURES),
  slideshowCode: unread,
  putaway: unread,
});

answer(publishActivity, activityForm, ({ asked, user }) => {
  const { publisher, imga, imgb, imgc, imgd, imge, price, detail, ...rest } = asked;
  // These fields aren't stored: `imgs` repeats the first picture, the others are always 1.
  const { imgs: _imgs, slideshowCode: _slideshowCode, putaway: _putaway, ...activity } = rest;
  if (activity.startTime > activity.endTime) throw new Refusal('结束时间不能小与开始时间');
  if (activity.endTime < now()) throw new Refusal('结束时间已过，请重新选择');
  const pictures = [imga, imgb, imgc, imgd, imge].filter(Boolean).map(uploadedPath);
  if (pictures.includes(undefined)) throw new Refusal('图片有误，请重新上传');
  insert('activities', {
    ...activity,
    account: user.id,
    detail: paragraphs(detail),
    price: moneyText(price),
    pictures: JSON.stringify(pictures),
    publisher: JSON.stringify(publisher),
  });
});

const signUpForm = v.object({
  activityId: id(),
  userName: text(30, '请输入姓名'),
  phone: phoneNumber('号码错误'),
  company: text(100),
  email: text(100),
  address: unread,
  startTime: text(19),
  endTime: unread,
  img: unread,
});

/** The messages for users who can't sign up, by the reason from `closedBecause`. */
const refusals = { 已结束: '活动已结束', 已报名: '您已报名该活动', 已报满: '报名人数已满' };

/** Runs in one transaction, so that the last place is given only once. */
answer(joinActivity, signUpForm, ({ asked, user }) =>
  transaction(() => {
    const activity = activityOf(asked.activityId, user);
    const { startTime, endTime } = activity;
    // The page may have been open since last week: the date that it shows is over then.
    const isEarlierDate = asked.startTime && asked.startTime !== startTime;
    const closedReason = isEarlierDate ? '已结束' : closedBecause(shownActivity(activity));
    if (closedReason) throw new Refusal(refusals[closedReason]);
    const { userName, phone, company, email } = asked;
    const person = { account: user.id, userName, phone, company, email };
    insert('sign_ups', { activity: activity.id, startTime, endTime, ...person });
    if (activity.account)
      notify(activity.account, 'system', noticeHtml`${userName}报名了您的活动“${activity.headline}”。`);
  }),
);

// The times are those of the sign-up: the activity itself may have moved on to a later date. The next one comes first;
// the page reverses those that are over.
answer(joinedActivities, ({ user }) =>
  rows<Pick<ActivityRow, 'id' | 'headline' | 'pictures' | 'adress' | 'startTime' | 'endTime'>>(
    `SELECT activities.*, sign_ups.startTime, sign_ups.endTime FROM activities JOIN sign_ups ON activity = id
     WHERE sign_ups.account = ? ORDER BY sign_ups.startTime, id`,
    user.id,
  ).map((activity): Joined => {
    const { id: activityId, headline, adress: address, startTime, endTime } = activity;
    return { activityId, headline, img: coverOf(activity), address, startTime, endTime };
  }),
);
