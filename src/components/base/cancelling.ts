import type { confirm } from '@/core/dialogs';

/** The answers where an order is to be cancelled: a plain "取消" would keep it. */
export const cancelling: Parameters<typeof confirm>[1] = { cancelText: '再想想', confirmText: '取消订单' };
