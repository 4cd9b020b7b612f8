import { own, type Found, type PageAsked } from '../base/call';
import { minuteText } from '../base/format';

/** An announcement of the office to all residents, or a notice to one user. */
export interface Notice {
  id: number;
  headline: string;
  /** Rich text. */
  content: string;
  time?: string | null;
  /** 1 if the notice is unread: the opposite of the field's name. */
  haveRead: 0 | 1;
}

/** The headlines of notices to a single user, by their kind; announcements have headlines of their own. */
export const noticeKinds = {
  /** A request to share a household. */
  binding: '绑定通知',
  /** A decision on the user's role, such as owner or cleaner. */
  certification: '认证通知',
  /** All that has no kind of its own. */
  system: '系统通知',
  /** A full smart bin, for cleaners. */
  full: '满溢通知',
  /** A step of a pickup. */
  recycling: '回收物品通知',
} as const;
export type NoticeKind = keyof typeof noticeKinds;

/** The state of a request to share a household: 2 is pending, 0 accepted, 1 refused. */
export type RelationState = 0 | 1 | 2;

/** "12.24 08:05", with the year in front if it isn't the current one. */
export const noticeTime = (time?: string | null, year = new Date().getFullYear()) =>
  minuteText(time ?? '')
    .replace(`${year}-`, '')
    .replaceAll('-', '.');

export interface NoticeDetails {
  id: number;
  headline?: string;
  content: string;
  time?: string | null;
  /** For a request to share a household: the id of the user who has sent it, and its state. */
  oppositeId?: number;
  isRefuse?: RelationState;
}

/** The office's announcements to all residents, newest first. */
export const systemNotices = own<PageAsked, Found<Notice>>('/notice/system', { sends: 'form' });

/** Notices to the user alone, newest first. */
export const myNotices = own<PageAsked, Found<Notice>>('/notice/inform', { sends: 'form' });

/** One notice or announcement; loading it marks it as read. */
export const noticeDetails = own<{ id: string }, NoticeDetails>('/notice/InformDetails', {
  gone: '消息不存在',
  sends: 'form',
});

/** Mark all announcements, or all notices to the user, as read. */
export const readSystemNotices = own('/notice/readSystem', { sends: 'form' });
export const readMyNotices = own('/notice/readInform', { sends: 'form' });

/** The instructions for a pickup of recyclables: a title (`value`) and one long picture. */
export const recyclingNotice = own<void, { value: string; img: string }>('/forum/getRoleArticle');
