import { watchEffect } from 'vue';
import { usePage } from '@/core/ownPage';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { giftConfig, giftTheme } from '@/resources/mall/plugins/gift';
import { store } from '@/store';
import { GIFT_THEME } from '@/store/gift';

/** Loads the mall's settings for gifts. */
export async function loadGiftConfig() {
  const config = await ask(giftConfig, undefined, { quiet: true });
  const theme = giftTheme(config.theme.id);
  store.gift.$patch({ config, theme });
  // Until the settings have loaded, the app's next start uses this theme.
  setStorageSync(GIFT_THEME, theme);
  return config;
}

/** Gives a page, and the sheets over it, the colours of the gifts' theme. */
export function useGiftTheme() {
  const page = usePage();
  watchEffect(() => (page.theme = store.gift.theme));
  return store.gift;
}

/** Loads the settings for gifts, and gives the page the colours of their theme. */
export function loadAndUseGiftTheme() {
  // Without an answer, the theme that was loaded last stays.
  loadGiftConfig().catch(() => {});
  return useGiftTheme();
}
