import { computed, shallowReactive, watch } from 'vue';
import { dialogs } from '@/core/dialogs';
import { stack } from '@/core/pages';

/**
 * The loading text of the page in front. There is none while a dialog or action sheet of `core/dialogs` is open: a
 * running action may ask the user something, and its loading text would cover the question. Popups don't hide it.
 */
export const activeLoading = computed(() =>
  dialogs.modals.length || dialogs.sheet
    ? undefined
    : dialogs.loading.findLast(({ page }) => page === stack.top?.key),
);

/** A key for each open popup, sheet and dialog, the topmost last. */
const openDialogs = shallowReactive<symbol[]>([]);
/** Whether a popup, sheet or dialog is open: screen readers then read out nothing outside of it. */
export const hasOpenDialog = computed(() => openDialogs.length > 0);

/**
 * The current toast or loading text, which a popup, sheet or dialog repeats for screen readers. Only the topmost one
 * gets the text, so that it is read out once; for the others it is empty.
 */
export function useAnnouncement(isOpen: () => boolean) {
  const ownKey = Symbol();
  watch(
    isOpen,
    (isOpenNow, _, onCleanup) => {
      if (!isOpenNow) return;
      openDialogs.push(ownKey);
      onCleanup(() => openDialogs.splice(openDialogs.indexOf(ownKey), 1));
    },
    { immediate: true },
  );
  return computed(() => (openDialogs.at(-1) === ownKey ? (activeLoading.value ?? dialogs.toast)?.title : ''));
}
