import { mall } from '../base/call';
import type { GradeLevel, MallComment } from '../mall/goods/comment';

/** A buyer's review of goods, as the mall's office sees it. */
export interface OfficeComment extends MallComment {
  /** 1: pinned to the top of the goods' reviews. */
  is_top: 0 | 1;
  /** 0: hidden from shoppers. */
  is_show: 0 | 1;
  goods_name: string;
  goods_pic: string;
}

/**
 * The filters of the list, by the codes that are sent as `is_reply`: reviews without a reply, those with one, and all.
 */
export const replied = { 0: '未回复', 1: '已回复', 2: '全部' };
/** The filter that finds all reviews. */
export const EVERY_REPLY = 2;

/** The maximum length of a reply. */
export const REPLY_LENGTH = 300;

/** Reviews with the grade `score` (3: good, 2: medium, 1: bad) that match a filter of `replied`. */
export const officeComments = mall<
  { score: GradeLevel; is_reply: number; page: number },
  { list: OfficeComment[] }
>('app_admin.comments', { method: 'GET' });
/** Pins a review (`status` 1) or unpins it (0), and answers the server's message. */
export const pinComment = mall<{ id: number; status: 0 | 1 }, string>('app_admin.comments_top', {
  worded: true,
});
/** Shows a review to shoppers (`is_show` 1), or hides it (0). */
export const showComment = mall<{ id: number; is_show: 0 | 1 }>('app_admin.comments_show');

/** A single review, although the field is named `list`, for the page on which the office replies. */
export const commentReply = mall<{ id: number | string }, { list: OfficeComment }>(
  'app_admin.comments_reply',
  { method: 'GET' },
);
export const replyToComment = mall<{ id: number; reply_content: string }>('app_admin.comments_reply');
