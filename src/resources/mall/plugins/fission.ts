import { mall } from '../../base/call';
import type { SubmitMchEntry } from '../orders/checkout';
import type { GoodsAttr, MallPage, RecentPurchase } from '../goods/goods';
import type { Poster } from '../posters/poster';
import type { SaleEntry } from '../sale';
import { DAY } from '../../base/time';

/** Rewards for bringing friends; goods among them are ordered for nothing. */
export const fission: SaleEntry = {};

/** The kinds of rewards, which are the names of their pictures, too. */
export const rewardKinds = {
  cash: '现金红包',
  coupon: '优惠券',
  card: '卡券',
  balance: '余额红包',
  integral: '积分',
  goods: '商品',
} as const;
export type RewardKind = keyof typeof rewardKinds;

/** What somebody gets: an amount, or something with a name. */
interface Gift {
  status: RewardKind;
  /** Money with two decimals, or a count. */
  real_reward: string;
  /** Of what isn't just an amount: "满39减8", the name of the goods or of the card. */
  name?: string;
}

export interface InviteReward extends Gift {
  /** 0: the first one, for taking part. 1: for so many friends. */
  type: 0 | 1;
  /** -2: friends are missing. -1: it can be claimed. 1: it has been. */
  is_exchange: -2 | -1 | 1;
  /** For how many friends it is, and by what it is claimed. */
  people_number: number;
  reward_id: number;
  /** Of a first one in cash that isn't claimed yet; 0 where there is just one amount. */
  min_number: number;
  max_number: number;
  cover_pic: string;
  coupon?: { id: number };
  card?: { user_card_id: number };
}

/** "2.50", "2000", "1.5万": it fits into a cell, and is never cut. */
export function shortAmount(text: string) {
  const amount = Number(text);
  if (amount < 1000) return text;
  return amount < 10_000 ? String(amount) : `${Math.floor(amount / 1000) / 10}万`;
}

/** Money and points are their amount, whatever they are called, where that is told. All others have a name. */
const inWords = ({ status, real_reward }: Gift) =>
  status === 'card' || status === 'goods' || (status !== 'coupon' && !Number(real_reward));

/** What a reward is, without its kind: "5元", "满39减8", "手工三鲜水饺". Where there is little room, `write` is short. */
export function rewardTitle(gift: Gift, write = (amount: string) => amount) {
  const { status, real_reward, name } = gift;
  if (inWords(gift) || (name && status === 'coupon'))
    return (name || rewardKinds[status] || '').split('，')[0]!;
  if (status === 'coupon') return `${Number(real_reward) || 1}张`;
  const amount = write(String(Number(real_reward)));
  return status === 'integral' ? amount : `${amount}元`;
}

/** The whole of it: "5元现金红包" */
export function rewardName(gift: Gift) {
  // A mall may have kinds of its own.
  const kind = rewardKinds[gift.status] ?? '';
  if (inWords(gift)) return gift.name || kind;
  const title = rewardTitle(gift);
  return title.endsWith(kind) ? title : title + kind;
}

/** Where a reward is used that somebody has got. Others are handed over, or ordered. */
export function pageOfReward({ status, coupon, card }: InviteReward) {
  if (status === 'coupon' && coupon?.id) return `/pages/goods/list?coupon_id=${coupon.id}`;
  if (status === 'card' && card?.user_card_id) return `/pages/card/details/details?id=${card.user_card_id}`;
  if (status === 'balance') return '/pages/balance/balance';
  if (status === 'integral') return '/pages/user-center/integral-detail/integral-detail';
}

/** What a reward in cash promises whoever hasn't claimed it yet. */
export const promised = ({ max_number, min_number }: InviteReward) => max_number || min_number;

/** What a reward is, or as long as chance hasn't decided, what it can be: "最高5元" */
export const promiseTitle = (reward: InviteReward, write?: (amount: string) => string) =>
  reward.max_number && reward.is_exchange !== 1 ? `最高${reward.max_number}元` : rewardTitle(reward, write);

export interface Friend {
  nickname: string;
  avatar: string;
  /** What they have got themselves. */
  real_reward: string;
}

/** A friend's place. */
export interface Cell {
  /** Counted from 0, in the order in which friends come. */
  index: number;
  /** -2: it is free. */
  is_exchange: -2 | 1;
  level: 'small';
  reward: Friend | null;
}
/** Places beside each other, two high, over `number` columns. */
export interface Block {
  list: Cell[];
  number: number;
}

interface Places {
  /** 1: places and rewards by turns. Else there are only places. */
  style: number;
  /** Of all places, the first reward among them. */
  number: number;
}

const COLUMNS = 5;
const columnsFor = (cells: number) => {
  const columns = Math.ceil(cells / 2);
  return columns === 4 ? COLUMNS : columns;
};

