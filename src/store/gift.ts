import { defineStore } from 'pinia';
import { ask } from '@/core/request';
import { getStorageSync, setStorageSync } from '@/core/storage';
import { giftConfig, giftTheme, type GiftConfig } from '@/resources/mall/plugins/gift';

const KEY = 'giftTheme';

/** What the mall says of gifts, and the colours that all pages about them wear: until it answers, those of last time. */
export const useGift = defineStore('gift', {
  state: () => ({ theme: getStorageSync(KEY) as string, config: null as GiftConfig | null }),
  getters: {
    /** Stands for several things in one gift. */
    big_gift_pic: ({ config }) => config?.big_gift_pic ?? '',
  },
  actions: {
    async getConfig() {
      const config = await ask(giftConfig, undefined, { quiet: true });
      this.config = config;
      this.theme = giftTheme(config.theme.id);
      setStorageSync(KEY, this.theme);
      return config;
    },
  },
});
