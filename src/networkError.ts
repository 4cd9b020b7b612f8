import { ABANDONED } from '@/core/actions';
import { answerModal, confirm, showLoading, showModal, showToast } from '@/core/dialogs';
import { listen, trigger } from '@/core/events';
import { reloadApp, stack } from '@/core/pages';
import type { Unreachable } from '@/core/request';
import { phone } from '@/phone';

/**
 * What the browser said of pieces of the app that didn't come. Some browsers never ask for such a piece again until the
 * page is loaded anew.
 */
const ofPieces = new WeakSet<object>();
addEventListener('vite:preloadError', ({ payload }) => ofPieces.add(payload));
export const lacksPiece = (error: unknown) => ofPieces.has(Object(error));

/** The dialog that says so. */
let shown: number | undefined;
/** It tells of a piece, too. */
let missing: Unreachable | undefined;
/** What is to be said of something that the person wanted to do: nothing repeats it for them. */
let unsent = '';
const NOT_DONE = '刚才的操作没有完成，请再试一次';
const MAY_BE_DONE = '刚才的操作可能已成功，请确认后再试';
listen('unsent', (mayBeProcessed) => {
  if (shown === undefined || unsent === MAY_BE_DONE) return;
  unsent = mayBeProcessed ? MAY_BE_DONE : NOT_DONE;
});

/** Before something is sent again that may have arrived, where no server can say whether it has. */
export async function askWhetherAgain() {
  if (!(await confirm('上一次可能已经成功，仍要再提交一次吗？', { confirmText: '仍要提交' })))
    throw ABANDONED;
}

/** Without a network a reload would lose the whole app, and a browser doesn't know whether it has one. */
const isServed = () =>
  // eslint-disable-next-line no-restricted-globals -- the app itself, which no record knows
  fetch(location.pathname, { cache: 'no-store', signal: AbortSignal.timeout?.(10_000) }).then(
    ({ ok }) => ok,
    () => false,
  );

async function loadAnew(failure: Unreachable) {
  const uncover = showLoading({ title: '加载中', mask: true });
  if (await isServed()) return reloadApp();
  uncover();
  tellNetworkError(failure);
}

/** There nobody has asked for anything yet, and each page after them asks again. */
const beginnings = ['pages/init/init', 'pages/guide/guide'];

/**
 * Says that the network is down; failures at the same time are told once. A new app on an iPhone has none before its owner
 * agrees, who is still looking at the guide: there only a piece is missed without which nobody gets on.
 */
export function tellNetworkError(failure: Unreachable) {
  if (lacksPiece(failure.cause)) missing = failure;
  else if (beginnings.includes(stack.top?.route ?? '')) return;
  shown ??= showModal({
    title: '网络错误',
    content: '网络开了小差，请刷新重试下哦~',
    cancelText: '复制错误',
    confirmText: '刷新页面',
    everywhere: true,
    success({ confirm, cancel }) {
      const [piece, title] = [missing, unsent];
      shown = missing = undefined;
      unsent = '';
      if (cancel) {
        const { code, message, cause } = failure;
        void phone.copy([`code: ${code}, `, `msg: ${message}, `, `detail: ${cause}`].join('\r\n'));
      }
      if (confirm && piece) return void loadAnew(piece);
      if (title && !cancel) showToast({ title });
      // Only what failed is asked for again: what the person has typed stays. What waits for a piece says so again.
      if (confirm || (cancel && piece)) trigger('retry');
    },
  });
}

listen('retry', () => shown && answerModal(shown, undefined));
