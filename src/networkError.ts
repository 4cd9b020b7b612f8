import { answerModal, showModal } from '@/core/dialogs';
import { listen, trigger } from '@/core/events';
import { reloadForScreens } from '@/core/pages';
import type { TransportFailure } from '@/core/request';
import { uniCopy } from '@/core/utils';

/** The dialog that says so. */
let shown: number | undefined;

/** Says that the network is down; failures at the same time are told once. */
export function tellNetworkError({ code, msg, data }: TransportFailure) {
  shown ??= showModal({
    title: '网络错误',
    content: '网络开了小差，请刷新重试下哦~',
    cancelText: '复制错误',
    confirmText: '刷新页面',
    success({ confirm, cancel }) {
      shown = undefined;
      const detail = typeof data === 'string' ? data : JSON.stringify(data ?? null);
      if (cancel) uniCopy({ data: [`code: ${code}, `, `msg: ${msg}, `, `detail: ${detail}`].join('\r\n') });
      if (!confirm) return;
      reloadForScreens();
      // Only what failed is asked for again: what the person has typed stays.
      trigger('retry');
    },
  });
}

listen('retry', () => shown && answerModal(shown, undefined));
