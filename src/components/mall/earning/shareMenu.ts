import { computed } from 'vue';
import { customWord, type ShareWording } from '@/resources/mall/earning/distributor';
import { store } from '@/store';

/**
 * The mall's own name for a page of the distributor center: the label of its menu entry, and the title of the page. In
 * the mall's settings, "share" is all that concerns distributors.
 */
export const useShareMenu = (entry: keyof ShareWording['menus']) =>
  computed(() => store.mallConfig.share_setting_custom.menus?.[entry].name ?? '');

/** The mall's own word for a term about distributors, such as the commission; the usual word if it has none. */
export function useShareWord(word: keyof ShareWording['words']) {
  return computed(() => customWord(store.mallConfig.share_setting_custom.words?.[word]));
}
