import { mall } from '../../base/call';
import { HOUR } from '../../base/time';
import {
  kindOf,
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
    /** The ground of who has cut how much: plain, or from one colour to the other. */
    bargain?: { config: { bg_color: string; bg_color_type: string; bg_gradient_color: string } };
  }
}

declare module '../sale' {
  interface SaleMarks {
    /** So many people cut the price down to the floor. */
    cutters: number;
  }
}

/** Friends cut the price. */
export const bargain: SaleEntry = {
  tag: '砍价',
  says: ({ cutters }) => (cutters ? `${cutters}人砍到底价` : ''),
  video: false,
  // Only one kind is sold, so there is nothing to choose.
  fact({ sign, attr: [kind] }) {
    const text = sign === 'bargain' && kind ? kindOf(kind) : '';
    return text ? ['规格', text] : undefined;
  },
};

/** So long before a bargain ends its owner hears of it. */
export const TOLD_AHEAD = 2 * HOUR;

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/**
 * What the next one cuts off, in cents, where it takes so many people for all that is `left`: half of a fair part up to
 * one and a half, as `chance` between 0 and 1 has it, and whatever there is for the last one.
 */
export const nextCut = (left: number, people: number, chance: number) =>
  people > 1 ? Math.min(Math.max(1, Math.round((left / people) * (0.5 + chance))), left - people + 1) : left;

/** Some goods whose price can be cut. */
export interface BargainGoods {
  goods_id: number;
  /** The kind that is sold. */
  goods_attr_id: number;
  name: string;
  subtitle: string;
  cover_pic: string;
  /** "2026-12-24 00:00:00" */
  begin_time: string;
  end_time: string;
  /** So many people cut it down to the floor. */
  people?: number;
  /** `price` is the floor. */
  goods: GoodsDetail;
  /** The caller's own one that runs. */
  bargain_info?: {
    bargain_order_id: number;
    finish_at: string;
    now_price?: Yuan;
    /** It is ordered, and nobody has paid yet; 0 without an order. */
    order_id?: number;
  };
  /** Whether this person can still begin one. */
  limit_buy?: GoodsDetail['limit_buy'];
  template_message: string[];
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

/** Begins one, or answers the one that runs. */
export const startBargain = mall<{ goods_id: number }, Ticket>('bargain.bargain_submit', {
  method: 'GET',
  changes: true,
});
export const startedBargain = mall<Ticket, { bargain_order_id: number } | Queued>('bargain.bargain_result', {
  method: 'GET',
});

/** `title` has what shared links can say, one a line. */
export const bargainSetting = mall<void, { title: string; rule: string }>('bargain.setting', {
  method: 'GET',
});

/** Somebody's own cut in a bargain, one for each person. */
export const cutPrice = mall<{ bargain_order_id: number }, Ticket>('bargain.user_join_bargain', {
  method: 'GET',
  changes: true,
});
export interface CutMade {
  info: { user_id: number; price: Yuan };
  /** Whose bargain it is. */
  bargain: { user_id: number; nickname: string };
}
export const cutMade = mall<Ticket, CutMade | Queued>('bargain.user_join_bargain_result', { method: 'GET' });

/** Refusals of a cut after which the bargain itself is all that is left to see. */
export const HAS_CUT = '用户已参与本次砍价';
export const AT_FLOOR = '已砍至最低价';

/** Who has cut how much. */
export interface Cut {
  id: number;
  avatar: string;
  nickname: string;
  price: Yuan;
}
/** As many of them come at once. */
export const CUTS = 3;

/** 0: it runs. 1: it is ordered. 2: its time is over. */
export type BargainStatus = 0 | 1 | 2;

export const SOLD_OUT = '已售罄';
/** Why nobody can buy this kind now, and so nobody cuts its price; it may come back before the time is over. */
export function whyClosed(
  { is_finish_sell, attr }: Pick<GoodsToPick, 'attr'> & Partial<GoodsToPick>,
  kind: number,
) {
  if (is_finish_sell) return '商品已下架';
  const found = attr.find(({ id }) => id === kind);
  if (!found) return '该规格已下架';
  return found.stock ? '' : SOLD_OUT;
}

/** How a bargain stands, for whoever looks at it. */
export interface BargainProgress {
  bargain_order_id: number;
  goods_id: number;
  goods_attr_id: number;
  status?: BargainStatus;
  /** It is the caller's own. */
  is_mine?: 0 | 1;
  has_cut?: 0 | 1;
  /** The order that waits for the caller's money; 0 without one. */
  order_id?: number;
  /** Why it can't be bought now, while it runs; empty where it can. */
  why_not?: string;
  initiator_avatar: string;
  initiator_nickname: string;
  cover_pic: string;
  app_share_pic: string;
  goods_name: string;
  select_attr_group: (Pick<AttrGroup & AttrOption, 'attr_group_name' | 'attr_name'> & { id: number })[];
  price: Yuan;
  min_price: Yuan;
  now_price: Yuan;
  /** What is cut off by now, and how much of all that can be, in percent. */
  bargain_price: Yuan;
  bargain_price_per: number;
  /** Seconds until it ends. */
  reset_time: number;
  total_people: number;
  /** The newest first. */
  list: Cut[];
}
export const bargainProgress = mall<{ bargain_order_id: number | string; page: number }, BargainProgress>(
  'bargain.activity',
  { gone: '砍价不存在', method: 'GET' },
);

/**
 * A bargain in full, by some pages of its records: one that moves on while they are read stands there once. Where the
 * server doesn't say how it stands, its time does, and what the person has done: `hasCut`, or has just begun it.
 */
export function bargainInFull(
  read: BargainProgress[],
  { is_mine, hasCut, hasBegun }: { is_mine: 0 | 1; hasCut: boolean; hasBegun: boolean },
) {
  const first = read[0]!;
  const list = [...new Map(read.flatMap(({ list }) => list).map((one) => [one.id, one])).values()];
  const { status = first.reset_time > 0 ? 0 : 2 } = first;
  // Whoever has just begun one, or comes as a friend, is here to cut.
  const isBack = is_mine && !hasBegun && list.length > 0;
  const { has_cut = hasCut || isBack ? 1 : 0 } = first;
  return { ...first, status, is_mine, has_cut, list };
}

/** One of somebody's own bargains. */
export interface MyBargain {
  bargain_order_id: number;
  goods_id: number;
  goods_attr_id: number;
  name?: string;
  /** Some malls name the goods so, as the bargain's own page does. */
  goods_name?: string;
  cover_pic: string;
  attr_name?: string;
  price?: Yuan;
  now_price: Yuan;
  min_price: Yuan;
  /** What it costs now. */
  reset_price: Yuan;
  status: BargainStatus;
  finish_at: string;
  /** 0 without one. */
  order_id?: number;
  order_no?: string;
  /** 0: the order waits for its money. */
  is_pay?: 0 | 1;
  /** 1: the order has been called off since. */
  is_closed?: 0 | 1;
  /** Why it can't be bought now, while it runs; empty where it can. */
  why_not?: string;
}
export const myBargains = mall<{ page: number; size?: number }, MallPage<MyBargain>>('bargain.list');

/** How many neighbours one can help in a day. */
export const HELPS_A_DAY = 20;
