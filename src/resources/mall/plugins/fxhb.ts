import { mall } from '../../base/call';
import type { MallGoods } from '../goods/goods';
import type { Queued, Ticket } from '../ticket';
import { DAY } from '../../base/time';

// Red packets ("fxhb"): a user starts one, and shares its link. Once enough users have joined, its value is divided
// among them, as coupons.

/** The settings for red packets. */
export interface PacketConfig {
  share_title: string;
  share_pic_url: string;
  /** The value of a new packet, in yuan. */
  count_price: string;
  /** The rules. */
  remark: string;
}

/** A participant of a red packet. */
export interface PacketPerson {
  avatar: string;
  nickname: string;
  /** The participant's share, in yuan. */
  get_price: string;
  /** Whether it is the largest share. */
  is_best: boolean;
}

/** A red packet, as this user sees it. */
export interface Packet {
  /** 0: waiting for more participants, 1: divided, 2: expired. */
  status: 0 | 1 | 2;
  /** 1: the user has joined it. */
  is_join: 0 | 1;
  /** The participants; the first one has started the packet. */
  list: PacketPerson[];
  /** The number of participants that are missing. */
  user_num: number;
  /** The value of the packet, in yuan. */
  coupon_total_money: string;
  /** Seconds until the packet expires. */
  reset_time: number;
  /** The user's share is a coupon: its value, the minimum amount of an order, and the page where it can be used. */
  user_price: string;
  min_price: string;
  page_url: string;
  /** 1 or missing: valid, 2: used, 3: expired, or the user has none. */
  coupon_status?: 1 | 2 | 3;
}

/** A new packet: its value in cents, the number of participants, and how long it waits for them. */
export const NEW_PACKET = { total: 20_00, people: 3, time: DAY };

/** The maximum number of packets per user and day, as merchants pay for the coupons. */
export const PACKETS_A_DAY = 3;

/** Names a packet by its id. */
interface PacketId {
  user_activity_id: number;
}

/**
 * Loads the settings, and the id of the packet to show.
 *
 * - `user_activity_id` in the request: the packet whose link the user has opened; empty without a link
 * - `user_activity_id` in the answer: the packet to show at once. If it is missing or empty, the page first invites the
 *   user to join the link's packet, or without a link to start a new one.
 */
export const packetConfig = mall<
  { user_activity_id: number | '' },
  { config: PacketConfig; user_activity_id?: number | '' }
>('fxhb.index', { method: 'GET' });

export const packetDetail = mall<PacketId, Packet>('fxhb.detail', { gone: '红包不存在', method: 'GET' });

/** Joins a packet. With the id 0 the user starts a new one. */
export const joinPacket = mall<PacketId, Ticket>('fxhb.join');
/** Answers the id of the joined or started packet, for the ticket of `joinPacket`. */
export const packetJoined = mall<Ticket, PacketId | Queued>('fxhb.join_result', { method: 'GET' });

/** Goods for which the coupons can be used. */
export const packetGoods = mall<void, { list: MallGoods[] }>('fxhb.recommend', { method: 'GET' });

/** Divides an amount in cents randomly: each user gets at least one cent, and the shares add up to `total`. */
export function divideRandomly(total: number, people: number, luck: () => number = Math.random) {
  let remaining = total;
  return Array.from({ length: people }, (_, index) => {
    const others = people - index - 1;
    // No share is more than twice the current average, so that the last users have the same chances as the first.
    const maxShare = Math.min(remaining - others, Math.floor((2 * remaining) / (others + 1)));
    const share = others ? 1 + Math.floor(luck() * maxShare) : remaining;
    remaining -= share;
    return share;
  });
}
