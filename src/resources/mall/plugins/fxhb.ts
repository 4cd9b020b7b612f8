import { mall } from '../../base/call';
import type { MallGoods } from '../goods/goods';
import type { Queued, Ticket } from '../ticket';
import { DAY } from '../../base/time';

/** What is always said of red packets: how one is shared, what a new one holds in yuan, and the rules. */
export interface PacketConfig {
  share_title: string;
  share_pic_url: string;
  count_price: string;
  remark: string;
}

/** Somebody who opens a packet together with others, and what they got once it was divided. */
export interface PacketPerson {
  avatar: string;
  nickname: string;
  get_price: string;
  is_best: boolean;
}

/** A red packet as it stands for the caller. */
export interface Packet {
  /** 0: people are missing. 1: it was divided. 2: it was too late. */
  status: 0 | 1 | 2;
  is_join: 0 | 1;
  /** The first of them has started it. */
  list: PacketPerson[];
  /** How many are missing. */
  user_num: number;
  coupon_total_money: string;
  /** Seconds until it is too late. */
  reset_time: number;
  /** The caller's share is a coupon: what it takes off, from which sum on, and where to use it. */
  user_price: string;
  min_price: string;
  page_url: string;
  /** 1, or nothing: it can be used. 2: it has been. 3: it is over, or there is none. */
  coupon_status?: 1 | 2 | 3;
}

/** What a new one holds, in cents, for how many people, and how long it waits for them. */
export const NEW_PACKET = { total: 20_00, people: 3, time: DAY };

/** The most that one person shares in a day: merchants pay for the coupons. */
export const PACKETS_A_DAY = 3;

interface Named {
  user_activity_id: number;
}

/**
 * Names the packet that the page has to show; without one the caller opens a new one, or joins the one asked for. Who
 * asks for none says an empty text.
 */
export const packetConfig = mall<
  { user_activity_id: number | '' },
  { config: PacketConfig; user_activity_id?: Named['user_activity_id'] | '' }
>('fxhb.index', { method: 'GET' });

export const packetDetail = mall<Named, Packet>('fxhb.detail', { gone: '红包不存在', method: 'GET' });

/** 0 opens a packet of one's own. */
export const joinPacket = mall<Named, Ticket>('fxhb.join');
export const packetJoined = mall<Ticket, Named | Queued>('fxhb.join_result', { method: 'GET' });

/** What the coupons can be used for. */
export const packetGoods = mall<void, { list: MallGoods[] }>('fxhb.recommend', { method: 'GET' });

/** Divides so many cents among people by luck: each gets one at least, and all of them exactly the total. */
export function divide(total: number, people: number, luck: () => number = Math.random) {
  let left = total;
  return Array.from({ length: people }, (_, at) => {
    const others = people - at - 1;
    // Nobody gets more than twice what is left for each: the last ones are as lucky as the first.
    const most = Math.min(left - others, Math.floor((2 * left) / (others + 1)));
    const share = others ? 1 + Math.floor(luck() * most) : left;
    left -= share;
    return share;
  });
}
