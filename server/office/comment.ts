import * as v from 'valibot';
import { answerAdmin } from './login';
import { findComments, shownComment, type CommentRow } from '../mall/goods/comment';
import { goodsOf } from '../mall/goods/goods';
import { Refusal } from '../base/answer';
import { run } from '../base/database';
import { limitAndOffset } from '../base/paging';
import { id, paging, text, whole } from '../base/shapes';
import type { GradeLevel } from '@/resources/mall/goods/comment';
import {
  commentReply,
  EVERY_REPLY,
  officeComments,
  pinComment,
  REPLY_LENGTH,
  replyToComment,
  showComment,
  type OfficeComment,
} from '@/resources/office/comment';

function shownInOffice(comment: CommentRow): OfficeComment {
  const { name: goods_name, cover: goods_pic } = goodsOf(comment.goods);
  const { is_top, is_show } = comment;
  return { ...shownComment(comment), is_top, is_show, goods_name, goods_pic };
}

/** SQL conditions for good (3), average (2) and bad comments (1). */
const grades: Record<GradeLevel, string> = { 3: 'stars > 3', 2: 'stars = 3', 1: 'stars < 3' };
const PAGE_SIZE = 10;

// The list includes comments on merchants' goods, as merchants can't hide or answer comments. `is_reply` is 0 for
// comments without a reply, 1 for those with one, and `EVERY_REPLY` for all. Here and below, checks of codes that only
// the app's buttons send have no message ('').
answerAdmin(
  officeComments,
  v.object({ score: whole('没有这类评价', 1, 3), is_reply: whole('', 0, EVERY_REPLY), page: paging.page }),
  ({ asked: { score, is_reply, page } }) => ({
    list: findComments(
      `${grades[score as GradeLevel]} AND (? = ${EVERY_REPLY} OR (answer IS NOT NULL) = ?)
       ORDER BY at DESC, mall_comments.id DESC LIMIT ? OFFSET ?`,
      is_reply,
      is_reply,
      ...limitAndOffset({ page, size: PAGE_SIZE }),
    ).map(shownInOffice),
  }),
);

function commentOf(id: number) {
  const [comment] = findComments('mall_comments.id = ?', id);
  if (!comment) throw new Refusal('评价不存在', 404);
  return comment;
}

const yesOrNo = whole('', 0, 1);
/** Pins a comment to the top of its goods' comments, or undoes that (`status` 0). */
answerAdmin(pinComment, v.object({ id: id(), status: yesOrNo }), ({ asked: { id, status } }) => {
  run('UPDATE mall_comments SET is_top = ? WHERE id = ?', status, commentOf(id).id);
  return status ? '已置顶' : '已取消置顶';
});
/** Shows a comment to shoppers, or hides it (`is_show` 0). */
answerAdmin(
  showComment,
  v.object({ id: id(), is_show: yesOrNo }),
  ({ asked }) =>
    void run('UPDATE mall_comments SET is_show = ? WHERE id = ?', asked.is_show, commentOf(asked.id).id),
);

/** The comment to which the office wants to reply; `list` is only one record. */
answerAdmin(commentReply, v.object({ id: id() }), ({ asked }) => ({
  list: shownInOffice(commentOf(asked.id)),
}));
answerAdmin(
  replyToComment,
  v.object({ id: id(), reply_content: text(REPLY_LENGTH, '请填写回复内容') }),
  ({ asked }) =>
    void run('UPDATE mall_comments SET answer = ? WHERE id = ?', asked.reply_content, commentOf(asked.id).id),
);
