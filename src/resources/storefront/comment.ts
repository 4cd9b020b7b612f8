import { own } from '../base/call';

/** What a buyer says of goods. */
export interface GoodsComment {
  id: number;
  name: string;
  img: string | null;
  content: string;
  createTime: string;
}

export const goodsComments = own<
  { goodsId: number | string; page: number; size: number },
  { list: GoodsComment[]; total: number }
>('/goodsComment/getGoodsComment/:page/:size');
