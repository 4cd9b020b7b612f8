import { mall } from '../../base/call';
import type { ShareSetting, ShareWording } from '../earning/distributor';
import type { RechargeLook } from '../people/recharge';

/** The CSS colour of a text like "#ff4544" with this opacity. */
function colorRgba(color: string, opacity: number) {
  const [red, green, blue] = [1, 3, 5].map((start) => parseInt(color.slice(start, start + 2), 16));
  return `rgba(${red}, ${green}, ${blue}, ${opacity})`;
}

/**
 * The theme's colours as CSS values. `_s` stands for the second colour; `_o`, `_p`, `_l` and `_q` are translucent, and
 * `border_m` only colours the upper edge.
 */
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

/** A gradient from a colour to the same colour with this opacity; `direction` is "to left" or "to right". */
const fade = (direction: string, color: string, opacity: number) =>
  `linear-gradient(${direction}, ${color}, ${colorRgba(color, opacity)})`;

/** Derives a theme from its two colours. */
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
  /** The position in the bar, which the app adds. */
  id?: number;
  /** The page that the entry opens. */
  url: string;
  /** The route of that page, which the event `tabBarChange` of the tab bar passes on; may be missing. */
  pagePath?: string;
  /** How the page opens: "redirect" replaces the current page, "navigate" opens on top of it. */
  open_type: string;
  /** The picture and the colour of the text, also for the entry of the current page (`active_…`). */
  icon: string;
  active_icon: string;
  text: string;
  color: string;
  active_color: string;
}

/** The mall's own tab bar. The `top_…` colours are those of the bar with the page's title. */
export interface MallNavbar {
  /** Not used: the entries are in `navs`. */
  nav?: MallNav[];
  navs?: MallNav[];
  /** "1": the tab bar floats above the page. */
  nav_style?: string;
  /** Draws a line above the tab bar. */
  shadow?: boolean;
  top_background_color?: string;
  top_text_color?: string;
  bottom_background_color?: string;
}

/** The mall's own titles for pages. */
export type BarTitles = { route: string; title: string }[];

type Settings = Record<string, unknown>;

/** A setting that is on with 1 or "1". */
export type Switch = number | string;

