/*
 * Holds the mall's configuration, starting with a default theme built around two colours.
 * `actionGetConfig` passes the answer of `getConfig` to `mutSetConfig`, which stores the titles,
 * numbers the navigation entries and copies the fields into the state that the getters read.
 * `actionResetConfig` goes the same way after `resetConfig`.
 */
import { defineStore } from 'pinia';
import { colorRgba } from '@/core/utils';
import { getConfig, resetConfig } from '@/core/mallConfig';
import { setStorageSync } from '@/core/storage';
import type { MallConfig, Theme } from '@/resources/mallConfig';

const MAIN = '#ff4544';
const SECOND = '#f39800';
/**
 * Runs from the colour itself to what `colorRgba` returns for it: `fade('to left', MAIN, 0.7)` has
 * plain #ff4544 at the right edge.
 */
const fade = (to: string, from: string, opacity: number) =>
  `linear-gradient(${to}, ${from}, ${colorRgba(from, opacity)})`;

const defaultTheme: Theme = {
  key: 'a',
  color: MAIN,
  background: MAIN,
  border: MAIN,
  border_s: SECOND,
  background_s: SECOND,
  main_text: '#ffffff',
  secondary_text: '#ffffff',
  border_m: `${MAIN} transparent transparent transparent`,
  background_o: colorRgba(MAIN, 0.1),
  background_p: colorRgba(MAIN, 0.2),
  background_l: colorRgba(MAIN, 0.35),
  background_q: colorRgba(MAIN, 0.8),
  background_gradient: `linear-gradient(140deg, ${MAIN}, ${SECOND})`,
  background_gradient_l: fade('to right', MAIN, 0.5),
  background_gradient_o: fade('to right', MAIN, 0.7),
  background_s_gradient_o: fade('to right', SECOND, 0.7),
  background_gradient_btn: fade('to left', MAIN, 0.7),
  background_s_gradient_btn: fade('to right', SECOND, 0.7),
};

/** The mall's look and switches. Screens can draw before the mall has answered. */
export const useMallConfig = defineStore('mallConfig', {
  // `getVideo` reads `mall.setting` without a check, so that object has to exist from the start.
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
    getTheme: (state) => state.theme_color,
    getNavBar: (state) => state.navbar,
    getUserCenter: (state) => state.user_center,
    getWxappImg: (state) => state.__wxapp_img,
    getCatStyle: (state) => state.cat_style,
    /** 1: goods with a video open the video page. */
    getVideo: (state) => Number(state.mall.setting.is_video ?? 0),
    getVip: (state) => state.plugin.vip_card,
  },
  actions: {
    mutSetConfig(config: Partial<MallConfig>) {
      setStorageSync('menudata', config.bar_title ?? {});
      config.navbar?.navs?.forEach((item, position) => (item.id = position));
      // Replaces top-level fields whole: a config with `mall` drops the default `mall.setting`,
      // `theme_color` included, unless it brings its own.
      Object.assign(this.$state, config);
    },
    // `mutSetConfig` can be passed on bare because Pinia binds actions to their store. The empty
    // handler covers a failure of `getConfig` only: an error thrown inside `mutSetConfig` still
    // rejects.
    async actionGetConfig() {
      // Without an answer the look stays as it is, and the request has said why.
      await getConfig().then(this.mutSetConfig, () => {});
    },
    async actionResetConfig() {
      resetConfig();
      await this.actionGetConfig();
    },
  },
});
