import { store } from '@/store';

/** How a page about gifts looks; it wears `theme` as a class. */
export function useGiftLook() {
  // Without an answer it looks as it did last time.
  store.gift.getConfig().catch(() => {});
  return store.gift;
}
