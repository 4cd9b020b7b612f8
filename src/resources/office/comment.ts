import { mall } from '../base/call';
import type { GradeLevel, MallComment } from '../mall/goods/comment';

/** What a buyer says of some goods, as the mall's office reads it. */
export interface OfficeComment extends MallComment {
  /** 1: it stands before all others on the page of its goods. */
  is_top: 0 | 1;
  /** 0: shoppers don't find it. */
  is_show: 0 | 1;
  goods_name: string;
  goods_pic: string;
}

/** The lists by what is still to be answered, by their numbers. */
export const replied = { 2: '全部', 0: '未回复', 1: '已回复' };
export const EVERY_REPLY = 2;

export const REPLY_LENGTH = 300;

export const officeComments = mall<
  { score: GradeLevel; is_reply: number; page: number },
  { list: OfficeComment[] }
>('app_admin.comments', { method: 'GET' });
export const pinComment = mall<{ id: number; status: 0 | 1 }, string>('app_admin.comments_top', {
  worded: true,
});
export const showComment = mall<{ id: number; is_show: 0 | 1 }>('app_admin.comments_show');

export const commentReply = mall<{ id: number | string }, { list: OfficeComment }>(
  'app_admin.comments_reply',
  { method: 'GET' },
);
export const replyToComment = mall<{ id: number; reply_content: string }>('app_admin.comments_reply');
