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

/** Runs `put`, which adds pieces to a cart, shows the mall's answer, and updates the badge. */
export async function fillCart(put: () => Promise<string>) {
  await getInfo();
  showToast({ title: await put() });
  void updateCartBadge();
}

/** Adds pieces of a kind to the mall's cart. Sales with a cart of their own pass their call in `put`. */
export const putIntoCart = (
  { goods_id, id }: Pick<GoodsAttr, 'goods_id' | 'id'>,
  num: number,
  put = () => ask(addToMallCart, { goods_id, attr: id, num }),
) => fillCart(put);
