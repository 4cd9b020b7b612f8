/*
 * Loads the articles once, on import, and serves them from memory: the list without their texts, a
 * single one in full. The web pages read their file again at each request, so an edited article
 * shows there at once, but in `articles` only after a restart.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { openMall } from '../base/mall';
import { ownServer, Refusal } from '../base/own';
import { pageOf } from '../base/paging';
import { dateText } from '@/core/utils';
import type { Article } from '@/resources/mall/article';

const read = (name: string) => readFileSync(join(import.meta.dirname, 'documents', `${name}.html`), 'utf8');

const DAY = 86_400_000;
const PAGE = 6;

/** Newest first; the heading of each file is the article's title. */
export const articles = [
  ...['sorting', 'pickup', 'reading-corner', 'kitchen-waste'],
  ...['award', 'playground', 'harmful', 'clothes'],
].map((name, index): Article => {
  // The `s` flag lets `.` match line breaks too, so `content` is everything after the heading. A
  // file without an h1 heading makes the import fail.
  const [, title, content] = /<h1>(.*)<\/h1>(.*)/s.exec(read(`articles/${name}`))!;
  // Counted back from the start of the server: 1 day for the first name, 6 for the second, 36 for
  // the eighth. The order of the names thus keeps the list newest first.
  const date = dateText(new Date(Date.now() - (index * 5 + 1) * DAY));
  return {
    id: index + 1,
    title: title!,
    cover: `/images/articles/${index + 1}.png`,
    date,
    content: content!,
  };
});

openMall('article/list', ({ query }) => {
  const { list } = pageOf(articles, { page: query.page, size: PAGE });
  return { list: list.map(({ content: _text, ...row }) => row) };
});

openMall('article/detail', ({ query }) => {
  const article = articles.find(({ id }) => id === Number(query.article_id));
  if (!article) throw new Refusal('文章不存在或已下架');
  return { article };
});

/** A text as a web page of its own. */
export const webPage = (text: string) => read('page').replace('<main></main>', () => `<main>${text}</main>`);

/** Web pages of the own server, and what stands for the pages of others: chat and storefront. */
const pages = {
  '/images/protocol.html': 'protocol',
  '/images/mobileProtocol.html': 'mobileProtocol',
  '/service/chat': 'chat',
  '/service/government': 'government',
  '/service/sorting': 'articles/sorting',
  '/service/reading-corner': 'articles/reading-corner',
  '/service/pickup': 'articles/pickup',
  '/plugins/mobile/h5/mall/3/': 'shop',
};

for (const [path, name] of Object.entries(pages)) ownServer.get(path, (c) => c.html(webPage(read(name))));
