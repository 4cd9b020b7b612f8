import { computed, watch } from 'vue';
import { hearing } from './followButton/follow';
import { useData } from '@/core/data';
import { confirm } from '@/core/dialogs';
import { usePage, type Page } from '@/core/ownPage';
import { closePage, openPage, replacePage, stack } from '@/core/pages';
import { ask } from '@/core/request';
import { openChat } from '@/links/jump';
import { phone } from '@/phone';
import { idFrom } from '@/resources/base/id';
import { merchantDetail, type MerchantInFull } from '@/resources/mall/pages/merchant';
import { store } from '@/store';

/** The page of a merchant's store. */
export const STORE = 'plugins/mch/shop/shop';

/** The pages with a store's bar. */
export const withBar = new WeakSet<Page>();

/**
 * Where somebody has come into the store that they are in: the lowest of its pages that lie right below, or this one.
 * After a reload those below aren't there yet, and the page itself still knows.
 */
export function entranceOf(mch_id: number | string): Pick<Page, 'depth'> | undefined {
  const below = stack.pages
    .filter(({ depth }) => depth <= stack.top!.depth)
    .sort((one, other) => other.depth - one.depth);
  const end = below.findIndex(({ query }) => idFrom(query.mch_id) !== idFrom(mch_id));
  const lowest = below.slice(0, end < 0 ? undefined : end).findLast((page) => withBar.has(page));
  return lowest && { depth: Object(lowest.record).entrance ?? lowest.depth };
}

/**
 * Opens a page of a store in place of this one, unless that `stays` below. Whoever is in there already finds it at the
 * entrance: one step back leaves the store.
 */
export function enterStore(page: Page, mch_id: number | string, url = STORE, stays = false) {
  const entrance = entranceOf(mch_id);
  if (stays && !entrance) return openPage(url, { mch_id });
  return replacePage(page, url, { mch_id }, {}, entrance && page.depth - entrance.depth + 1);
}

/**
 * A merchant's store, for a page that tells of it. Nobody waits for the phone's position: the distance joins later. A page
 * that is about something else `leaves` where the store lets nobody in.
 */
export function useMerchant(id: string, { leaves = false } = {}) {
  const { userLocal } = store;
  const page = usePage();
  const merchant = useData(() => {
    const { hasLocal, latitude, longitude } = userLocal;
    const from = { latitude: hasLocal ? latitude : 0, longitude: hasLocal ? longitude : 0 };
    return hearing(ask(merchantDetail, { id, ...from }), ({ detail }) => [
      [detail.id, detail.is_favorite === 1],
    ]);
  });
  void userLocal.findLocal();
  watch(
    () => userLocal.hasLocal && userLocal.latitude,
    () => merchant.state !== 'failed' && merchant.reload(),
  );
  const telling = watch(
    () => leaves && merchant.state === 'failed' && merchant.saidNo && merchant.reason,
    async (reason) => {
      if (!reason || !page.shown) return;
      telling.stop();
      await confirm(reason, { showCancel: false });
      await closePage(page);
    },
  );
  return merchant;
}

/** What can be done with a store, wherever a page shows it. */
export function useMerchantWays(of: () => MerchantInFull | undefined) {
  const page = usePage();
  const record = () => of()!.detail;
  const openStore = () => enterStore(page, record().id);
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
