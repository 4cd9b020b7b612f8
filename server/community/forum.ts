import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { pageOf } from '../base/paging';
import { id, paging, text } from '../base/shapes';
import { allArticles } from '../mall/article';
import { forumArticles, type ForumArticle } from '@/resources/community/forum';

const posts = allArticles.map(({ id, title, cover, date, content }): ForumArticle => {
  return { id, title, content, imgs: JSON.stringify([cover]), layout: 1, time: `${date} 09:30:00` };
});

answerAll(forumArticles, v.object({ id: id(), likeName: text(), ...paging }), ({ asked }) => {
  const { id, likeName } = asked;
  const found = posts.filter((post) => (id ? post.id === id : post.title.includes(likeName)));
  return pageOf(found, asked);
});
