import { computed, ref, watch, watchEffect } from 'vue';
import { ABANDONED, refuse } from '@/core/actions';
import { answerModal, dialogs, showModal } from '@/core/dialogs';
import { usePage, type Page } from '@/core/ownPage';
import { closePage, addOverlay, stack } from '@/core/pages';
import { lastUserId } from '@/core/storage';
import { keepDraftOverReload } from '@/core/drafts';

/**
 * Asks whether to leave a page with unsaved input, and resolves with the answer. Once the input is saved, the question
 * closes by itself, and counts as answered with "stay". If the form is already being sent, the question warns that the
 * form may still arrive.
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
      // `actions` is the number of running actions, `waiting` that of actions which still wait before they send, as for
      // photos to be uploaded. These end when the user leaves: nothing is sent.
      const isBeingSent = page.actions && !page.waiting;
      question.content = isBeingSent
        ? '正在提交，离开后仍可能提交成功，确定离开吗？'
        : '填写的内容不会保留，确定离开吗？';
      if (!isChanged()) answerModal(id, undefined);
    });
  });

/**
 * For an action that has to wait before it sends something. Returns a function to call after the wait: it ends the
 * action if the page has closed, or another user has logged in. A visitor who has logged in may go on.
 */
export function createLeaveCheck(page: Page) {
  const userId = lastUserId();
  return () => {
    if (!stack.pages.includes(page) || (userId && userId !== lastUserId())) refuse(ABANDONED);
  };
}

/**
 * Waits for something that a form needs before it can be sent, such as uploaded photos, and returns it. If the user has
 * left the page meanwhile, the action ends.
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
    (changed, _, onCleanup) => {
      if (!changed) return;
      // Until the input is saved, "back" calls `leave`. False: before that tap nothing shows.
      onCleanup(addOverlay(page, leave, false));
      // "Back" closes the last overlay first. A sheet in which the user has just changed the input is already open, and
      // has to close before the page: so `leave` moves to the beginning of the overlays.
      overlays.pop();
      overlays.unshift(leave);
    },
    { immediate: true },
  );
}

/**
 * Like `askBeforeLeaving`, for a form whose values `input` returns. Returns a function that marks the current values as
 * saved: call it after the form has been filled in from a record, and after it has been sent.
 */
export function askBeforeLosingInput(input: () => unknown) {
  const current = computed(() => JSON.stringify(input()));
  const saved = ref(current.value);
  askBeforeLeaving(() => current.value !== saved.value);
  return () => void (saved.value = current.value);
}
