import { watchEffect } from 'vue';
import { usePage } from '@/core/ownPage';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { giftConfig, giftTheme } from '@/resources/mall/plugins/gift';
import { store } from '@/store';
import { GIFT_THEME } from '@/store/gift';

/** Loads the mall's settings for gifts. */
export async function askGiftConfig() {
  const config = await ask(giftConfig, undefined, { quiet: true });
  const theme = giftTheme(config.theme.id);
  store.gift.$patch({ config, theme });
  setStorageSync(GIFT_THEME, theme);
  return config;
}

/** Gives a page the colours of the gifts' theme, and also what opens over it. */
export function useGiftColours() {
  const page = usePage();
  watchEffect(() => (page.theme = store.gift.theme));
  return store.gift;
}

/** The same for a page that doesn't load the settings itself. */
export function useGiftLook() {
  // Without an answer the theme of last time stays.
  askGiftConfig().catch(() => {});
  return useGiftColours();
}
