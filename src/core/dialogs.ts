import { reactive } from 'vue';
import { onceCovered, stack } from './pages';

export interface ToastOptions {
  title: string;
  icon?: 'success' | 'error';
  duration?: number;
}
export interface ModalOptions {
  title?: string;
  /** The name of the record that the question is about, as the user has just seen it. */
  subject?: string;
  content?: string;
  showCancel?: boolean;
  cancelText?: string;
  confirmText?: string;
  /** Asks for a text, and says which. */
  placeholderText?: string;
  /** Stays when another page opens, as it concerns the whole app. */
  everywhere?: boolean;
  success?: (answer: { confirm: boolean; cancel: boolean; content?: string }) => void;
}
export interface ActionSheetOptions {
  title?: string;
  itemList: string[];
  success?: (answer: { tapIndex: number }) => void;
  fail?: () => void;
}

interface Modal extends ModalOptions {
  id: number;
  /** The user's text, if the dialog asks for one. */
  typed: string;
  /** Called when the dialog closes: its page need no longer close it. */
  forget?: () => void;
}

interface Loading {
  id: number;
  title?: string;
  /** Blocks taps on the page. */
  mask?: boolean;
  /** The key of its page. */
  page?: string;
}

/**
 * Dialogs and messages over the pages, drawn by App.vue. Dialogs that ask something close with their page, unanswered.
 */
export const dialogs = reactive({
  toast: null as ToastOptions | null,
  loading: [] as Loading[],
  modals: [] as Modal[],
  sheet: null as (ActionSheetOptions & { forget: () => void }) | null,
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

/** Shows a loading message on a page, by default the one in front. Answers a function that hides it. */
export function showLoading(options: Omit<Loading, 'id'> = {}) {
  const id = ++lastId;
  dialogs.loading.push({ id, page: stack.top?.key, ...options });
  return () => void (dialogs.loading = dialogs.loading.filter((one) => one.id !== id));
}

/** Hides all loading messages, to make way for something that isn't a dialog, such as the payment methods. */
export const hideLoading = () => void (dialogs.loading = []);

/** Opens a dialog, and answers its id for `answerModal`. */
export function showModal(options: ModalOptions) {
  const id = ++lastId;
  const forget = options.everywhere ? undefined : onceCovered(() => answerModal(id, undefined));
  dialogs.modals.push({ id, typed: '', forget, ...options });
  return id;
}

/** Closes a dialog with the user's answer, or with undefined as unanswered. */
export function answerModal(id: number, confirm: boolean | undefined) {
  const at = dialogs.modals.findIndex((modal) => modal.id === id);
  const [modal] = at < 0 ? [] : dialogs.modals.splice(at, 1);
  modal?.forget?.();
  modal?.success?.({ confirm: confirm === true, cancel: confirm === false, content: modal.typed });
}

/** Asks a question, and answers whether the user has agreed. */
export function confirm(content: string, options: ModalOptions = {}) {
  return new Promise<boolean>((resolve) =>
    showModal({ title: '提示', content, ...options, success: (answer) => resolve(answer.confirm) }),
  );
}

export function showActionSheet(options: ActionSheetOptions) {
  // An earlier sheet ends as cancelled.
  if (dialogs.sheet) answerSheet();
  dialogs.sheet = { ...options, forget: onceCovered(answerSheet) };
}

export function answerSheet(tapIndex?: number) {
  const sheet = dialogs.sheet;
  dialogs.sheet = null;
  sheet?.forget();
  if (tapIndex === undefined) sheet?.fail?.();
  else sheet?.success?.({ tapIndex });
}
