import { computed, reactive, ref, watch } from 'vue';

/**
 * Ticks on rows, known by their ids, and the mode in which what is ticked gets edited. They outlast a renewal of the
 * rows; a row that is gone loses its own, and without rows there is nothing to edit. `takers` says which rows there are;
 * some may take a tick in the edit mode alone.
 */
export function useTicks<Id extends string | number>(takers: (editing: boolean) => Id[]) {
  const ticked = reactive(new Set<unknown>());
  const editing = ref(false);
  const rows = () => takers(editing.value);
  watch(rows, (now, before) => {
    const there = new Set<unknown>(now);
    ticked.forEach((id) => there.has(id) || ticked.delete(id));
    // Before the first ones come, somebody may be waiting for them.
    if (before.length && !now.length) editing.value = false;
  });

  /** Whether there are such rows and all of them are ticked. */
  const holds = (some = rows()) => some.length > 0 && some.every((id) => ticked.has(id));

  return reactive({
    editing,
    /** Those that are ticked, in the order of their rows. */
    ids: computed(() => rows().filter((id) => ticked.has(id))),
    holds,
    takes: (id: Id) => rows().includes(id),
    /** Ticks one row, several or all of them; when they all are, it clears them. */
    toggle(some = rows()) {
      const clear = holds(some);
      some.forEach((id) => (clear ? ticked.delete(id) : ticked.add(id)));
    },
  });
}

export type Ticks = ReturnType<typeof useTicks<number>>;
