import { computed, reactive, ref, shallowRef, watch } from 'vue';
import type { LoadState } from '@/core/data';
import { listen } from '@/core/events';
import { onPageShow } from '@/core/ownPage';
import { ask } from '@/core/request';
import { moneyText } from '@/resources/base/format';
import { ecoFundBalance } from '@/resources/recycling/ecoFund';
import { store } from '@/store';

/** The balance last heard of, and whose it is. */
const known = shallowRef<{ by?: number; yuan: number }>();
let asked = 0;
/** The last question wasn't answered. */
const unanswered = ref(false);

/**
 * The person's eco-fund balance in yuan, "128.60", or "0" for nothing. It is the same on every page: the last one
 * known shows at once, a fresh one is fetched each time the page comes to the front. `reload` fetches it in between,
 * as after a payment. `failed` hears why there is none, also from somebody who isn't logged in.
 */
export function useEcoFund(failed?: (error: unknown) => void) {
  const { user } = store;
  const fund = reactive({
    data: computed(() => {
      if (!user.hasLogin) return '0';
      const { by, yuan } = known.value ?? {};
      if (yuan === undefined || by !== user.userInfo.id) return undefined;
      return yuan ? moneyText(yuan) : '0';
    }),
    state: computed((): LoadState => {
      if (fund.data !== undefined) return 'ready';
      return unanswered.value ? 'failed' : 'loading';
    }),
    async reload() {
      const mine = ++asked;
      const by = user.userInfo.id;
      unanswered.value = false;
      try {
        const yuan = await ask(ecoFundBalance, undefined, { quiet: !failed });
        if (mine === asked) known.value = { by, yuan };
      } catch (error) {
        if (mine === asked) unanswered.value = true;
        failed?.(error);
      }
    },
  });
  const renew = () => (failed || user.hasLogin ? fund.reload() : undefined);
  onPageShow(renew);
  watch(() => user.userInfo.id, renew);
  listen('retry', renew);
  return fund;
}
