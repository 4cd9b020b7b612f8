import * as v from 'valibot';
import '../../community/neighbourSeeds';
import '../orderRecords';
import { commonComments, categoryComments, goodsComments, parcelComments } from './commentSeeds';
import { findGoods, goodsToPick, type GoodsWithStock } from './goods';
import { categoryNamesOf } from './shelves';
import { waysOf } from './shops';
import { maskedName } from '../member';
import { answerAll } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { id, paging, whole } from '../../base/shapes';
import { daysAgo } from '../../base/days';
import { dateText } from '@/resources/base/format';
import { mallComments, type MallComment } from '@/resources/mall/goods/comment';

/** A comment on goods, with the name and picture of its author. */
export interface CommentRow {
  id: number;
  goods: number;
  name: string;
  avatar: string | null;
  at: string;
  /** The kind of goods that the author has bought: "红色，大号". */
  options: string;
  content: string;
  /** Paths as JSON. */
  pictures: string;
  /** The shop's answer. */
  answer: string | null;
  anonymous: 0 | 1;
  /** 1: the shop has put it at the top. */
  is_top: 0 | 1;
  /** 0: the shop has hidden it. */
  is_show: 0 | 1;
}

// `line` is the order line that the comment is about; null for made-up comments.
table(
  `CREATE TABLE mall_comments (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods,
    account INTEGER NOT NULL REFERENCES accounts, stars INTEGER NOT NULL CHECK (stars BETWEEN 1 AND 5),
    options TEXT NOT NULL, content TEXT NOT NULL, pictures TEXT NOT NULL, at TEXT NOT NULL, answer TEXT,
    line INTEGER UNIQUE REFERENCES mall_order_lines, anonymous INTEGER NOT NULL DEFAULT 0,
    is_top INTEGER NOT NULL DEFAULT 0, is_show INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX mall_comments_on ON mall_comments (goods, is_show, is_top, at);
  CREATE INDEX mall_comments_at ON mall_comments (at);`,
  () => commentOn(findGoods('TRUE ORDER BY mall_goods.id')),
);

/**
 * Adds made-up comments of neighbours on some goods. Authors, options and dates follow from the goods' ids, so that
 * each start with new records gives the same.
 */
export function commentOn(goodsList: GoodsWithStock[]) {
  // Accounts without a phone number are simulated neighbours.
  const neighbours = rows<{ id: number }>('SELECT id FROM accounts WHERE phone IS NULL ORDER BY id');
  for (const goods of goodsList) {
    const specific =
      Object.entries(goodsComments).find(([start]) => goods.name.startsWith(start))?.[1] ??
      categoryNamesOf(goods.id)
        .map((name) => categoryComments[name])
        .find(Boolean);
    if (!specific) continue;
    const commonPool = waysOf(goods).includes('express')
      ? [...commonComments, ...parcelComments]
      : commonComments;
    // Only ordinary goods with a fixed price get common comments: the first goods all of them, others up to three.
    const fitsCommonOnes = goods.type === 'goods' && !goods.negotiable;
    const commonCount = goods.id === 1 ? commonPool.length : goods.id % 4;
    const common = Array.from(
      { length: fitsCommonOnes ? commonCount : 0 },
      (_, n) => commonPool[(goods.id * 3 + n) % commonPool.length]!,
    );
    const { attr, attr_groups, cover_pic } = goodsToPick(goods);
    const pictures = [cover_pic, ...attr_groups[0]!.attr_list.map(({ pic_url }) => pic_url).filter(Boolean)];

    [...specific, ...common].forEach((seed, n) => {
      const {
        said,
        stars = 5,
        photos: photoCount = 0,
        answer = null,
      } = typeof seed === 'string' ? { said: seed } : seed;
      const { attr_list } = attr[(goods.id + n) % attr.length]!;
      // Goods without a choice have a single option, which is called "默认".
      const options = attr_list.map(({ attr_name }) => attr_name).filter((option) => option !== '默认');
      insert('mall_comments', {
        goods: goods.id,
        account: neighbours[(goods.id * 5 + n) % neighbours.length]!.id,
        stars,
        answer,
        options: options.join('，'),
        content: said,
        pictures: JSON.stringify(pictures.slice(0, photoCount)),
        at: daysAgo(n * 2.3 + (goods.id % 4) + 0.7),
      });
    });
  }
}

/** The tabs of the comment list, with their conditions in SQL; a tab's `index` is its position. */
const tabs = [
  ['全部', 'TRUE'],
  ['好评', 'stars > 3'],
  ['中评', 'stars = 3'],
  ['差评', 'stars < 3'],
  ['有图', "pictures <> '[]'"],
] as const;

/** "12-20"; with the year if it isn't this one. */
function shortDate(at: string) {
  const date = at.slice(0, 10);
  return date.slice(0, 4) === dateText(new Date()).slice(0, 4) ? date.slice(5) : date;
}

/** Finds comments by a condition in SQL, which also has their order and a limit. */
export const findComments = (where: string, ...values: (string | number)[]) =>
  rows<CommentRow>(
    `SELECT mall_comments.*, name, headerimg AS avatar FROM mall_comments JOIN accounts ON accounts.id = account
     WHERE ${where}`,
    ...values,
  );

/** A comment as shoppers see it. */
export const shownComment = ({ id, name, avatar, anonymous, ...comment }: CommentRow): MallComment => ({
  id,
  avatar: anonymous ? '' : (avatar ?? ''),
  nickname: anonymous ? '匿名用户' : maskedName(name),
  time: shortDate(comment.at),
  attr_name: comment.options,
  content: comment.content,
  pic_url: JSON.parse(comment.pictures) as string[],
  reply_content: comment.answer ?? '',
});

answerAll(
  mallComments,
  v.object({ ...paging, goods_id: id(), status: whole('没有这类评价', 0, tabs.length - 1) }),
  ({ asked: { goods_id, status, page, size } }) => ({
    comment_count: tabs.map(([name, condition], index) => ({
      index,
      name,
      ...row<{ count: number }>(
        `SELECT count(*) AS count FROM mall_comments WHERE goods = ? AND is_show = 1 AND ${condition}`,
        goods_id,
      )!,
    })),
    comments: findComments(
      `goods = ? AND is_show = 1 AND ${tabs[status]![1]}
       ORDER BY is_top DESC, at DESC, mall_comments.id DESC LIMIT ? OFFSET ?`,
      goods_id,
      ...limitAndOffset({ page, size }),
    ).map(shownComment),
  }),
);
