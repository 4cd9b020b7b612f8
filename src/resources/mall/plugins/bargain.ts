import { mall } from '../../base/call';
import { HOUR } from '../../base/time';
import {
  optionNames,
  type AttrGroup,
  type AttrOption,
  type GoodsDetail,
  type GoodsToPick,
  type MallGoods,
  type MallPage,
} from '../goods/goods';
import type { SaleEntry } from '../sale';
import type { Queued, Ticket } from '../ticket';

declare module '../pages/config' {
  interface SaleSettings {
    /** The background of the list of friends who have cut the price: one colour, or a gradient. */
    bargain?: { config: { bg_color: string; bg_color_type: string; bg_gradient_color: string } };
  }
}

declare module '../sale' {
  interface SaleMarks {
    /** The number of users who have to cut the price to reach the lowest one. */
    cutters: number;
  }
}

/**
 * Bargaining: a user's friends help to cut the price of goods. The servers call a bargain's id `bargain_order_id`; the
 * id of the order that follows is `order_id`.
 */
export const bargain: SaleEntry = {
  tag: '砍价',
  listText: ({ cutters }) => (cutters ? `${cutters}人砍到底价` : ''),
  // A tap on the goods always opens their page, and never their video first.
  video: false,
  // The page of any goods calls this. In a bargain only one variant is sold: the page names it, as there is nothing to
  // choose.
  detailsRow({ sign, attr: [onlyVariant] }) {
    const text = sign === 'bargain' && onlyVariant ? optionNames(onlyVariant) : '';
    return text ? ['规格', text] : undefined;
  },
};

/** How long before a bargain ends its owner is notified. */
export const BARGAIN_NOTICE_TIME = 2 * HOUR;

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/**
 * The next cut in cents, if `people` users still have to cut off the amount `remaining`. It is 0.5 to 1.5 times the
 * average, depending on `chance` (0 to 1), but leaves at least a cent for each of the others. The last user cuts off
 * the rest.
 */
export function nextCut(remaining: number, people: number, chance: number) {
  if (people <= 1) return remaining;
  const cut = Math.max(1, Math.round((remaining / people) * (0.5 + chance)));
  return Math.min(cut, remaining - (people - 1));
}

/** Goods whose price can be cut. */
export interface BargainGoods {
  goods_id: number;
  /** The variant that is sold. */
  goods_attr_id: number;
  name: string;
  subtitle: string;
  cover_pic: string;
  /** "2026-12-24 00:00:00" */
  begin_time: string;
  end_time: string;
  /** The number of users who have to cut the price to reach the lowest one. */
  people?: number;
  /** The goods; their `price` is the lowest one. */
  goods: GoodsDetail;
  /** The user's own running bargain for these goods. */
  bargain_info?: {
    bargain_order_id: number;
    finish_at: string;
    now_price?: Yuan;
    /** The id of the user's unpaid order; 0 if there is none. */
    order_id?: number;
  };
  /** The limit of bargains per user: whether this user may start another one. */
  limit_buy?: GoodsDetail['limit_buy'];
  template_message: string[];
  /** Coupons that can be taken for these goods. */
  goods_coupon_center: GoodsDetail['goods_coupon_center'];
}

export const bargainBanner = mall<void, { list: { pic_url: string; page_url: string }[] }>('bargain.banner', {
  method: 'GET',
});
export const bargainGoods = mall<{ page: number; size?: number }, MallPage<MallGoods>>('bargain.goods_list', {
  method: 'GET',
});
export const bargainDetail = mall<{ goods_id: number | string }, { bargain: BargainGoods }>(
  'bargain.goods_detail',
  { gone: { bargain: '商品不存在' }, method: 'GET' },
);

/** Starts a bargain, or answers the user's running one. */
export const startBargain = mall<{ goods_id: number }, Ticket>('bargain.bargain_submit', {
  method: 'GET',
  changes: true,
});
/** Answers the id of the started bargain, for the ticket of `startBargain`. */
export const startedBargain = mall<Ticket, { bargain_order_id: number } | Queued>('bargain.bargain_result', {
  method: 'GET',
});

/** `title` contains the texts for shared links, one per line. */
export const bargainSetting = mall<void, { title: string; rule: string }>('bargain.setting', {
  method: 'GET',
});

/** Cuts the price in a bargain; each user can do this once. */
export const cutPrice = mall<{ bargain_order_id: number }, Ticket>('bargain.user_join_bargain', {
  method: 'GET',
  changes: true,
});
/** The result of `cutPrice`: who has cut off how much, and in whose bargain. */
export interface CutMade {
  info: { user_id: number; price: Yuan };
  /** The owner of the bargain. */
  bargain: { user_id: number; nickname: string };
}
export const cutMade = mall<Ticket, CutMade | Queued>('bargain.user_join_bargain_result', { method: 'GET' });

