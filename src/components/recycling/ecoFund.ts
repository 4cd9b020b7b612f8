import { computed, reactive, shallowRef } from 'vue';
import { listen } from '@/core/events';
import { onPageShow } from '@/core/pages';
import { ask } from '@/core/request';
import { moneyText } from '@/resources/base/format';
import { ecoFundBalance } from '@/resources/recycling/ecoFund';
import { store } from '@/store';

/** The balance last heard of, and whose it is. */
const known = shallowRef<{ token: string | null; yuan: number }>();
let asked = 0;

/**
 * The person's eco-fund balance in yuan, the same on every page: the last one known shows at once, a fresh one
 * is fetched each time the page comes to the front. `reload` fetches it in between, as after a payment.
 * `failed` hears why there is none, also from somebody who isn't logged in; otherwise it just stays.
 */
export function useEcoFund(failed?: (error: unknown) => void) {
  const { user } = store;
  const fund = reactive({
    /** Undefined as long as nobody has said. */
    balance: computed(() => {
      if (!user.hasLogin) return 0;
      return known.value?.token === user.accessToken ? known.value.yuan : undefined;
    }),
    text: computed((): string => balanceText(fund.balance)),
    async reload() {
      const mine = ++asked;
      const token = user.accessToken;
      try {
        const yuan = await ask(ecoFundBalance, undefined, { quiet: !failed });
        if (mine === asked) known.value = { token, yuan };
      } catch (error) {
        failed?.(error);
      }
    },
  });
  const renew = () => (failed || user.hasLogin ? fund.reload() : undefined);
  onPageShow(renew);
  listen('retry', renew);
  return fund;
}

/** "128.60", "0" for nothing, and a dash for what isn't known. */
const balanceText = (yuan?: number) => (yuan === undefined ? '–' : yuan ? moneyText(yuan) : '0');
