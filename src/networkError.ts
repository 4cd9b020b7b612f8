import { ABANDONED } from '@/core/actions';
import { answerModal, confirm, showLoading, showModal, showToast } from '@/core/dialogs';
import { listen, trigger } from '@/core/events';
import { reloadApp, stack } from '@/core/pages';
import type { Unreachable } from '@/core/request';
import { phone } from '@/phone';

/**
 * Errors of pieces of the app's code that failed to load. Some browsers never load such a piece again until the app is
 * reloaded.
 */
const pieceErrors = new WeakSet<object>();
addEventListener('vite:preloadError', ({ payload }) => pieceErrors.add(payload));
export const isMissingPiece = (error: unknown) => pieceErrors.has(Object(error));

/** The id of the open error dialog. */
let dialogId: number | undefined;
/** The failure of a missing piece: the dialog's button then reloads the app. */
let missingPiece: Unreachable | undefined;
/** The message about the user's own action, which isn't repeated by itself; shown when the dialog closes. */
let actionMessage = '';
const NOT_DONE = '刚才的操作没有完成，请再试一次';
const MAY_BE_DONE = '刚才的操作可能已成功，请确认后再试';
listen('unsent', (mayBeProcessed) => {
  if (dialogId === undefined || actionMessage === MAY_BE_DONE) return;
  actionMessage = mayBeProcessed ? MAY_BE_DONE : NOT_DONE;
});

/** Asks the user before a request is repeated that the server may have processed already. */
export async function confirmResend() {
  if (!(await confirm('上一次可能已经成功，仍要再提交一次吗？', { confirmText: '仍要提交' })))
    throw ABANDONED;
}

/** Whether the app's server can be reached: without a network, a reload would leave an empty page. */
const isServed = () =>
  // eslint-disable-next-line no-restricted-globals -- the app itself, which no record knows
  fetch(location.pathname, { cache: 'no-store', signal: AbortSignal.timeout?.(10_000) }).then(
    ({ ok }) => ok,
    () => false,
  );

async function reloadIfServed(failure: Unreachable) {
  const hideMessage = showLoading({ title: '加载中', mask: true });
  if (await isServed()) return reloadApp();
  hideMessage();
  showNetworkError(failure);
}

/** The first pages at the start: the user hasn't requested anything yet, and the next page asks again. */
const firstRoutes = ['pages/init/init', 'pages/guide/guide'];

/**
 * Shows that the network is down, once for several failures at the same time. On an iPhone, a newly installed app has
 * no network until the user allows it, while the guide is open: there only a missing piece of the app is reported.
 */
export function showNetworkError(failure: Unreachable) {
  if (isMissingPiece(failure.cause)) missingPiece = failure;
  else if (firstRoutes.includes(stack.top?.route ?? '')) return;
  dialogId ??= showModal({
    title: '网络错误',
    content: '网络开了小差，请刷新重试下哦~',
    cancelText: '复制错误',
    confirmText: '刷新页面',
    everywhere: true,
    success({ confirm, cancel }) {
      const [piece, title] = [missingPiece, actionMessage];
      dialogId = missingPiece = undefined;
      actionMessage = '';
      if (cancel) {
        const { code, message, cause } = failure;
        void phone.copy([`code: ${code}, `, `msg: ${message}, `, `detail: ${cause}`].join('\r\n'));
      }
      if (confirm && piece) return void reloadIfServed(piece);
      if (title && !cancel) showToast({ title });
      // Repeats only the failed requests, so that the user's input stays. Also after "复制错误" if a piece of the app is
      // missing: if it still is, the dialog returns, and with it the button that reloads the app.
      if (confirm || (cancel && piece)) trigger('retry');
    },
  });
}

listen('retry', () => dialogId && answerModal(dialogId, undefined));
