import { computed, ref, watch } from 'vue';
import { answerModal, showModal } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { closePage, layOver } from '@/core/pages';

/** Asks whether what is neither saved nor sent may go, as long as there is something. */
export const mayGo = (isChanged = () => true) =>
  new Promise<boolean>((resolve) => {
    const id = showModal({
      title: '提示',
      content: '填写的内容不会保留，确定离开吗？',
      cancelText: '继续编辑',
      confirmText: '离开',
      success({ confirm }) {
        stop();
        resolve(confirm);
      },
    });
    const stop = watch(isChanged, (changed) => changed || answerModal(id, undefined));
  });

/** Whoever leaves with something that is neither saved nor sent is asked first. */
export function askBeforeLeaving(isChanged: () => boolean) {
  const page = usePage();
  async function leave() {
    if (!isChanged() || (await mayGo(isChanged))) await closePage(page);
  }
  const { popups } = page;
  watch(
    isChanged,
    (changed, _, onClose) => {
      if (!changed) return;
      onClose(layOver(page, leave, false));
      // What is changed in a sheet lies below it: the sheet closes first.
      popups.unshift(popups.pop()!);
    },
    { immediate: true },
  );
}

/**
 * The same for a form that is sent: `written` is what a person would have to write again. The answer is called where
 * nothing of it can be lost: when the form has been filled in from a record, and when it has arrived.
 */
export function askBeforeLosing(written: () => unknown) {
  const now = computed(() => JSON.stringify(written()));
  const safe = ref(now.value);
  askBeforeLeaving(() => now.value !== safe.value);
  return () => void (safe.value = now.value);
}
