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

type Settings = Record<string, unknown>;

/** What the mall server says of the mall's look and switches. */
export interface MallConfig {
  auth_page: { pic_url: string };
  bar_title: Settings | { route: string; title: string }[];
  cat_style: Settings;
  copyright: Settings;
  mall: { setting: Settings & { theme_color?: string } };
  navbar: MallNavbar;
  plugin: Record<string, { setting?: Settings; app_image?: Record<string, string> } | undefined>;
  share_setting: unknown[];
  share_setting_custom: Settings;
  user_center: Settings;
  /** Named pictures, by group. */
  __wxapp_img: Record<string, Record<string, string> | undefined>;
  theme_color: Theme;
  theme: string;
  windowHeight: { height: number; width: number; boolean: boolean };
  negotiable_text: string;
  permissions: string[];
}
