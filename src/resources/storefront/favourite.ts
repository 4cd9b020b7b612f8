import { own } from '../base/call';

/** Whether the caller likes some goods. The real server reads the id in the address as well. */
export const isFavourite = own<{ id: number | string }, boolean>('/collection/judgeGoodsCollection?id=:id');
export const addFavourite = own<{ goodsId: number; type: string }>('/collection/addGoodsCollection');
export const dropFavourites = own<{ goodsId: number }[]>('/collection/delGoodsCollection');
