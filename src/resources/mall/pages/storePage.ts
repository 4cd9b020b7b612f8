import { mall } from '../../base/call';
import type { DiyItem } from './template';

/** A merchant's store, as its own pages tell of it. */
export interface StoreFace {
  mch_id: number;
  name: string;
  cover_url: string;
  description: string;
  /** 1: the caller follows it. */
  is_favorite: 0 | 1;
  /** Where it is, as neighbours say it. */
  place?: string;
  /** The first of its places, and the number that is answered there. */
  address: string;
  latitude: string;
  longitude: string;
  mobile: string;
  /** When it is open each day. */
  hours?: string;
  /** How one asks it; empty for the ways that it doesn't have. */
  service_mobile: string;
  web_service_url: string;
  wechat: string;
}

/** The store's own page: its parts, as those of the mall's pages. */
export const storePage = mall<{ mch_id: number | string }, { data: DiyItem[]; mch: StoreFace }>(
  'mch.diy_index',
  { method: 'GET', gone: '店铺不存在' },
);

/** The pages of a store that its bar can lead to, by the icon of each. */
export const barPages = {
  home: { name: '首页', url: '/plugins/mch/shop/shop' },
  goods: { name: '全部商品', url: '/plugins/mch/shop/goods' },
  categories: { name: '分类', url: '/plugins/mch/cat/cat' },
  posts: { name: '动态', url: '/plugins/mch/shop/weitao' },
  about: { name: '店铺简介', url: '/plugins/mch/shop/summary' },
};
export type BarIcon = keyof typeof barPages;

/** Without words or an icon it has those of its page. */
interface BarEntry {
  name?: string;
  /** The icon of one of these pages, or a picture. */
  icon?: string;
  url: string;
  /** As the mall's own bar has them: the words, their colours, and the picture where somebody is. */
  text?: string;
  color?: string;
  active_color?: string;
  active_icon?: string;
}
export function faceOf({ name, text, icon, active_icon, url }: BarEntry) {
  const page = Object.entries(barPages).find(([, page]) => page.url === url.split('?')[0]);
  const isOurs = !icon || icon in barPages;
  return {
    name: text || name || page?.[1].name,
    icon: (isOurs && icon ? icon : page?.[0]) as BarIcon | undefined,
    ...(!isOurs && { pictures: [icon, active_icon || icon] as const }),
  };
}

/** The bar of a store; with a single entry there is none. */
export interface StoreBar {
  bottom_background_color?: string;
  /** A line on its upper edge. */
  shadow?: boolean;
  navs: BarEntry[];
}
export const storeBar = mall<{ mch_id: number | string }, { navbar: StoreBar }>('mch.diy_nav', {
  method: 'GET',
});

/** Both answer in a sentence. */
export const followStore = mall<{ mch_id: number }, string>('mch.favorite', { worded: true });
export const leaveStore = mall<{ mch_id: number }, string>('mch.cancel_favorite', { worded: true });

/** The head of a store's page; sizes are layout units. */
export interface StoreHead {
  /** 1: on a white box over the end of the band. 2: in the band, or below it. 3: on a card of its own. */
  box_placed_style: number;
  /** The picture beside the words, or above them. */
  box_access_style: 'around' | 'down';
  basic_top: number;
  basic_left: number;
  /** Between picture and words. */
  basic_center: number;
  logo_size: number;
  title_size: number;
  title_color: string;
  place_size: number;
  place_color: string;
  box_radius: number;
  /** Where the buttons stand, from the corner of the head. */
  gk_top: number;
  gk_left: number;
  /** 1: `bg_pic` fills the band. */
  has_bg: number;
  bg_pic?: string;
  bg_color?: string;
  /** 1 a chat on the web, 2 a phone call. */
  service_type: number;
}

/** The white box begins there, by its placement. */
export const boxTop = ({ box_placed_style: placed, box_access_style: access }: StoreHead) =>
  placed === 2 ? (access === 'around' ? 0 : 310) : ({ 1: 220, 3: 208 }[placed] ?? 0);

/** How wide one button is that follows a store, and how wide two are with the one that asks it. */
export const [ONE_BUTTON, TWO_BUTTONS] = [130, 214];

/** Where the buttons begin: as it is set, but they don't stick out of their box. */
export const buttonsLeft = ({ gk_left, box_placed_style }: StoreHead, buttons = ONE_BUTTON) =>
  Math.min(gk_left, 750 - (box_placed_style === 3 ? 32 : 24) - buttons);

/** How wide name and place may be: where the buttons stand beside them, they keep clear of those. */
export function wordsWidth(head: StoreHead, line: 'name' | 'place' = 'name', buttons = ONE_BUTTON) {
  const { box_placed_style: placed, basic_top: top, logo_size: logo, gk_top: level } = head;
  const isAround = head.box_access_style === 'around';
  const above = isAround ? (placed === 2 ? 0 : 220) : boxTop(head) + logo / 2;
  const below = line === 'place' ? head.place_size + 12 : 0;
  const isBeside = above + top - 12 < level && level < above + top + head.title_size + 12 + below;
  const beside = isBeside ? 750 - buttonsLeft(head, buttons) : 0;
  const room = placed === 3 ? 48 : 24;
  // In the middle, words give way on both sides.
  const taken = isAround ? head.basic_left + head.basic_center + logo + beside : 2 * beside;
  return Math.max(0, 750 - room - taken);
}

/** The round button over a store's page that shares it. */
export interface ShareLook {
  /** 0: it stays where it is. 1: it stands where it was dragged to, on the next visit as well. */
  is_float: number;
  /** 1: it can be closed. */
  is_open: number;
  share_btn_pic?: string;
  share_right: number;
  share_bottom: number;
}
