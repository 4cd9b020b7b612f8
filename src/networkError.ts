import { answerModal, showModal } from '@/core/dialogs';
import { listen, trigger } from '@/core/events';
import { reloadForScreens } from '@/core/pages';
import type { Unreachable } from '@/core/request';
import { phone } from '@/phone';

/** The dialog that says so. */
let shown: number | undefined;

/** Says that the network is down; failures at the same time are told once. */
export function tellNetworkError({ code, message, cause }: Unreachable) {
  shown ??= showModal({
    title: '网络错误',
    content: '网络开了小差，请刷新重试下哦~',
    cancelText: '复制错误',
    confirmText: '刷新页面',
    success({ confirm, cancel }) {
      shown = undefined;
      if (cancel) void phone.copy([`code: ${code}, `, `msg: ${message}, `, `detail: ${cause}`].join('\r\n'));
      if (!confirm) return;
      reloadForScreens();
      // Only what failed is asked for again: what the person has typed stays.
      trigger('retry');
    },
  });
}

listen('retry', () => shown && answerModal(shown, undefined));
