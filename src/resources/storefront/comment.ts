import type { StorefrontOrderLine } from './order';
import { own } from '../base/call';

/** A buyer's review of goods. */
export interface GoodsComment {
  id: number;
  /** The buyer's name and picture. */
  name: string;
  img: string | null;
  content: string;
  createTime: string;
  /** The number of likes. */
  point: number;
  /** "true" if the user can like the review, and doesn't yet. */
  judge: string;
  /** The seller's reply. */
  reply?: string | null;
}

/** Reviews of some goods: with `point` "1" the most liked first, else the newest. */
export const goodsComments = own<
  { goodsId: number | string; page: number; size: number; point?: '1' | '' },
  { list: GoodsComment[]; total: number }
>('/goodsComment/getGoodsComment/:page/:size');

export const likeComment = own<{ id: number }>('/goodsComment/pointGoodsComment');
export const unlikeComment = own<{ id: number }>('/goodsComment/delPointGoodsComment');

/** The maximum length of a review. */
export const COMMENT_LENGTH = 200;
/** The maximum number of stars; the minimum is one. */
export const STARS = 5;

export interface CommentForm {
  content: string;
  /** The number of stars. */
  level: number;
  goodsId: number;
  orderId: number | string;
  /** The id of the order's line, as an order may contain the same goods in two colours. */
  lineId: number;
}
/** Sends one review, as the only entry of a list. */
export const commentOn = own<CommentForm[]>('/goodsComment/addGoodsComment');

/** Goods that the user has bought, and can review or has reviewed. */
export interface Commentable extends Pick<StorefrontOrderLine, 'goodsImg' | 'goodsName' | 'orderId'> {
  /** "3": not reviewed yet, "4": reviewed. */
  orderState: '3' | '4';
}
/**
 * The goods that the user has bought, by the `orderState` of `Commentable`; in any state if it is empty. The path asks
 * for the first hundred.
 */
export const commentables = own<{ orderState: '' | '3' | '4' }, { list: Commentable[] }>(
  '/goodsComment/getGoods/1/100',
);
