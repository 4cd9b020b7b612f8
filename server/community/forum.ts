import { articles } from '../mall/article';
import { open } from '../base/own';
import { pageOf } from '../base/paging';
import type { ForumArticle } from '@/resources/community/forum';

const posts = articles.map(({ id, title, cover, date, content }): ForumArticle => {
  return { id, title, content, imgs: JSON.stringify([cover]), layout: 1, time: `${date} 09:30:00` };
});

/** One by its `id`, or those whose title has the text `likeName`, page by page. */
open('/forum/getArticle', ({ body }) => {
  const { id, likeName = '' } = body;
  const found = posts.filter((post) =>
    id === undefined ? post.title.includes(likeName) : post.id === Number(id),
  );
  return pageOf(found, body);
});
