import { mall } from '../../base/call';
import { saleEntry, type PosterCall } from '../sale';

/** The content of a poster: the user who shares it, and the goods or coupon that it shows. */
export interface PosterInfo {
  avatar: string;
  nickname: string;
  goods_name: string;
  pics: string[];
  /** The price as a text: "¥89.00", "价格面议". */
  price: string;
  original_price: string;
  /** A condition, shown in place of an old price: "满99可用" */
  note?: string;
  /** The words of the user who shares the poster; "推荐给你" by default. */
  says?: string;
  /** The QR code that opens the goods' page. */
  qrcode_url: string;
  /** Short texts about the goods; the fourth one is the caption of the QR code. */
  extra_mark: string[];
}

/** The options for a poster's design, and its content. */
export interface PosterConfig {
  /** The values that `PosterChoice` can have: `color`, the numbers of pictures, and `style`; numbers are texts. */
  config: { color: string[]; image_style: string[]; poster_style: string[] };
  /** Some malls leave out the fields that the page of the goods already has. */
  info: Omit<PosterInfo, keyof PosterGoods> & Partial<PosterGoods>;
}

/** The fields that the page of the goods already has. */
export type PosterGoods = Pick<PosterInfo, 'pics' | 'price' | 'original_price' | 'extra_mark'>;

/** The design that the user has chosen for a poster. */
export interface PosterChoice {
  color: string;
  /** The style, 1 to 4. */
  style: number;
  /** The number of pictures, 1 to 5. */
  typesetting: number;
  /** The background: 1 a single colour, 2 a gradient. */
  type: number;
}

/** The URL of a drawn poster; servers send it in both fields. */
export interface Poster {
  pic_url: string;
  detail: { page_url: string };
}

/** The goods that a poster is for. */
interface Goods {
  goods_id: number | string;
  mch_id?: number;
  /** The sale, if the call isn't the sale's own. */
  sign?: string;
  /** For the neighbours' group buy: its id, and its captain's. */
  activity_id?: number;
  middleman_id?: number;
}

/**
 * The calls for posters of goods: `usual` draws the standard poster, `designed` one in a chosen design, and `config`
 * has the designs to choose from. Posters of a sale show its price, and lead to its page.
 *
 * `sale` is the sign of the sale, "mch" for goods of a merchant, or empty for the mall's own goods. Each sale has its
 * own paths for the same answers: `like` names the type that these answers share.
 */
export const posterCallsOf = (sale = '') => {
  const { calls = {} } = saleEntry(sale) ?? {};
  /** The key of a call, such as "poster.goods": `ordinary` without a sale, else the sale's own. */
  const callKey = (ordinary: string, call: PosterCall) =>
    sale ? (calls[call] ?? `${sale}.${call}`) : ordinary;
  return {
    config: mall<Goods, PosterConfig>(callKey('goods.poster', 'poster_config'), {
      method: 'GET',
      like: 'poster.config',
    }),
    usual: mall<Goods, Poster>(callKey('poster.goods', 'poster'), { method: 'GET', like: 'poster.usual' }),
    designed: mall<Goods & PosterChoice, Poster>(callKey('poster.goods_new', 'poster_generate'), {
      method: 'GET',
      like: 'poster.designed',
    }),
  };
};

type Coupon = { coupon_id: number | string };
type Card = { cardId: number | string };

/**
 * Posters of a coupon that others can take, and of a card that the user passes on. `couponPoster` and `cardPoster` are
 * shown on the page; the other two are pictures to save.
 */
export const couponPoster = mall<Coupon, Poster>('poster.coupon', { method: 'GET' });
export const couponShare = mall<Coupon, Poster>('poster.coupon_share', { method: 'GET' });
export const cardPoster = mall<Card, Poster>('poster.card', { method: 'GET' });
export const cardShare = mall<Card, Poster>('poster.card_share', { method: 'GET' });

/** The page behind a scanned QR code: its path without a leading slash, and its parameters. */
export interface CodeMeaning {
  path: string;
  data: Record<string, string | number>;
}
/** Answers the page for the `token` in a scanned QR code. */
export const codeMeaning = mall<{ token: string }, { detail: CodeMeaning }>('default.qrcode_parameter', {
  method: 'GET',
});
