import { computed, reactive, watch } from 'vue';
import { useAction } from '@/core/actions';
import { useData } from '@/core/data';
import { ask } from '@/core/request';
import type { CommunityActivity } from '@/resources/mall/community/activity';
import {
  activityCart,
  cartSums,
  clearActivityCart,
  editActivityCart,
  type ActivityCartLine,
} from '@/resources/mall/community/goods';

/**
 * The user's cart in a group buy. Changed quantities show at once, and are sent one after the other. If one of them
 * can't be saved, all unsent ones are dropped, and the cart is reloaded.
 */
export function useGroupCart(group: () => { activity: CommunityActivity; captainId: number }) {
  /** Changed quantities that weren't sent yet, by the line's id. */
  const unsent = new Map<number, number>();
  /** The number of changed quantities since the page has opened. */
  let changes = 0;
  /** The latest run of `save`. It never rejects, as an action shows its failure itself. */
  let saving: Promise<unknown> | undefined;

  const cart = useData(async () => {
    // Loads again if the user has changed a quantity during the request: then the answer is outdated.
    for (;;) {
      await saving;
      const changesBefore = changes;
      const { activity, captainId } = group();
      const { list } = await ask(activityCart, { activity_id: activity.id, middleman_id: captainId });
      // Reactive, because `update` changes the lines themselves.
      if (changesBefore === changes) return reactive(list);
    }
  });
  // The user has one cart for all groups of an activity, but each captain decides which goods are on sale (`is_exist`).
  watch(() => group().captainId, cart.reload);

  const save = useAction(async () => {
    try {
      // This loop also sends the changes that the user makes while it runs.
      for (const [id, num] of unsent) {
        unsent.delete(id);
        await ask(editActivityCart, { id, num });
      }
    } catch (error) {
      unsent.clear();
      void cart.reload();
      throw error;
    }
  });
  function update(line: ActivityCartLine, num: number) {
    if (num === line.num) return;
    line.num = num;
    unsent.set(line.id, num);
    changes++;
    if (!save.busy) saving = save.run();
  }

  // A quantity of 0 removes the line.
  const lines = computed(() => (cart.data ?? []).filter(({ num }) => num > 0));
  return reactive({
    lines,
    /** The lines whose goods can still be bought. */
    validLines: computed(() => lines.value.filter(({ is_exist }) => is_exist)),
    /** The price of the cart, with the discounts for orders above certain amounts (`full_price`). */
    sums: computed(() => cartSums(lines.value, group().activity.full_price)),
    update,
    reload: cart.reload,
    /** Resolves once all changes have been sent, or dropped after a failure. */
    whenSaved: async () => saving,
    async clear() {
      await saving;
      await ask(clearActivityCart, { activity_id: group().activity.id });
      await cart.reload();
    },
  });
}
