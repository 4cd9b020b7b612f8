import { mall } from '../../base/call';
import { saleEntry, type PosterCall } from '../sale';

/** What a poster says: whoever shares it, and what it shows. */
export interface PosterInfo {
  avatar: string;
  nickname: string;
  goods_name: string;
  pics: string[];
  /** As it is written: "¥89.00", "价格面议". */
  price: string;
  original_price: string;
  /** What holds for it, in place of an old price: "满99可用" */
  note?: string;
  /** In place of "推荐给你". */
  says?: string;
  /** The code that opens what the poster shows. */
  qrcode_url: string;
  /** The fourth stands under the code. */
  extra_mark: string[];
}

/** What can be chosen for a poster; the values are texts. */
export interface PosterConfig {
  config: { color: string[]; image_style: string[]; poster_style: string[] };
  /** Some malls leave out what the page of the goods has told already. */
  info: Omit<PosterInfo, keyof PosterGoods> & Partial<PosterGoods>;
}

/** What a page knows of the goods whose poster is designed. */
export type PosterGoods = Pick<PosterInfo, 'pics' | 'price' | 'original_price' | 'extra_mark'>;

export interface PosterChoice {
  color: string;
  /** 1 to 4. */
  style: number;
  /** How many pictures: 1 to 5. */
  typesetting: number;
  /** 1: one colour. 2: fading. */
  type: number;
}

/** The address of a drawn poster, in both places. */
export interface Poster {
  pic_url: string;
  detail: { page_url: string };
}

interface Goods {
  goods_id: number | string;
  mch_id?: number;
  /** The sale, where the call isn't its own. */
  sign?: string;
  /** What neighbours buy together, and whose group it is. */
  activity_id?: number;
  middleman_id?: number;
}

/** The posters of goods. Those of a sale have its prices, and lead to its own page; "mch" is for what merchants sell. */
export const postersIn = (sale = '') => {
  const { calls = {} } = saleEntry(sale) ?? {};
  const key = (ordinary: string, own: PosterCall) => (sale ? (calls[own] ?? `${sale}.${own}`) : ordinary);
  return {
    config: mall<Goods, PosterConfig>(key('goods.poster', 'poster_config'), {
      method: 'GET',
      like: 'poster.config',
    }),
    usual: mall<Goods, Poster>(key('poster.goods', 'poster'), { method: 'GET', like: 'poster.usual' }),
    designed: mall<Goods & PosterChoice, Poster>(key('poster.goods_new', 'poster_generate'), {
      method: 'GET',
      like: 'poster.designed',
    }),
  };
};

type Coupon = { coupon_id: number | string };
type Card = { cardId: number | string };

/** The poster of a coupon that can be taken, or of a card that its holder may give away: to be looked at, and to be saved. */
export const couponPoster = mall<Coupon, Poster>('poster.coupon', { method: 'GET' });
export const couponShare = mall<Coupon, Poster>('poster.coupon_share', { method: 'GET' });
export const cardPoster = mall<Card, Poster>('poster.card', { method: 'GET' });
export const cardShare = mall<Card, Poster>('poster.card_share', { method: 'GET' });

/** What a drawn code stands for: a page, without the slash before it, and its query. */
export interface CodeMeaning {
  path: string;
  data: Record<string, string | number>;
}
export const codeMeaning = mall<{ token: string }, { detail: CodeMeaning }>('default.qrcode_parameter', {
  method: 'GET',
});
