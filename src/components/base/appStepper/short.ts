import { showToast } from '@/core/dialogs';

/** Somebody wants more than there is. Of fewer than one there is nothing to say. */
export const tellShort = (asked: number) => asked > 0 && showToast({ title: '库存不足' });
