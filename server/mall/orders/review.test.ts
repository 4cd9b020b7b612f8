/*
 * Checks who can review an order and when, and what is stored. Each test starts with a new buyer
 * who has received an order of one line, and with `review`, a valid review of that line which the
 * tests send as it is or with a field spoiled. Loading `./review` sets up the answer to
 * `reviewOrder`. `send` reads `id` when it is called, so a test that places a larger order has to
 * reassign `id` first.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import './review';
import { linesOf } from '../orderRecords';
import { cancelRest, refundPieces, sendLines } from './orderSteps';
import { deliver, fillShelves, newBuyer, often, ours, stock, type MallBuyer } from '../../../tests/mallBuyer';
import { openDatabase, row, run } from '../../base/database';
import { savePicture } from '../../base/upload';
import {
  linesToReview,
  mallComments,
  reviewOf,
  reviewOrder,
  type MallComment,
  type Review,
} from '@/resources/mall/goods/comment';

let me: MallBuyer;
let id: number;
let review: Review;
beforeAll(() => {
  openDatabase();
  fillShelves();
});
beforeEach(async () => {
  // The shelves are filled only once, before all tests, while each test orders a kite.
  run('UPDATE mall_attrs SET stock = 3 WHERE id = ?', ours.id);
  run('DELETE FROM mall_comments');
  me = await newBuyer();
  await me.pay(await me.order([me.shop(ours, 1)]));
  id = me.last();
  deliver(id);
  review = reviewOf((await me.detail(id)).detail[0]!);
});

const send = (appraiseData: object[], who: Pick<MallBuyer, 'askMall'> = me) =>
  who.askMall(reviewOrder, { order_id: id, appraiseData } as never);
const comments = async () =>
  (await me.askMall(mallComments, { goods_id: ours.goods, page: 1 })).comments as MallComment[];

test('an order is reviewed once, however often the request is sent, and only by its buyer', async () => {
  const other = await newBuyer();
  expect(await send([review], other)).toBe('订单不存在');
  // A repeated request gets the same empty answer as the first, because its reviews equal the
  // stored ones. The changed text below differs from them, so there the refusal stands.
  expect(await often(() => send([review]))).toEqual(Array(20).fill(''));
  expect(await send([{ ...review, content: '再说一句' }])).toBe('该订单已评价');
  expect(await comments()).toHaveLength(1);
});

// No review, or two for the one line, fail by their number; a wrong id fails when the ids are
// compared. The last three break limits of the request's format: a grade of 4 exceeds the maximum
// of 3.
test.each<[string, () => object[]]>([
  ['评价的商品与订单不符', () => []],
  ['评价的商品与订单不符', () => [{ ...review, id: review.id - 1 }]],
  ['评价的商品与订单不符', () => [review, review]],
  ['请选择评价', () => [{ ...review, grade_level: 4 }]],
  ['填写的内容过长', () => [{ ...review, content: '好'.repeat(501) }]],
  ['填写的内容过长', () => [{ ...review, pic_list: Array(7).fill('/uploads/1.png') }]],
])('%s', async (reason, said) => {
  expect(await send(said())).toBe(reason);
  expect(await comments()).toEqual([]);
  // A refused review must not mark the order as reviewed, or the buyer couldn't try again.
  expect((await me.detail(id)).action_status.is_show_comment).toBe(1);
});

test.each(['is_confirm = 0', 'cancel_status = 1', 'is_pay = 0'])(
  'an order with %s can’t be reviewed',
  async (state) => {
    run(`UPDATE mall_orders SET ${state} WHERE id = ?`, id);
    expect(await send([review])).toMatch(/评价/);
    expect(await comments()).toEqual([]);
  },
);

test('the grade becomes stars, pictures from elsewhere are dropped, and the name can be hidden', async () => {
  const png = Buffer.from('89504e470d0a1a0a0000000d49484452000000010000000108060000001f15c489', 'hex');
  const own = await savePicture(new File([png], 'photo.png'));
  // Only the first picture is kept, cut down to its path. The others are dropped without refusing
  // the review.
  const pic_list = [`http://vorn.test${own}`, 'https://elsewhere.test/track.png', '/uploads/gone.png'];
  await send([{ ...review, pic_list, grade_level: 2, is_anonymous: true }]);
  // Grade 2 gives 2 × 2 − 1 = 3 stars.
  expect(row('SELECT stars FROM mall_comments')).toEqual({ stars: 3 });
  expect(await comments()).toMatchObject([{ nickname: '匿名用户', avatar: '', pic_url: [own] }]);
});

test('goods that were never sent can’t be reviewed', async () => {
  const entry = me.shop(stock('加厚毛圈袜', 20_00), 1);
  entry.goods_list.push(...me.shop(ours, 1).goods_list);
  await me.pay(await me.order([entry]));
  id = me.last();
  const [socks, kite] = linesOf(id).map((line) => line.id);
  sendLines(id, [kite!], { express: '四季物流', express_no: 'SJ2041' });
  // Cancelling what is left after the kite was sent lets the order be received with a line that
  // never left.
  cancelRest(id, '没货了');
  deliver(id);
  const order = await me.detail(id);
  expect(linesToReview(order).map((line) => line.id)).toEqual([kite]);
  // Reviews both lines although only the kite counts, so the numbers differ and nothing is stored.
  expect(await send(order.detail.map(reviewOf))).toBe('评价的商品与订单不符');
  expect(await send(linesToReview(order).map(reviewOf))).toBe('');
  expect(row('SELECT count(*) AS all_of_it FROM mall_comments WHERE line = ?', socks!)).toEqual({
    all_of_it: 0,
  });
});

test('returned goods can be reviewed with the rest', async () => {
  const entry = me.shop(stock('加厚毛圈袜', 20_00), 1);
  entry.goods_list.push(...me.shop(ours, 1).goods_list);
  await me.pay(await me.order([entry]));
  id = me.last();
  deliver(id);
  // Unlike the cancelled socks above, these were sent before their refund, so their line still
  // needs a review.
  refundPieces(linesOf(id)[0]!, 1);
  expect(await send(linesToReview(await me.detail(id)).map(reviewOf))).toBe('');
  expect(row('SELECT count(*) AS said FROM mall_comments')).toEqual({ said: 2 });
});
