import { mall } from '../../base/call';
import type { DiyItem } from './template';

/** A merchant's store, as its own pages show it. */
export interface StoreProfile {
  mch_id: number;
  name: string;
  cover_url: string;
  description: string;
  /** 1: the user follows the store. */
  is_favorite: 0 | 1;
  /** The everyday name of its location. */
  place?: string;
  /** The address and phone number of its first place of business. */
  address: string;
  latitude: string;
  longitude: string;
  mobile: string;
  /** The daily opening hours. */
  hours?: string;
  /** Its contacts; empty for those that it doesn't have. */
  service_mobile: string;
  web_service_url: string;
  wechat: string;
}

/** The home page of a store (`mch`); it consists of the same parts as the mall's own pages (`data`). */
export const storePage = mall<{ mch_id: number | string }, { data: DiyItem[]; mch: StoreProfile }>(
  'mch.diy_index',
  { method: 'GET', gone: '店铺不存在' },
);

/** The pages that a store's tab bar can open, by the names of their icons. */
export const barPages = {
  home: { name: '首页', url: '/plugins/mch/shop/shop' },
  goods: { name: '全部商品', url: '/plugins/mch/shop/goods' },
  categories: { name: '分类', url: '/plugins/mch/cat/cat' },
  posts: { name: '动态', url: '/plugins/mch/shop/weitao' },
  about: { name: '店铺简介', url: '/plugins/mch/shop/summary' },
};
export type BarIcon = keyof typeof barPages;

/** An entry of a store's tab bar. If name or icon are missing, those of its page are used. */
interface BarEntry {
  name?: string;
  /** A key of `barPages`, or the URL of a picture. */
  icon?: string;
  url: string;
  /** The name, in entries that are built like those of the mall's own tab bar. */
  text?: string;
  /** The colour of the name. */
  color?: string;
  /** Colour and icon while the entry's page is open. */
  active_color?: string;
  active_icon?: string;
}
/**
 * The name of an entry, and its icon: one of the app's, or the merchant's own `pictures`, of which the second is for
 * the current page.
 */
export function barEntryLook({ name, text, icon, active_icon, url }: BarEntry) {
  const [pageIcon, page] = Object.entries(barPages).find(([, page]) => page.url === url.split('?')[0]) ?? [];
  const isOwnPicture = icon && !(icon in barPages);
  return {
    name: text || name || page?.name,
    icon: (!isOwnPicture && icon ? icon : pageIcon) as BarIcon | undefined,
    ...(isOwnPicture && { pictures: [icon, active_icon || icon] as const }),
  };
}

/** The tab bar of a store; it is only shown if it has several entries. */
export interface StoreBar {
  bottom_background_color?: string;
  /** Whether there is a line above the bar. */
  shadow?: boolean;
  navs: BarEntry[];
}
export const storeBar = mall<{ mch_id: number | string }, { navbar: StoreBar }>('mch.diy_nav', {
  method: 'GET',
});

/** Both calls answer the server's message. */
export const followStore = mall<{ mch_id: number }, string>('mch.favorite', { worded: true });
export const unfollowStore = mall<{ mch_id: number }, string>('mch.cancel_favorite', { worded: true });

/**
 * The design of the head of a store's page: a band with a background, and a box with name and picture. Sizes are layout
 * units.
 */
export interface StoreHead {
  /** 1: the box is white and overlaps the band, 2: it is in the band or below it, 3: it is a card of its own. */
  box_placed_style: number;
  /** The picture is beside the texts ("around") or above them ("down"). */
  box_access_style: 'around' | 'down';
  /** The distances of picture and texts from the upper and the left edge of the box. */
  basic_top: number;
  basic_left: number;
  /** The distance between picture and texts. */
  basic_center: number;
  logo_size: number;
  title_size: number;
  title_color: string;
  place_size: number;
  place_color: string;
  box_radius: number;
  /** The position of the buttons, from the upper left corner of the head. */
  gk_top: number;
  gk_left: number;
  /** 1: `bg_pic` is the band's background, any other: `bg_color`. */
  has_bg: number;
  bg_pic?: string;
  bg_color?: string;
  /** The contact button: 1 a chat on the web, 2 a phone call; any other: there is no button. */
  service_type: number;
}

/** The upper edge of the box. The band ends at 310: the box lies below it (310), in it (0), or overlaps its end. */
export const boxTop = ({ box_placed_style: placed, box_access_style: access }: StoreHead) =>
  placed === 2 ? (access === 'around' ? 0 : 310) : ({ 1: 220, 3: 208 }[placed] ?? 0);

/** The width of the button with which users follow a store, and its width together with the contact button. */
export const [ONE_BUTTON, TWO_BUTTONS] = [130, 214];

/**
 * The left edge of the buttons: as set by the merchant, but so that they end 24 units before the screen's edge. In a
 * card (3), which itself ends there, they end 8 units earlier.
 */
export const buttonsLeft = ({ gk_left, box_placed_style }: StoreHead, buttons = ONE_BUTTON) =>
  Math.min(gk_left, 750 - (box_placed_style === 3 ? 32 : 24) - buttons);

/** The maximum width of the store's name or place, so that the text doesn't reach the buttons beside it. */
export function textWidth(head: StoreHead, line: 'name' | 'place' = 'name', buttons = ONE_BUTTON) {
  const { box_placed_style: placed, basic_top: top, logo_size: logo, gk_top: buttonsTop } = head;
  const isAround = head.box_access_style === 'around';
  // Beside the logo, the texts begin at the top of the box. A card (3) begins at 208 and not at 220: the tolerance of
  // 12 units below makes up for that.
  const besideLogo = placed === 2 ? 0 : 220;
  // A logo above the texts has only its lower half in the box, and the texts begin below that.
  const belowLogo = boxTop(head) + logo / 2;
  const nameTop = (isAround ? besideLogo : belowLogo) + top;
  const nameBottom = nameTop + head.title_size;
  // The place stands below the name. It also leaves room for buttons that begin beside the name.
  const lineBottom = line === 'place' ? nameBottom + 12 + head.place_size : nameBottom;
  // Buttons that begin up to 12 units above or below the texts count as beside them.
  const isBesideButtons = nameTop - 12 < buttonsTop && buttonsTop < lineBottom + 12;
  const buttonsWidth = isBesideButtons ? 750 - buttonsLeft(head, buttons) : 0;
  // A card (3) has a margin of 24 on both sides; in other boxes 24 units stay free.
  const margins = placed === 3 ? 48 : 24;
  // Centred texts have to leave the same space on both sides.
  const usedWidth = isAround ? head.basic_left + head.basic_center + logo + buttonsWidth : 2 * buttonsWidth;
  return Math.max(0, 750 - margins - usedWidth);
}

/** The round button for sharing a store's page. */
export interface ShareLook {
  /** 1: the user can drag it, and finds it in the same place on the next visit; 0: it is fixed. */
  is_float: number;
  /** 1: the user can close it. */
  is_open: number;
  share_btn_pic?: string;
  share_right: number;
  share_bottom: number;
}
