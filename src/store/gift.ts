import { defineStore } from 'pinia';
import { getStorageSync } from '@/core/storage';
import type { GiftConfig } from '@/resources/mall/plugins/gift';

export const GIFT_THEME = 'giftTheme';

/** What the mall says of gifts, and the colours that all pages about them wear: until it answers, those of last time. */
export const useGift = defineStore('gift', {
  state: () => ({ theme: getStorageSync(GIFT_THEME) as string, config: null as GiftConfig | null }),
  getters: {
    /** Stands for several things in one gift. */
    big_gift_pic: ({ config }) => config?.big_gift_pic ?? '',
  },
});
