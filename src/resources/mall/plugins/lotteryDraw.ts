import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { SubmitMchEntry } from '../orders/checkout';
import { optionNames, type GoodsAttr, type GoodsDetail, type MallGoods, type MallPage } from '../goods/goods';
import type { ServiceContact } from './fission';

declare module '../pages/config' {
  interface SaleSettings {
    /** The pictures for a lucky code: the box that contains it, and the light behind the box. */
    lottery?: { app_image: { lottery_box: string; lottery_boxbg: string } };
  }
}

// Prize draws ("lottery"): users take part with lucky codes, and get more codes by inviting friends.

/** A participant, as other users see them. */
export interface Participant {
  nickname: string;
  userInfo: { avatar: string };
}

/** The operator's settings for all draws. */
export interface DrawSetting {
  title: string;
  /** 1: the picture `cs_prompt_pic` opens the contact to the customer service. */
  cs_status: 0 | 1;
  cs_prompt_pic: string;
  contact?: ServiceContact;
  /** Rich text. */
  rule?: string;
}
export const drawSetting = mall<void, { setting: DrawSetting }>('lottery.setting', { method: 'GET' });

/** The tabs of the list of draws; the `id` is sent as `type`. */
export const drawTabs = [
  { id: 1, name: '进行中' },
  { id: 2, name: '即将开始' },
  { id: 3, name: '已结束' },
];

/** A draw in a list. The same goods can be in several draws. */
export interface DrawListed {
  id: number;
  goods: MallGoods;
  /** The number of participants. */
  num: number;
  begin_at: string;
  end_at: string;
}
export const drawIndex = mall<{ type: number; page: number; size?: number }, MallPage<DrawListed>>(
  'lottery.index',
  { method: 'GET' },
);

/**
 * The state of a user's entry. 0 and 1: waiting for the draw (the local server only sends 0), 2: lost, 3: won, 4: the
 * prize is ordered.
 */
export type EntryStatus = 0 | 1 | 2 | 3 | 4;
const isUndecided = (status: EntryStatus) => status <= 1;

/** A draw, as its page shows it to the user. */
export interface DrawTold {
  lottery: {
    id: number;
    /** The number of pieces that can be won in this draw. */
    stock: number;
    /** 1: the winners have been drawn. */
    type: 0 | 1;
    /** 0: the draw was cancelled. */
    status: 0 | 1;
    /** The price of taking part, in the mall's points. */
    deplete_integral_num: number;
  };
  /** 1: started, 2: not started. */
  new_status: 1 | 2;
  /** Seconds until the draw starts or ends; some servers leave it out. */
  surplus_date_time?: number;
  /** The user's own entry; null if they don't take part. */
  user_log: { id: number; status: EntryStatus } | null;
  /** The prize; `num` is the number of participants. */
  goods: GoodsDetail & { num: number; attr_list: GoodsAttr['attr_list'] };
  setting: DrawSetting;
  /** The rules, by their headings. */
  rule_list: { key: string; value: string }[];
  /** The participants, and the number of each one's lucky codes. */
  lucky_list: { user: Participant; lucky_num: number }[];
}
export const drawOfGoods = mall<{ lottery_id: number | string }, DrawTold>('lottery.goods', {
  gone: '抽奖活动不存在',
  method: 'GET',
});

/** The action of the main button on a draw's page: take part, invite friends, or open the result. */
export type DrawStep = 'enter' | 'invite' | 'result';

/** The text of that button, and its action. Without an action, the text tells why. */
export function drawStep({ new_status, lottery, user_log }: DrawTold): [text: string, step?: DrawStep] {
  if (new_status === 2) return ['尚未开始'];
  if (lottery.type === 1) return ['已开奖', 'result'];
  if (lottery.status === 0) return ['已关闭'];
  if (!user_log) return ['立即抽奖', 'enter'];
  return isUndecided(user_log.status) ? ['邀请好友提高中奖率', 'invite'] : ['已结束'];
}

/** The remaining time: "1天0小时", or in the last hour "9分5秒". */
export function drawTime(milliseconds: number) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  const [day, hour] = [Math.floor(seconds / 86_400), Math.floor(seconds / 3600) % 24];
  return day || hour ? `${day}天${hour}小时` : `${Math.floor(seconds / 60) % 60}分${seconds % 60}秒`;
}

/** Takes part in a draw, and answers the user's lucky code: the existing one if they take part already. */
export const joinDraw = mall<{ lottery_id: number }, { code: string }>('lottery.join');

