import * as v from 'valibot';
import '../goods/comment';
import { orderShownToBuyer } from './order';
import { linesOf, orderedGoods, ownOrder } from '../orderRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, rows, run, transaction } from '../../base/database';
import { id, list, text, whole } from '../../base/shapes';
import { uploadedPath } from '../../base/upload';
import { timeChange } from '@/resources/base/format';
import {
  linesToReview,
  REVIEW_LENGTH,
  REVIEW_PICTURES,
  reviewOrder,
  whyNoReview,
} from '@/resources/mall/goods/comment';
import { optionNames } from '@/resources/mall/goods/goods';

/** A buyer's review of one line of an order (`id`), converted to the columns in which it is stored. */
const review = v.pipe(
  v.object({
    id: id(),
    content: text(REVIEW_LENGTH),
    pic_list: list(text(), REVIEW_PICTURES),
    grade_level: whole('请选择评价', 1, 3),
    // The app sends true or false.
    is_anonymous: v.pipe(v.unknown(), v.transform(Boolean)),
  }),
  v.transform(({ id, content, pic_list, grade_level, is_anonymous }) => ({
    line: id,
    // The grades 1 (bad), 2 (fair) and 3 (good) become 1, 3 and 5 stars.
    stars: 2 * grade_level - 1,
    anonymous: Number(is_anonymous),
    content,
    // Leaves out pictures that weren't uploaded to this server.
    pictures: JSON.stringify(pic_list.flatMap((picture) => uploadedPath(picture) ?? [])),
  })),
);

/**
 * The stored reviews of an order, in the format of `review`. The columns are in the order of its fields, too, as both
 * are compared as JSON.
 */
const storedReviews = (order: number) =>
  rows(
    `SELECT line, stars, anonymous, content, pictures FROM mall_comments
     WHERE line IN (SELECT id FROM mall_order_lines WHERE order_id = ?) ORDER BY line`,
    order,
  );

answer(reviewOrder, v.object({ order_id: id(), appraiseData: list(review) }), ({ asked, user }) =>
  transaction(() => {
    const order = ownOrder(user, asked.order_id);
    const reviews = asked.appraiseData.sort((one, other) => one.line - other.line);
    const orderOfBuyer = orderShownToBuyer(order);
    const reason = whyNoReview(orderOfBuyer);
    // The same reviews may be stored already, by a request whose answer was lost: a repeated one isn't refused.
    if (reason && order.commented && JSON.stringify(storedReviews(order.id)) === JSON.stringify(reviews))
      return;
    if (reason) throw new Refusal(reason);

    const lineIds = linesToReview(orderOfBuyer).map(({ id }) => id);
    const lines = linesOf(order.id).filter(({ id }) => lineIds.includes(id));
    // Each line needs exactly one review; both lists are sorted by the line's id.
    if (reviews.length !== lines.length || lines.some(({ id }, index) => id !== reviews[index]!.line))
      throw new Refusal('评价的商品与订单不符');
    run('UPDATE mall_orders SET commented = 1 WHERE id = ?', order.id);
    lines.forEach((line, index) =>
      insert('mall_comments', {
        ...reviews[index]!,
        goods: line.goods,
        account: user.id,
        options: optionNames(orderedGoods(line)),
        at: timeChange(Date.now()),
      }),
    );
  }),
);
