import { own, type PageAsked } from '../base/call';
import { minuteText, timeChange, timeOf } from '../base/format';
import { DAY } from '../base/time';

/** An event that neighbours take part in. */
export interface Activity {
  id: number;
  headline: string;
  /** The cover: relative to the own server's root, or a whole address. */
  imga: string;
  address_name: string;
  /** The full address. Some lists leave out this field and `endTime`. */
  adress?: string;
  /** "2026-12-24 18:30:00" */
  startTime: string;
  endTime?: string;
  price: number | string;
  /** One of `activityKinds`. */
  activityCode: string;
  /** The number of places, and how many are free. Some servers leave out both in lists, and `joined`. */
  num?: number;
  left?: number;
  /** Whether the user has signed up already. */
  joined?: boolean;
}

/** The server's codes for the kinds of activities, by their names: popular and online ones. */
export const activityKinds = { 热门: '1', 线上: '2' };

export interface ActivityDetails extends Activity {
  adress: string;
  /** Rich text. */
  detail: string;
  /** The addresses of the pictures; the page skips those that are null. */
  imgs: (string | null)[];
}

/** The reason why the user can't sign up; undefined if they can. */
export function closedBecause({ endTime, joined, left }: Activity) {
  if (endTime && endTime < timeChange(Date.now())) return '已结束';
  if (joined) return '已报名';
  return left === 0 ? '已报满' : undefined;
}

type Times = Required<Pick<Activity, 'startTime' | 'endTime'>>;
/** The next times of an activity that the office repeats each week: the given ones, if they aren't over yet. */
export function nextTimes({ startTime, endTime }: Times, now = Date.now()): Times {
  const weeks = Math.max(0, Math.floor((now - timeOf(endTime)) / (7 * DAY)) + 1);
  const later = (time: string) => timeChange(timeOf(time) + weeks * 7 * DAY);
  return { startTime: later(startTime), endTime: later(endTime) };
}

const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'];

/** The date of an activity in lists: "12/24 周四" */
export function activityDay({ startTime }: Pick<Activity, 'startTime'>) {
  const day = (startTime ?? '').split(' ')[0]!;
  if (!day) return '';
  return `${day.split('-').slice(1).join('/')} ${weekdays[new Date(`${day}T00:00`).getDay()] ?? ''}`;
}

export const isFree = ({ price }: Pick<Activity, 'price'>) => Number(price) === 0;

/** The times of start and end, as far as they are known, on the activity's own page: "2026.12.24 18:30" */
export const timeTexts = ({ startTime, endTime }: Partial<Pick<Activity, 'startTime' | 'endTime'>>) =>
  [startTime, endTime].flatMap((time) => (time ? minuteText(time).replaceAll('-', '.') : []));

/** Popular activities. */
export const hotActivities = own<void, Activity[]>('/activity/getActivity', { sends: 'form' });

export const onlineActivities = own<PageAsked, { list: Activity[]; total: number }>(
  '/activity/getXSActivity',
  { sends: 'form' },
);

/** Searches activities by a part of the name. */
export const findActivities = own<{ headline: string }, Activity[]>('/activity/getAll', { sends: 'form' });

/** The real server reads the activity's id from both `id` and `url`. */
export const activityDetails = own<{ id: number | string; url: number | string }, ActivityDetails>(
  '/activity/getActivityData',
  { gone: '活动不存在', sends: 'form' },
);

/** The person responsible for an activity; only the back office sees this record. */
export interface Publisher {
  userName: string;
  phone: string;
  /** The ID-card number. */
  identity: string;
  /** The community's name. */
  address: string;
}

/** The maximum number of pictures of an activity. */
export const MOST_PICTURES = 5;

/** The empty form of a new activity; its times have no seconds. */
export const newActivity = () => ({
  headline: '',
  detail: '',
  activityCode: '',
  price: '0.00',
  num: 1 as number | string,
  address_name: '',
  /** Null until the user chooses a place on the map. */
  adress: null as string | null,
  longitude: '',
  latitude: '',
  startTime: '',
  endTime: '',
  /** The day for signing up. It may stay empty, and no page shows it. */
  time: '',
  /** The pictures, one in each field; `imgs` only repeats the first picture. */
  imga: '',
  imgb: '',
  imgc: '',
  imgd: '',
  imge: '',
  imgs: [] as string[],
  /** The app always sends 1 in `slideshowCode` and `putaway`. The local server ignores both. */
  slideshowCode: 1,
  putaway: 1,
});
export type NewActivity = ReturnType<typeof newActivity>;

export const publishActivity = own<NewActivity & { publisher: Publisher }>('/activity/add', { once: true });

/**
 * A user's application to take part. `startTime` tells for which date of a weekly activity. The server ignores the other
 * fields about the activity: `address`, `endTime` and `img`.
 */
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

/** An activity that the user has signed up for. */
export interface Joined {
  activityId: number;
  headline: string;
  img: string;
  address: string;
  startTime: string;
  endTime: string;
}

/** The user's activities, the next one first. */
export const joinedActivities = own<void, Joined[]>('/apply/my', { sends: 'form' });

const shortMoment = (time: string) => time.slice(5, 16).replaceAll('-', '月');

/** "05月12 14:30-05月13 16:00" */
export const periodText = ({ startTime, endTime }: Pick<Joined, 'startTime' | 'endTime'>) =>
  `${shortMoment(startTime)}-${shortMoment(endTime)}`;
