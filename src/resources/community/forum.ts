import { own, type Found, type PageAsked } from '../base/call';

/** A record that users can like: an article or a comment. */
export interface Liked {
  id: number;
  /** Whether the user likes it. */
  isPraise: boolean;
  praiseNum: number;
}

/** An article of the forum. */
export interface ForumArticle extends Liked {
  title: string;
  /** Rich text. */
  content: string;
  /** The pictures' paths as a text: `["/a.png","/b.png"]` */
  imgs: string;
  /**
   * How the list arranges the pictures. 0: a small one beside the title, 1: one below the other, 2 and 3: two or three
   * side by side.
   */
  layout: number;
  time: string;
  /** The numbers of readers and of comments. */
  activeNum: number;
  replyNum: number;
}

export interface ForumComment extends Liked {
  userId: number | string;
  name: string;
  headerimg: string | null;
  content: string;
  time: string;
  /** The reply of the article's author. */
  authorComment?: string | null;
}

/** The paths of an article's pictures. */
export const picturesOf = ({ imgs }: Pick<ForumArticle, 'imgs'>) =>
  (imgs ?? '')
    .replace(/[[\]"]/g, '')
    .split(',')
    .filter(Boolean);

/**
 * Finds the articles of a category (`typeId`), newest first; one article by its `id`; or those with `likeName` in their
 * title.
 */
export const forumArticles = own<
  { id?: number | string; likeName?: string; typeId?: number } & Partial<PageAsked>,
  Found<ForumArticle>
>('/forum/getArticle');

/** The comments of the article with the id `postId`, newest first. */
export const forumComments = own<{ postId: number | string }, { list: ForumComment[] }>('/forum/getComment');

/** Likes the article or the comment with the id `parentId`; no article has the same id as a comment. */
export const like = own<{ parentId: number }>('/forum/addPraise');
export const unlike = own<{ parentId: number }>('/forum/delPraise');

/** The maximum length of a comment. */
export const COMMENT_LENGTH = 200;
export const comment = own<{ postId: number | string; content: string }>('/forum/addComment', {
  once: true,
  about: ({ postId }) => postId,
});
export const deleteComment = own<{ id: number }>('/forum/delComment');
