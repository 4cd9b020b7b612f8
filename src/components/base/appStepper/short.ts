import { showToast } from '@/core/dialogs';

/** Tells the user that stock is short; `asked` is the number they wanted. Nothing to tell if it was too small. */
export const showShortStock = (asked: number) => asked > 0 && showToast({ title: '库存不足' });
