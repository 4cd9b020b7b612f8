import * as v from 'valibot';
import { answerAll, local } from '../../base/answer';
import { id, list, maybe, oneOf, whole } from '../../base/shapes';
import { shareSetting, shareWording } from '../earning/distributor';
import { pluginConfig } from '../plugins';
import { mallPlace, shopOf, shops, shopToVisit } from '../goods/shops';
import { appName } from '@/resources/base/operator';
import { grades } from '@/resources/mall/goods/comment';
import { mallConfig, themeOf, type MallNav } from '@/resources/mall/pages/config';
import { giftThemes } from '@/resources/mall/plugins/gift';
import { mallStatus } from '@/resources/mall/pages/shop';

// The settings of the mall's operator, which the app loads at its start. Commands at `/local/…` change some of them.
// These answer only the new value (`bare`), without the code and message that surround other answers.

/** The mall's themes. Of each: its key in the app, the main colour, and the second colour. */
const themes = {
  'classic-red': ['a', '#ff4544', '#f39800'],
  'fresh-green': ['b', '#0e8f50', '#f39800'],
} as const;
type ThemeName = keyof typeof themes;
let theme: ThemeName = 'classic-red';
export const themeNow = () => theme;

/** The theme of the pages about gifts, by its number in `giftThemes`. */
let giftTheme = '2';
export const giftThemeNow = () => Number(giftTheme);

const themeNames = Object.keys(themes) as ThemeName[];
/**
 * Changes the mall's theme, as its operator could: `curl -d theme=fresh-green …/local/theme`. A number, `theme=3`,
 * changes the theme of gifts instead.
 */
local(
  '/local/theme',
  v.object({
    theme: oneOf(
      [...themeNames, ...Object.keys(giftThemes)],
      `可选的主题：${themeNames.join('、')}；礼物的主题：1 到 6`,
    ),
  }),
  (asked) => (asked.theme in giftThemes ? (giftTheme = asked.theme) : (theme = asked.theme as ThemeName)),
  { bare: true },
);

/** The layout of the category page, 1 to 11. */
let categoryStyle = 10;

/** Changes the layout of the category page: `curl -d style=5 …/local/categories` */
local(
  '/local/categories',
  v.object({ style: whole('可选的样式：1 到 11', 1, 11) }),
  ({ style }) => (categoryStyle = style),
  { bare: true },
);

/** The mall's tab bar. Of each tab: its picture, its text, and the page that it opens. */
const tabs = [
  ['home', '商城', '/pages/mall-index/mall-index'],
  ['cats', '分类', '/pages/cats/cats'],
  ['cart', '购物车', '/pages/cart/cart'],
  ['user', '我的', '/pages/user-center/user-center'],
] as const;

const tab = ([picture, text, url]: (typeof tabs)[number]): MallNav => ({
  url,
  open_type: 'redirect',
  text,
  color: '#6b7080',
  active_color: themes[theme][1],
  icon: `/images/mall/tabs/${picture}.png`,
  active_icon: `/images/mall/tabs/${picture}-${theme}.png`,
});

/** The background of the neighbours' group buys, and the frames of their posters. */
export const communityPictures: Record<string, string> = {
  head: '/images/mall/community/head.png',
  ...Object.fromEntries(
    [1, 2, 3, 4].map((style) => [`style${style}`, `/images/mall/community/style${style}.png`]),
  ),
};

/** The phone number of the mall's own shop. */
const mallPhone = () => shopOf(0).face.service_mobile;
const shopPlace = {
  latitude: String(mallPlace.latitude),
  longitude: String(mallPlace.longitude),
  address: mallPlace.address,
};

/**
 * All settings of the mall. Most switch something on, by 1 or "1"; the types `MallConfig` and `MallSetting` explain
 * each.
 */
