import { watchEffect } from 'vue';
import { usePage } from '@/core/ownPage';
import { ask } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { giftConfig, giftTheme } from '@/resources/mall/plugins/gift';
import { store } from '@/store';
import { GIFT_THEME } from '@/store/gift';

/** Asks what the mall says of gifts now. */
export async function askGiftConfig() {
  const config = await ask(giftConfig, undefined, { quiet: true });
  const theme = giftTheme(config.theme.id);
  store.gift.$patch({ config, theme });
  setStorageSync(GIFT_THEME, theme);
  return config;
}

/** A page about gifts wears their colours, and so does what opens over it. */
export function useGiftColours() {
  const page = usePage();
  watchEffect(() => (page.theme = store.gift.theme));
  return store.gift;
}

/** The same, where the page itself doesn't ask what the mall says of gifts. */
export function useGiftLook() {
  // Without an answer it looks as it did last time.
  askGiftConfig().catch(() => {});
  return useGiftColours();
}
