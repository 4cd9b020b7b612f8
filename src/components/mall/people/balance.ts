import { useData } from '@/core/data';
import { confirm } from '@/core/dialogs';
import { openRules } from '@/core/mallAddress';
import { usePage } from '@/core/ownPage';
import { closePage } from '@/core/pages';
import { ask } from '@/core/request';
import { balanceIndex } from '@/resources/mall/people/balance';

/** The person's balance, and how it is set up. A mall without one says so, and the page closes. */
export function useBalance() {
  const page = usePage();
  return useData(async () => {
    const told = await ask(balanceIndex);
    if (Number(told.setting.status) === 1) return told;
    await confirm('尚未开启余额功能', { showCancel: false });
    await closePage(page);
  });
}

export const openBalanceRules = () => openRules(balanceIndex, ['setting', 'explain'], '余额说明');
