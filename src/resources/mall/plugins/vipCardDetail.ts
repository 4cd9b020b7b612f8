import { mall } from '../../base/call';
import { timeChange, timeOf } from '../../base/format';
import { DAY } from '../../base/time';
import type { Submitted } from '../orders/checkout';
import type { MallGoods, MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';

// The paid member card: its benefits, its prices, and the time for which a user holds it.

/** The price for holders of the card, in tenths of the usual one. */
export const CARD_DISCOUNT = '9.5';

export interface CardIcon {
  img: string;
  name?: string;
}

export interface CardSetting {
  /** 1: buyers have to accept an agreement. */
  is_agreement: 0 | 1;
  agreement_title: string;
  /** Rich text. */
  agreement_content: string;
  /** The icons of the benefits, in pages of `vip_line` rows with `vip_number` icons each. */
  form: { vip_icon_list: CardIcon[][]; vip_number: number; vip_line: number };
}

/** A coupon, or a card for some uses (卡券), that comes with the member card, and its quantity. */
export interface CardGift {
  id?: number;
  name?: string;
  /** Its value: "满79减10" */
  note?: string;
  send_num: number;
}

/** One of the options to buy the member card: it is then valid for `expire_day` days. */
export interface CardOption {
  id: number;
  price: string;
  expire_day: number;
  title: string;
  content: string;
  coupons: CardGift[];
  cards: CardGift[];
}

/** The member card, with the options to buy it. */
export interface MemberCard {
  name: string;
  detail: CardOption[];
}

/**
 * The goods that are cheaper with the card. `all`: all of the mall's own goods. Otherwise `cats` are the categories to
 * which the card applies, and `goods` the goods in them.
 */
export interface Covered {
  goods: MallGoods[];
  cats: { id: number; name: string }[];
  all: boolean;
}

/** The membership of a user who holds the card. The fields `image_…` have nothing to do with pictures. */
export interface CardHolder {
  /** The user's purchases of the card; `detail_id` is the chosen option. */
  order: { detail_id: number }[];
  start_time: string;
  end_time: string;
  /** The number of days left; 1 on the last day. */
  expire: number | string;
  /** The covered goods; `goods` is empty, as they are loaded in pages. */
  image_type_info_detail: Covered;
  /** 1: the holder pays no freight. */
  image_is_free_delivery: 0 | 1;
}

const read = { method: 'GET' } as const;
export const cardSetting = mall<void, CardSetting>('vip_card.setting', read);
/** The card on sale. */
export const memberCard = mall<void, MemberCard>('vip_card.card', read);
/** The card that the user holds; null if they hold none. */
export const heldCard = mall<void, { user: CardHolder | null }>('vip_card.index', read);
/** The covered goods, for users who don't hold the card. */
export const cardRight = mall<void, { right: { image_type_info_detail: Covered; is_free_delivery: 0 | 1 } }>(
  'vip_card.index_right',
  read,
);
/** The goods that the user's own card covers. */
export const coveredGoods = mall<{ page: number; size?: number }, MallPage<MallGoods>>(
  'vip_card.right',
  read,
);
/** Recommended goods, for cards that cover all goods. */
export const recommendedWithCard = mall<void, { list: MallGoods[] }>('vip_card.recommend', read);
export const memberCardPoster = mall<void, Poster>('vip_card.poster', read);
/** Orders the card; `id` is that of the chosen `CardOption`. */
export const buyCard = mall<{ id: number }, Submitted>('vip_card.order_submit', { once: true });

/** The server's messages if the mall doesn't sell the card (`closed`), or not to this user (`forbidden`). */
export const cardRefusals = { closed: '超级会员卡已关闭', forbidden: '无超级会员卡权限' };

/** Shortens the title of the agreement, so that the line with the checkbox doesn't break. */
export const shortTitle = (title: string) => (title.length > 15 ? `${title.slice(0, 15)}...` : title);

const DEFAULT_ICON = /^statics\/img\/app\/vip_card\/(icon[1-7])\.png$/;
/**
 * The icons of the benefits. For the mall's default icons servers send paths like "statics/img/app/vip_card/icon1.png":
 * `pictures` has their URLs by name, such as "icon1".
 */
export const iconsOf = ({ form }: CardSetting, pictures: Record<string, string> = {}) =>
  form.vip_icon_list.map((page) =>
    page.map(({ img, ...icon }) => ({ ...icon, img: pictures[DEFAULT_ICON.exec(img)?.[1] ?? ''] ?? img })),
  );

export const isHeld = (holder?: CardHolder | null): holder is CardHolder => Number(holder?.expire) > 0;

const countPieces = (gifts: CardGift[]) => gifts.reduce((sum, { send_num }) => sum + send_num, 0);
/** The coupons and cards that come with a member card: "6张优惠券、2张卡券"; empty if there are none. */
export const giftsText = ({ coupons, cards }: CardOption) =>
  [
    [countPieces(coupons), '张优惠券'],
    [countPieces(cards), '张卡券'],
  ]
    .filter(([pieces]) => pieces)
    .map((words) => words.join(''))
    .join('、');

/** The first and the last day of a card that is bought now. It starts today, or when the user's current card ends. */
export function termOf({ expire_day }: CardOption, holder?: CardHolder | null, now = Date.now()) {
  const start = isHeld(holder) ? Math.max(now, timeOf(holder.end_time)) : now;
  return [start, start + expire_day * DAY].map((time) => timeChange(time).slice(0, 10)) as [string, string];
}
