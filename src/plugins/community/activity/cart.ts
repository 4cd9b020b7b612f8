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

/** What somebody means to buy in a group. Numbers change at once, and travel one after the other. */
export function useGroupCart(group: () => { activity: CommunityActivity; captain: number }) {
  const wanted = new Map<number, number>();
  let changes = 0;
  let sent: Promise<unknown> | undefined;

  const cart = useData(async () => {
    for (;;) {
      await sent;
      const before = changes;
      const { activity, captain } = group();
      const { list } = await ask(activityCart, { activity_id: activity.id, middleman_id: captain });
      // Who has tapped on meanwhile is right.
      if (before === changes) return reactive(list);
    }
  });
  watch(() => group().captain, cart.reload);

  const save = useAction(async () => {
    try {
      for (const [id, num] of wanted) {
        wanted.delete(id);
        await ask(editActivityCart, { id, num });
      }
    } catch (error) {
      wanted.clear();
      void cart.reload();
      throw error;
    }
  });
  function update(line: ActivityCartLine, num: number) {
    if (num === line.num) return;
    line.num = num;
    wanted.set(line.id, num);
    changes++;
    if (!save.busy) sent = save.run();
  }

  const lines = computed(() => (cart.data ?? []).filter(({ num }) => num > 0));
  return reactive({
    lines,
    valid: computed(() => lines.value.filter(({ is_exist }) => is_exist)),
    sums: computed(() => cartSums(lines.value, group().activity.full_price)),
    update,
    reload: cart.reload,
    /** All that has been changed is known to the mall. */
    settled: async () => sent,
    async clear() {
      await sent;
      await ask(clearActivityCart, { activity_id: group().activity.id });
      await cart.reload();
    },
  });
}
