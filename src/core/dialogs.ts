import { reactive } from 'vue';
import { onceCovered, stack } from './pages';

/** A short message that disappears by itself. */
export interface ToastOptions {
  title: string;
  icon?: 'success' | 'error';
  /** In milliseconds; 2000 by default. */
  duration?: number;
}
/** A dialog with a message or question, and one or two buttons. */
export interface ModalOptions {
  title?: string;
  /** The name of the record that the question is about, as the user has just seen it. */
  subject?: string;
  content?: string;
  /** True by default. */
  showCancel?: boolean;
  cancelText?: string;
  confirmText?: string;
  /** If set, the dialog has a text field with this placeholder. */
  placeholderText?: string;
  /** The dialog stays when another page opens, as it concerns the whole app. */
  everywhere?: boolean;
  /**
   * Called when the dialog closes, also without an answer: then neither `confirm` nor `cancel` is true. `content` is
   * the text that the user has typed.
   */
  success?: (answer: { confirm: boolean; cancel: boolean; content?: string }) => void;
}
/** A sheet from which the user chooses one of several actions. */
export interface ActionSheetOptions {
  title?: string;
  itemList: string[];
  success?: (answer: { tapIndex: number }) => void;
  /** Called if the sheet closes without a choice. */
  fail?: () => void;
}

/** An open dialog. */
interface Modal extends ModalOptions {
  id: number;
  /** The user's text, if the dialog asks for one. */
  typed: string;
  /** Cancels the watch that closes the dialog when its page is covered. */
  unwatch?: () => void;
}

/** A message that shows while something is loading or being sent. */
interface Loading {
  id: number;
  title?: string;
  /** Blocks taps on the page. */
  mask?: boolean;
  /** The key of the page on which the message shows. */
  page?: string;
}

/**
 * The open dialogs and messages; `<app-dialogs>` draws them over the pages. A dialog closes unanswered when another
 * page covers its own, unless it is for `everywhere`.
 */
export const dialogs = reactive({
  toast: null as ToastOptions | null,
  loading: [] as Loading[],
  modals: [] as Modal[],
  sheet: null as (ActionSheetOptions & { unwatch: () => void }) | null,
});

let toastTimer: ReturnType<typeof setTimeout> | undefined;
let lastId = 0;

export function showToast(options: ToastOptions) {
  clearTimeout(toastTimer);
  dialogs.toast = options;
  toastTimer = setTimeout(hideToast, options.duration ?? 2000);
}

export function hideToast() {
  dialogs.toast = null;
}

/** Shows a loading message on a page, by default the one in front. Returns a function that hides the message. */
export function showLoading(options: Omit<Loading, 'id'> = {}) {
  const id = ++lastId;
  dialogs.loading.push({ id, page: stack.top?.key, ...options });
  return () => void (dialogs.loading = dialogs.loading.filter((one) => one.id !== id));
}

/**
 * Hides all loading messages, as they would cover what opens next, such as the payment methods. Dialogs and sheets of
 * this file don't need this: while one of them is open, `<app-dialogs>` draws no loading message.
 */
export const hideLoading = () => void (dialogs.loading = []);

/** Opens a dialog, and returns its id, by which `answerModal` can close it. */
export function showModal(options: ModalOptions) {
  const id = ++lastId;
  const unwatch = options.everywhere ? undefined : onceCovered(() => answerModal(id, undefined));
  dialogs.modals.push({ id, typed: '', unwatch, ...options });
  return id;
}

/** Closes a dialog with the user's answer, or with undefined as unanswered. */
export function answerModal(id: number, confirm: boolean | undefined) {
  const index = dialogs.modals.findIndex((modal) => modal.id === id);
  // -1: the dialog has closed already.
  const [modal] = index < 0 ? [] : dialogs.modals.splice(index, 1);
  modal?.unwatch?.();
  modal?.success?.({ confirm: confirm === true, cancel: confirm === false, content: modal.typed });
}

/** Asks a question. Resolves with true if the user agrees, otherwise with false, also without an answer. */
export function confirm(content: string, options: ModalOptions = {}) {
  return new Promise<boolean>((resolve) =>
    showModal({ title: '提示', content, ...options, success: (answer) => resolve(answer.confirm) }),
  );
}

export function showActionSheet(options: ActionSheetOptions) {
  // An earlier sheet ends as cancelled.
  if (dialogs.sheet) answerSheet();
  // When another page covers its own, the sheet closes without a choice.
  dialogs.sheet = { ...options, unwatch: onceCovered(answerSheet) };
}

/** Closes the sheet with the index of the user's choice, or without a choice. */
export function answerSheet(tapIndex?: number) {
  const sheet = dialogs.sheet;
  dialogs.sheet = null;
  sheet?.unwatch();
  if (tapIndex === undefined) sheet?.fail?.();
  else sheet?.success?.({ tapIndex });
}
