import { computed, ref, watch, watchEffect } from 'vue';
import { ABANDONED, refuse } from '@/core/actions';
import { answerModal, dialogs, showModal } from '@/core/dialogs';
import { usePage, type Page } from '@/core/ownPage';
import { closePage, addOverlay, stack } from '@/core/pages';
import { lastUserId } from '@/core/storage';
import { keepDraftOverReload } from '@/core/drafts';

/**
 * Asks whether what is neither saved nor sent may go, as long as there is something. A form that has gone out may still
 * arrive; one that still waits for its photos is then not sent.
 */
export const mayGo = (page: Page, isChanged: () => boolean) =>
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
 * For what waits before it is sent: the answer ends the action where the page has been closed since, or somebody else is
 * there. A visitor who logs in is nobody else.
 */
export function noteWhoWaits(page: Page) {
  const by = lastUserId();
  return () => {
    if (!stack.pages.includes(page) || (by && by !== lastUserId())) refuse(ABANDONED);
  };
}

/** Waits for what a form needs before it can be sent, and ends the action like `noteWhoWaits`. */
export async function beforeSending<T>(page: Page, wait: () => Promise<T>) {
  const stay = noteWhoWaits(page);
  page.waiting = (page.waiting ?? 0) + 1;
  try {
    return await wait();
  } finally {
    page.waiting--;
    stay();
  }
}

/** Whoever leaves with something that is neither saved nor sent is asked first; a reload leaves it as it is. */
export function askBeforeLeaving(isChanged: () => boolean) {
  const page = usePage();
  async function leave() {
    if (!isChanged() || (await mayGo(page, isChanged))) await closePage(page);
  }
  keepDraftOverReload(isChanged);
  const { overlays: popups } = page;
  watch(
    isChanged,
    (changed, _, onClose) => {
      if (!changed) return;
      onClose(addOverlay(page, leave, false));
      // The last one closes first: a sheet in which something was changed is open already, and closes before the page.
      popups.pop();
      popups.unshift(leave);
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
