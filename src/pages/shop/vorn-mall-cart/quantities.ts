import { reactive, watch } from 'vue';
import { reportActionError } from '@/core/actions';
import { withLogin } from '@/core/login';
import { ask } from '@/core/request';
import { changeInCart, type CartGroup, type CartLine } from '@/resources/storefront/cart';

/** The number of pieces of each line in the cart. A change shows at once, and is undone if the server refuses it. */
export function useQuantities(cart: { data: CartGroup[] | undefined; reload: () => unknown }) {
  const shownNumbers = reactive(new Map<number, number>());
  /** Pending changes by line id; each answers whether the server has accepted it. */
  const sending = new Map<number, Promise<boolean>>();
  watch(
    () => cart.data,
    () => shownNumbers.forEach((_, id) => sending.has(id) || shownNumbers.delete(id)),
  );

  async function send(id: number, has: number) {
    try {
      // Changes made during a request are sent together after it.
      for (let wanted; (wanted = shownNumbers.get(id)!) !== has; has = wanted)
        await withLogin(() => ask(changeInCart, { skuId: id, goodsNum: wanted - has }));
      return true;
    } catch (error) {
      shownNumbers.set(id, has);
      reportActionError(error);
      return false;
    } finally {
      sending.delete(id);
      void cart.reload();
    }
  }

  const of = ({ id, num }: CartLine) => shownNumbers.get(id) ?? num;
  return {
    of,
    change(line: CartLine, wanted: number) {
      const has = of(line);
      if (wanted === has) return;
      shownNumbers.set(line.id, wanted);
      if (!sending.has(line.id)) sending.set(line.id, send(line.id, has));
    },
    /** Waits for all changes, and answers false if one was refused. */
    areAccepted: async () => (await Promise.all(sending.values())).every(Boolean),
  };
}
