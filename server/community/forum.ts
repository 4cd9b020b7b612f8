import * as v from 'valibot';
import './neighbourSeeds';
import { help, lessons, news, tips, type PostSeed } from './postSeeds';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { paragraphs } from '../base/markup';
import { pageOfRows } from '../base/paging';
import { id, maybe, paging, text } from '../base/shapes';
import { addTypes } from '../base/type';
import { articleNamed } from './article';
import { timeChange } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';
import { categorySets } from '@/resources/base/type';
import {
  comment,
  COMMENT_LENGTH,
  deleteComment,
  forumArticles,
  forumComments,
  like,
  unlike,
  type ForumArticle,
  type ForumComment,
} from '@/resources/community/forum';

/** The ids of the forum's categories. */
const categoryIds = addTypes(categorySets.forum, '新鲜事', '邻里互助', '分类课堂', '生活妙招');

// `posts` has articles and comments, so that likes work the same for both. A comment has the id of its article, and can
// have an `answer`, the reply of the article's author. An article has a category (`type`), and a `layout`, which tells
// how lists arrange its pictures (`ForumArticle`). `likes` and `views` are made-up numbers: those of real users, from
// the other two tables, are added.
table(
  `CREATE TABLE posts (
    id INTEGER PRIMARY KEY AUTOINCREMENT, article INTEGER REFERENCES posts, account INTEGER REFERENCES accounts,
    type INTEGER, title TEXT, content TEXT NOT NULL, imgs TEXT, layout INTEGER, at TEXT NOT NULL, answer TEXT,
    likes INTEGER NOT NULL DEFAULT 0, views INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX comments_of ON posts (article);
  CREATE TABLE post_likes (
    post INTEGER NOT NULL REFERENCES posts, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (post, account)
  );
  CREATE TABLE post_readers (
    post INTEGER NOT NULL REFERENCES posts, account INTEGER NOT NULL REFERENCES accounts, PRIMARY KEY (post, account)
  );`,
  () =>
    [news, help, lessons, tips].forEach((posts, index) =>
      posts.forEach((post) => seed(categoryIds[index]!, post)),
    ),
);

/**
 * Adds a made-up article and its comments. If the seed names an article of the office, the text and picture are copied
 * from there.
 */
function seed(type: number, { ago, article: fileName, layout = 1, comments = [], ...post }: PostSeed) {
  const officeArticle = fileName ? articleNamed(fileName) : undefined;
  const imgs = officeArticle
    ? [officeArticle.cover]
    : (post.pictures ?? []).map((picture) => `/images/posts/${picture}.png`);
  // The pictures follow after the first paragraph.
  const [firstParagraph, ...otherParagraphs] = paragraphs(post.text ?? '').split(/(?<=<\/p>)/);
  const pictureTags = imgs
    .map((picture) => `<img src="${picture}" width="600" height="400" alt="" />`)
    .join('');
  const minutesAgo = (minutes: number) => timeChange(Date.now() - minutes * MINUTE);
  const article = insert('posts', {
    type,
    title: post.title || officeArticle!.title,
    layout,
    at: minutesAgo(ago),
    content: officeArticle?.content ?? [firstParagraph, pictureTags, ...otherParagraphs].join(''),
    imgs: JSON.stringify(imgs),
    likes: post.likes,
    views: post.views,
  });
  for (const [name, content, minutesLater, likes = 0, answer = null] of comments) {
    const account = row<{ id: number }>('SELECT id FROM accounts WHERE name = ?', name)!.id;
    const at = minutesAgo(Math.max(ago - minutesLater, 1));
    insert('posts', { article, account, content, at, likes, answer });
  }
}

/** Columns of a query for posts: whether the user (the parameter) likes a post, and how many likes the post has. */
const likesSql = `EXISTS (SELECT 1 FROM post_likes WHERE post = posts.id AND account = ?) AS isPraise,
  likes + (SELECT count(*) FROM post_likes WHERE post = posts.id) AS praiseNum`;
