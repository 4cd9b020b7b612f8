import * as v from 'valibot';
import '../community/neighbours';
import './goods';
import { answerAll } from '../base/answer';
import { insert, row, rows, table } from '../base/database';
import { id, paging } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { goodsComments, type GoodsComment } from '@/resources/storefront/comment';

const said = [
  '包装很结实，楼下自提，下班顺路就拿了。',
  '第二次买了，家里老人喜欢。',
  '比超市便宜，东西也新鲜。',
  '和图片一样，没有惊喜也没有失望。',
  '送得比说的还早，给店员点个赞。',
  '用了一个星期才来评价，确实好。',
  '邻居推荐的，我再推荐给别的邻居。',
  '份量足，够一家三口吃两天。',
];

table(
  `CREATE TABLE goods_comments (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES goods, account INTEGER NOT NULL REFERENCES accounts,
    content TEXT NOT NULL, createTime TEXT NOT NULL
  );
  CREATE INDEX comments_on ON goods_comments (goods);`,
  () => {
    const people = rows<{ id: number }>('SELECT id FROM accounts WHERE phone IS NULL ORDER BY id');
    for (const { id: goods } of rows<{ id: number }>('SELECT id FROM goods'))
      for (let n = 0; n < (goods * 7) % 5; n++)
        insert('goods_comments', {
          ...{
            goods,
            account: people[(goods + 5 * n) % people.length]!.id,
            content: said[(goods + 3 * n) % 8]!,
          },
          createTime: timeChange(Date.now() - (1 + n * 3 + (goods % 4)) * 86_400_000),
        });
  },
);

answerAll(goodsComments, v.object({ goodsId: id(), ...paging }), ({ asked: { goodsId, page, size } }) => ({
  list: rows<GoodsComment>(
    `SELECT goods_comments.id, name, headerimg AS img, content, createTime
     FROM goods_comments JOIN accounts ON accounts.id = account
     WHERE goods = ? ORDER BY createTime DESC, goods_comments.id DESC LIMIT ? OFFSET ?`,
    ...[goodsId, size, (page - 1) * size],
  ),
  total: row<{ count: number }>('SELECT count(*) AS count FROM goods_comments WHERE goods = ?', goodsId)!
    .count,
}));
