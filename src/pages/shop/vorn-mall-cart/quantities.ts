import { reactive, watch } from 'vue';
import { reportActionError } from '@/core/actions';
import { withLogin } from '@/core/login';
import { ask } from '@/core/request';
import { changeInCart, type CartGroup, type CartLine } from '@/resources/storefront/cart';

/**
 * How many pieces of each line are in the cart. What a person asks for shows at once, and is taken back when the
 * server refuses it.
 */
export function useQuantities(cart: { data: CartGroup[] | undefined; reload: () => unknown }) {
  const shown = reactive(new Map<number, number>());
  /** Changes on their way; they tell whether the server has taken them. */
  const sending = new Map<number, Promise<boolean>>();
  watch(
    () => cart.data,
    () => shown.forEach((_, id) => sending.has(id) || shown.delete(id)),
  );

  async function send(id: number, has: number) {
    try {
      // What is tapped meanwhile follows in one piece.
      for (let wanted; (wanted = shown.get(id)!) !== has; has = wanted)
        await withLogin(() => ask(changeInCart, { skuId: id, goodsNum: wanted - has }));
      return true;
    } catch (error) {
      shown.set(id, has);
      reportActionError(error);
      return false;
    } finally {
      sending.delete(id);
      void cart.reload();
    }
  }

  const of = ({ id, num }: CartLine) => shown.get(id) ?? num;
  return {
    of,
    change(line: CartLine, wanted: number) {
      const has = of(line);
      if (wanted === has) return;
      shown.set(line.id, wanted);
      if (!sending.has(line.id)) sending.set(line.id, send(line.id, has));
    },
    /** Waits for all changes; false when one was refused. */
    arrived: async () => (await Promise.all(sending.values())).every(Boolean),
  };
}