/** All that the grid shows, in bands of five columns. A reward takes two of them. */
export function gridOf(
  { style, number }: Places,
  first: InviteReward,
  milestones: InviteReward[],
  friends: Friend[] = [],
): (InviteReward | Block | Cell)[] {
  const places = number - 1;
  let cells = 0;
  const cell = (): Cell => {
    const reward = friends[cells] ?? null;
    return { index: cells++, is_exchange: reward ? 1 : -2, level: 'small', reward };
  };
  if (style !== 1) return [first, ...Array.from({ length: places }, cell)];

  const grid: (InviteReward | Block)[] = [first];
  const add = (count: number, columns: number) =>
    grid.push({ list: Array.from({ length: count }, cell), number: columns });
  let [free, before] = [3, 0];
  for (const milestone of [...milestones, undefined]) {
    const people = milestone?.people_number ?? places;
    const gap = people - before;
    before = people;
    if (gap >= 2 * free) {
      add(2 * free, free);
      for (let rest = gap - 2 * free; rest > 0; rest -= 10)
        add(Math.min(rest, 10), columnsFor(Math.min(rest, 10)));
    } else if (gap > 0) {
      const columns = columnsFor(gap);
      // One that nearly reaches the edge does.
      add(gap, columns < 3 && columns === free - 1 ? free : columns);
    }
    if (milestone) grid.push(milestone);
    const used = grid.reduce((sum, entry) => sum + ('list' in entry ? entry.number : 2), 0);
    free = COLUMNS - (used % COLUMNS);
  }
  const last = grid.at(-1)!;
  if ('list' in last) last.number += free;
  return grid;
}

/** The columns that a block has on the screen: one that comes after a full band has counted that as well. */
export const columnsOf = ({ number }: Block) => ((number - 1) % COLUMNS) + 1;

export interface InviteActivity extends Places {
  id: number;
  app_share_title: string;
  app_share_pic: string;
  rule_title: string;
  rule_content: string;
}

export interface InviteTold {
  activity: InviteActivity;
  /** 0: the caller hasn't claimed the first reward yet. */
  activity_log_id: number;
  first_rewards: InviteReward;
  /** By the friends that they take. */
  rewards: InviteReward[];
  child_user?: Friend[];
  /** Whose link has led here. */
  invite_user?: Pick<Friend, 'nickname' | 'avatar'>;
  /** Why nothing can be claimed any more. */
  msg: string;
}

/** 0 stands for the activity that runs, and for nobody. With `is_open` the first reward is claimed, else it is only told. */
export const inviteActivity = mall<
  { activity_id: number | string; invite_user_id: number | string; is_open?: 1 },
  InviteTold
>('fission.activity', { worded: 'msg' });

/** Goods as a reward has them. */
export interface GoodsWon {
  id: number;
  attr: GoodsAttr['attr_list'];
  attr_id: number;
}

export interface RewardClaimed {
  /** Its number in the log. */
  id: number;
  reward: InviteReward & { goods?: GoodsWon };
}
/** Answers how the reward is used; not every server repeats what it is. */
export const claimReward = mall<
  { activity_log_id: number; reward_id: number },
  { id: number; reward: Partial<RewardClaimed['reward']> }
>('fission.unite', { once: true });

/** A reward that somebody has won. */
export interface RewardLog extends Gift, Partial<GoodsWon> {
  activity_name: string;
  /** 0: it is still to be had. 1: they have it. 2: it is too late. */
  type: 0 | 1 | 2;
  time: string;
  end_at: string;
  /** "online": by ordering it. Else the customer service hands it over. */
  exchange_type: 'online' | 'offline';
  reward_log_id: number;
  cover_pic: string;
}

/** Somebody of the customer service. */
export interface ServiceContact {
  name: string;
  qrcode: string;
}

/** Twenty rewards a page, the last one first. */
export const rewardLog = mall<{ page: number }, MallPage<RewardLog> & { contact: ServiceContact }>(
  'fission.log',
  {
    method: 'GET',
  },
);

/** What the checkout page is told of goods that somebody has won. */
export const orderOfWon = ({ id, attr, attr_id }: GoodsWon, reward_log_id: number): SubmitMchEntry[] => [
  {
    mch_id: 0,
    goods_list: [{ id, attrs: attr, num: 1, cat_id: 0, goods_attr_id: attr_id }],
    reward_log_id,
  },
];

/** How round the tiles are in each style. */
export const radii: Record<string, number | undefined> = { 1: 22, 2: 16, 3: 20, 4: 28 };

export interface InviteSetting {
  /** "1" to "4" */
  style: string;
  contact_list: ServiceContact[];
  /** "gradient", or one colour; empty colours are the mall's. */
  activity_bg_style: string;
  activity_bg_color: string;
  activity_bg_gradient_color: string;
}
export const inviteSetting = mall<void, InviteSetting>('fission.setting', { method: 'GET' });

/** Somebody is about to write to the customer service, which hands over what they have won. */
export const contactReport = mall('fission.wechat', { method: 'GET' });

export const invitePoster = mall<{ activity_id: number }, Poster>('fission.poster', { method: 'GET' });

/** What neighbours have just got. */
export const recentRewards = mall<void, RecentPurchase[]>('fission.purchase');

/** How long after the end what was won can still be had. */
export const CLAIMED_WITHIN = 60 * DAY;