/** A post as the app gets it: SQL answers 1 or 0 for `isPraise`. */
const shownPost = <T extends { isPraise: unknown }>(post: T) => ({
  ...post,
  isPraise: Boolean(post.isPraise),
});

/** The wanted articles: one by its id, those of a category, or those with `likeName` in their title. */
const filter = v.object({
  id: maybe(id()),
  typeId: maybe(id()),
  likeName: maybe(text()),
  ...paging,
  page: maybe(paging.page), // missing if the app asks for one article by its id
});

answerAll(forumArticles, filter, ({ asked: { id, typeId, likeName, page, size }, user }) => {
  const reader = user?.id ?? 0;
  // Opening an article counts as a view, once for each user.
  if (id && reader)
    run(
      'INSERT OR IGNORE INTO post_readers SELECT id, ? FROM posts WHERE id = ? AND article IS NULL',
      reader,
      id,
    );
  // Missing ids are 0, and a missing `likeName` is empty: then that condition matches all articles.
  const where = `article IS NULL AND (? = 0 OR id = ?) AND (? = 0 OR type = ?) AND instr(title, ?)`;
  const values = [id, id, typeId, typeId, likeName];
  const { list, lastPage } = pageOfRows<ForumArticle>(
    { page, size },
    `SELECT id, title, content, imgs, layout, at AS time, ${likesSql},
       views + (SELECT count(*) FROM post_readers WHERE post = posts.id) AS activeNum,
       (SELECT count(*) FROM posts AS comments WHERE comments.article = posts.id) AS replyNum
     FROM posts WHERE ${where} ORDER BY at DESC, id DESC`,
    reader,
    ...values,
  );
  return { list: list.map(shownPost), lastPage };
});

answerAll(forumComments, v.object({ postId: id() }), ({ asked, user }) => ({
  list: rows<ForumComment>(
    `SELECT posts.id, account AS userId, name, headerimg, content, at AS time, answer AS authorComment, ${likesSql}
     FROM posts JOIN accounts ON accounts.id = account WHERE article = ? ORDER BY at DESC, posts.id DESC`,
    user?.id ?? 0,
    asked.postId,
  ).map(shownPost),
}));

/** `parentId` is the id of the liked article or comment. */
const likedPost = v.object({ parentId: id() });

answer(like, likedPost, ({ asked, user }) => {
  if (!row('SELECT 1 FROM posts WHERE id = ?', asked.parentId)) throw new Refusal('内容不存在或已删除', 404);
  run('INSERT OR IGNORE INTO post_likes VALUES (?, ?)', asked.parentId, user.id);
});

answer(unlike, likedPost, ({ asked, user }) => {
  run('DELETE FROM post_likes WHERE post = ? AND account = ?', asked.parentId, user.id);
});

answer(
  comment,
  v.object({ postId: id(), content: text(COMMENT_LENGTH, '请输入评论内容') }),
  ({ asked: { postId, content }, user }) => {
    if (!row('SELECT 1 FROM posts WHERE id = ? AND article IS NULL', postId))
      throw new Refusal('文章不存在', 404);
    insert('posts', { article: postId, account: user.id, content, at: timeChange(Date.now()) });
  },
);

answer(deleteComment, v.object({ id: id() }), ({ asked, user }) =>
  transaction(() => {
    const sql = 'SELECT account, article FROM posts WHERE id = ?';
    const found = row<{ account: number | null; article: number | null }>(sql, asked.id);
    // The app may ask again because the answer to its first request was lost: the comment is deleted already.
    if (!found) return;
    if (!found.article || found.account !== user.id) throw new Refusal('只能删除自己的评论', 403);
    run('DELETE FROM post_likes WHERE post = ?', asked.id);
    run('DELETE FROM posts WHERE id = ?', asked.id);
  }),
);
