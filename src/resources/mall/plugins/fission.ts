import { mall } from '../../base/call';
import type { SubmitMchEntry } from '../orders/checkout';
import type { GoodsAttr, MallPage, RecentPurchase } from '../goods/goods';
import type { Poster } from '../posters/poster';
import type { SaleEntry } from '../sale';
import { DAY } from '../../base/time';

/**
 * Rewards for inviting friends ("fission"): a first one for taking part, and further ones for certain numbers of
 * friends. If a reward is goods, the user orders them free of charge.
 *
 * The entry is empty, as the app treats these orders like ordinary ones.
 */
export const fission: SaleEntry = {};

/** The kinds of rewards, with their names. The keys are also the file names of their pictures. */
export const rewardKinds = {
  cash: '现金红包',
  coupon: '优惠券',
  card: '卡券',
  balance: '余额红包',
  integral: '积分',
  goods: '商品',
} as const;
export type RewardKind = keyof typeof rewardKinds;

/** A reward: an amount, or something with a name. */
interface Gift {
  /** The kind, in spite of its name. */
  status: RewardKind;
  /** An amount of money with two decimals, or a number. */
  real_reward: string;
  /** The name, for rewards that aren't just an amount: "满39减8", or that of the goods or card. */
  name?: string;
}

/** A reward, with its state for this user. */
export interface InviteReward extends Gift {
  /** 0: the first reward, for taking part, 1: a reward for a number of friends. */
  type: 0 | 1;
  /** -2: more friends are needed, -1: it can be claimed, 1: it is claimed. */
  is_exchange: -2 | -1 | 1;
  /** The number of friends that is needed. */
  people_number: number;
  /** The id for claiming the reward. */
  reward_id: number;
  /**
   * The range of a first reward in cash, whose amount is drawn when the user claims it. If the amount is fixed,
   * `max_number` is 0.
   */
  min_number: number;
  max_number: number;
  cover_pic: string;
  coupon?: { id: number };
  card?: { user_card_id: number };
}

/** Shortens an amount so that it fits into a cell: "2.50", "2000", "1.5万" */
export function shortAmount(text: string) {
  const amount = Number(text);
  if (amount < 1000) return text;
  return amount < 10_000 ? String(amount) : `${Math.floor(amount / 1000) / 10}万`;
}

/** Whether a reward is shown by its name. Money and points show their amount, if it is known. */
const isNamed = ({ status, real_reward }: Gift) =>
  status === 'card' || status === 'goods' || (status !== 'coupon' && !Number(real_reward));

/** A reward without its kind: "5元", "满39减8", "手工三鲜水饺". `write` formats the amount, such as `shortAmount`. */
export function rewardTitle(gift: Gift, write = (amount: string) => amount) {
  const { status, real_reward, name } = gift;
  if (isNamed(gift) || (name && status === 'coupon'))
    return (name || rewardKinds[status] || '').split('，')[0]!;
  if (status === 'coupon') return `${Number(real_reward) || 1}张`;
  const amount = write(String(Number(real_reward)));
  return status === 'integral' ? amount : `${amount}元`;
}

/** A reward with its kind: "5元现金红包" */
export function rewardName(gift: Gift) {
  // Malls may have kinds that the app doesn't know.
  const kind = rewardKinds[gift.status] ?? '';
  if (isNamed(gift)) return gift.name || kind;
  const title = rewardTitle(gift);
  return title.endsWith(kind) ? title : title + kind;
}

/** The page where a claimed reward is used; undefined for goods, and for cash, which the customer service pays out. */
export function pageOfReward({ status, coupon, card }: InviteReward) {
  if (status === 'coupon' && coupon?.id) return `/pages/goods/list?coupon_id=${coupon.id}`;
  if (status === 'card' && card?.user_card_id) return `/pages/card/details/details?id=${card.user_card_id}`;
  if (status === 'balance') return '/pages/balance/balance';
  if (status === 'integral') return '/pages/user-center/integral-detail/integral-detail';
}

/** The maximum amount of a cash reward that isn't claimed yet. */
export const maxCashReward = ({ max_number, min_number }: InviteReward) => max_number || min_number;

