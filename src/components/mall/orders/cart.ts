import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { addToMallCart, cartNums } from '@/resources/mall/orders/cart';
import type { GoodsAttr } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/** Renews the badge of the cart; as long as nobody can say how much is in it, it stays as it is. */
export const countCart = () =>
  ask(cartNums, undefined, { quiet: true }).then(
    ({ nums }) => void (store.user.cart_nums = nums),
    () => {},
  );

/** Puts pieces into the cart, and tells what the mall says to that. */
export async function fillCart(put: () => Promise<string>) {
  await getInfo();
  showToast({ title: await put() });
  void countCart();
}

/** Puts some pieces of a kind there, by the call of their sale if they are in one. */
export const putIntoCart = (
  { goods_id, id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
  put = () => ask(addToMallCart, { goods_id, attr: id, num }),
) => fillCart(put);