answerAll(mallConfig, () => ({
  theme,
  theme_color: themeOf(themes[theme][0], themes[theme][1], themes[theme][2]),
  bar_title: [{ route: 'pages/article/article-list/article-list', title: '社区文章' }],
  mall: {
    name: shopOf(0).name,
    setting: {
      theme_color: theme,
      negotiable_text: '价格面议',
      is_show_cart: '1',
      is_show_goods_name: '1',
      is_show_cart_fly: '1',
      is_show_score_top: '1',
      is_show_hot_goods: '1',
      is_show_sales_num: 1,
      is_purchase_frame: '1',
      is_comment: 1,
      is_video: 1,
      // The contact button opens the page of `new_customer`.
      show_contact_type: 4,
      is_show_parent_name: 1,
      new_customer: { url: '/service/chat', enterprise_id: '', id: 0 },
      // How buyers can ask for the price of goods without a fixed one: by phone, or in the chat.
      new_good_negotiable: ['contact_tel', 'contact'],
      contact_type: 'contact' as const,
      contact_tel: mallPhone(),
      buy_goods_auth_text: '仅限居民购买',
      buy_goods_auth_link: { open_type: 'navigate', new_link_url: '' },
      is_show_normal_vip: '1',
      is_show_super_vip: '1',
      is_icon_members_grade: '1',
      is_icon_super_vip: '1',
      is_list_underline_price: 1,
      is_underline_price: 1,
      is_remind_sell_time: 1,
      is_show_stock: '1',
      is_use_stock: '1',
      web_service_url: '/service/chat',
      // The round buttons on goods pages. There is none for the chat or the mall's home: the page has links to them.
      quick_navigation: {
        navSwitch: 1,
        navStyle: 1,
        openedPicUrl: '',
        closedPicUrl: '',
        tel: { opened: 1, picUrl: '', open_type: 'tel', number: mallPhone() },
        mapNav: { opened: 1, picUrl: '', open_type: 'map', ...shopPlace },
      },
      current_customer_service: { name: `${appName}客服`, qrcode_url: '/images/mall/service.png' },
    },
  },
  cat_style: { cat_style: String(categoryStyle) },
  navbar: {
    navs: tabs.map(tab),
    // '0': the tab bar stands at the lower edge; with '1' it floats above the page.
    nav_style: '0',
    shadow: true,
    top_background_color: '#f4f6fa',
    top_text_color: '#222227',
    bottom_background_color: '#ffffff',
  },
  plugin: pluginConfig(),
  share_setting: shareSetting(),
  share_setting_custom: shareWording,
  recharge_page_custom: {
    balance_title: '账户余额',
    recharge_amount_title: '充值金额',
    recharge_explanation_title: '充值说明',
    recharge_btn_title: '立即充值',
    recharge_btn_color: '',
    recharge_btn_background: '',
  },
  copyright: { status: '1', description: `© ${appName} 邻里商城` },
  // Pictures of the app's pages, by group and name.
  __wxapp_img: {
    bonus: {
      levels: '/images/mall/agents/levels.png',
      waiting: '/images/mall/share/waiting.png',
      refused: '/images/mall/share/refused.png',
    },
    card: { img_card_2: '/images/mall/cards/gift.png' },
    community: communityPictures,
    clerk: { order: '/images/mall/clerk/order.png', card: '/images/mall/clerk/card.png' },
    composition: { banner: '/images/mall/composition/banner.png' },
    diy: { form_sent: '/images/mall/form-sent.png' },
    region: { agent: '/images/mall/agents/region.png', scene: '/images/mall/share/scene.png' },
    stock: { condition: '/images/mall/share/condition.png' },
    vip_card: {
      ...Object.fromEntries(
        [1, 2, 3, 4].map((number) => [`icon${number}`, `/images/mall/member-card/icon${number}.png`]),
      ),
      image_share: '/images/mall/member-card/cover.png',
    },
    mall: {
      disabled: '/images/mall/disabled.png',
      plugins_out: '/images/mall/sold-out.png',
      order_pay_success: '/images/mall/paid.png',
      ...Object.fromEntries(
        ['balance', 'integral', 'member', 'lottery'].map((name) => [
          `icon_${name}`,
          `/images/mall/balance/${name}.png`,
        ]),
      ),
      ...Object.fromEntries(
        grades
          .flatMap(({ id }) => [`score_${id}`, `score_${id}_active`])
          .map((name) => [name, `/images/mall/${name}.png`]),
      ),
    },
    // For the summary of a user's purchases (`pages/foot/summary`).
    foot: Object.fromEntries(
      [
        'open_bg',
        'day_bg',
        'total_bg',
        'buy_bg',
        'high_bg',
        'coupon_bg',
        'index',
        'day_icon',
        'total',
        'buy',
        'high_icon',
        'coupon_icon',
        'member_icon',
        'rate_icon',
      ].map((name) => [name, `/images/mall/foot/${name}.png`]),
    ),
    app_admin: {
      no_order: '/static/image/public/order-empty.png',
      no_goods: '/static/image/public/no-goods.png',
    },
  },
}));

/**
 * The opening state of the mall, and of the merchants' shops in `mch_id_list`. `is_open` follows the opening hours. The
 * mall's operator has closed shops that are `shut`.
 */
answerAll(mallStatus, v.object({ mch_id_list: maybe(list(id())) }), ({ asked: { mch_id_list: ids } }) => {
  // A request for a single shop comes from the shop's own page: `shopToVisit` refuses a `shut` shop, and the page says
  // so. Of several shops, those that are `shut` are left out.
  if (ids.length === 1 && ids[0]) shopToVisit(ids[0]);
  return (
    shops()
      // The mall itself is always included.
      .filter(({ mch_id, shut }) => !mch_id || (ids.includes(mch_id) && !shut))
      .map(({ mch_id, name, is_open, auto_open_text }) => ({
        mch_id,
        // The app recognises the mall itself by the name "商城".
        name: mch_id ? name : '商城',
        is_open,
        auto_open_text,
      }))
  );
});
