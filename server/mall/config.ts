import * as v from 'valibot';
import { answerAll, local } from '../base/answer';
import { id, list, oneOf } from '../base/shapes';
import { themes } from './themes';
import {
  mallConfig,
  mallStatus,
  themeOf,
  userCenterConfig,
  type MallNav,
  type ShopStatus,
} from '@/resources/mall/config';

type ThemeName = keyof typeof themes;
let theme: ThemeName = 'classic-red';

/** Stands for the operator who gives the mall another look: `curl -d theme=fresh-green …/local/theme` */
const names = Object.keys(themes) as ThemeName[];
local(
  '/local/theme',
  v.object({ theme: oneOf(names, `可选的主题：${names.join('、')}`) }),
  (asked) => (theme = asked.theme),
  { bare: true },
);

const tabs = [
  ['home', '商城', '/pages/mall-index/mall-index'],
  ['cats', '分类', '/pages/cats/cats'],
  ['cart', '购物车', '/pages/cart/cart'],
  ['user', '我的', '/pages/user-center/user-center'],
] as const;

const tab = ([picture, text, url]: (typeof tabs)[number]): MallNav => ({
  ...{ url, open_type: 'redirect', text, color: '#6b7080', active_color: themes[theme][1] },
  icon: `/images/mall/tabs/${picture}.png`,
  active_icon: `/images/mall/tabs/${picture}-${theme}.png`,
});

/** What the mall's operator has set up: the look, the bars' titles, the user center. */
answerAll(mallConfig, () => ({
  theme,
  theme_color: themeOf(themes[theme][0], themes[theme][1], themes[theme][2]),
  bar_title: [
    { route: 'pages/mall-index/mall-index', title: 'Vorn商城' },
    { route: 'pages/article/article-list/article-list', title: '社区文章' },
  ],
  mall: {
    setting: {
      theme_color: theme,
      negotiable_text: '价格面议',
      is_show_cart: '1',
      is_show_sales_num: 1,
      is_purchase_frame: '1',
      is_comment: 1,
      is_video: 1,
      show_contact_type: 4,
      new_customer: { url: '/service/chat', enterprise_id: '', id: 0 },
      new_good_negotiable: ['contact_tel', 'contact'],
      contact_type: 'contact' as const,
      contact_tel: '010-01234567',
      buy_goods_auth_text: '仅限居民购买',
      buy_goods_auth_link: { open_type: 'navigate', new_link_url: '' },
      is_show_normal_vip: '1',
      is_show_super_vip: '1',
      is_list_underline_price: 1,
      is_underline_price: 1,
      is_remind_sell_time: 1,
      is_show_stock: '1',
      is_use_stock: '1',
      web_service_url: '/service/chat',
      current_customer_service: { name: 'Vorn客服', qrcode_url: '/images/mall/service.png' },
    },
  },
  navbar: {
    navs: tabs.map(tab),
    nav_style: '0',
    shadow: true,
    top_background_color: '#f4f6fa',
    top_text_color: '#222227',
    bottom_background_color: '#ffffff',
  },
  __wxapp_img: {
    mall: {
      disabled: '/images/mall/disabled.png',
      plugins_out: '/images/mall/sold-out.png',
      order_pay_success: '/static/image/none/pay-success.png',
    },
    app_admin: {
      no_order: '/static/image/public/order-empty.png',
      no_goods: '/static/image/public/no-goods.png',
    },
  },
}));

answerAll(userCenterConfig, () => ({ config: { user_center: [], user_center_title: '会员中心' } }));

const mall: ShopStatus = { mch_id: 0, name: '商城', is_open: 1, auto_open_text: '' };
const merchants: ShopStatus[] = [
  { mch_id: 1, name: '邻里粮油', is_open: 1, auto_open_text: '' },
  { mch_id: 2, name: '江畔花坊', is_open: 2, auto_open_text: '店主休假，下周一恢复营业' },
];

answerAll(mallStatus, v.object({ mch_id_list: list(id()) }), ({ asked }) => [
  mall,
  ...merchants.filter(({ mch_id }) => asked.mch_id_list.includes(mch_id)),
]);