/**
 * The messages with which the server refuses a cut if the user has already made one, or if the price can't fall more.
 */
export const HAS_CUT = '用户已参与本次砍价';
export const LOWEST_PRICE_REACHED = '已砍至最低价';

/** A user's cut in a bargain. */
export interface Cut {
  id: number;
  avatar: string;
  nickname: string;
  price: Yuan;
}
/** The number of cuts on a page. */
export const CUTS_PER_PAGE = 3;

/** 0: running, 1: ordered, 2: over. */
export type BargainStatus = 0 | 1 | 2;

export const SOLD_OUT = '已售罄';
/**
 * The reason why a variant can't be bought now, so that its price can't be cut either; empty if it can be bought. The
 * reason may be temporary: new stock may come in.
 */
export function whyClosed(
  { is_finish_sell, attr }: Pick<GoodsToPick, 'attr'> & Partial<GoodsToPick>,
  variantId: number,
) {
  if (is_finish_sell) return '商品已下架';
  const variant = attr.find(({ id }) => id === variantId);
  if (!variant) return '该规格已下架';
  return variant.stock ? '' : SOLD_OUT;
}

/** The state of a bargain, for the user who looks at it. */
export interface BargainProgress {
  bargain_order_id: number;
  goods_id: number;
  goods_attr_id: number;
  status?: BargainStatus;
  /** 1: it is the user's own bargain. */
  is_mine?: 0 | 1;
  /** 1: the user has cut the price already. */
  has_cut?: 0 | 1;
  /** The id of the user's unpaid order; 0 if there is none. */
  order_id?: number;
  /** The reason why the goods of a running bargain can't be bought now; empty if they can. */
  why_not?: string;
  initiator_avatar: string;
  initiator_nickname: string;
  cover_pic: string;
  app_share_pic: string;
  goods_name: string;
  select_attr_group: (Pick<AttrGroup & AttrOption, 'attr_group_name' | 'attr_name'> & { id: number })[];
  /** The price at the start of the bargain, the lowest one that it can reach, and the current one. */
  price: Yuan;
  min_price: Yuan;
  now_price: Yuan;
  /** The amount that has been cut off, and its percentage of the highest possible amount. */
  bargain_price: Yuan;
  bargain_price_per: number;
  /** Seconds until the end. */
  reset_time: number;
  /** The number of users who have cut the price. */
  total_people: number;
  /** The cuts, newest first. */
  list: Cut[];
}
export const bargainProgress = mall<{ bargain_order_id: number | string; page: number }, BargainProgress>(
  'bargain.activity',
  { gone: '砍价不存在', method: 'GET' },
);

/**
 * Merges several pages of a bargain's cuts. If new cuts have moved an older one to the next page meanwhile, that cut is
 * kept once.
 *
 * Some servers leave out `is_mine`, `status` and `has_cut`. The caller then finds out `is_mine`, and `status` follows
 * from the remaining time. `has_cut` is 1 if the user has just cut the price (`hasCut`), or comes back to their own
 * bargain. It is 0 for an owner who has just started the bargain (`hasBegun`).
 */
export function bargainInFull(
  pages: BargainProgress[],
  { is_mine, hasCut, hasBegun }: { is_mine: 0 | 1; hasCut: boolean; hasBegun: boolean },
) {
  const first = pages[0]!;
  const cuts = pages.flatMap(({ list }) => list);
  const list = [...new Map(cuts.map((cut) => [cut.id, cut])).values()];
  const { status = first.reset_time > 0 ? 0 : 2 } = first;
  // Owners cut the price right after they have started a bargain. So if they come back, they have done it already.
  const isReturningOwner = is_mine && !hasBegun && list.length > 0;
  const { has_cut = hasCut || isReturningOwner ? 1 : 0 } = first;
  return { ...first, status, is_mine, has_cut, list };
}

/** One of the user's own bargains. */
export interface MyBargain {
  bargain_order_id: number;
  goods_id: number;
  goods_attr_id: number;
  name?: string;
  /** The name of the goods, in some malls. */
  goods_name?: string;
  cover_pic: string;
  attr_name?: string;
  /** The three prices as in `BargainProgress`. */
  price?: Yuan;
  now_price: Yuan;
  min_price: Yuan;
  /** The current price, as in `now_price`. */
  reset_price: Yuan;
  status: BargainStatus;
  finish_at: string;
  /** The id of the order; 0 if there is none. */
  order_id?: number;
  order_no?: string;
  /** 0: the order isn't paid yet. */
  is_pay?: 0 | 1;
  /** 1: the order was cancelled. */
  is_closed?: 0 | 1;
  /** The reason why the goods of a running bargain can't be bought now; empty if they can. */
  why_not?: string;
}
export const myBargains = mall<{ page: number; size?: number }, MallPage<MyBargain>>('bargain.list');

/** In how many bargains of other users a user can cut the price per day. */
export const HELPS_A_DAY = 20;
