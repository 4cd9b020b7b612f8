import { mall } from '../base/call';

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

export const articles = mall<{ page?: number }, { list: ArticleRow[] }>('article.list', { method: 'GET' });

export const articleById = mall<{ article_id: string }, { article: Article }>('article.detail', {
  gone: { article: '文章不存在或已下架' },
  method: 'GET',
});