/** A reward, or its possible amount if that isn't drawn yet: "最高5元" */
export const promiseTitle = (reward: InviteReward, write?: (amount: string) => string) =>
  reward.max_number && reward.is_exchange !== 1 ? `最高${reward.max_number}元` : rewardTitle(reward, write);

export interface Friend {
  nickname: string;
  avatar: string;
  /** The reward that the friend has got. */
  real_reward: string;
}

/** A cell of the grid for a friend who joins. */
export interface Cell {
  /** The friend's number in the order of joining, counted from 0. */
  index: number;
  /** -2: the cell is free, 1: a friend has joined. */
  is_exchange: -2 | 1;
  /** Cells are always small, rewards are larger. */
  level: 'small';
  /** The friend, with the reward that they have got; null for a free cell. */
  reward: Friend | null;
}
/** A group of cells in two rows, `number` columns wide. */
export interface Block {
  list: Cell[];
  number: number;
}

/** The size of the grid with friends and rewards. */
interface Places {
  /**
   * 1: cells and rewards alternate; any other: after the first reward there are only cells. The `style` of
   * `InviteSetting` is something else.
   */
  style: number;
  /** The number of cells, including the first reward. */
  number: number;
}

const COLUMNS = 5;
/**
 * The width of a group of cells in two rows. Four columns become five, as the last one would be too narrow for a
 * reward.
 */
const columnsFor = (cells: number) => {
  const columns = Math.ceil(cells / 2);
  return columns === 4 ? COLUMNS : columns;
};

/**
 * The content of the grid, which is five columns wide: the first reward, and then the friends' cells in groups of two
 * rows, with each further reward (`milestones`) after the number of friends that it needs. A reward takes two columns.
 * With `milestones` for 2 and for 6 friends, the grid begins like this (the friends are counted from 0):
 *
 *     first reward | 0 | reward for 2
 *                  | 1 |
 *     2 3 | reward for 6 | 6
 *     4 5 |              | 7
 *
 * In other styles than 1, single cells follow the first reward, and there are no further rewards.
 */
export function gridOf(
  { style, number }: Places,
  first: InviteReward,
  milestones: InviteReward[],
  friends: Friend[] = [],
): (InviteReward | Block | Cell)[] {
  // The first reward has one of the places.
  const friendPlaces = number - 1;
  let cells = 0;
  const nextCell = (): Cell => {
    const reward = friends[cells] ?? null;
    return { index: cells++, is_exchange: reward ? 1 : -2, level: 'small', reward };
  };
  if (style !== 1) return [first, ...Array.from({ length: friendPlaces }, nextCell)];

  const grid: (InviteReward | Block)[] = [first];
  const addBlock = (count: number, columns: number) =>
    grid.push({ list: Array.from({ length: count }, nextCell), number: columns });
  // Beside the first reward three columns are free.
  let freeColumns = 3;
  let placedCells = 0;
  // `undefined` stands for the cells after the last reward.
  for (const milestone of [...milestones, undefined]) {
    const friendsBefore = milestone?.people_number ?? friendPlaces;
    const newCells = friendsBefore - placedCells;
    placedCells = friendsBefore;
    if (newCells >= 2 * freeColumns) {
      // Fill up the current two rows, and then further ones.
      addBlock(2 * freeColumns, freeColumns);
      for (let rest = newCells - 2 * freeColumns; rest > 0; rest -= 2 * COLUMNS) {
        const count = Math.min(rest, 2 * COLUMNS);
        addBlock(count, columnsFor(count));
      }
    } else if (newCells > 0) {
      const columns = columnsFor(newCells);
      // A group of one or two columns that ends one column before the edge is extended to it.
      addBlock(newCells, columns < 3 && columns === freeColumns - 1 ? freeColumns : columns);
    }
    if (milestone) grid.push(milestone);
    // A reward takes two columns.
    const usedColumns = grid.reduce((sum, entry) => sum + ('list' in entry ? entry.number : 2), 0);
    freeColumns = COLUMNS - (usedColumns % COLUMNS);
  }
  // The last group is extended to the edge. If it ends there already, this adds a whole row, which `columnsOf` ignores.
  const last = grid.at(-1)!;
  if ('list' in last) last.number += freeColumns;
  return grid;
}

