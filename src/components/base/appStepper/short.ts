import { showToast } from '@/core/dialogs';

/**
 * Tells the user that there aren't as many pieces in stock as they have `asked` for. Handles `over` of app-stepper,
 * which also comes for fewer than one piece: then there is nothing to tell.
 */
export const showShortStock = (asked: number) => asked > 0 && showToast({ title: '库存不足' });
