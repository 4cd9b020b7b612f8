import { nextTick, watch } from 'vue';
import { fetchCleaner } from '@/components/base/appRichText/cleaner';
import { refreshPage } from '@/core/ownPage';
import { isTab, tabs } from '@/core/routes';
import { fetchScreen, prefetch } from '@/core/screens';
import { addPage, queueMove, stack } from '@/core/stack';
import { whenIdle, savesData, overlaysAllowed, waitUntilLoaded, picturesAllowed } from '@/core/start';
import { store } from '@/store';

/** What the tabs lead to most. */
const likely = ['recycle-index/recycle-index', 'goods/goods', 'base-search/index/index']
  .concat('notice/index/index', 'garbage/ai-discem/ai-discem', 'owner/qrcode/qrcode')
  .map((screen) => `pages/${screen}`);

const isOnTab = () => Boolean(stack.top && isTab(stack.top));
async function onTab() {
  if (!isOnTab()) await new Promise((resolve) => watch(isOnTab, resolve, { once: true }));
}

/**
 * Builds a tab that nobody has opened yet: the first tap finds it standing. One that can't be had comes with the tap.
 * A `full` one has asked for what it shows, too.
 */
async function standBy(route: string, full = false) {
  const screen = await fetchScreen(route).catch(() => undefined);
  if (!screen) return;
  await whenIdle();
  await queueMove(async () => {
    if (stack.pages.some(({ key }) => key === route)) return;
    const page = addPage({ key: route, depth: Infinity, route, query: {}, record: undefined, screen });
    await nextTick();
    if (full) void whenIdle().then(() => refreshPage(page));
  });
}

/** Tabs are opened from tabs: whoever has gone on to another page needs the phone for that. */
async function standByOnTab(tab: string) {
  do {
    await onTab();
    await waitUntilLoaded();
  } while (!isOnTab());
  await standBy(tab, true);
}

/** What may lie over pages. Nobody has asked for it yet, so nobody is told where it doesn't come. */
const fetchLayers = () =>
  Promise.all([
    import('@/components/frame/appLayout/Layers.vue'),
    import('@/components/base/appDialogs/ActionSheet.vue'),
  ]).then(
    () => void (overlaysAllowed.value = true),
    () => {},
  );

/** What a tap opens over a page: a picture, the phone's sheet for sharing, a code. */
const fetchOpened = () =>
  Promise.allSettled([
    import('@/phone/preview'),
    import('@/links/share'),
    import('@/pages/index/Overlays.vue'),
  ]);

/** Once the first screen is there: the next taps find theirs already here, unless the person saves data. */
export async function fetchLikely() {
  if (savesData()) return fetchLayers();
  for (const picture of [store.user.userInfo.avatarUrl, '/pages/my/image/add.png'])
    if (picture) new Image().src = picture;
  const blocks = import('@/components/mall/pages/personBlocks/ahead').then(({ fetchBlocks }) =>
    fetchBlocks(),
  );
  // The tabs first, and on a narrow line one after the other: side by side neither has its pictures in time.
  await Promise.allSettled([
    // It stands by with all of its parts: one that doesn't come would be told to somebody who is on another page.
    Promise.all([prefetch(...tabs.slice(1)), blocks]).then(() => standBy('pages/my/my')),
    blocks.then(({ pictures }) => pictures),
    fetchLayers(),
  ]);
  await waitUntilLoaded();
  await import('@/components/mall/pages/diyItems/ahead').then(({ fetchHome }) => fetchHome()).catch(() => {});
  await waitUntilLoaded();
  await fetchOpened();
  void standByOnTab('pages/cart/cart');
  // One by one: what is tapped meanwhile doesn't wait for all of them. Whoever has gone on already has the line to
  // themselves for a while.
  const later = new Promise((resolve) => setTimeout(resolve, 15_000));
  for (const screen of likely) {
    await Promise.race([onTab(), later]);
    await waitUntilLoaded();
    await prefetch(screen);
  }
  if (!store.user.hasLogin) await prefetch('pages/owner/login/login');
  // For what goods, news and rules say of themselves.
  await fetchCleaner().catch(() => {});
  picturesAllowed.value = true;
}
