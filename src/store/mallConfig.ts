import { defineStore } from 'pinia';
import { ask } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { defaultTheme, mallConfig, type MallConfig } from '@/resources/mall/pages/config';

const KEY = '_APP_CONFIG';

let asked: Promise<unknown> | undefined;

/** The mall's look and switches. Screens can draw before the mall has answered. */
export const useMallConfig = defineStore('mallConfig', {
  state: (): MallConfig => ({
    auth_page: { pic_url: '' },
    bar_title: {},
    cat_style: {},
    copyright: {},
    mall: { setting: { theme_color: 'classic-red' } },
    navbar: { nav: [] },
    plugin: {},
    share_setting: {},
    share_setting_custom: {},
    user_center: {},
    __wxapp_img: {},
    theme_color: defaultTheme,
    theme: 'classic-red',
    windowHeight: { height: 0, width: 0, boolean: false },
    negotiable_text: '',
    permissions: [],
  }),
  getters: {
    /** 1: goods with a video open the video page. */
    getVideo: (state) => Number(state.mall.setting.is_video ?? 0),
    getCatStyle: (state) => state.cat_style,
  },
  actions: {
    mutSetConfig(config: Partial<MallConfig>) {
      setStorageSync('menudata', config.bar_title ?? {});
      config.navbar?.navs?.forEach((item, position) => (item.id = position));
      // By the store itself: screens find there what the mall has added since.
      Object.assign(this, config);
    },
    /** Shows the copy from the last start at once, and asks the mall once for each start. */
    async actionGetConfig() {
      if (asked) return;
      const copy = getStorageSync(KEY);
      if (copy) this.mutSetConfig(copy);
      try {
        const config = await (asked = ask(mallConfig));
        setStorageSync(KEY, config);
        this.mutSetConfig(config);
      } catch {
        // The look stays as it is, the request has said why, and the next one asks again.
        asked = undefined;
      }
    },
    async actionResetConfig() {
      asked = undefined;
      removeStorageSync(KEY);
      await this.actionGetConfig();
    },
  },
});
