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

// Pages of the mall that its operator, or a merchant, has put together from parts ("modules"), such as a banner or a
// strip of goods. For missing fields the app has defaults.

/** The link of a part, as templates store it. */
export interface TemplateLink {
  open_type?: string;
  url?: string;
  params?: { key: string; value: string | number }[] | string;
}

/** The padding and round corners of a part, in layout units. By default they are those of the page's white cards. */
interface Spacing {
  /** The colour of the padding. */
  bg_padding?: string;
  c_padding_top?: number | string;
  /** Left and right. */
  c_padding_lr?: number | string;
  c_padding_bottom?: number | string;
  /** The radius of the upper and of the lower corners. */
  c_border_top?: number | string;
  c_border_bottom?: number | string;
}

/**
 * The background of a part: a colour, or a picture with its size in percent. Without a height it keeps its proportions.
 */
export interface Ground {
  backgroundColor?: string;
  backgroundPicUrl?: string;
  backgroundWidth?: number;
  backgroundHeight?: number;
  /** The picture's place, 1 to 9: from the upper left corner along each row to the lower right. */
  position?: number | string;
  /** 1: the picture isn't repeated, 2: only in its row, 3: only in its column, 4: in both directions. */
  mode?: number | string;
}

/** A list of goods. */
export interface GoodsModule extends Spacing, Ground, GoodsLook {
  list: MallGoods[];
  /**
   * Shows the goods by category. `catPosition` "top": the categories are tabs above the goods, else a column beside
   * them.
   */
  showCat?: boolean;
  catPosition?: string;
  catList?: { menuName: string; goodsList: MallGoods[] }[];
  /** The style of the tabs: 1 underlined, 2 rounded. */
  catStyle?: number;
  /** The colour of the chosen tab's line or rounded background. The next two are for the tabs' texts. */
  tagColor?: string;
  catSelectedColor?: string;
  catUnselectedColor?: string;
  catBgColor?: string;
}

/** A strip with the goods of a running or coming sale. */
export interface SaleModule extends GoodsLook, Spacing {
  /** The title of the strip. */
  mTitle?: string;
  list: MallGoods[];
  /** The running sale, or else the next one. */
  activity?: { end_at: string };
  next_activity?: { start_at: string };
  /** For sales by the hour: day and hour of the slot, and its end as a Unix time in seconds. */
  open_date?: string;
  open_time?: number;
  date_time?: number;
  /** The colours of the title, and of other texts. */
  mColor?: string;
  mTitleSecondColor?: string;
  /** The background: by default ("gradient") a gradient between the next two colours, else only the first one. */
  mBgType?: string;
  mBgColor?: string;
  mBgGradientColor?: string;
  /** The colours of the countdown's digits, of their background, and of the goods' background. */
  mTimeColor?: string;
  mTimeBgColor?: string;
  mGoodsBgColor?: string;
}

