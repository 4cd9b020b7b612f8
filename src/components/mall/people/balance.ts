import { useData } from '@/core/data';
import { confirm } from '@/core/dialogs';
import { openRules } from '@/core/mallAddress';
import { usePage } from '@/core/ownPage';
import { closePage } from '@/core/pages';
import { ask } from '@/core/request';
import { balanceIndex } from '@/resources/mall/people/balance';

/**
 * Loads the user's balance, and the mall's settings for balances. If the mall doesn't offer balances, the user is told
 * so, and the page closes.
 */
export function useBalance() {
  const page = usePage();
  return useData(async () => {
    const balance = await ask(balanceIndex);
    if (Number(balance.setting.status) === 1) return balance;
    await confirm('尚未开启余额功能', { showCancel: false });
    await closePage(page);
  });
}

export const openBalanceRules = () => openRules(balanceIndex, ['setting', 'explain'], '余额说明');
