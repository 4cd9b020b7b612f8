import { computed } from 'vue';
import { called, type ShareWording } from '@/resources/mall/earning/distributor';
import { store } from '@/store';

/** What the mall calls an entry of the distributor center, and the page behind it. */
export const useShareMenu = (entry: keyof ShareWording['menus']) =>
  computed(() => store.mallConfig.share_setting_custom.menus?.[entry].name ?? '');

/** What the mall calls something about its distributors. */
export function useShareWord(word: keyof ShareWording['words']) {
  return computed(() => called(store.mallConfig.share_setting_custom.words?.[word]));
}
