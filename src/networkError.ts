import { answerModal, showModal, showToast } from '@/core/dialogs';
import { listen, trigger } from '@/core/events';
import { reloadForScreens } from '@/core/pages';
import type { Unreachable } from '@/core/request';
import { phone } from '@/phone';

/** The dialog that says so. */
let shown: number | undefined;
/** What the person wanted to do isn't done, and nothing repeats it for them. */
let unsent = false;
listen('unsent', () => (unsent = shown !== undefined));

/** Says that the network is down; failures at the same time are told once. */
export function tellNetworkError({ code, message, cause }: Unreachable) {
  shown ??= showModal({
    title: '网络错误',
    content: '网络开了小差，请刷新重试下哦~',
    cancelText: '复制错误',
    confirmText: '刷新页面',
    everywhere: true,
    success({ confirm, cancel }) {
      shown = undefined;
      if (unsent && !cancel) showToast({ title: '刚才的操作没有完成，请再试一次', icon: 'none' });
      unsent = false;
      if (cancel) void phone.copy([`code: ${code}, `, `msg: ${message}, `, `detail: ${cause}`].join('\r\n'));
      if (!confirm) return;
      reloadForScreens();
      // Only what failed is asked for again: what the person has typed stays.
      trigger('retry');
    },
  });
}

listen('retry', () => shown && answerModal(shown, undefined));
