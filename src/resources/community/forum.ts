import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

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

export const findArticles = async (likeName: string) => {
  const { data } = await request<Answer<{ list: ForumArticle[] }>>({
    ...{ url: api.forum.getArticle, data: { likeName }, header: JSON_BODY },
  });
  return data.list;
};
