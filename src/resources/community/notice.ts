import { own, type Found, type PageAsked } from '../base/call';
import { minuteText } from '../base/format';

/** Something that the office tells the residents. */
export interface Notice {
  id: number;
  headline: string;
  /** Rich text. */
  content: string;
  time?: string | null;
  /** 1 as long as it is unread. */
  haveRead: 0 | 1;
}

/** The kinds of notices to one person, as their headlines say; announcements have titles of their own. */
export const noticeKinds = {
  binding: '绑定通知',
  certification: '认证通知',
  system: '系统通知',
  full: '满溢通知',
  recycling: '回收物品通知',
} as const;
export type NoticeKind = keyof typeof noticeKinds;

/** Where a request for a relation stands: 2 waits for an answer, 0 is agreed, 1 refused. */
export type RelationState = 0 | 1 | 2;

/** "12.24 08:05", and the year before it when that isn't the current one. */
export const noticeTime = (time?: string | null, year = new Date().getFullYear()) =>
  minuteText(time ?? '')
    .replace(`${year}-`, '')
    .replaceAll('-', '.');

export interface NoticeDetails {
  id: number;
  headline?: string;
  content: string;
  time?: string | null;
  /** Who asks for a relation. */
  oppositeId?: number;
  isRefuse?: RelationState;
}

/** What the office tells everybody, newest first. */
export const systemNotices = own<PageAsked, Found<Notice>>('/notice/system', { sends: 'form' });

/** What the caller alone is told, newest first. */
export const myNotices = own<PageAsked, Found<Notice>>('/notice/inform', { sends: 'form' });

/** One notice of either list; asking for it marks it as read. */
export const noticeDetails = own<{ id: string }, NoticeDetails>('/notice/InformDetails', {
  gone: '消息不存在',
  sends: 'form',
});

export const readSystemNotices = own('/notice/readSystem', { sends: 'form' });
export const readMyNotices = own('/notice/readInform', { sends: 'form' });

/** What to know before handing in recyclables: a title and one long picture. */
export const recyclingNotice = own<void, { value: string; img: string }>('/forum/getRoleArticle');
