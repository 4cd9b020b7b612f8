import { own, type PageAsked } from '../base/call';
import { minuteText, timeChange, timeOf } from '../base/format';
import { DAY } from '../base/time';

/** Something that neighbours do together. */
export interface Activity {
  id: number;
  headline: string;
  /** The cover: relative to the own server's root, or a whole address. */
  imga: string;
  address_name: string;
  /** The whole address; some lists leave it to the activity's own page, and when it ends. */
  adress?: string;
  /** "2026-12-24 18:30:00" */
  startTime: string;
  endTime?: string;
  price: number | string;
  activityCode: string;
  /** How many can take part, and how many more can. */
  num?: number;
  left?: number;
  /** The caller takes part already. */
  joined?: boolean;
}

/** What kind an activity is, by the code that the server has for it. */
export const activityKinds = { 热门: '1', 线上: '2' };

export interface ActivityDetails extends Activity {
  adress: string;
  /** Rich text. */
  detail: string;
  imgs: (string | null)[];
}

/** Why nobody, or not this person, can sign up any more. */
export function closedBecause({ endTime, joined, left }: Activity) {
  if (endTime && endTime < timeChange(Date.now())) return '已结束';
  if (joined) return '已报名';
  return left === 0 ? '已报满' : undefined;
}

type Times = Required<Pick<Activity, 'startTime' | 'endTime'>>;
/** When something that is on each week is on next. */
export function nextTimes({ startTime, endTime }: Times, now = Date.now()): Times {
  const weeks = Math.max(0, Math.floor((now - timeOf(endTime)) / (7 * DAY)) + 1);
  const later = (time: string) => timeChange(timeOf(time) + weeks * 7 * DAY);
  return { startTime: later(startTime), endTime: later(endTime) };
}

const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'];

/** When an activity is, as lists say it: "12/24 周四" */
export function activityDay({ startTime }: Pick<Activity, 'startTime'>) {
  const day = (startTime ?? '').split(' ')[0]!;
  if (!day) return '';
  return `${day.split('-').slice(1).join('/')} ${weekdays[new Date(`${day}T00:00`).getDay()] ?? ''}`;
}

export const isFree = ({ price }: Pick<Activity, 'price'>) => Number(price) === 0;

/** When it begins and ends, as far as it is told, as the activity's own page says it: "2026.12.24 18:30" */
export const momentsOf = ({ startTime, endTime }: Partial<Pick<Activity, 'startTime' | 'endTime'>>) =>
  [startTime, endTime].flatMap((time) => (time ? minuteText(time).replaceAll('-', '.') : []));

/** Activities that many go to. */
export const hotActivities = own<void, Activity[]>('/activity/getActivity', { sends: 'form' });

export const onlineActivities = own<PageAsked, { list: Activity[]; total: number }>(
  '/activity/getXSActivity',
  { sends: 'form' },
);

/** By a part of the name. */
export const findActivities = own<{ headline: string }, Activity[]>('/activity/getAll', { sends: 'form' });

/** The real server reads the id under two names. */
export const activityDetails = own<{ id: number | string; url: number | string }, ActivityDetails>(
  '/activity/getActivityData',
  { gone: '活动不存在', sends: 'form' },
);

/** Who answers for an activity. Nobody but the office gets to see it. */
export interface Publisher {
  userName: string;
  phone: string;
  /** The ID-card number. */
  identity: string;
  /** The community's name. */
  address: string;
}

export const MOST_PICTURES = 5;

/** An activity as it is published; times come without seconds. */
export const newActivity = () => ({
  headline: '',
  detail: '',
  activityCode: '',
  price: '0.00',
  num: 1 as number | string,
  address_name: '',
  adress: null as string | null,
  longitude: '',
  latitude: '',
  startTime: '',
  endTime: '',
  time: '',
  imga: '',
  imgb: '',
  imgc: '',
  imgd: '',
  imge: '',
  imgs: [] as string[],
  slideshowCode: 1,
  putaway: 1,
});
export type NewActivity = ReturnType<typeof newActivity>;

export const publishActivity = own<NewActivity & { publisher: Publisher }>('/activity/add', { once: true });

/** Somebody who wants to take part. What is said of the activity is the server's to know. */
export interface ActivitySignUp {
  userName: string;
  phone: string;
  company: string;
  email: string;
  activityId: number | string;
  address: string;
  startTime: string;
  endTime: string;
  img: string;
}

export const joinActivity = own<ActivitySignUp>('/apply/join', {
  once: true,
  about: ({ activityId }) => activityId,
});

/** An activity that the caller has signed up for. */
export interface Joined {
  activityId: number;
  headline: string;
  img: string;
  address: string;
  startTime: string;
  endTime: string;
}

/** The soonest first. */
export const joinedActivities = own<void, Joined[]>('/apply/my', { sends: 'form' });

const shortMoment = (time: string) => time.slice(5, 16).replaceAll('-', '月');

/** "05月12 14:30-05月13 16:00" */
export const periodText = ({ startTime, endTime }: Pick<Joined, 'startTime' | 'endTime'>) =>
  `${shortMoment(startTime)}-${shortMoment(endTime)}`;
