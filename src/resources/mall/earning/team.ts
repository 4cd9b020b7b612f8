import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { ShareWording } from './distributor';
import type { OrderedGoods } from '../orders/order';
import type { Poster } from '../posters/poster';

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** A distributor's earnings. */
export interface Brokerage {
  /** Available for a cash-out. */
  money: Yuan;
  /** Expected from orders that can still be refunded. */
  order_money_un?: Yuan;
  /** Paid out. */
  cash_money?: Yuan;
  /** Paid out, or asked for in a cash-out that the office still has to pay. */
  total_cash?: Yuan;
  /** All earnings except for the expected ones. */
  total_money?: Yuan;
  /** The price of the orders on which the distributor has earned commission. */
  order_money?: Yuan;
}
export const brokerage = mall<void, { list: Brokerage }>('share.brokerage');

interface PageAsked {
  /** The tab of the list: a position in `shareOrderTabs`, or an `id` from `teamTabs`. */
  status: number;
  /** Missing for the first page. */
  page?: number;
}
interface Paged<T> {
  list: T[];
  pagination?: { page_count: number };
}

/** An order by a member of the distributor's team, and the distributor's commission on it. */
export interface ShareOrder {
  id: number;
  order_no: string;
  /** The state, in the server's words. */
  status: string;
  avatar: string;
  nickname: string;
  /** The buyer's level in the team: "一级分销" */
  share_status: string;
  /** 1: the commission is earned, 0: it is expected. */
  is_sale: 0 | 1;
  share_money: Yuan;
  /** The sale that the order belongs to. */
  sign: string;
  detail: (Pick<OrderedGoods, 'attr_list' | 'page_url'> & {
    id: number;
    name: string;
    cover_pic: string;
    num: number;
  })[];
}

/** The tabs of the list of these orders. The call gets the position of a tab as its `status`. */
export const shareOrderTabs = ['全部', '待付款', '已付款', '已完成'];
export const shareOrders = mall<PageAsked, Paged<ShareOrder>>('share.share_order', { method: 'GET' });

/** The colours for the `status` of these orders. */
const tones: Record<string, Tone> = { 待付款: 'waiting', 已付款: 'moving', 已完成: 'done' };
export const shareTone = (status: string) => tones[status] ?? 'ended';

/** A user in the distributor's team, with the goods that they have bought last. */
export interface TeamMember {
  id: number;
  nickname: string;
  avatar: string;
  join_at?: string;
  order_count?: number;
  /** The distributor's commission on the orders of this user. */
  share_money?: Yuan;
  goods?: { id: number; name: string; cover_pic: string; price: Yuan; page_url: string }[];
}

/** The number of users on each of the team's three levels. */
export interface TeamCounts {
  first_count: number;
  second_count: number;
  third_count: number;
}
export const teamMembers = mall<PageAsked, Paged<TeamMember> & TeamCounts>('share.team', { method: 'GET' });

/** The levels of a team: the key under which `words` can have the mall's own name for the level, and the usual name. */
const levels = [
  ['one_share', '一级分销'],
  ['second_share', '二级分销'],
  ['three_share', '三级分销'],
] as const;

/** The mall's name for a level of the team; the first level is 1. */
export function teamLevel(level: number, words?: Partial<ShareWording['words']>) {
  const [key, usual] = levels[level - 1]!;
  return words?.[key]?.name || usual;
}

/**
 * The tabs of the team's levels, with the number of users: "一级分销(12)". The first level always has a tab, even before
 * the numbers are known. The second level has a tab if it has users. The third has one if the second and the third have
 * users.
 */
export function teamTabs(teamCounts?: TeamCounts, words?: Partial<ShareWording['words']>) {
  const { first_count, second_count = 0, third_count = 0 } = teamCounts ?? {};
  const counts = [first_count, second_count, second_count && third_count];
  return counts.flatMap((count, index) => {
    const level = index + 1;
    if (level > 1 && !count) return [];
    const word = teamLevel(level, words);
    const name = word.length > 7 ? `${word.slice(0, 5)}...` : word;
    return { id: level, name: count === undefined ? name : `${name}(${count})` };
  });
}

/** The poster with which a distributor invites neighbours to the mall. */
export const sharePoster = mall<void, Poster>('share.poster', { method: 'GET' });
