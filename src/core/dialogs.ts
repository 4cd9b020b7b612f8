import { reactive } from 'vue';
import { onceLeft, stack } from './pages';

export interface ToastOptions {
  title: string;
  icon?: 'success' | 'error';
  duration?: number;
}
export interface ModalOptions {
  title?: string;
  /** Which of several things the question is about, by the name that its person has tapped. */
  subject?: string;
  content?: string;
  showCancel?: boolean;
  cancelText?: string;
  confirmText?: string;
  /** Asks for a text, and says which. */
  placeholderText?: string;
  /** It concerns the whole app, and stays when another page opens. */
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
  /** What has been typed. */
  typed: string;
  /** Its page no longer has to close it. */
  forget?: () => void;
}

interface Loading {
  id: number;
  title?: string;
  /** Keeps taps from the page. */
  mask?: boolean;
  /** The key of the page over which it lies. */
  page?: string;
}

/** What lies over the pages; App.vue draws it. What asks belongs to its page, and closes with it, unanswered. */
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

/** Shows what runs on a page, which is the one in front unless another is named; the answer ends it. */
export function showLoading(options: Omit<Loading, 'id'> = {}) {
  const id = ++lastId;
  dialogs.loading.push({ id, page: stack.top?.key, ...options });
  return () => void (dialogs.loading = dialogs.loading.filter((one) => one.id !== id));
}

/** For what a person has to see next, and which isn't a dialog. */
export const hideLoading = () => void (dialogs.loading = []);

/** Answers its id, by which it can be closed again. */
export function showModal(options: ModalOptions) {
  const id = ++lastId;
  const forget = options.everywhere ? undefined : onceLeft(() => answerModal(id, undefined));
  dialogs.modals.push({ id, typed: '', forget, ...options });
  return id;
}

/** Closes a modal; undefined stands for closing it without an answer. */
export function answerModal(id: number, confirm: boolean | undefined) {
  const at = dialogs.modals.findIndex((modal) => modal.id === id);
  const [modal] = at < 0 ? [] : dialogs.modals.splice(at, 1);
  modal?.forget?.();
  modal?.success?.({ confirm: confirm === true, cancel: confirm === false, content: modal.typed });
}

/** Asks a question; true when the person agrees. */
export function confirm(content: string, options: ModalOptions = {}) {
  return new Promise<boolean>((resolve) =>
    showModal({ title: '提示', content, ...options, success: (answer) => resolve(answer.confirm) }),
  );
}

export function showActionSheet(options: ActionSheetOptions) {
  // Whoever waits for an earlier one hears that it is gone.
  if (dialogs.sheet) answerSheet();
  dialogs.sheet = { ...options, forget: onceLeft(answerSheet) };
}

export function answerSheet(tapIndex?: number) {
  const sheet = dialogs.sheet;
  dialogs.sheet = null;
  sheet?.forget();
  if (tapIndex === undefined) sheet?.fail?.();
  else sheet?.success?.({ tapIndex });
}
