import { computed, reactive, ref, watch } from 'vue';

/**
 * The check marks of a list's rows, and the list's edit mode, in which ticked rows can be deleted. `tickableIds`
 * returns the ids of the rows that can be ticked. In the edit mode these may be more, such as sold-out goods in a cart,
 * which can be deleted, but not ordered. When the list has reloaded, its rows keep their check marks. If no rows are
 * left, the edit mode ends.
 */
export function useTicks<Id extends string | number>(tickableIds: (editing: boolean) => Id[]) {
  const tickedIds = reactive(new Set<unknown>());
  const editing = ref(false);
  const currentIds = () => tickableIds(editing.value);
  watch(currentIds, (now, before) => {
    const existing = new Set<unknown>(now);
    tickedIds.forEach((id) => existing.has(id) || tickedIds.delete(id));
    // The user may switch the edit mode on while the first rows are still loading: then it stays on.
    if (before.length && !now.length) editing.value = false;
  });

  /** Whether the rows with these ids are all ticked; by default all rows of the list. False if there are none. */
  const areTicked = (ids = currentIds()) => ids.length > 0 && ids.every((id) => tickedIds.has(id));

  return reactive({
    editing,
    /** The ids of ticked rows, in the order of the list. */
    ids: computed(() => currentIds().filter((id) => tickedIds.has(id))),
    areTicked,
    /** Whether the row can be ticked. */
    canTick: (id: Id) => currentIds().includes(id),
    /**
     * Ticks the rows with these ids, by default all rows. If they are all ticked already, removes their check marks.
     */
    toggle(ids = currentIds()) {
      const wereTicked = areTicked(ids);
      ids.forEach((id) => (wereTicked ? tickedIds.delete(id) : tickedIds.add(id)));
    },
  });
}

export type Ticks = ReturnType<typeof useTicks<number>>;
