import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { ShareWording } from './distributor';
import type { OrderedGoods } from '../orders/order';
import type { Poster } from '../posters/poster';

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** What somebody earns as a distributor. */
export interface Brokerage {
  /** Free to be paid out. */
  money: Yuan;
  /** Pending, until nothing of its orders can be given back. */
  order_money_un?: Yuan;
  /** Paid out, and the same with what is held for a payment that was asked for. */
  cash_money?: Yuan;
  total_cash?: Yuan;
  /** All but what is pending. */
  total_money?: Yuan;
  /** What the orders have cost. */
  order_money?: Yuan;
}
export const brokerage = mall<void, { list: Brokerage }>('share.brokerage');

/** Pages of a list; the first one needs no number. */
interface PageAsked {
  status: number;
  page?: number;
}
interface Paged<T> {
  list: T[];
  pagination?: { page_count: number };
}

/** An order of a neighbour, and what it brings whoever has brought them. */
export interface ShareOrder {
  id: number;
  order_no: string;
  /** How it stands, in the server's word. */
  status: string;
  avatar: string;
  nickname: string;
  /** How the buyer belongs to the team: "一级分销" */
  share_status: string;
  /** 1: the commission is earned, else it is expected. */
  is_sale: 0 | 1;
  share_money: Yuan;
  /** The sale that it was ordered in. */
  sign: string;
  detail: (Pick<OrderedGoods, 'attr_list' | 'page_url'> & {
    id: number;
    name: string;
    cover_pic: string;
    num: number;
  })[];
}

/** The tabs of these orders, by the number that the server knows them by. */
export const shareOrderTabs = ['全部', '待付款', '已付款', '已完成'];
export const shareOrders = mall<PageAsked, Paged<ShareOrder>>('share.share_order', { method: 'GET' });

const tones: Record<string, Tone> = { 待付款: 'waiting', 已付款: 'moving', 已完成: 'done' };
export const shareTone = (status: string) => tones[status] ?? 'ended';

/** Somebody who was brought to the mall, with what they have bought last. */
export interface TeamMember {
  id: number;
  nickname: string;
  avatar: string;
  join_at?: string;
  order_count?: number;
  share_money?: Yuan;
  goods?: { id: number; name: string; cover_pic: string; price: Yuan; page_url: string }[];
}

/** How many people are on each of the three levels. */
export interface TeamCounts {
  first_count: number;
  second_count: number;
  third_count: number;
}
export const teamMembers = mall<PageAsked, Paged<TeamMember> & TeamCounts>('share.team', { method: 'GET' });

const levels = [
  ['one_share', '一级分销'],
  ['second_share', '二级分销'],
  ['three_share', '三级分销'],
] as const;

/** What the mall calls a level of the team, counted from 1. */
export function teamLevel(level: number, words?: Partial<ShareWording['words']>) {
  const [key, usual] = levels[level - 1]!;
  return words?.[key]?.name || usual;
}

/** The tabs of the team: a level without people has none, and neither has the one below it. */
export function teamTabs(counts?: TeamCounts, words?: Partial<ShareWording['words']>) {
  const { first_count, second_count = 0, third_count = 0 } = counts ?? {};
  const shown = [first_count, second_count, second_count && third_count];
  return shown.flatMap((count, at) => {
    if (at && !count) return [];
    const word = teamLevel(at + 1, words);
    const name = word.length > 7 ? `${word.slice(0, 5)}...` : word;
    return { id: at + 1, name: count === undefined ? name : `${name}(${count})` };
  });
}

/** The poster by which somebody brings neighbours to the mall. */
export const sharePoster = mall<void, Poster>('share.poster', { method: 'GET' });
