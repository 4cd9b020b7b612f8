import { computed, ref, watch, watchEffect } from 'vue';
import { ABANDONED, refuse } from '@/core/actions';
import { answerModal, dialogs, showModal } from '@/core/dialogs';
import { usePage, type Page } from '@/core/ownPage';
import { closePage, addOverlay, stack } from '@/core/pages';
import { lastUserId } from '@/core/storage';
import { keepDraftOverReload } from '@/core/drafts';

/**
 * Asks whether to leave a page with unsaved input; the question closes once there is none. A form that is being
 * sent may still arrive, and the question says so. A form that still waits for its photos isn't sent once it is left.
 */
export const confirmLeaving = (page: Page, isChanged: () => boolean) =>
  new Promise<boolean>((resolve) => {
    const id = showModal({
      title: '提示',
      cancelText: '继续编辑',
      confirmText: '离开',
      success({ confirm }) {
        stop();
        resolve(confirm);
      },
    });
    const question = dialogs.modals.at(-1)!;
    const stop = watchEffect(() => {
      const isSent = page.actions && !page.waiting;
      question.content = isSent
        ? '正在提交，离开后仍可能提交成功，确定离开吗？'
        : '填写的内容不会保留，确定离开吗？';
      if (!isChanged()) answerModal(id, undefined);
    });
  });

/**
 * For an action that has to wait before it sends something. Returns a check that ends the action if the page has been
 * closed since, or another user has logged in. A visitor who logs in may go on.
 */
export function createLeaveCheck(page: Page) {
  const userId = lastUserId();
  return () => {
    if (!stack.pages.includes(page) || (userId && userId !== lastUserId())) refuse(ABANDONED);
  };
}

/**
 * Waits for what a form needs before it can be sent, such as photos. Then ends the action if the user has left: see
 * `noteWhoWaits`.
 */
export async function waitBeforeSending<T>(page: Page, wait: () => Promise<T>) {
  const endIfLeft = createLeaveCheck(page);
  page.waiting = (page.waiting ?? 0) + 1;
  try {
    return await wait();
  } finally {
    page.waiting--;
    endIfLeft();
  }
}

/** Asks users before they leave the page with unsaved input. After a reload the input is restored. */
export function askBeforeLeaving(isChanged: () => boolean) {
  const page = usePage();
  async function leave() {
    if (!isChanged() || (await confirmLeaving(page, isChanged))) await closePage(page);
  }
  keepDraftOverReload(isChanged);
  const { overlays } = page;
  watch(
    isChanged,
    (changed, _, onClose) => {
      if (!changed) return;
      onClose(addOverlay(page, leave, false));
      // The last overlay closes first. An open sheet, in which the input may have been changed, has to close before
      // this
      // question: moves it to the beginning.
      overlays.pop();
      overlays.unshift(leave);
    },
    { immediate: true },
  );
}

/**
 * Like `askBeforeLeaving`, for a form that is sent: `input` returns what the user has entered. Returns a function to
 * call once that can't be lost: after the form has been filled in from a record, and after it has been sent.
 */
export function askBeforeLosingInput(input: () => unknown) {
  const current = computed(() => JSON.stringify(input()));
  const safe = ref(current.value);
  askBeforeLeaving(() => current.value !== safe.value);
  return () => void (safe.value = current.value);
}
