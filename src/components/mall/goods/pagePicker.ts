import { reactive, ref, shallowRef } from 'vue';
import { refuse, useAction } from '@/core/actions';
import { leastOf, whyNot, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods/goods';
import { getInfo } from '@/session/mallUser';

/** What is chosen of a page's goods. The picker opens for whoever may buy them; others hear why not. */
export function usePagePicker(goods: () => GoodsToPick | undefined) {
  const kind = shallowRef<GoodsAttr>();
  const shown = ref(false);
  const opening = useAction(async (forCart?: boolean) => {
    await getInfo();
    const of = goods()!;
    // How many there are of each kind is the picker's to say.
    const reason = whyNot(of, { stock: leastOf(of) }, leastOf(of), forCart);
    if (reason) refuse(reason);
    shown.value = true;
  });
  return reactive({ kind, shown, open: opening.run });
}
