import type { confirm } from '@/core/dialogs';

/** The answers where a step takes something back: a plain "取消" could mean both. */
export const thinkAgainOr = (step: string) =>
  ({ cancelText: '再想想', confirmText: step }) satisfies Parameters<typeof confirm>[1];

export const cancelling = thinkAgainOr('取消订单');
