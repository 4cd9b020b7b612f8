import type { confirm } from '@/core/dialogs';

/** Button labels for a question about cancelling something, where a plain "取消" could mean both answers. */
export const cancelLabels = (step: string) =>
  ({ cancelText: '再想想', confirmText: step }) satisfies Parameters<typeof confirm>[1];

export const cancelOrderLabels = cancelLabels('取消订单');
