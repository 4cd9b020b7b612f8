import { mall } from '../../base/call';
import { timeChange, timeOf } from '../../base/format';
import { DAY } from '../../base/time';
import type { Submitted } from '../orders/checkout';
import type { MallGoods, MallPage } from '../goods/goods';
import type { Poster } from '../posters/poster';

/** The paid member card: what it brings, for what, and for how long somebody holds it. */

/** The share of the price that its holders pay, in tenths. */
export const CARD_DISCOUNT = '9.5';

export interface CardIcon {
  img: string;
  name?: string;
}

export interface CardSetting {
  /** Whoever buys it has to agree to the rules. */
  is_agreement: 0 | 1;
  agreement_title: string;
  /** Rich text. */
  agreement_content: string;
  /** What it brings: pages of pictures, so many in a row. */
  form: { vip_icon_list: CardIcon[][]; vip_number: number; vip_line: number };
}

/** What comes with it, so many times. */
export interface CardGift {
  id?: number;
  name?: string;
  /** What it is good for: "满79减10" */
  note?: string;
  send_num: number;
}

/** A card that can be bought, for some days. */
export interface CardOption {
  id: number;
  price: string;
  expire_day: number;
  title: string;
  content: string;
  coupons: CardGift[];
  cards: CardGift[];
}

export interface MemberCard {
  name: string;
  detail: CardOption[];
}

/** Goods that cost less with it: all, or those of some categories and some others. */
export interface Covered {
  goods: MallGoods[];
  cats: { id: number; name: string }[];
  all: boolean;
}

/** Somebody who holds it. */
export interface CardHolder {
  /** What they have bought of it; `detail_id` is the option. */
  order: { detail_id: number }[];
  start_time: string;
  end_time: string;
  /** The days that are left, 1 on the last one. */
  expire: number | string;
  /** Without the goods: they come page by page. */
  image_type_info_detail: Covered;
  image_is_free_delivery: 0 | 1;
}

const read = { method: 'GET' } as const;
export const cardSetting = mall<void, CardSetting>('vip_card.setting', read);
export const memberCard = mall<void, MemberCard>('vip_card.card', read);
export const heldCard = mall<void, { user: CardHolder | null }>('vip_card.index', read);
/** What it covers, for whoever doesn't hold it yet. */
export const cardRight = mall<void, { right: { image_type_info_detail: Covered; is_free_delivery: 0 | 1 } }>(
  'vip_card.index_right',
  read,
);
export const coveredGoods = mall<{ page: number; size?: number }, MallPage<MallGoods>>(
  'vip_card.right',
  read,
);
/** What others like, where it covers everything. */
export const likedWithCard = mall<void, { list: MallGoods[] }>('vip_card.recommend', read);
export const memberCardPoster = mall<void, Poster>('vip_card.poster', read);
export const buyCard = mall<{ id: number }, Submitted>('vip_card.order_submit', { once: true });

/** The mall doesn't sell it, or not to this person: there is nothing to see. */
export const closedCard = { closed: '超级会员卡已关闭', forbidden: '无超级会员卡权限' };

/** A long name would break the line in which one agrees. */
export const shortTitle = (title: string) => (title.length > 15 ? `${title.slice(0, 15)}...` : title);

const USUAL = /^statics\/img\/app\/vip_card\/(icon[1-7])\.png$/;
/** The names of the mall's usual pictures stand for what it has under them. */
export const iconsOf = ({ form }: CardSetting, pictures: Record<string, string> = {}) =>
  form.vip_icon_list.map((page) =>
    page.map(({ img, ...icon }) => ({ ...icon, img: pictures[USUAL.exec(img)?.[1] ?? ''] ?? img })),
  );

export const isHeld = (holder?: CardHolder | null): holder is CardHolder => Number(holder?.expire) > 0;

const count = (gifts: CardGift[]) => gifts.reduce((sum, { send_num }) => sum + send_num, 0);
/** "6张优惠券、2张卡券"; empty where nothing comes with it. */
export const giftsText = ({ coupons, cards }: CardOption) =>
  [
    [count(coupons), '张优惠券'],
    [count(cards), '张卡券'],
  ]
    .filter(([num]) => num)
    .map((words) => words.join(''))
    .join('、');

/** From when until when it holds that is bought now: where one ends, the next begins. */
export function termOf({ expire_day }: CardOption, holder?: CardHolder | null, now = Date.now()) {
  const from = isHeld(holder) ? Math.max(now, timeOf(holder.end_time)) : now;
  return [from, from + expire_day * DAY].map((time) => timeChange(time).slice(0, 10)) as [string, string];
}
