import { mall } from '../../base/call';
import type { Handover } from './clerk';
import type { MallPage } from '../goods/goods';

/** A user's card for a number of uses, such as car washes, as clerks see it. They redeem the uses at the counter. */
export interface ClerkCard {
  /** An id for clerks only: with the id that the holder knows, a clerk could take over the card. */
  id: number;
  card_name: string;
  /** The card's name in lists; on the page where uses are redeemed, the holder's name. */
  name: string;
  pic_url: string;
  content: string;
  start_time: string;
  end_time: string;
  created_at: string;
  /** The number of all uses, and of those already redeemed. */
  number: number;
  use_number: number;
  /** 1: the card is used up or expired. */
  is_use: 0 | 1;
  /** Above 0: the card was passed on to another user. */
  receive_id: number;
  /** 0: the clerk's stores don't accept the card, and its holder isn't shown. */
  is_store_permission?: 0 | 1;
  /** How often the scanned code was used; each code is valid once. */
  clerk_number: number;
  /** The card's holder. */
  nickname: string;
  /** Another name of the holder, shown in brackets; may be empty. */
  remark_name: string;
  mobile: string;
  /** An icon beside the holder's name; may be empty. */
  platform_icon: string;
  clerk_history?: Handover[];
}

/**
 * For this time, in milliseconds, after a use of a card was redeemed, the server refuses a further use if the clerk
 * hasn't scanned a code: a second clerk may have found the card for the same customer.
 */
export const MIN_TIME_BETWEEN_USES = 5000;

/** Whether uses of the card can still be redeemed. */
export const canBeRedeemed = ({ is_use, receive_id }: ClerkCard) => !is_use && !receive_id;

/**
 * Whether the clerk's stores don't accept the card. Some servers don't tell this, and refuse when a use is redeemed.
 */
export const isRejectedByStore = ({ is_store_permission }: ClerkCard) => is_store_permission === 0;

/** Cards that can still be used (`type` 0), and all others (1). */
export const clerkCards = mall<
  { type: 0 | 1; keyword: string; page: number; size?: number },
  MallPage<ClerkCard>
>('clerk.cards', { method: 'GET' });
export const clerkCard = mall<{ cardId: number | string }, { card: ClerkCard }>('clerk.card_detail', {
  gone: { card: '卡券不存在' },
  method: 'GET',
});

interface AtCounter {
  cardId: number | string;
  /** The scanned code, or -1 if the clerk has found the card in the list. */
  qr_code_id: number | string;
}
/** The card whose uses a clerk is about to redeem. */
export const cardToUse = mall<AtCounter, { card: ClerkCard }>('card.detail', {
  gone: { card: '卡券不存在' },
  method: 'GET',
  // The holder's own call, `cardDetail`, has the same path, but another answer: `like` tells the two types apart.
  like: 'card.to_use',
});
/**
 * Redeems `use_number` uses of a card. The answer is the server's message, whether the user is a clerk, and the number
 * of uses that are left.
 */
export const redeemCard = mall<
  AtCounter & { use_number: string },
  { msg: string; is_clerk: 0 | 1; surplus_number: number }
>('card.clerk', { method: 'GET', worded: 'msg', once: true, about: ({ cardId }) => cardId });
