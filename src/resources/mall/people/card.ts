import { mall } from '../../base/call';
import { timeOf } from '../../base/format';
import { MINUTE } from '../../base/time';

/** A card that somebody holds: a clerk takes uses off it in the store. */
export interface MallCard {
  /** A long number, by which the card can be given away: whoever knows it may take it. */
  id: number;
  name: string;
  pic_url: string;
  /** Uses left. */
  surplus_number: number;
  /** 1: can be used. 2: used up. 3: over. */
  status?: 1 | 2 | 3;
  /** What it is good for, and until when. */
  description?: string;
  end_time?: string;
  /** 0: it is theirs. Others have got it since. */
  receive_id: number;
  /** 1: it can be used now. */
  is_may_use: 0 | 1;
  /** 1: it may be given away. */
  is_allow_send: 0 | 1;
  /** In place of the usual words and picture, when it is given away. */
  app_share_title: string;
  app_share_pic: string;
}

/** The list's tabs; the first one has the `status` 1. */
export const cardTabs = ['未使用', '已使用', '已过期'];
/** Servers that don't say how a card stands say until when it is good. */
export const isOver = ({ status, end_time = '' }: Pick<MallCard, 'status' | 'end_time'>) =>
  status ? status === 3 : timeOf(end_time) < Date.now();

export const cardList = mall<
  { status: number; page: number; size?: number },
  { list: MallCard[]; pagination: { page_count: number } }
>('card.index', { method: 'GET' });

type Card = { cardId: number | string };

export const cardDetail = mall<Card, { card: MallCard }>('card.detail', {
  gone: { card: '卡券不存在' },
  method: 'GET',
});

/** How long a clerk's code is good. */
export const CODE_LIVES = 5 * MINUTE;

/** The picture of a code that a clerk scans, and until when it is good. */
export const cardCode = mall<Card, { file_path: string; until?: string }>('card.qrcode', { method: 'GET' });

/** A card as whoever has got its link sees it. */
export interface GivenCard extends MallCard {
  /** "give": the caller can take it. "own": it is, or was, theirs. "gone": nobody can take it any more. */
  type: 'give' | 'own' | 'gone';
  /** Why it is gone, in words. */
  reason: string;
}

/** Shows a card that is given away; with `receive` the caller takes it. */
export const givenCard = mall<Card & { receive?: 1 }, GivenCard>('card.give', {
  gone: '卡券不存在',
  method: 'GET',
  changes: true,
});

/** A card that comes with something, such as a recharge. */
export interface CardOffer {
  pic_url: string;
  name: string;
  number: number;
  /** 1: for `expire_day` days. 2: from `begin_time` to `end_time`. */
  expire_type: 1 | 2;
  expire_day: number;
  begin_time: string;
  end_time: string;
  description?: string;
}
