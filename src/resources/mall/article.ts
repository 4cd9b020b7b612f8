/*
 * Reads the mall's articles: a page of rows for the list, or one article with its text. Both calls
 * go through `get`, which passes the answer through `accepted` before the wanted field is taken
 * out.
 */
import { mallApi } from '@/core/mallApi';
import { accepted, request, type Answer } from '@/core/request';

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

const get = async <T>(url: string, data: object) =>
  accepted(await request<Answer<T>>({ url, method: 'get', data }, 2));

/**
 * The first page is asked for without a `page` parameter; only later ones send it.
 */
export const listArticles = async (page: number) =>
  (await get<{ list: ArticleRow[] }>(mallApi.article.list, page > 1 ? { page } : {})).list;

export const readArticle = async (article_id: string) =>
  (await get<{ article: Article }>(mallApi.article.detail, { article_id })).article;
