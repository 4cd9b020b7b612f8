import { defineStore } from 'pinia';
import { getStorageSync } from '@/core/storage';
import type { GiftConfig } from '@/resources/mall/plugins/gift';

export const GIFT_THEME = 'giftTheme';

/**
 * The mall's settings for gifts, and the theme of all pages about gifts. Until the settings are loaded, the theme is
 * the one that was stored last.
 */
export const useGift = defineStore('gift', {
  state: () => ({ theme: getStorageSync(GIFT_THEME) as string, config: null as GiftConfig | null }),
  getters: {
    /** The picture of a gift with several goods. */
    big_gift_pic: ({ config }) => config?.big_gift_pic ?? '',
  },
});
