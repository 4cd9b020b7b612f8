import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { addToMallCart, cartNums } from '@/resources/mall/cart';
import type { GoodsAttr } from '@/resources/mall/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/** Renews the badge of the cart; as long as nobody can say how much is in it, it stays as it is. */
export const countCart = () =>
  ask(cartNums, undefined, { quiet: true }).then(
    ({ nums }) => void (store.user.cart_nums = nums),
    () => {},
  );

/** Puts some pieces into the cart, by the call of their sale if they are in one, and tells what the mall says to that. */
export async function putIntoCart(
  { goods_id, id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
  put = () => ask(addToMallCart, { goods_id, attr: id, num }),
) {
  await getInfo();
  showToast({ title: await put(), icon: 'none' });
  void countCart();
}
