import { computed, reactive, ref, shallowRef, watch } from 'vue';
import type { LoadState } from '@/core/data';
import { listen } from '@/core/events';
import { onPageShow } from '@/core/ownPage';
import { ask } from '@/core/request';
import { moneyText } from '@/resources/base/format';
import { ecoFundBalance } from '@/resources/recycling/ecoFund';
import { store } from '@/store';

/** The last balance from the server, and the id of its user. */
const lastBalance = shallowRef<{ userId?: number; yuan: number }>();
/** Counts the requests: only the answer to the latest one is used. */
let requests = 0;
/** The last request has failed. */
const hasFailed = ref(false);

/**
 * The balance of the user's eco fund (环保金) in yuan, "128.60", or "0" if there is none. All pages share it: the last
 * balance shows at once, and is reloaded each time that the page comes to the front. Call `reload` when the balance has
 * changed meanwhile, as after a payment.
 *
 * `failed` gets the errors of requests, which otherwise stay silent. With it the balance is also requested for
 * visitors, so that the page can show them the refusal.
 */
export function useEcoFund(failed?: (error: unknown) => void) {
  const { user } = store;
  const fund = reactive({
    data: computed(() => {
      if (!user.hasLogin) return '0';
      const { userId, yuan } = lastBalance.value ?? {};
      if (yuan === undefined || userId !== user.userInfo.id) return undefined;
      return yuan ? moneyText(yuan) : '0';
    }),
    state: computed((): LoadState => {
      if (fund.data !== undefined) return 'ready';
      return hasFailed.value ? 'failed' : 'loading';
    }),
    async reload() {
      const request = ++requests;
      const userId = user.userInfo.id;
      hasFailed.value = false;
      try {
        const yuan = await ask(ecoFundBalance, undefined, { quiet: !failed });
        if (request === requests) lastBalance.value = { userId, yuan };
      } catch (error) {
        if (request === requests) hasFailed.value = true;
        failed?.(error);
      }
    },
  });
  const reloadIfNeeded = () => (failed || user.hasLogin ? fund.reload() : undefined);
  onPageShow(reloadIfNeeded);
  watch(() => user.userInfo.id, reloadIfNeeded);
  // The network works again after a failure.
  listen('retry', reloadIfNeeded);
  return fund;
}
