import { computed, watch } from 'vue';
import { noteFollowedStores } from './followButton/follow';
import { useData } from '@/core/data';
import { confirm } from '@/core/dialogs';
import { usePage, type Page } from '@/core/ownPage';
import { closePage, openPage, replacePage, stack } from '@/core/pages';
import { ask } from '@/core/request';
import { openChat } from '@/links/jump';
import { phone } from '@/phone';
import { idFrom } from '@/resources/base/id';
import { merchantDetail, PHONE_CALL, WEB_CHAT, type MerchantInFull } from '@/resources/mall/pages/merchant';
import { store } from '@/store';

/** The page of a merchant's store. */
export const STORE_PAGE = 'plugins/mch/shop/shop';

/** The open pages that show the tab bar of a store; the bar adds its page here. */
export const pagesWithBar = new WeakSet<Page>();

/**
 * The page through which the user has entered a store; undefined if the user isn't in the store. Starts at the current
 * page, and goes down the page stack as long as the pages belong to the store. The lowest of these pages that shows the
 * store's tab bar is the entrance.
 *
 * After a reload, the stack may lack the entrance. So each page with a tab bar stores the entrance's depth in its page
 * record, as `entrance`.
 */
export function entranceOf(mch_id: number | string): Pick<Page, 'depth'> | undefined {
  // Tabs and kept pages that are hidden have the depth Infinity: the filter leaves them out.
  const pagesDownwards = stack.pages
    .filter(({ depth }) => depth <= stack.top!.depth)
    .sort((one, other) => other.depth - one.depth);
  const firstOutside = pagesDownwards.findIndex(({ query }) => idFrom(query.mch_id) !== idFrom(mch_id));
  const lowest = pagesDownwards
    .slice(0, firstOutside < 0 ? undefined : firstOutside)
    .findLast((page) => pagesWithBar.has(page));
  return lowest && { depth: Object(lowest.record).entrance ?? lowest.depth };
}

/**
 * Opens a page of a store (`url`) in place of `page`. If the user is already in the store, the new page replaces all
 * open pages of the store, so that one step back leaves the store. Otherwise `stays` keeps `page` open below the new
 * one.
 */
export function enterStore(page: Page, mch_id: number | string, url = STORE_PAGE, stays = false) {
  const entrance = entranceOf(mch_id);
  if (stays && !entrance) return openPage(url, { mch_id });
  // Undefined if the user enters the store only now: then the new page replaces only `page`.
  const pagesInStore = entrance && page.depth - entrance.depth + 1;
  return replacePage(page, url, { mch_id }, {}, pagesInStore);
}

/**
 * Loads a merchant's store for a page. The page doesn't wait for the phone's position: the distance is added later.
 * With `closesOnRefusal`, the page closes with a message if the mall refuses the store.
 */
export function useMerchant(id: string, { closesOnRefusal = false } = {}) {
  const { userLocal } = store;
  const page = usePage();
  const merchant = useData(() => {
    const { hasLocal, latitude, longitude } = userLocal;
    const from = { latitude: hasLocal ? latitude : 0, longitude: hasLocal ? longitude : 0 };
    // The buttons to follow this store then show whether the user follows it.
    return noteFollowedStores(ask(merchantDetail, { id, ...from }), ({ detail }) => [
      [detail.id, detail.is_favorite === 1],
    ]);
  });
  void userLocal.findLocal();
  // After a failure the next retry sends the new position.
  watch(
    () => userLocal.hasLocal && userLocal.latitude,
    () => merchant.state !== 'failed' && merchant.reload(),
  );
  // `isRefused`: the mall has refused the store, and wasn't just busy. `reason` is its message.
  const refusalWatch = watch(
    () => closesOnRefusal && merchant.state === 'failed' && merchant.isRefused && merchant.reason,
    async (reason) => {
      if (!reason || !page.shown) return;
      refusalWatch.stop();
      await confirm(reason, { showCancel: false });
      await closePage(page);
    },
  );
  return merchant;
}

/** The actions for a store, on all pages that show one. `of` answers the store as soon as it is loaded. */
export function useMerchantActions(of: () => MerchantInFull | undefined) {
  const page = usePage();
  const record = () => of()!.detail;
  const openStore = () => enterStore(page, record().id);
  const openMap = () => phone.openMap(record().store);
  const call = () => phone.call(record().mobile);
  /** Opens the merchant's customer service; undefined if there is none. */
  const service = computed(() => {
    const { service_type, web_service_url } = of()?.mchSetting ?? {};
    if (service_type === WEB_CHAT) return () => openChat(web_service_url);
    return service_type === PHONE_CALL ? call : undefined;
  });
  return { openStore, openMap, call, service };
}
