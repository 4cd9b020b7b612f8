import { own, type Found, type PageAsked } from '../base/call';

/** What articles and comments have in common: people like them. */
export interface Liked {
  id: number;
  /** The caller does. */
  isPraise: boolean;
  praiseNum: number;
}

/** What the forum's readers find. */
export interface ForumArticle extends Liked {
  title: string;
  /** Rich text. */
  content: string;
  /** The pictures' paths as a text: `["/a.png","/b.png"]` */
  imgs: string;
  /** How the list arranges the pictures. */
  layout: number;
  time: string;
  /** How many have read it, and how many comments there are. */
  activeNum: number;
  replyNum: number;
}

export interface ForumComment extends Liked {
  userId: number | string;
  name: string;
  headerimg: string | null;
  content: string;
  time: string;
  /** What the article's author says to it. */
  authorComment?: string | null;
}

export const picturesOf = ({ imgs }: Pick<ForumArticle, 'imgs'>) =>
  (imgs ?? '')
    .replace(/[[\]"]/g, '')
    .split(',')
    .filter(Boolean);

/** Those of a type, the newest first; one by its `id`; or those whose title has the text `likeName`. */
export const forumArticles = own<
  { id?: number | string; likeName?: string; typeId?: number } & Partial<PageAsked>,
  Found<ForumArticle>
>('/forum/getArticle');

/** The newest first. */
export const forumComments = own<{ postId: number | string }, { list: ForumComment[] }>('/forum/getComment');

/** Articles and comments have their ids in common. */
export const like = own<{ parentId: number }>('/forum/addPraise');
export const likeNoMore = own<{ parentId: number }>('/forum/delPraise');

export const COMMENT_LENGTH = 200;
export const comment = own<{ postId: number | string; content: string }>('/forum/addComment', {
  once: true,
  about: ({ postId }) => postId,
});
export const deleteComment = own<{ id: number }>('/forum/delComment');
