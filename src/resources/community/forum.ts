import { own, type Found, type PageAsked } from '../base/call';

/** What the forum's readers find. */
export interface ForumArticle {
  id: number;
  title: string;
  /** Rich text. */
  content: string;
  /** The pictures' paths as a JSON text. */
  imgs: string;
  /** How the list arranges the pictures. */
  layout: number;
  time: string;
}

/** One by its `id`, or those whose title has the text `likeName`. */
export const forumArticles = own<
  { id?: number | string; likeName?: string } & Partial<PageAsked>,
  Found<ForumArticle>
>('/forum/getArticle');
