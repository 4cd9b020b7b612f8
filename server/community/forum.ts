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

const kinds = addTypes(categorySets.forum, '新鲜事', '邻里互助', '分类课堂', '生活妙招');

// A comment is a post with an `article`, so that likes work the same for both; `answer` is the reply of the article's
// author. `likes` and `views` are made-up numbers, to which those of real users are added. `layout` tells how lists
// arrange an article's pictures.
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
    [news, help, lessons, tips].forEach((posts, index) => posts.forEach((post) => seed(kinds[index]!, post))),
);

function seed(type: number, { ago, article: name, layout = 1, comments = [], ...post }: PostSeed) {
  const officeArticle = name ? articleNamed(name) : undefined;
  const imgs = officeArticle
    ? [officeArticle.cover]
    : (post.pictures ?? []).map((picture) => `/images/posts/${picture}.png`);
  // The pictures stand behind the first paragraph.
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
  for (const [name, content, after, likes = 0, answer = null] of comments) {
    const account = row<{ id: number }>('SELECT id FROM accounts WHERE name = ?', name)!.id;
    const at = minutesAgo(Math.max(ago - after, 1));
    insert('posts', { article, account, content, at, likes, answer });
  }
}

/** SQL: whether the user likes a post, and how many likes it has. */
const likesSql = `EXISTS (SELECT 1 FROM post_likes WHERE post = posts.id AND account = ?) AS isPraise,
  likes + (SELECT count(*) FROM post_likes WHERE post = posts.id) AS praiseNum`;
const asShown = <T extends { isPraise: unknown }>(post: T) => ({ ...post, isPraise: Boolean(post.isPraise) });

const filter = v.object({
  id: maybe(id()),
  typeId: maybe(id()),
  likeName: maybe(text()),
  ...paging,
  page: maybe(paging.page),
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
  return { list: list.map(asShown), lastPage };
});

answerAll(forumComments, v.object({ postId: id() }), ({ asked, user }) => ({
  list: rows<ForumComment>(
    `SELECT posts.id, account AS userId, name, headerimg, content, at AS time, answer AS authorComment, ${likesSql}
     FROM posts JOIN accounts ON accounts.id = account WHERE article = ? ORDER BY at DESC, posts.id DESC`,
    user?.id ?? 0,
    asked.postId,
  ).map(asShown),
}));

/** The liked article or comment. */
const ofPost = v.object({ parentId: id() });

answer(like, ofPost, ({ asked, user }) => {
  if (!row('SELECT 1 FROM posts WHERE id = ?', asked.parentId)) throw new Refusal('内容不存在或已删除', 404);
  run('INSERT OR IGNORE INTO post_likes VALUES (?, ?)', asked.parentId, user.id);
});

answer(unlike, ofPost, ({ asked, user }) => {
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
    // The comment was deleted before, but the answer to that request was lost.
    if (!found) return;
    if (!found.article || found.account !== user.id) throw new Refusal('只能删除自己的评论', 403);
    run('DELETE FROM post_likes WHERE post = ?', asked.id);
    run('DELETE FROM posts WHERE id = ?', asked.id);
  }),
);
