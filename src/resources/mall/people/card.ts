import { mall } from '../../base/call';
import { timeOf } from '../../base/format';
import { MINUTE } from '../../base/time';

/** A card that a user holds. It has a number of uses, which clerks redeem in the store. */
export interface MallCard {
  /** A long random number, as anybody who knows it can take a card that is passed on. */
  id: number;
  name: string;
  pic_url: string;
  /** The number of uses left. */
  surplus_number: number;
  /** 1: valid, 2: used up, 3: expired. */
  status?: 1 | 2 | 3;
  /** The card's benefits. */
  description?: string;
  end_time?: string;
  /** The id of the user to whom the card was passed on; 0 if it wasn't. */
  receive_id: number;
  /** 1: the card can be used now. */
  is_may_use: 0 | 1;
  /** 1: the card can be passed on. */
  is_allow_send: 0 | 1;
  /** The title and picture for sharing the card, if they differ from the usual ones. */
  app_share_title: string;
  app_share_pic: string;
}

/** The tabs of the list of cards, in the order of their `status` codes 1 to 3. */
export const cardTabs = ['未使用', '已使用', '已过期'];

/** Whether a card has expired. If the server doesn't send its status, `end_time` decides. */
export const isExpired = ({ status, end_time = '' }: Pick<MallCard, 'status' | 'end_time'>) =>
  status ? status === 3 : timeOf(end_time) < Date.now();

/** The user's cards; `status` is that of a tab. */
export const cardList = mall<
  { status: number; page: number; size?: number },
  { list: MallCard[]; pagination: { page_count: number } }
>('card.index', { method: 'GET' });

type CardQuery = { cardId: number | string };

export const cardDetail = mall<CardQuery, { card: MallCard }>('card.detail', {
  gone: { card: '卡券不存在' },
  method: 'GET',
});

/** How long a code for a clerk is valid. */
export const CARD_CODE_TTL = 5 * MINUTE;

/** The picture of the code that a clerk scans to redeem a use, and the time at which it expires. */
export const cardCode = mall<CardQuery, { file_path: string; until?: string }>('card.qrcode', {
  method: 'GET',
});

/** A card that its holder passes on by a link, as the user who opens the link sees it. */
export interface GivenCard extends MallCard {
  /**
   * "give": the user can take the card, "own": they hold it, or have passed it on, "gone": nobody can take it any more,
   * for the `reason`.
   */
  type: 'give' | 'own' | 'gone';
  /** Why the card can't be taken any more; empty for other types than "gone". */
  reason: string;
}

/** Loads a card that its holder passes on by a link; with `receive` the user takes it. */
export const givenCard = mall<CardQuery & { receive?: 1 }, GivenCard>('card.give', {
  gone: '卡券不存在',
  method: 'GET',
  changes: true,
});

/** A card that users get with something else, such as a recharge. */
export interface CardOffer {
  pic_url: string;
  name: string;
  /** The number of uses. */
  number: number;
  /** 1: valid for `expire_day` days, 2: valid from `begin_time` to `end_time`. */
  expire_type: 1 | 2;
  expire_day: number;
  begin_time: string;
  end_time: string;
  description?: string;
}
