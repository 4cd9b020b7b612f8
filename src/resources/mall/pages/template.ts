import { mall } from '../../base/call';
import type { GoodsLook } from '../goods/goodsCard';
import type { MallCoupon } from '../people/coupon';
import type { MallGoods } from '../goods/goods';
import type { ShopRecord } from './shop';
import type { StoreRecord } from '../goods/store';
import type { ShareLook, StoreHead } from './storePage';
import type { FormDefinition } from './submission';
import type { Place } from './cube';
import type { TopicRecord } from './topic';

/** Where a part leads, as templates write it. */
export interface TemplateLink {
  open_type?: string;
  url?: string;
  params?: { key: string; value: string | number }[] | string;
}

/** How much room a part has around it, and its corners; without them it is one of the page's white cards. */
interface Room {
  bg_padding?: string;
  c_padding_top?: number | string;
  c_padding_lr?: number | string;
  c_padding_bottom?: number | string;
  c_border_top?: number | string;
  c_border_bottom?: number | string;
}

/**
 * A picture behind a part: `position` 1 to 9 and `mode` 1 to 4 are the codes of `backgroundOf`, the sizes are per cent.
 * Without a height it keeps its shape.
 */
export interface Ground {
  backgroundColor?: string;
  backgroundPicUrl?: string;
  backgroundWidth?: number;
  backgroundHeight?: number;
  position?: number | string;
  mode?: number | string;
}

export interface GoodsModule extends Room, Ground, GoodsLook {
  list: MallGoods[];
  /** The goods sorted by categories: as tabs over them at "top", else as a column beside them. */
  showCat?: boolean;
  catPosition?: string;
  catList?: { menuName: string; goodsList: MallGoods[] }[];
  /** 1 underlined, 2 rounded. */
  catStyle?: number;
  tagColor?: string;
  catSelectedColor?: string;
  catUnselectedColor?: string;
  catBgColor?: string;
}

/** The goods of a running or coming sale, in a strip of their own. */
export interface SaleModule extends GoodsLook, Room {
  mTitle?: string;
  list: MallGoods[];
  /** What runs, else what comes. */
  activity?: { end_at: string };
  next_activity?: { start_at: string };
  /** Of a sale by the hour: the day and the hour of the slot, and when it ends, in Unix seconds. */
  open_date?: string;
  open_time?: number;
  date_time?: number;
  /** Title; the other words of the line; its ground, which fades unless `mBgType` says otherwise; the clock; the goods. */
  mColor?: string;
  mTitleSecondColor?: string;
  mBgType?: string;
  mBgColor?: string;
  mBgGradientColor?: string;
  mTimeColor?: string;
  mTimeBgColor?: string;
  mGoodsBgColor?: string;
}

/** What the parts of a page are told, by their kind; sales add theirs. */
export interface Modules {
  'app-nav-bar': {
    style?: number;
    position?: string;
    color?: string;
    backgroundColor?: string;
    hasMallSetting?: number;
    leftIcon?: string;
    placeholder?: string;
    placeholderColor?: string;
    link?: TemplateLink & { openType?: string };
  };
  background: Ground;
  search: { placeholder?: string; color?: string; textColor?: string; background?: string; radius?: number };
  nav: {
    navs: { icon_url: string; name: string; link_url: string; open_type: string; params?: string }[];
    columns?: number;
    lineNum?: number;
    color?: string;
    /** "img": on a picture. */
    bgType?: string;
    backgroundColor?: string;
    backgroundPicUrl?: string;
  };
  banner: Room & {
    /** Their pictures have either name. */
    banners: (TemplateLink & { pic_url?: string; picUrl?: string; title?: string })[];
    height?: number;
    /** 0 turns by itself. */
    autoplay?: number;
    effect?: number;
    style?: number;
    fill?: number;
    interval?: number;
    duration?: number;
    mode?: string;
  };
  notice: { content: string; name?: string; icon?: string; headerUrl?: string; background?: string };
  'image-text': { content: string; bg?: string };
  link: {
    title: string;
    link?: TemplateLink;
    style?: number;
    arrowsSwitch?: boolean;
    picUrl?: string;
    color?: string;
    background?: string;
    /** 36, 28 or 24. */
    fontSize?: number;
  };
  /** A cube of pictures; `style` says how many there are, and how they lie: see `cube.ts`. */
  rubik: {
    style: number;
    list: (TemplateLink & Place & { pic_url: string; name: string })[];
    height?: number;
    hotspot?: (Place & { link?: { value: string; open_type: string } })[];
  };
  video: Room & { url: string; pic_url?: string; hasAuto?: boolean; hasCycle?: boolean };
  empty: { height?: number; background?: string };
  customer: Room & { title?: string; wechat: { qrcode: string; name: string }[] };
  goods: GoodsModule;
  'mch-goods': GoodsModule;
  /** 1: tickets that stand on the page. 2: on a card. */
  coupon: {
    style: 1 | 2;
    coupon_list: MallCoupon[];
    receiveTip?: string;
    background?: string;
    textColor?: string;
  };
  topic: { catShow?: boolean; list?: { name: string; children: TopicRecord[] }[]; topicList?: TopicRecord[] };
  store: {
    list: StoreRecord[];
    showName?: boolean;
    showScore?: boolean;
    showTel?: boolean;
    showNav?: boolean;
    /** Pictures in place of the app's own star and arrow. */
    scorePicUrl?: string;
    navPicUrl?: string;
  };
  mch: { mch_list: ShopRecord[] };
  map: { latitude: string; longitude: string; address?: string; height?: number };
  'vip-card': Room;
  ad: { type: 'picture' | 'video'; picUrl?: string; videoUrl?: string };
  /** A form to fill in. */
  form: FormDefinition;
  /** Only stores have these: their head, and the button that shares them. */
  'mch-home': StoreHead;
  'mch-share': ShareLook;
  'popup-ad': { list: (TemplateLink & { pic_url: string })[] };
  /** Another page's parts, drawn in this place. */
  module: { list: DiyItem[] };
}

export type ModuleKind = keyof Modules;

/** A part of a page that the mall's operator has put together: its kind, and what it is told. */
export type DiyItem = { [Kind in ModuleKind]: { id: Kind; data: Modules[Kind] } }[ModuleKind];

export interface DiyPage {
  id: number;
  title: string;
  /** The page has moved. */
  link?: { new_link_url: string };
  /** Its tabs; a page with one has none to choose from. */
  navs: { name: string; template: { data: DiyItem[] } }[];
}

/** "diy" pages are put together by the operator. Others name their parts, each of which is asked for by itself. */
export type PageTemplate = {
  /** "2026-12-24 08:05:00" */
  time: string;
} & ({ type: 'diy'; home_pages: DiyPage } | { type: 'mall'; home_pages: { key: 'mch' }[] });

/** The settings of the last part of this kind, on whatever tab it is. */
export function settingsOf<Kind extends ModuleKind>({ navs }: DiyPage, kind: Kind) {
  const items = navs.flatMap(({ template }) => template.data);
  return items.findLast(({ id }) => id === kind)?.data as Modules[Kind] | undefined;
}

/** A page of the mall by its id; without one the mall's home. The phone's position is for the distance of stores. */
export const pageTemplate = mall<
  { page_id: number; longitude?: number | string; latitude?: number | string },
  PageTemplate
>('index.tplIndex', { method: 'GET' });