/** A round button, which is a link. */
interface NavButton {
  /** 1: the button is shown. */
  opened: Switch;
  picUrl: string;
  /** What the link opens. It decides which of the fields below are set: "tel" (a phone call) has a `number`. */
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

/** The round buttons at the edge of pages about goods. */
export interface QuickNavigation {
  /** 1: the mall has these buttons. */
  navSwitch: Switch;
  /** 1: the buttons can be folded. */
  navStyle: Switch;
  /** The pictures of the tab that unfolds the buttons (`opened…`) and folds them again (`closed…`). */
  openedPicUrl: string;
  closedPicUrl: string;
  home?: NavButton;
  customerService?: NavButton;
  tel?: NavButton;
  /** The mall's chat on the web. */
  web?: NavButton;
  /** A mini program of another app. */
  mApp?: NavButton;
  /** The way to the shop, on a map. */
  mapNav?: NavButton;
  /** Any link of the operator. */
  customize?: NavButton;
}

/** The operator's settings for the mall. */
export interface MallSetting {
  /** The name of the theme, such as "classic-red". Its colours are in the `theme_color` of `MallConfig`. */
  theme_color?: string;
  /** Replaces the price of goods for which buyers have to ask. */
  negotiable_text?: string;
  /** Whether old prices are shown crossed out: on the goods' pages, and in lists. */
  is_underline_price?: Switch;
  is_list_underline_price?: Switch;
  /** Whether sold-out goods are marked: with `is_use_stock` by the mall's usual picture, else by `sell_out_pic`. */
  is_show_stock?: Switch;
  is_use_stock?: Switch;
  sell_out_pic?: string;
  /** The content of cards in lists of goods: the button for the cart, and the name. */
  is_show_cart?: Switch;
  is_show_goods_name?: Switch;
  /** Round buttons above lists of goods: to the cart, and back to the top. */
  is_show_cart_fly?: Switch;
  is_show_score_top?: Switch;
  /** Shows the goods most in demand below the search field. */
  is_show_hot_goods?: Switch;
  /** Shows how many pieces were sold. */
  is_show_sales_num?: Switch;
  /** Shows neighbours' recent purchases above the page. */
  is_purchase_frame?: Switch;
  /** Shows the buyers' reviews of goods. */
  is_comment?: Switch;
  /** A tap on goods that have a video opens it first. */
  is_video?: Switch;
  /** Users can ask to be reminded of the start of a sale. */
  is_remind_sell_time?: Switch;
  /** Shows the discount with the paid member card: to users without the card, and to its holders. */
  is_show_normal_vip?: Switch;
  is_show_super_vip?: Switch;
  /** Marks next to a user's name: the member level, and a crown for holders of the paid member card. */
  is_icon_members_grade?: Switch;
  is_icon_super_vip?: Switch;
  /** Shows distributors who has referred them to the mall. */
  is_show_parent_name?: Switch;
  /** The contact button: 0 none, 1 the service chat, 2 a web page, 3 a phone call, 4 `new_customer`. */
  show_contact_type?: Switch;
  /** The ways to ask for the price of goods without one: "contact_tel" by phone, "contact" by the `contact_type`. */
  new_good_negotiable?: string[];
  /** "contact": the service chat, "contact_web": a web page. */
  contact_type?: 'contact' | 'contact_web';
  contact_tel?: string;
  web_service_url?: string;
  /** Another service chat, which the app opens by its `id`. */
  new_customer?: { url: string; enterprise_id: string; id: number };
  /** The text and the link on goods that the user isn't allowed to buy. */
  buy_goods_auth_text?: string;
  buy_goods_auth_link?: { open_type: string; new_link_url: string; params?: string };
  /** The mall's account in a chat app: there users ask to reset a forgotten payment password. */
  current_customer_service?: { name: string; qrcode_url: string };
  quick_navigation?: QuickNavigation;
}

export const isOn = (setting?: Switch) => Number(setting) === 1;

/** The copyright notice at the end of the user center and similar pages. */
export interface Copyright {
  status?: Switch;
  pic_url?: string;
  description?: string;
  sub_description?: string;
  link?: { open_type: string; new_link_url: string; params?: string };
}

/** The operator's settings for sales, by their names. Each sale extends this interface. */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface SaleSettings {}

/**
 * The configuration of the mall: its look and its settings. The app doesn't use `auth_page`, `user_center`, `theme`,
 * `windowHeight` and `permissions`, and takes `negotiable_text` from `mall.setting`.
 */
export interface MallConfig {
  auth_page: { pic_url: string };
  /** An empty record until it is loaded. */
  bar_title: BarTitles | Record<string, never>;
  /** The layout of the page with all categories, "1" to "11". */
  cat_style: { cat_style?: string };
  copyright: Copyright;
  mall: { name?: string; setting: MallSetting };
  navbar: MallNavbar;
  /** The settings of each sale. */
  plugin: SaleSettings;
  /** The rules for becoming a distributor, and the mall's names for everything about it. */
  share_setting: Partial<ShareSetting>;
  share_setting_custom: Partial<ShareWording>;
  user_center: Settings;
  recharge_page_custom?: RechargeLook;
  /** Pictures by group and name. */
  __wxapp_img: Record<string, Record<string, string> | undefined>;
  theme_color: Theme;
  theme: string;
  windowHeight: { height: number; width: number; boolean: boolean };
  negotiable_text: string;
  permissions: string[];
}

/** The mall's own title for a page; empty if there is none. */
export function barTitle(titles: MallConfig['bar_title'], route: string) {
  const found = Array.isArray(titles) ? titles.find((title) => route.endsWith(title.route)) : undefined;
  return found?.title ?? '';
}

export const mallConfig = mall<void, Partial<MallConfig>>('index.config');
