import { mall } from '../base/call';

/** `attr` is the id of a kind of these goods. */
export const addToMallCart = mall<{ goods_id: number; attr: number; num: number }, string>('cart.add', {
  worded: true,
});

/** How many pieces lie in the caller's cart. */
export const cartNums = mall<void, { nums: number }>('cart.nums', { method: 'GET' });
