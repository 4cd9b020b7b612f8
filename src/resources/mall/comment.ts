import { mall } from '../base/call';

/** What a buyer says of some goods. */
export interface MallComment {
  id: number;
  avatar: string;
  /** Masked: "林**" */
  nickname: string;
  time: string;
  /** The options that were bought, in words. */
  attr_name: string;
  content: string;
  pic_url: string[];
  /** The shop's answer; may be empty. */
  reply_content: string;
}

/** One of the lists that they are in: "好评(12)". */
export interface CommentTab {
  index: number;
  name: string;
  count: number;
}

/** Ten a page, empty after the last; `status` is a tab's `index`. */
export const mallComments = mall<
  { goods_id: number | string; page: number; size?: number; status?: number },
  { comments: MallComment[]; comment_count: CommentTab[] }
>('goods.comments_list', { method: 'GET' });
