import { computed, shallowReactive, watch } from 'vue';
import { dialogs } from '@/core/dialogs';
import { stack } from '@/core/pages';

/** What runs on the page in front. An action may ask something while it runs. */
export const running = computed(() =>
  dialogs.modals.length || dialogs.sheet
    ? undefined
    : dialogs.loading.findLast(({ page }) => page === stack.top?.key),
);

const open = shallowReactive<symbol[]>([]);
/** While something is open, a screen reader hears nothing of what stands beside it. */
export const isOver = computed(() => open.length > 0);

/** What is being said to the person, for what lies on top of all others. */
export function useSaid(isOpen: () => boolean) {
  const own = Symbol();
  watch(
    isOpen,
    (now, _, onClose) => {
      if (!now) return;
      open.push(own);
      onClose(() => open.splice(open.indexOf(own), 1));
    },
    { immediate: true },
  );
  return computed(() => (open.at(-1) === own ? (running.value ?? dialogs.toast)?.title : ''));
}
