import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { answerAll, ownServer, Refusal } from '../base/answer';
import { pageOf } from '../base/paging';
import { id, maybe, paging } from '../base/shapes';
import { webPage } from '../base/webPages';
import { dayIn } from '../base/days';
import { articleById, articles, type Article } from '@/resources/community/article';

/** Reads an article of the office from the folder `articles`, as HTML. */
const readArticle = (fileName: string) =>
  readFileSync(join(import.meta.dirname, 'articles', `${fileName}.html`), 'utf8');

const PAGE_SIZE = 6;

/** The articles' files, newest first. */
const fileNames = [
  'sorting',
  'pickup',
  'reading-corner',
  'kitchen-waste',
  'award',
  'playground',
  'harmful',
  'clothes',
];

/** The office's articles, newest first. The heading of each file is the article's title. */
const allArticles = fileNames.map((fileName, index): Article => {
  const [, title, content] = /<h1>(.*)<\/h1>(.*)/s.exec(readArticle(fileName))!;
  // One article every five days, the newest from yesterday.
  const date = dayIn(-(index * 5 + 1));
  return {
    id: index + 1,
    title: title!,
    cover: `/images/articles/${index + 1}.png`,
    date,
    content: content!,
  };
});

/** An article by the name of its file. The forum shows the office's articles as well. */
export const articleNamed = (fileName: string) => allArticles[fileNames.indexOf(fileName)]!;

answerAll(articles, v.object({ page: maybe(paging.page) }), ({ asked }) => {
  const { list } = pageOf(allArticles, { page: asked.page, size: PAGE_SIZE });
  // The list doesn't need the articles' text.
  return { list: list.map(({ content: _content, ...row }) => row) };
});

answerAll(articleById, v.object({ article_id: id() }), ({ asked }) => {
  const article = allArticles.find(({ id }) => id === asked.article_id);
  if (!article) throw new Refusal('文章不存在或已下架', 404);
  return { article };
});

/** The article about sorting as a web page: a banner of the home tab leads there. */
ownServer.get('/service/sorting', (c) => c.html(webPage(readArticle('sorting'))));
