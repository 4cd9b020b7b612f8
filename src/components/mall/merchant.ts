import { computed, watch } from 'vue';
import { useData } from '@/core/data';
import { confirm } from '@/core/dialogs';
import { closePage, replacePage, usePage } from '@/core/pages';
import { ask } from '@/core/request';
import { openChat } from '@/links/jump';
import { phone } from '@/phone';
import { merchantDetail, type MerchantInFull } from '@/resources/mall/merchant';
import { store } from '@/store';

/** The page of a merchant's store. */
export const STORE = 'plugins/mch/shop/shop';

/** A merchant's store, for a page that tells of it. Nobody waits for the phone's position: the distance joins later. */
export function useMerchant(id: string) {
  const { userLocal } = store;
  const page = usePage();
  const merchant = useData(() => {
    const { hasLocal, latitude, longitude } = userLocal;
    return ask(merchantDetail, {
      id,
      latitude: hasLocal ? latitude : 0,
      longitude: hasLocal ? longitude : 0,
    });
  });
  void userLocal.findLocal();
  watch(() => userLocal.hasLocal && userLocal.latitude, merchant.reload);
  watch(
    () => merchant.state === 'failed' && merchant.reason,
    async (reason) => {
      if (!reason || !page.shown) return;
      await confirm(reason, { showCancel: false });
      await closePage(page);
    },
  );
  return merchant;
}

/** What can be done with a store, wherever a page shows it. */
export function useMerchantWays(of: () => MerchantInFull | undefined) {
  const record = () => of()!.detail;
  const openStore = () => replacePage(STORE, { mch_id: record().id });
  const openMap = () => phone.openMap(record().store);
  const call = () => phone.call(record().mobile);
  /** How this merchant is asked; nothing where nobody answers. */
  const service = computed(() => {
    const { service_type, web_service_url } = of()?.mchSetting ?? {};
    if (service_type === 1) return () => openChat(web_service_url);
    return service_type === 2 ? call : undefined;
  });
  return { openStore, openMap, call, service };
}
