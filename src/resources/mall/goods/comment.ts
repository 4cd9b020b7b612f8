import { mall } from '../../base/call';
import { lineTexts, unsentLines, type MallOrder, type OrderLine } from '../orders/order';

/** A buyer's review of goods. */
export interface MallComment {
  id: number;
  /** Empty if the buyer is anonymous. */
  avatar: string;
  /** Masked: "林**" */
  nickname: string;
  time: string;
  /** The name of the variant that was bought. */
  attr_name: string;
  content: string;
  pic_url: string[];
  /** The shop's reply; may be empty. */
  reply_content: string;
}

/** A filter of the reviews. Its tab shows the name and the number of these reviews: "好评(12)". */
export interface CommentTab {
  /** The code that is sent as `status`; 0 for all reviews. */
  index: number;
  name: string;
  count: number;
}

/** A page of reviews, empty after the last page; `status` is the `index` of a tab. */
export const mallComments = mall<
  { goods_id: number | string; page: number; size?: number; status: number },
  { comments: MallComment[]; comment_count: CommentTab[] }
>('goods.comments_list', { method: 'GET' });

/** The grades that a buyer can give, the best first. */
export const grades = [
  { id: 3, title: '好评', text_color: '#ff4544' },
  { id: 2, title: '中评', text_color: '#ff964a' },
  { id: 1, title: '差评', text_color: '#606e78' },
] as const;
export type GradeLevel = (typeof grades)[number]['id'];

/** The grades with the chosen one marked, and their icons from the mall's `images`. */
export const gradesWith = (chosen: GradeLevel, images: Record<string, string> = {}) =>
  grades.map((grade) => ({
    ...grade,
    active: grade.id === chosen,
    active_icon: images[`score_${grade.id}_active`],
    icon: images[`score_${grade.id}`],
  }));

/** The maximum length of a review, and the maximum number of its pictures. */
export const REVIEW_LENGTH = 500;
export const REVIEW_PICTURES = 6;

/** A buyer's review of one line of an order. */
export interface Review {
  /** The id of the order's line. */
  id: number;
  goods_pic_url: string;
  goods_name: string;
  content: string;
  pic_list: string[];
  grade_level: GradeLevel;
  is_anonymous: boolean;
}

/** The empty form of a review. */
export const reviewOf = (line: OrderLine): Review => ({
  id: line.id,
  goods_pic_url: lineTexts(line).picture,
  // The current name of the goods, or else the one at the time of the order.
  goods_name: line.goods?.goodsWarehouse.name || lineTexts(line).name,
  content: '',
  pic_list: [],
  grade_level: 3,
  is_anonymous: false,
});

/** The lines that can be reviewed: all but those that the shop has cancelled after it had sent the others. */
export function linesToReview(order: MallOrder) {
  const cancelled = unsentLines(order);
  return order.detail.filter((line) => !cancelled.includes(line));
}

/** The reason why an order can't be reviewed; empty if it can. */
export function whyNoReview(order: Pick<MallOrder, 'is_confirm' | 'is_pay' | 'pay_type' | 'action_status'>) {
  const { is_confirm, is_pay, pay_type, action_status } = order;
  if (action_status.is_show_comment) return '';
  // `pay_type` 2: the buyer pays on delivery.
  const isCashMissing = is_confirm && !is_pay && pay_type === 2;
  if (isCashMissing) return '商家收到货款后才能评价';
  return is_confirm ? '该订单已评价' : '确认收货后才能评价';
}

/**
 * Sends the reviews of all lines; an order can only be reviewed once. `grade` repeats `grade_level`: it lists all
 * grades, with the chosen one marked.
 */
export const reviewOrder = mall<{
  order_id: number | string;
  appraiseData: (Review & { grade: ReturnType<typeof gradesWith> })[];
}>('order.appraise');
