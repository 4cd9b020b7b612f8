import { mall } from '../../base/call';
import { goodsShown, leftBehind, type MallOrder, type OrderLine } from '../orders/order';

/** What a buyer says of some goods. */
export interface MallComment {
  id: number;
  /** Empty where the buyer doesn't want to be known. */
  avatar: string;
  /** Masked: "林**" */
  nickname: string;
  time: string;
  /** The options that were bought, in words. */
  attr_name: string;
  content: string;
  pic_url: string[];
  /** The shop's answer; may be empty. */
  reply_content: string;
}

/** One of the lists that they are in: "好评(12)". */
export interface CommentTab {
  index: number;
  name: string;
  count: number;
}

/** Ten a page, empty after the last; `status` is a tab's `index`, 0 for all. */
export const mallComments = mall<
  { goods_id: number | string; page: number; size?: number; status: number },
  { comments: MallComment[]; comment_count: CommentTab[] }
>('goods.comments_list', { method: 'GET' });

/** How somebody liked some goods, the best first. */
export const grades = [
  { id: 3, title: '好评', text_color: '#ff4544' },
  { id: 2, title: '中评', text_color: '#ff964a' },
  { id: 1, title: '差评', text_color: '#606e78' },
] as const;
export type GradeLevel = (typeof grades)[number]['id'];

/** The grades with one of them chosen; the mall's named `images` have a face for each. */
export const gradesWith = (chosen: GradeLevel, images: Record<string, string> = {}) =>
  grades.map((grade) => ({
    ...grade,
    active: grade.id === chosen,
    active_icon: images[`score_${grade.id}_active`],
    icon: images[`score_${grade.id}`],
  }));

export const REVIEW_LENGTH = 500;
export const REVIEW_PICTURES = 6;

/** What a buyer says of one line of an order. */
export interface Review {
  /** The line's. */
  id: number;
  goods_pic_url: string;
  goods_name: string;
  content: string;
  pic_list: string[];
  grade_level: GradeLevel;
  is_anonymous: boolean;
}

/** As it is before anything is said. */
export const reviewOf = (line: OrderLine): Review => ({
  id: line.id,
  goods_pic_url: goodsShown(line).picture,
  goods_name: line.goods?.goodsWarehouse.name || goodsShown(line).name,
  content: '',
  pic_list: [],
  grade_level: 3,
  is_anonymous: false,
});

/** What can be said something of: not what its shop has cancelled after the rest had left. */
export function linesToReview(order: MallOrder) {
  const cancelled = leftBehind(order);
  return order.detail.filter((line) => !cancelled.includes(line));
}

/** Why nobody can review an order; empty when its buyer can. */
export function whyNoReview(order: Pick<MallOrder, 'is_confirm' | 'is_pay' | 'pay_type' | 'action_status'>) {
  const { is_confirm, is_pay, pay_type, action_status } = order;
  if (action_status.is_show_comment) return '';
  if (is_confirm && !is_pay && pay_type === 2) return '商家收到货款后才能评价';
  return is_confirm ? '该订单已评价' : '确认收货后才能评价';
}

/** Says something of all lines of an order that have come, once. */
export const reviewOrder = mall<{
  order_id: number | string;
  appraiseData: (Review & { grade: ReturnType<typeof gradesWith> })[];
}>('order.appraise');
