import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { answerAll, ownServer, Refusal } from '../base/answer';
import { pageOf } from '../base/paging';
import { id, maybe, paging } from '../base/shapes';
import { webPage } from '../base/webPages';
import { dayIn } from '../base/days';
import { articleById, articles, type Article } from '@/resources/community/article';

const readArticle = (name: string) =>
  readFileSync(join(import.meta.dirname, 'articles', `${name}.html`), 'utf8');

const PAGE_SIZE = 6;

const names = [
  'sorting',
  'pickup',
  'reading-corner',
  'kitchen-waste',
  'award',
  'playground',
  'harmful',
  'clothes',
];

/** Newest first; the heading of each file is the article's title. */
const allArticles = names.map((name, index): Article => {
  const [, title, content] = /<h1>(.*)<\/h1>(.*)/s.exec(readArticle(name))!;
  const date = dayIn(-(index * 5 + 1));
  return {
    id: index + 1,
    title: title!,
    cover: `/images/articles/${index + 1}.png`,
    date,
    content: content!,
  };
});

/** An article by the name of its file, for the forum, which shows the office's articles as well. */
export const articleNamed = (name: string) => allArticles[names.indexOf(name)]!;

answerAll(articles, v.object({ page: maybe(paging.page) }), ({ asked }) => {
  const { list } = pageOf(allArticles, { page: asked.page, size: PAGE_SIZE });
  return { list: list.map(({ content: _text, ...row }) => row) };
});

answerAll(articleById, v.object({ article_id: id() }), ({ asked }) => {
  const article = allArticles.find(({ id }) => id === asked.article_id);
  if (!article) throw new Refusal('文章不存在或已下架', 404);
  return { article };
});

/** The article about sorting as a web page: a banner of the home tab leads there. */
ownServer.get('/service/sorting', (c) => c.html(webPage(readArticle('sorting'))));
