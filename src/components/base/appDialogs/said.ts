import { computed, shallowReactive, watch } from 'vue';
import { dialogs } from '@/core/dialogs';
import { stack } from '@/core/pages';

/** The loading text of the page in front; none while a dialog or sheet is open, as an action may ask something. */
export const activeLoading = computed(() =>
  dialogs.modals.length || dialogs.sheet
    ? undefined
    : dialogs.loading.findLast(({ page }) => page === stack.top?.key),
);

const openDialogs = shallowReactive<symbol[]>([]);
/** Whether a popup, sheet or dialog is open: screen readers then hear nothing outside of it. */
export const hasOpenDialog = computed(() => openDialogs.length > 0);

/** The current toast or loading text, for the topmost of all open popups, sheets and dialogs; empty for others. */
export function useAnnouncement(isOpen: () => boolean) {
  const ownKey = Symbol();
  watch(
    isOpen,
    (isOpenNow, _, onClose) => {
      if (!isOpenNow) return;
      openDialogs.push(ownKey);
      onClose(() => openDialogs.splice(openDialogs.indexOf(ownKey), 1));
    },
    { immediate: true },
  );
  return computed(() => (openDialogs.at(-1) === ownKey ? (activeLoading.value ?? dialogs.toast)?.title : ''));
}
