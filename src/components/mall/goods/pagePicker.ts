import { reactive, ref, shallowRef } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { minQuantity, whyCannotBuy, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';

/**
 * The state of the picker on a goods page, in which the user chooses a kind of the goods and the number of pieces:
 * `kind` is the chosen one, and `shown` tells whether the picker is open. `open` opens it, or refuses with a message if
 * the user can't buy the goods. `open(true)` is for the cart: it also refuses goods that can't be put into a cart, such
 * as codes and bookings.
 */
export function usePagePicker(goods: () => GoodsToPick | undefined) {
  const kind = shallowRef<GoodsAttr>();
  const shown = ref(false);
  const opening = useAction(async (forCart?: boolean) => {
    // Visitors are asked to log in.
    await getInfo();
    const goodsToPick = goods()!;
    const num = minQuantity(goodsToPick);
    // Pretend that there is enough in stock: the picker itself shows the stock of each kind.
    const reason = whyCannotBuy(goodsToPick, { stock: num }, num, forCart);
    if (reason) refuse(reason);
    shown.value = true;
  });
  return reactive({ kind, shown, open: opening.run });
}