/** The visible columns of a group: its `number`, without the whole row that `gridOf` may have added to the last one. */
export const columnsOf = ({ number }: Block) => ((number - 1) % COLUMNS) + 1;

/** An activity in which users invite friends. */
export interface InviteActivity extends Places {
  id: number;
  app_share_title: string;
  app_share_pic: string;
  rule_title: string;
  rule_content: string;
}

/** The user's activity, with everything that its page shows. */
export interface InviteTold {
  activity: InviteActivity;
  /** The id of the user's participation; 0 until they have claimed the first reward. */
  activity_log_id: number;
  first_rewards: InviteReward;
  /** The rewards by the number of friends that they need, in ascending order. */
  rewards: InviteReward[];
  child_user?: Friend[];
  /** The user whose link has led here. */
  invite_user?: Pick<Friend, 'nickname' | 'avatar'>;
  /** The reason why no rewards can be claimed any more. */
  msg: string;
}

/**
 * Ids of 0 stand for the running activity, and for no inviting user. With `is_open` the user claims the first reward.
 */
export const inviteActivity = mall<
  { activity_id: number | string; invite_user_id: number | string; is_open?: 1 },
  InviteTold
>('fission.activity', { worded: 'msg' });

/** Goods that are a reward. */
export interface GoodsWon {
  id: number;
  attr: GoodsAttr['attr_list'];
  attr_id: number;
}

/** A reward that the user has just claimed. */
export interface RewardClaimed {
  /** The id of the reward in the user's log. */
  id: number;
  reward: InviteReward & { goods?: GoodsWon };
}
/** Claims a reward; the answer tells how it can be used. Some servers leave out fields that the app has already. */
export const claimReward = mall<
  { activity_log_id: number; reward_id: number },
  { id: number; reward: Partial<RewardClaimed['reward']> }
>('fission.unite', { once: true });

/** An entry in the user's log of rewards. */
export interface RewardLog extends Gift, Partial<GoodsWon> {
  activity_name: string;
  /** The state of the reward. 0: still to be claimed, 1: received, 2: expired. */
  type: 0 | 1 | 2;
  time: string;
  end_at: string;
  /** "online": the user orders it, "offline": the customer service hands it over. */
  exchange_type: 'online' | 'offline';
  reward_log_id: number;
  cover_pic: string;
}

/** A contact of the customer service. */
export interface ServiceContact {
  name: string;
  qrcode: string;
}

/** The user's rewards in pages of twenty, newest first. */
export const rewardLog = mall<{ page: number }, MallPage<RewardLog> & { contact: ServiceContact }>(
  'fission.log',
  {
    method: 'GET',
  },
);

/** What the checkout page needs to order goods that are a reward. */
export const orderOfWon = ({ id, attr, attr_id }: GoodsWon, reward_log_id: number): SubmitMchEntry[] => [
  {
    mch_id: 0,
    goods_list: [{ id, attrs: attr, num: 1, cat_id: 0, goods_attr_id: attr_id }],
    reward_log_id,
  },
];

/** The corner radius of the tiles in each `style` of the settings, in layout units. */
export const tileRadii: Record<string, number | undefined> = { 1: 22, 2: 16, 3: 20, 4: 28 };

/** The operator's design of the activity's page. */
export interface InviteSetting {
  /** The design of the tiles, "1" to "4": see `tileRadii`. */
  style: string;
  contact_list: ServiceContact[];
  /** "gradient", or any other for a single colour. Empty colours stand for the mall's. */
  activity_bg_style: string;
  activity_bg_color: string;
  activity_bg_gradient_color: string;
}
export const inviteSetting = mall<void, InviteSetting>('fission.setting', { method: 'GET' });

/** Reports that the user is about to contact the customer service to get a reward. */
export const contactReport = mall('fission.wechat', { method: 'GET' });

export const invitePoster = mall<{ activity_id: number }, Poster>('fission.poster', { method: 'GET' });

/** Rewards that neighbours have got recently. */
export const recentRewards = mall<void, RecentPurchase[]>('fission.purchase');

/** How long after the end of an activity its rewards can be claimed. */
export const CLAIM_PERIOD = 60 * DAY;
