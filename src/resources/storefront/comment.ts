import type { PointOrderLine } from './order';
import { own } from '../base/call';

/** What a buyer says of goods. */
export interface GoodsComment {
  id: number;
  name: string;
  img: string | null;
  content: string;
  createTime: string;
  /** How many like it. */
  point: number;
  /** "true" as long as the caller may like it. */
  judge: string;
  /** The seller's answer. */
  reply?: string | null;
}

/** The most liked first with `point` "1", else the newest. */
export const goodsComments = own<
  { goodsId: number | string; page: number; size: number; point?: '1' | '' },
  { list: GoodsComment[]; total: number }
>('/goodsComment/getGoodsComment/:page/:size');

export const likeComment = own<{ id: number }>('/goodsComment/pointGoodsComment');
export const unlikeComment = own<{ id: number }>('/goodsComment/delPointGoodsComment');

export const COMMENT_LENGTH = 200;
/** Goods get so many stars at most, and one at least. */
export const STARS = 5;

export interface CommentForm {
  content: string;
  /** How many stars. */
  level: number;
  goodsId: number;
  orderId: number | string;
  /** The order's line: it may hold the same goods in two colours. */
  lineId: number;
}
/** One comment, in a list of its own. */
export const commentOn = own<CommentForm[]>('/goodsComment/addGoodsComment');

/** Something that the caller has bought and can comment on, or has. */
export interface Commentable extends Pick<PointOrderLine, 'goodsImg' | 'goodsName' | 'orderId'> {
  /** "3" waits for its comment, "4" has one. */
  orderState: '3' | '4';
}
export const commentables = own<{ orderState: '' | '3' | '4' }, { list: Commentable[] }>(
  '/goodsComment/getGoods/1/100',
);
