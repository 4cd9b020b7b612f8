import { defineStore } from 'pinia';
import { ask } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { defaultTheme, mallConfig, type MallConfig } from '@/resources/mall/pages/config';

const KEY = '_APP_CONFIG';

let request: Promise<unknown> | undefined;

/**
 * The mall's configuration: colours, pictures and options; `MallConfig` explains the fields. Default values let screens
 * draw before the mall has answered.
 */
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
      // A copy of the pages' titles, which the app itself doesn't read.
      setStorageSync('menudata', config.bar_title ?? {});
      // The entries of the mall's tab bar.
      config.navbar?.navs?.forEach((entry, position) => (entry.id = position));
      // Sets the fields on the store itself: `$patch` would hide those that the initial state doesn't have.
      Object.assign(this, config);
    },
    /** Applies the copy from the last start at once, and asks the mall once in each start. */
    async actionGetConfig() {
      if (request) return;
      const copy = getStorageSync(KEY);
      if (copy) this.mutSetConfig(copy);
      try {
        const config = await (request = ask(mallConfig));
        setStorageSync(KEY, config);
        this.mutSetConfig(config);
      } catch {
        // The configuration stays as it is; the request has shown the error. The next call asks again.
        request = undefined;
      }
    },
    /** Asks the mall again, as its settings may have changed. */
    async actionResetConfig() {
      request = undefined;
      removeStorageSync(KEY);
      await this.actionGetConfig();
    },
  },
});
