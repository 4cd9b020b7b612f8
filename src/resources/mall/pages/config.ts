import { mall } from '../../base/call';
import type { ShareSetting, ShareWording } from '../earning/distributor';
import type { RechargeLook } from '../people/recharge';

function colorRgba(color: string, opacity: number) {
  const [red, green, blue] = [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16));
  return `rgba(${red}, ${green}, ${blue}, ${opacity})`;
}

/** The theme's colours, ready for style texts. */
export interface Theme {
  /** "a" is the default theme. */
  key: string;
  color: string;
  background: string;
  border: string;
  border_s: string;
  background_s: string;
  main_text: string;
  secondary_text: string;
  border_m: string;
  background_o: string;
  background_p: string;
  background_l: string;
  background_q: string;
  background_gradient: string;
  background_gradient_l: string;
  background_gradient_o: string;
  background_s_gradient_o: string;
  background_gradient_btn: string;
  background_s_gradient_btn: string;
}

const fade = (to: string, from: string, opacity: number) =>
  `linear-gradient(${to}, ${from}, ${colorRgba(from, opacity)})`;

/** A theme has two colours; everything else follows from them. */
export const themeOf = (key: string, main: string, second: string): Theme => ({
  key,
  color: main,
  background: main,
  border: main,
  border_s: second,
  background_s: second,
  main_text: '#ffffff',
  secondary_text: '#ffffff',
  border_m: `${main} transparent transparent transparent`,
  background_o: colorRgba(main, 0.1),
  background_p: colorRgba(main, 0.2),
  background_l: colorRgba(main, 0.35),
  background_q: colorRgba(main, 0.8),
  background_gradient: `linear-gradient(140deg, ${main}, ${second})`,
  background_gradient_l: fade('to right', main, 0.5),
  background_gradient_o: fade('to right', main, 0.7),
  background_s_gradient_o: fade('to right', second, 0.7),
  background_gradient_btn: fade('to left', main, 0.7),
  background_s_gradient_btn: fade('to right', second, 0.7),
});

export const defaultTheme = themeOf('a', '#ff4544', '#f39800');

/** An entry of the mall's own tab bar. */
export interface MallNav {
  id?: number;
  url: string;
  pagePath?: string;
  open_type: string;
  icon: string;
  active_icon: string;
  text: string;
  color: string;
  active_color: string;
}

export interface MallNavbar {
  nav?: MallNav[];
  navs?: MallNav[];
  nav_style?: string;
  shadow?: boolean;
  top_background_color?: string;
  top_text_color?: string;
  bottom_background_color?: string;
}

/** What the mall calls its pages. */
export type BarTitles = { route: string; title: string }[];

type Settings = Record<string, unknown>;

/** A switch, as the mall sends it: 1 or "1" is on. */
export type Switch = number | string;

interface NavButton {
  opened: Switch;
  picUrl: string;
  open_type?: string;
  link_url?: string;
  params?: string;
  number?: string;
  appId?: string;
  page?: string;
  latitude?: string;
  longitude?: string;
  address?: string;
}

/** The round buttons at the edge of goods pages. */
export interface QuickNavigation {
  navSwitch: Switch;
  /** 1: a button folds them away. */
  navStyle: Switch;
  openedPicUrl: string;
  closedPicUrl: string;
  home?: NavButton;
  customerService?: NavButton;
  tel?: NavButton;
  web?: NavButton;
  mApp?: NavButton;
  mapNav?: NavButton;
  customize?: NavButton;
}

/** What the mall's operator has decided. */
export interface MallSetting {
  theme_color?: string;
  /** In place of a price that has to be asked for. */
  negotiable_text?: string;
  /** Old prices struck through, on goods pages and in lists. */
  is_underline_price?: Switch;
  is_list_underline_price?: Switch;
  /** Whether sold-out goods are marked: with the mall's own picture, or with `sell_out_pic`. */
  is_show_stock?: Switch;
  is_use_stock?: Switch;
  sell_out_pic?: string;
  is_show_cart?: Switch;
  is_show_goods_name?: Switch;
  /** The round buttons over lists of goods: to the cart, and back to the top. */
  is_show_cart_fly?: Switch;
  is_show_score_top?: Switch;
  /** What others want most stands under the search. */
  is_show_hot_goods?: Switch;
  is_show_sales_num?: Switch;
  /** What neighbours have just bought floats over the page. */
  is_purchase_frame?: Switch;
  is_comment?: Switch;
  /** Goods with a video open that first. */
  is_video?: Switch;
  is_remind_sell_time?: Switch;
  is_show_normal_vip?: Switch;
  is_show_super_vip?: Switch;
  /** What stands with a person's name: their level, and a crown for those with the paid member card. */
  is_icon_members_grade?: Switch;
  is_icon_super_vip?: Switch;
  /** Distributors see who has brought them to the mall. */
  is_show_parent_name?: Switch;
  /** 0 no contact, 1 the service chat, 2 a web page, 3 a phone call, 4 `new_customer`. */
  show_contact_type?: Switch;
  /** How one asks for a price: "contact_tel", "contact". */
  new_good_negotiable?: string[];
  contact_type?: 'contact' | 'contact_web';
  contact_tel?: string;
  web_service_url?: string;
  new_customer?: { url: string; enterprise_id: string; id: number };
  /** What goods say that somebody may not buy, and where that leads. */
  buy_goods_auth_text?: string;
  buy_goods_auth_link?: { open_type: string; new_link_url: string; params?: string };
  current_customer_service?: { name: string; qrcode_url: string };
  quick_navigation?: QuickNavigation;
}

export const isOn = (setting?: Switch) => Number(setting) === 1;

/** What stands under the mall's pages about a person. */
export interface Copyright {
  status?: Switch;
  pic_url?: string;
  description?: string;
  sub_description?: string;
  link?: { open_type: string; new_link_url: string; params?: string };
}

/** What the operator has set up of sales, by their names; each adds its own. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface SaleSettings {}

/** What the mall server says of the mall's look and switches. */
export interface MallConfig {
  auth_page: { pic_url: string };
  /** An empty record until the mall has answered. */
  bar_title: BarTitles | Record<string, never>;
  /** The layout of the categories, "1" to "11". */
  cat_style: { cat_style?: string };
  copyright: Copyright;
  mall: { name?: string; setting: MallSetting };
  navbar: MallNavbar;
  plugin: SaleSettings;
  /** How one becomes a distributor, and what the mall calls all that belongs to it. */
  share_setting: Partial<ShareSetting>;
  share_setting_custom: Partial<ShareWording>;
  user_center: Settings;
  recharge_page_custom?: RechargeLook;
  /** Named pictures, by group. */
  __wxapp_img: Record<string, Record<string, string> | undefined>;
  theme_color: Theme;
  theme: string;
  windowHeight: { height: number; width: number; boolean: boolean };
  negotiable_text: string;
  permissions: string[];
}

/** The mall's own title for a page; empty when it has none. */
export function barTitle(titles: MallConfig['bar_title'], route: string) {
  const found = Array.isArray(titles) ? titles.find((one) => route.endsWith(one.route)) : undefined;
  return found?.title ?? '';
}

export const mallConfig = mall<void, Partial<MallConfig>>('index.config');