/** A user's entry in a draw. */
export interface DrawEntry {
  id: number;
  lottery_id: number;
  /** If it is missing, only the server can tell whether there is a prize to claim. */
  status?: EntryStatus;
  goods: {
    id: number;
    attr_id: number;
    name?: string;
    cover_pic?: string;
    app_share_title: string;
    app_share_pic: string;
  };
  attr: { attr_list: GoodsAttr['attr_list'] };
  end_at?: string;
  /** Seconds until the end, while the draw is running. */
  surplus_date_time?: number;
  /** 1: the draw was cancelled, and the points for it were refunded. */
  is_closed?: 0 | 1;
  deplete_integral_num?: number;
  /** The code that has won. */
  lucky_code?: string;
  /** The id of the order for the prize; 0 if there is none. */
  order_id?: number;
}

/** The prize of a draw, in the format of an order's line. */
export const lineOf = ({ goods, attr }: DrawEntry) => ({
  name: goods.name || goods.app_share_title,
  picture: goods.cover_pic || goods.app_share_pic,
  options: optionNames(attr),
  price: '免费',
  pieces: '×1',
});

type EntryState = [text: string, tone: Tone];
const states: Record<EntryStatus, EntryState> = {
  0: ['待开奖', 'waiting'],
  1: ['待开奖', 'waiting'],
  2: ['未中奖', 'ended'],
  3: ['已中奖', 'moving'],
  4: ['已领取', 'done'],
};
/** The state of an entry as text and colour. */
export function entryState({ status, is_closed }: Pick<DrawEntry, 'status' | 'is_closed'>): EntryState {
  if (is_closed) return ['已关闭', 'ended'];
  return status === undefined ? ['', 'waiting'] : states[status];
}
/** Whether the winners of this entry's draw aren't known yet. */
export const awaitsDraw = ({ status }: Pick<DrawEntry, 'status'>) =>
  status !== undefined && isUndecided(status);
/**
 * Whether there may be a prize to claim (3). If the server doesn't send the status, the answer is yes: the server still
 * refuses the order if there is no prize.
 */
export const canClaim = ({ status = 3 }: Pick<DrawEntry, 'status'>) => status === 3;

/** The participants in pages of six, or of `size`. Some servers send each one in a field `user`. */
interface Participants {
  user_list: (Participant & { user?: Participant })[];
  pagination?: { page_count: number };
}

/** The user's entry by its own `id`, or with `id` 0 by that of the draw. `num` is the number of participants. */
export const drawEntry = mall<
  { id: number | string; lottery_id: number | string; page?: number; size?: number },
  Participants & { list: DrawEntry; num: number }
>('lottery.detail', { gone: { list: '您没有参与该抽奖' } });
/** Further pages of the participants: the address of `drawEntry`, but asked by GET. */
export const participants = mall<{ lottery_id: number; page: number }, Participants>('lottery.detail', {
  method: 'GET',
});

/** A lucky code with a user: the winner for a winning code, else the one whose entry has brought the code. */
export interface LuckyCode {
  id: number;
  code?: string;
  user: Participant;
}

/**
 * The winning codes (`award`), the code that the user got for taking part (`own`), and those for invited friends
 * (`parent`): `num` of them, in pages.
 */
export const luckyCodes = mall<
  { lottery_id: number | string; page?: number; size?: number },
  {
    award: LuckyCode[];
    own: LuckyCode[];
    num: number;
    parent: LuckyCode[];
    pagination?: { page_count: number };
  }
>('lottery.code', { method: 'GET' });

/** The tabs of the user's own entries; the `id` is sent as `type`. */
export const entryTabs = [
  { id: 1, name: '待开奖' },
  { id: 2, name: '已中奖' },
  { id: 3, name: '未中奖' },
];
export const myEntries = mall<{ type: number; page: number; size?: number }, MallPage<DrawEntry>>(
  'lottery.prize',
  {
    method: 'GET',
  },
);

/** What the checkout page needs to order a prize; `lottery_log_id` is the id of the entry, `cat_id` is always 0. */
export const orderOfPrize = ({ id, goods, attr }: DrawEntry): SubmitMchEntry[] => [
  {
    mch_id: 0,
    lottery_log_id: id,
    goods_list: [{ id: goods.id, attrs: attr.attr_list, num: 1, cat_id: 0, goods_attr_id: goods.attr_id }],
  },
];
