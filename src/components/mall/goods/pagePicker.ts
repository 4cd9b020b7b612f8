import { reactive, ref, shallowRef } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { minQuantity, whyCannotBuy, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';

/**
 * The picker of a goods page: the chosen kind, and whether the picker is shown. `open` shows it, or refuses if the user
 * can't buy the goods.
 */
export function usePagePicker(goods: () => GoodsToPick | undefined) {
  const kind = shallowRef<GoodsAttr>();
  const shown = ref(false);
  const opening = useAction(async (forCart?: boolean) => {
    await getInfo();
    const goodsToPick = goods()!;
    // The stock isn't checked here: the picker shows it for each kind.
    const reason = whyCannotBuy(
      goodsToPick,
      { stock: minQuantity(goodsToPick) },
      minQuantity(goodsToPick),
      forCart,
    );
    if (reason) refuse(reason);
    shown.value = true;
  });
  return reactive({ kind, shown, open: opening.run });
}
