import type { confirm } from '@/core/dialogs';

/**
 * Button labels for a question about cancelling something, where a plain "取消" could mean both answers. `confirmText`
 * says what is cancelled.
 */
export const cancelLabels = (confirmText: string) =>
  ({ cancelText: '再想想', confirmText }) satisfies Parameters<typeof confirm>[1];

export const cancelOrderLabels = cancelLabels('取消订单');
