import { reactive } from 'vue';

export interface ToastOptions {
  title: string;
  icon?: 'none' | 'success' | 'error' | 'loading';
  duration?: number;
}
export interface ModalOptions {
  title?: string;
  content?: string;
  showCancel?: boolean;
  cancelText?: string;
  confirmText?: string;
  /** Asks for a text, and says which. */
  placeholderText?: string;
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
}

/** What lies over the pages; App.vue draws it. */
export const dialogs = reactive({
  toast: null as ToastOptions | null,
  loading: null as { title?: string; mask?: boolean } | null,
  modals: [] as Modal[],
  sheet: null as ActionSheetOptions | null,
});

let toastTimer: ReturnType<typeof setTimeout> | undefined;
let lastModal = 0;

export function showToast(options: ToastOptions) {
  clearTimeout(toastTimer);
  dialogs.toast = options;
  toastTimer = setTimeout(hideToast, options.duration ?? 2000);
}

export function hideToast() {
  dialogs.toast = null;
}

export function showLoading(options: { title?: string; mask?: boolean } = {}) {
  dialogs.loading = options;
}

export function hideLoading() {
  dialogs.loading = null;
}

/** Answers its id, by which it can be closed again. */
export function showModal(options: ModalOptions) {
  dialogs.modals.push({ id: ++lastModal, typed: '', ...options });
  return lastModal;
}

/** Closes a modal; undefined stands for closing it without an answer. */
export function answerModal(id: number, confirm: boolean | undefined) {
  const at = dialogs.modals.findIndex((modal) => modal.id === id);
  const [modal] = at < 0 ? [] : dialogs.modals.splice(at, 1);
  modal?.success?.({ confirm: confirm === true, cancel: confirm === false, content: modal.typed });
}

/** Asks a question; true when the person agrees. */
export function confirm(content: string, options: ModalOptions = {}) {
  return new Promise<boolean>((resolve) =>
    showModal({ title: '提示', content, ...options, success: (answer) => resolve(answer.confirm) }),
  );
}

export function showActionSheet(options: ActionSheetOptions) {
  dialogs.sheet = options;
}

export function answerSheet(tapIndex?: number) {
  const sheet = dialogs.sheet;
  dialogs.sheet = null;
  if (tapIndex === undefined) sheet?.fail?.();
  else sheet?.success?.({ tapIndex });
}
