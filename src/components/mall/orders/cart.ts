import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { addToMallCart, cartNums } from '@/resources/mall/orders/cart';
import type { GoodsAttr } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';
import { store } from '@/store';

/** Reloads the number on the badge of the cart; if that fails, the old number stays. */
export const updateCartBadge = () =>
  ask(cartNums, undefined, { quiet: true }).then(
    ({ nums }) => void (store.user.cart_nums = nums),
    () => {},
  );

/** Puts goods into a cart by the call in `put`, shows the message that the mall answers, and updates the badge. */
export async function fillCart(put: () => Promise<string>) {
  // Visitors are asked to log in. If they decline, this throws, and nothing is put into the cart.
  await getInfo();
  showToast({ title: await put() });
  void updateCartBadge();
}

/** Puts `num` pieces of a kind into the mall's cart. Sales with a call of their own pass that as `put`. */
export const putIntoCart = (
  { goods_id, id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
  put = () => ask(addToMallCart, { goods_id, attr: id, num }),
) => fillCart(put);
