/*
 * Shows a dialog for a failed request, from which the user can copy the details or refresh the
 * page.
 */
import { showModal } from './dialogs';
import { refreshPage } from './pages';
import type { TransportFailure } from './request';
import { uniCopy } from './utils';

let shown = false;

/** Says that the network is down; failures at the same time are told once. */
export function tellNetworkError({ code, msg, data }: TransportFailure) {
  if (shown) return;
  shown = true;
  showModal({
    title: '网络错误',
    content: '网络开了小差，请刷新重试下哦~',
    cancelText: '复制错误',
    confirmText: '刷新页面',
    success({ confirm, cancel }) {
      shown = false;
      // `JSON.stringify(undefined)` returns undefined instead of a text; with the fallback,
      // missing data reads "null".
      const detail = typeof data === 'string' ? data : JSON.stringify(data ?? null);
      if (cancel) uniCopy({ data: [`code: ${code}, `, `msg: ${msg}, `, `detail: ${detail}`].join('\r\n') });
      if (confirm) refreshPage();
    },
  });
}
