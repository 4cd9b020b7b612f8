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

/** The user's cart in a group buy. Changed quantities show at once, and are sent one after the other. */
export function useGroupCart(group: () => { activity: CommunityActivity; captain: number }) {
  const unsent = new Map<number, number>();
  let changes = 0;
  let saving: Promise<unknown> | undefined;

  const cart = useData(async () => {
    for (;;) {
      await saving;
      const before = changes;
      const { activity, captain } = group();
      const { list } = await ask(activityCart, { activity_id: activity.id, middleman_id: captain });
      // Quantities have changed meanwhile: this answer is outdated.
      if (before === changes) return reactive(list);
    }
  });
  watch(() => group().captain, cart.reload);

  const save = useAction(async () => {
    try {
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

  const lines = computed(() => (cart.data ?? []).filter(({ num }) => num > 0));
  return reactive({
    lines,
    valid: computed(() => lines.value.filter(({ is_exist }) => is_exist)),
    sums: computed(() => cartSums(lines.value, group().activity.full_price)),
    update,
    reload: cart.reload,
    /** Resolves once all changes have been sent. */
    whenSaved: async () => saving,
    async clear() {
      await saving;
      await ask(clearActivityCart, { activity_id: group().activity.id });
      await cart.reload();
    },
  });
}
