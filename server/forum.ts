import { articles } from './articles';
import { open } from './own';
import type { ForumArticle } from '@/resources/forum';

const posts = articles.map(({ id, title, cover, date, content }): ForumArticle => {
  return { id, title, content, imgs: JSON.stringify([cover]), layout: 1, time: `${date} 09:30:00` };
});

/** One by its `id`, or those whose title has the text `likeName`, page by page. */
open('/forum/getArticle', ({ body }) => {
  const { id, likeName = '', page = 1, size = 10 } = body;
  const found = posts.filter((post) =>
    id === undefined ? post.title.includes(likeName) : post.id === Number(id),
  );
  const start = (Math.max(1, Number(page)) - 1) * Number(size);
  return { list: found.slice(start, start + Number(size)), lastPage: Math.ceil(found.length / Number(size)) };
});
