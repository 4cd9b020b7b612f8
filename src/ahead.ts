import { nextTick, watch } from 'vue';
import { fetchCleaner } from '@/components/base/appRichText/cleaner';
import { refreshPage } from '@/core/ownPage';
import { isTab, tabs } from '@/core/routes';
import { fetchScreen, prefetch } from '@/core/screens';
import { addPage, queueMove, stack } from '@/core/stack';
import { whenIdle, savesData, overlaysAllowed, waitUntilLoaded, picturesAllowed } from '@/core/start';
import { store } from '@/store';

/** The screens that users open most often from the tabs. */
const likely = ['recycle-index/recycle-index', 'goods/goods', 'base-search/index/index']
  .concat('notice/index/index', 'garbage/ai-discem/ai-discem', 'owner/qrcode/qrcode')
  .map((screen) => `pages/${screen}`);

const isOnTab = () => Boolean(stack.top && isTab(stack.top));
async function onTab() {
  if (!isOnTab()) await new Promise((resolve) => watch(isOnTab, resolve, { once: true }));
}

/**
 * Mounts a tab's page in the background, so that it opens at once. If its code can't be loaded now, the tap loads it.
 * `loadsData`: also loads the page's data, as pulling the page down does.
 */
async function mountAhead(route: string, loadsData = false) {
  const screen = await fetchScreen(route).catch(() => undefined);
  if (!screen) return;
  await whenIdle();
  await queueMove(async () => {
    if (stack.pages.some(({ key }) => key === route)) return;
    // `depth` Infinity: the page is hidden.
    const page = addPage({ key: route, depth: Infinity, route, query: {}, record: undefined, screen });
    await nextTick();
    if (loadsData) void whenIdle().then(() => refreshPage(page));
  });
}

/**
 * Mounts another tab's page, with its data, once the user is on a tab: the other tabs are opened from there. On any
 * other page, the phone is needed for that page.
 */
async function mountFromTab(tab: string) {
  do {
    await onTab();
    await waitUntilLoaded();
  } while (!isOnTab());
  await mountAhead(tab, true);
}

/**
 * Loads the overlays of pages, and then lets pages mount them (`overlaysAllowed`). Fails without a message: the user
 * hasn't asked for them.
 */
const fetchLayers = () =>
  Promise.all([
    import('@/components/frame/appLayout/Layers.vue'),
    import('@/components/base/appDialogs/ActionSheet.vue'),
  ]).then(
    () => void (overlaysAllowed.value = true),
    () => {},
  );

/** Loads what a tap opens over a page: an enlarged picture, the share sheet, a code. */
const fetchOpened = () =>
  Promise.allSettled([
    import('@/phone/preview'),
    import('@/links/share'),
    import('@/pages/index/Overlays.vue'),
  ]);

/**
 * Loads what the user is likely to open next, once the first screen is there; almost nothing if the user saves data.
 */
export async function fetchLikely() {
  if (savesData()) return fetchLayers();
  // Pictures of the tab "我的".
  for (const picture of [store.user.userInfo.avatarUrl, '/pages/my/image/add.png'])
    if (picture) new Image().src = picture;
  const blocks = import('@/components/mall/pages/personBlocks/ahead').then(({ fetchBlocks }) =>
    fetchBlocks(),
  );
  // Mounts the tab "我的" first, and the cart only later: together, a slow network would delay the pictures of both.
  await Promise.allSettled([
    // Mounts the page only after all of its parts have loaded: otherwise errors would show on another page.
    Promise.all([prefetch(...tabs.slice(1)), blocks]).then(() => mountAhead('pages/my/my')),
    blocks.then(({ pictures }) => pictures),
    fetchLayers(),
  ]);
  await waitUntilLoaded();
  await import('@/components/mall/pages/diyItems/ahead').then(({ fetchHome }) => fetchHome()).catch(() => {});
  await waitUntilLoaded();
  await fetchOpened();
  void mountFromTab('pages/cart/cart');
  // Loads the screens one by one, so that a tap meanwhile needn't wait for all of them. While the user isn't on a tab,
  // their page needs the network: then this waits, but for all screens together at most 15 seconds.
  const later = new Promise((resolve) => setTimeout(resolve, 15_000));
  for (const screen of likely) {
    await Promise.race([onTab(), later]);
    await waitUntilLoaded();
    await prefetch(screen);
  }
  if (!store.user.hasLogin) await prefetch('pages/owner/login/login');
  // Descriptions of goods, news and rules need this.
  await fetchCleaner().catch(() => {});
  // From now on, pictures also load before they scroll into view.
  picturesAllowed.value = true;
}
