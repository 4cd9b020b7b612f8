import * as v from 'valibot';
import '../community/neighbourSeeds';
import './goods';
import { markCommented } from './order';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { pageOfRows } from '../base/paging';
import { id, maybe, oneOf, sizedPaging, text, whole } from '../base/shapes';
import { daysAgo } from '../base/days';
import { timeChange } from '@/resources/base/format';
import {
  COMMENT_LENGTH,
  STARS,
  commentables,
  commentOn,
  goodsComments,
  likeComment,
  unlikeComment,
  type Commentable,
  type GoodsComment,
} from '@/resources/storefront/comment';
import { orderStates } from '@/resources/storefront/order';

/** Made-up comments of neighbours, some with the seller's reply. */
const commentSeeds: [content: string, reply?: string][] = [
  ['包装很结实，楼下自提，下班顺路就拿了。'],
  ['第二次买了，家里老人喜欢。', '谢谢信任，替我们向老人家问好！'],
  ['比超市便宜，东西也不差。'],
  ['和图片一样，没有惊喜也没有失望。', '谢谢您的实话。哪里还能更好，欢迎到店里告诉我们。'],
  ['送得比说的还早，给店员点个赞。'],
  ['用了一个星期才来评价，确实好。'],
  ['邻居推荐的，我再推荐给别的邻居。', '谢谢您和您的邻居，下次一起来。'],
  ['买给爸妈的，他们很满意。'],
];

// `line` is the line of the order with which the buyer got the goods; made-up comments have none. `level` is the number
// of stars. `likes` is a made-up number, to which the likes of real users (`comment_likes`) are added.
table(
  `CREATE TABLE goods_comments (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES goods, account INTEGER NOT NULL REFERENCES accounts,
    line INTEGER UNIQUE REFERENCES order_lines, level INTEGER NOT NULL DEFAULT 5, content TEXT NOT NULL,
    createTime TEXT NOT NULL, reply TEXT, likes INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX comments_on ON goods_comments (goods);
  CREATE TABLE comment_likes (
    comment INTEGER NOT NULL REFERENCES goods_comments, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (comment, account)
  );`,
  () => {
    // Made-up neighbours have no phone number.
    const neighbours = rows<{ id: number }>('SELECT id FROM accounts WHERE phone IS NULL ORDER BY id');
    // Each goods get up to four comments. The factors below only vary them, the same way at each start.
    for (const { id: goods } of rows<{ id: number }>('SELECT id FROM goods'))
      for (let n = 0; n < (goods * 7) % 5; n++) {
        const [content, reply = null] = commentSeeds[(goods + 3 * n) % commentSeeds.length]!;
        insert('goods_comments', {
          goods,
          account: neighbours[(goods + 5 * n) % neighbours.length]!.id,
          content,
          reply,
          likes: (goods * 5 + n * 3) % 13,
          createTime: daysAgo(1 + n * 3 + (goods % 4)),
        });
      }
    // The demo resident has commented on the goods of completed orders.
    const { id: account } = accountByPhone(demo.resident)!;
    for (const { id: line, goodsId: goods } of rows<{ id: number; goodsId: number }>(
      'SELECT id, goodsId FROM order_lines WHERE commented',
    ))
      insert('goods_comments', { goods, account, line, content: '很满意，会再来。', createTime: daysAgo(8) });
  },
);

/** If `point` is "1", the comments with the most likes come first, otherwise the newest. */
const filter = v.object({ goodsId: id(), point: maybe(oneOf(['1', ''])), ...sizedPaging });

/** In the answer `point` is the number of likes, and `judge` is "true" if the user can still like the comment. */
answerAll(goodsComments, filter, ({ asked: { goodsId, point, page, size }, user }) =>
  pageOfRows<GoodsComment>(
    { page, size },
    `SELECT goods_comments.id, name, headerimg AS img, content, createTime, reply,
       likes + (SELECT count(*) FROM comment_likes WHERE comment = goods_comments.id) AS point,
       iif(EXISTS (SELECT 1 FROM comment_likes WHERE comment = goods_comments.id AND account = ?),
         'false', 'true') AS judge
     FROM goods_comments JOIN accounts ON accounts.id = account
     WHERE goods = ? ORDER BY ${point && 'point DESC,'} createTime DESC, goods_comments.id DESC`,
    user?.id ?? 0,
    goodsId,
  ),
);

answer(likeComment, v.object({ id: id() }), ({ asked, user }) => {
  if (!row('SELECT 1 FROM goods_comments WHERE id = ?', asked.id)) throw new Refusal('评论不存在', 404);
  run('INSERT OR IGNORE INTO comment_likes VALUES (?, ?)', asked.id, user.id);
});

answer(unlikeComment, v.object({ id: id() }), ({ asked, user }) => {
  run('DELETE FROM comment_likes WHERE comment = ? AND account = ?', asked.id, user.id);
});

const form = v.object({
  content: text(COMMENT_LENGTH),
  // The number of stars.
  level: whole(`请选择1到${STARS}颗星`, 1, STARS),
  /** The order's line with the goods. */
  lineId: id(),
});

// The types of `answer` don't cover lists, so both ends are cast.
answer(commentOn, v.array(form) as never, ({ asked, user }) =>
  transaction(() => {
    for (const { content, level, lineId: line } of asked as v.InferOutput<typeof form>[]) {
      // The same comment is sent again if the answer to the first request was lost.
      const sql = 'SELECT 1 FROM goods_comments WHERE line = ? AND account = ? AND level = ? AND content = ?';
      if (row(sql, line, user.id, level, content)) continue;
      // Refuses goods that the user can't comment on, or has commented on already.
      const { goodsId: goods } = markCommented(user, line);
      insert('goods_comments', {
        goods,
        account: user.id,
        line,
        level,
        content,
        createTime: timeChange(Date.now()),
      });
    }
  }),
);

/**
 * Goods of the user's received orders. The `orderState` "3" selects those that the user can still comment on, "4" those
 * with a comment, and "" both.
 */
answer(commentables, v.object({ orderState: oneOf(['', '3', '4']) }), ({ asked: { orderState }, user }) => ({
  list: rows<Commentable>(
    // Goods that were refunded before they were sent are marked as commented, but have no comment: they are left out.
    `SELECT goodsImg, goodsName, orderId, iif(commented, '4', '3') AS orderState
     FROM order_lines JOIN orders ON orders.id = orderId
     WHERE account = ?1 AND orders.orderState IN (${orderStates.received}, ${orderStates.done})
       AND (NOT commented OR EXISTS (SELECT 1 FROM goods_comments WHERE line = order_lines.id))
       AND (?2 = '' OR iif(commented, '4', '3') = ?2)
     ORDER BY createTime DESC, order_lines.id LIMIT 100`,
    user.id,
    orderState,
  ),
}));
