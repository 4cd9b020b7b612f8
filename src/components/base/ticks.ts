import { computed, reactive, ref, watch } from 'vue';

/**
 * The check marks of a list's rows, by their ids, and the list's edit mode, in which ticked rows can be deleted. Check
 * marks survive a reload, except those of rows that no longer exist; without rows, the edit mode ends. `tickableIds`
 * returns the rows that can be ticked: some only in the edit mode.
 */
export function useTicks<Id extends string | number>(tickableIds: (editing: boolean) => Id[]) {
  const ticked = reactive(new Set<unknown>());
  const editing = ref(false);
  const rows = () => tickableIds(editing.value);
  watch(rows, (now, before) => {
    const existing = new Set<unknown>(now);
    ticked.forEach((id) => existing.has(id) || ticked.delete(id));
    // The edit mode stays on while the first rows are loading.
    if (before.length && !now.length) editing.value = false;
  });

  /** Whether all these rows are ticked, by default all of the list; false if there are none. */
  const holds = (some = rows()) => some.length > 0 && some.every((id) => ticked.has(id));

  return reactive({
    editing,
    /** The ids of ticked rows, in the order of the list. */
    ids: computed(() => rows().filter((id) => ticked.has(id))),
    holds,
    takes: (id: Id) => rows().includes(id),
    /** Ticks these rows, by default all; if all of them are ticked, unticks them. */
    toggle(some = rows()) {
      const clear = holds(some);
      some.forEach((id) => (clear ? ticked.delete(id) : ticked.add(id)));
    },
  });
}

export type Ticks = ReturnType<typeof useTicks<number>>;
