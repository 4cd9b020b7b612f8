import { mall } from '../../base/call';
import type { Handover } from './clerk';
import type { MallPage } from '../goods/goods';

/** A card that somebody holds, as the clerks read it who take uses off it. */
export interface ClerkCard {
  /** A number of its own: by the one that its holder has, whoever reads it could take the card. */
  id: number;
  card_name: string;
  /** The same in lists; where uses are taken off, it is who holds the card. */
  name: string;
  pic_url: string;
  content: string;
  start_time: string;
  end_time: string;
  created_at: string;
  /** All uses, and those that were taken off. */
  number: number;
  use_number: number;
  /** 1: nothing is left, or it is over. */
  is_use: 0 | 1;
  /** Above 0: somebody else has got it since. */
  receive_id: number;
  /** 0: the caller's stores don't take it, and don't read whose it is. */
  is_store_permission?: 0 | 1;
  /** How often the scanned code was used: it is good once. */
  clerk_number: number;
  /** Whose it is. */
  nickname: string;
  remark_name: string;
  mobile: string;
  platform_icon: string;
  clerk_history?: Handover[];
}

/**
 * Two clerks may have found the same card for the same person: so many milliseconds lie between two uses that are taken off
 * without a code.
 */
export const BETWEEN_USES = 5000;

/** Whether there are uses to take off, for whoever holds it. */
export const canWriteOff = ({ is_use, receive_id }: ClerkCard) => !is_use && !receive_id;

/** The caller's stores don't take it. Some servers don't say: they refuse it at the counter. */
export const isRefused = ({ is_store_permission }: ClerkCard) => is_store_permission === 0;

/** `type`: 0 for what can still be used, 1 for the rest. */
export const clerkCards = mall<
  { type: 0 | 1; keyword: string; page: number; size?: number },
  MallPage<ClerkCard>
>('clerk.cards', { method: 'GET' });
export const clerkCard = mall<{ cardId: number | string }, { card: ClerkCard }>('clerk.card_detail', {
  gone: { card: '卡券不存在' },
  method: 'GET',
});

/** `qr_code_id` is the scanned code, or -1 for a card that was found in the list. */
interface AtCounter {
  cardId: number | string;
  qr_code_id: number | string;
}
export const cardToUse = mall<AtCounter, { card: ClerkCard }>('card.detail', {
  gone: { card: '卡券不存在' },
  method: 'GET',
  like: 'card.to_use',
});
/** Takes uses off a card. */
export const writeOffCard = mall<
  AtCounter & { use_number: string },
  { msg: string; is_clerk: 0 | 1; surplus_number: number }
>('card.clerk', { method: 'GET', worded: 'msg', once: true, about: ({ cardId }) => cardId });
