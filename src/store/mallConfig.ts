import { defineStore } from 'pinia';
import { getConfig, resetConfig } from '@/core/mallConfig';
import { setStorageSync } from '@/core/storage';
import { defaultTheme, type MallConfig } from '@/resources/mall/config';

/** The mall's look and switches. Screens can draw before the mall has answered. */
export const useMallConfig = defineStore('mallConfig', {
  state: (): MallConfig => ({
    auth_page: { pic_url: '' },
    bar_title: {},
    cat_style: {},
    copyright: {},
    mall: { setting: { theme_color: 'classic-red' } },
    navbar: { nav: [] },
    plugin: { vip_card: { setting: { background: '#f7f7f7' } } },
    share_setting: [],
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
  },
  actions: {
    mutSetConfig(config: Partial<MallConfig>) {
      setStorageSync('menudata', config.bar_title ?? {});
      config.navbar?.navs?.forEach((item, position) => (item.id = position));
      Object.assign(this.$state, config);
    },
    async actionGetConfig() {
      // Without an answer the look stays as it is, and the request has said why.
      await getConfig(this.mutSetConfig).then(this.mutSetConfig, () => {});
    },
    async actionResetConfig() {
      resetConfig();
      await this.actionGetConfig();
    },
  },
});
