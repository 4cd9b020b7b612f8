import { reactive, watch } from 'vue';
import { reportActionError } from '@/core/actions';
import { withLogin } from '@/core/login';
import { ask } from '@/core/request';
import { changeInCart, type CartGroup, type CartLine } from '@/resources/storefront/cart';

/** The quantity of each line in the cart. A change shows at once, and is undone if it can't be saved. */
export function useQuantities(cart: { data: CartGroup[] | undefined; reload: () => unknown }) {
  /** The quantities that the user has changed, by line id; the other lines show that of the loaded cart. */
  const changedQuantities = reactive(new Map<number, number>());
  /** Pending requests by line id; each resolves with whether the server has accepted the change. */
  const sending = new Map<number, Promise<boolean>>();
  watch(
    () => cart.data,
    // The reloaded cart has the changes that were sent before: only those that are still being sent are kept here.
    () => changedQuantities.forEach((_, id) => sending.has(id) || changedQuantities.delete(id)),
  );

  /** Sends the changed quantity of a line; `saved` is the quantity that the server has. */
  async function send(id: number, saved: number) {
    try {
      let wanted = changedQuantities.get(id)!;
      while (wanted !== saved) {
        const difference = wanted - saved;
        // The id of a line is that of its SKU. If the login has expired, the user logs in, and the change is sent again.
        await withLogin(() => ask(changeInCart, { skuId: id, goodsNum: difference }));
        saved = wanted;
        // The user may have changed the quantity again during the request.
        wanted = changedQuantities.get(id)!;
      }
      return true;
    } catch (error) {
      changedQuantities.set(id, saved);
      reportActionError(error);
      return false;
    } finally {
      sending.delete(id);
      void cart.reload();
    }
  }

  const quantityOf = ({ id, num }: CartLine) => changedQuantities.get(id) ?? num;
  return {
    of: quantityOf,
    change(line: CartLine, wanted: number) {
      const before = quantityOf(line);
      if (wanted === before) return;
      changedQuantities.set(line.id, wanted);
      // A pending request sends this change, too.
      if (!sending.has(line.id)) sending.set(line.id, send(line.id, before));
    },
    /** Waits for all pending changes, and answers false if one couldn't be saved. */
    areAccepted: async () => (await Promise.all(sending.values())).every(Boolean),
  };
}
