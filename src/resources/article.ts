/*
 * Loads mall articles, a list page or a single one, through one helper that unwraps the answer.
 */
import { mallApi } from '@/core/mallApi';
import { request, type Answer } from '@/core/request';

/** A mall article as the list shows it. */
export interface ArticleRow {
  id: number;
  title: string;
  cover: string;
  date: string;
}

export interface Article extends ArticleRow {
  /** Rich text. */
  content: string;
}

async function get<T>(url: string, data: object) {
  const answer = await request<Answer<T>>({ url, method: 'get', data }, 2);
  // Callers catch the answer's `msg` itself, not an `Error` around it.
  if (answer.code !== 0) throw answer.msg;
  return answer.data;
}

/**
 * Page 1 is requested without a `page` value.
 */
export const listArticles = async (page: number) =>
  (await get<{ list: ArticleRow[] }>(mallApi.article.list, page > 1 ? { page } : {})).list;

export const readArticle = async (article_id: string) =>
  (await get<{ article: Article }>(mallApi.article.detail, { article_id })).article;
