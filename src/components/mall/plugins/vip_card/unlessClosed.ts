import { showRefusal } from '@/core/actions';
import type { Page } from '@/core/ownPage';
import { replacePage, stack } from '@/core/pages';
import { Refused } from '@/core/request';
import { cardRefusals } from '@/resources/mall/plugins/vipCardDetail';

/**
 * Waits for an answer about the paid member card. If the mall doesn't sell the card, or not to this user, a message
 * says so. A second later the mall's home replaces the page, unless the user has left it. All errors also go to the
 * caller.
 */
export async function leaveIfNotSold<T>(page: Page, answer: Promise<T>) {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof Refused && Object.values(cardRefusals).includes(error.message)) {
      showRefusal(error);
      setTimeout(() => page === stack.top && replacePage(page, 'pages/mall-index/mall-index'), 1000);
    }
    throw error;
  }
}
