import { watchEffect } from 'vue';
import { usePage } from '@/core/pages';
import { store } from '@/store';

/** A page about gifts wears their colours, and so does what opens over it. */
export function useGiftColours() {
  const page = usePage();
  watchEffect(() => (page.theme = store.gift.theme));
  return store.gift;
}

/** The same, where the page itself doesn't ask what the mall says of gifts. */
export function useGiftLook() {
  // Without an answer it looks as it did last time.
  store.gift.getConfig().catch(() => {});
  return useGiftColours();
}
