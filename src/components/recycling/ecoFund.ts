import { computed, reactive, shallowRef } from 'vue';
import { listen } from '@/core/events';
import { onPageShow } from '@/core/pages';
import { ecoFundBalance } from '@/resources/recycling/ecoFund';
import { useUser } from '@/store/user';

/** The balance last heard of, and whose it is. */
const known = shallowRef({ token: null as string | null, yuan: 0 });
let asked = 0;

/**
 * The person's eco-fund balance in yuan, the same on every page: the last one known shows at once, a fresh one
 * is fetched each time the page comes to the front. `reload` fetches it in between, as after a payment.
 * `failed` hears why there is none, also from somebody who isn't logged in; otherwise it just stays.
 */
export function useEcoFund(failed?: (error: unknown) => void) {
  const user = useUser();
  const fund = reactive({
    balance: computed(() => (known.value.token === user.accessToken ? known.value.yuan : 0)),
    async reload() {
      const mine = ++asked;
      const token = user.accessToken;
      try {
        const yuan = await ecoFundBalance({ quiet: !failed });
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