/** The data of a page's parts, by their kind. Sales add their own kinds. */
export interface Modules {
  /** The top bar of the page. */
  'app-nav-bar': {
    /** 1: title, 2: logo, and title with a link, 3: logo and search, 4: title with a link, and search. */
    style?: number;
    /** "center": the title is centred. */
    position?: string;
    color?: string;
    backgroundColor?: string;
    /** 1: has the mall's colours, and not these. */
    hasMallSetting?: number;
    leftIcon?: string;
    placeholder?: string;
    placeholderColor?: string;
    /** The kind of this link is in `openType`, not in `open_type`. */
    link?: TemplateLink & { openType?: string };
  };
  background: Ground;
  search: { placeholder?: string; color?: string; textColor?: string; background?: string; radius?: number };
  /** A menu of icons, in pages of `columns` times `lineNum`. */
  nav: {
    navs: { icon_url: string; name: string; link_url: string; open_type: string; params?: string }[];
    columns?: number;
    lineNum?: number;
    color?: string;
    /** "img": the background is a picture. */
    bgType?: string;
    backgroundColor?: string;
    backgroundPicUrl?: string;
  };
  banner: Spacing & {
    /** Servers use either name for the picture. */
    banners: (TemplateLink & { pic_url?: string; picUrl?: string; title?: string })[];
    height?: number;
    /** 0, not 1: the pictures change automatically, any other: only when the user swipes. */
    autoplay?: number;
    /** 1: one picture at a time, 2: the pictures fade into each other; 3 and above: nothing is shown. */
    effect?: number;
    /** 2: pictures turn in three dimensions; only with `effect` 1. */
    style?: number;
    /** 0: the whole picture is shown, any other: it is stretched to the full area. */
    fill?: number;
    /** The time between two pictures, and that of the movement, in milliseconds. */
    interval?: number;
    duration?: number;
    /** The shape of the dots below the pictures: "round" by default. */
    mode?: string;
  };
  /**
   * A notice, whose text scrolls through a bar, after `icon` and the title `name`. A tap opens the whole notice, with
   * the picture `headerUrl` on top.
   */
  notice: { content: string; name?: string; icon?: string; headerUrl?: string; background?: string };
  'image-text': { content: string; bg?: string };
  /** A heading or a line of text, which may have a link. */
  link: {
    title: string;
    link?: TemplateLink;
    /** 2: with a coloured bar before the text, 3: with a line on both sides, any other: the text alone. */
    style?: number;
    arrowsSwitch?: boolean;
    picUrl?: string;
    color?: string;
    background?: string;
    /** 36, 28 or 24 layout units. */
    fontSize?: number;
  };
  /** A cube, a grid of pictures; `style` sets their number and arrangement, see `cube.ts`. */
  rubik: {
    style: number;
    list: (TemplateLink & Place & { pic_url: string; name: string })[];
    height?: number;
    /** Areas of the cube with links of their own; `value` is the link's address. */
    hotspot?: (Place & { link?: { value: string; open_type: string } })[];
  };
  video: Spacing & { url: string; pic_url?: string; hasAuto?: boolean; hasCycle?: boolean };
  /** An empty space. */
  empty: { height?: number; background?: string };
  /** The QR codes of contacts. */
  customer: Spacing & { title?: string; wechat: { qrcode: string; name: string }[] };
  goods: GoodsModule;
  /** Goods of merchants' shops. */
  'mch-goods': GoodsModule;
  /** `style` 1: the coupons stand directly on the page, 2: on a card. */
  coupon: {
    style: 1 | 2;
    coupon_list: MallCoupon[];
    receiveTip?: string;
    background?: string;
    textColor?: string;
  };
  /** Articles; with `catShow` under tabs (`list`), else all in one list. */
  topic: { catShow?: boolean; list?: { name: string; children: TopicRecord[] }[]; topicList?: TopicRecord[] };
  store: {
    list: StoreRecord[];
    showName?: boolean;
    showScore?: boolean;
    showTel?: boolean;
    showNav?: boolean;
    /** Pictures that replace the app's star and arrow. */
    scorePicUrl?: string;
    navPicUrl?: string;
  };
  /** Merchants' shops. */
  mch: { mch_list: ShopRecord[] };
  map: { latitude: string; longitude: string; address?: string; height?: number };
  /** The banner of the paid member card. */
  'vip-card': Spacing;
  ad: { type: 'picture' | 'video'; picUrl?: string; videoUrl?: string };
  /** A form to fill in. */
  form: FormDefinition;
  /** The next two only exist on stores' pages: their head, and the button for sharing them. */
  'mch-home': StoreHead;
  'mch-share': ShareLook;
  'popup-ad': { list: (TemplateLink & { pic_url: string })[] };
  /** The parts of another page, which are shown in this place. */
  module: { list: DiyItem[] };
}

export type ModuleKind = keyof Modules;

/** A part of a page that the mall's operator has designed: its kind and its data. */
export type DiyItem = { [Kind in ModuleKind]: { id: Kind; data: Modules[Kind] } }[ModuleKind];

/** A page with its parts. */
export interface DiyPage {
  id: number;
  title: string;
  /** Set if the page has moved to another address. */
  link?: { new_link_url: string };
  /** The page's tabs; if there is only one, no tabs are shown. */
  navs: { name: string; template: { data: DiyItem[] } }[];
}

/**
 * A page of type "diy" contains its parts. One of type "mall" only names them: they are lists of merchants' shops
 * ("mch"), which the app loads one by one.
 */
export type PageTemplate = {
  /** The time of the answer: "2026-12-24 08:05:00" */
  time: string;
} & ({ type: 'diy'; home_pages: DiyPage } | { type: 'mall'; home_pages: { key: 'mch' }[] });

/** The data of the page's part of this kind, on any tab. If there are several such parts, the last one counts. */
export function settingsOf<Kind extends ModuleKind>({ navs }: DiyPage, kind: Kind) {
  const items = navs.flatMap(({ template }) => template.data);
  return items.findLast(({ id }) => id === kind)?.data as Modules[Kind] | undefined;
}

/** Loads a page of the mall by its id; 0 is the mall's home. The phone's position is for the distances of stores. */
export const pageTemplate = mall<
  { page_id: number; longitude?: number | string; latitude?: number | string },
  PageTemplate
>('index.tplIndex', { method: 'GET' });
