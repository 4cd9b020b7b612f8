import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { SubmitMchEntry } from '../orders/checkout';
import { kindOf, type GoodsAttr, type GoodsDetail, type MallGoods, type MallPage } from '../goods/goods';
import type { ServiceContact } from './fission';

declare module '../pages/config' {
  interface SaleSettings {
    /** The box that holds a lucky code, and what shines behind it. */
    lottery?: { app_image: { lottery_box: string; lottery_boxbg: string } };
  }
}

/** Somebody who takes part, as others see them. */
export interface Participant {
  nickname: string;
  userInfo: { avatar: string };
}

export interface DrawSetting {
  title: string;
  /** 1: the customer service shows, by a picture that leads to it. */
  cs_status: 0 | 1;
  cs_prompt_pic: string;
  contact?: ServiceContact;
  /** Rich text. */
  rule?: string;
}
export const drawSetting = mall<void, { setting: DrawSetting }>('lottery.setting', { method: 'GET' });

/** The lists of draws. */
export const drawTabs = [
  { id: 1, name: '进行中' },
  { id: 2, name: '即将开始' },
  { id: 3, name: '已结束' },
];

/** A draw in a list; the same goods can be drawn again. */
export interface DrawListed {
  id: number;
  goods: MallGoods;
  /** How many take part. */
  num: number;
  begin_at: string;
  end_at: string;
}
export const drawIndex = mall<{ type: number; page: number; size?: number }, MallPage<DrawListed>>(
  'lottery.index',
  { method: 'GET' },
);

/** 0 and 1 wait for the draw, 2 has lost, 3 has won, 4 has ordered what they have won. */
export type EntryStatus = 0 | 1 | 2 | 3 | 4;
const waiting = (status: EntryStatus) => status <= 1;

/** A draw as its page shows it to the caller. */
export interface DrawTold {
  lottery: {
    id: number;
    /** How many pieces there are to win. */
    stock: number;
    /** 1: the winners are drawn. */
    type: 0 | 1;
    /** 0: it was closed. */
    status: 0 | 1;
    /** The mall's points that it costs to enter. */
    deplete_integral_num: number;
  };
  /** 2: it hasn't begun. */
  new_status: 1 | 2;
  /** The seconds until it begins, or ends; some servers don't say. */
  surplus_date_time?: number;
  user_log: { id: number; status: EntryStatus } | null;
  goods: GoodsDetail & { num: number; attr_list: GoodsAttr['attr_list'] };
  setting: DrawSetting;
  rule_list: { key: string; value: string }[];
  /** Who takes part, with how many codes. */
  lucky_list: { user: Participant; lucky_num: number }[];
}
export const drawOfGoods = mall<{ lottery_id: number | string }, DrawTold>('lottery.goods', {
  gone: '抽奖活动不存在',
  method: 'GET',
});

/** What the second button of a draw's page is for; what does nothing says why. */
export type DrawStep = 'enter' | 'invite' | 'result';

export function drawStep({ new_status, lottery, user_log }: DrawTold): [text: string, step?: DrawStep] {
  if (new_status === 2) return ['尚未开始'];
  if (lottery.type === 1) return ['已开奖', 'result'];
  if (lottery.status === 0) return ['已关闭'];
  if (!user_log) return ['立即抽奖', 'enter'];
  return waiting(user_log.status) ? ['邀请好友提高中奖率', 'invite'] : ['已结束'];
}

/** "1天0小时", and in the last hour "9分5秒". */
export function drawTime(milliseconds: number) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  const [day, hour] = [Math.floor(seconds / 86_400), Math.floor(seconds / 3600) % 24];
  return day || hour ? `${day}天${hour}小时` : `${Math.floor(seconds / 60) % 60}分${seconds % 60}秒`;
}

/** Takes part, and answers the lucky code; whoever does already is told the one that they have. */
export const joinDraw = mall<{ lottery_id: number }, { code: string }>('lottery.join');

/** What somebody has to do with a draw. */
export interface DrawEntry {
  id: number;
  lottery_id: number;
  /** Where a server doesn't say it, only the mall knows what can be claimed. */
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
  /** The seconds until then, while it runs. */
  surplus_date_time?: number;
  /** The draw was closed: the points that it has cost are back. */
  is_closed?: 0 | 1;
  deplete_integral_num?: number;
  /** The one that has won. */
  lucky_code?: string;
  /** What the prize was ordered with; 0 without one. */
  order_id?: number;
}

/** What is drawn, as a line shows it. */
export const lineOf = ({ goods, attr }: DrawEntry) => ({
  name: goods.name || goods.app_share_title,
  picture: goods.cover_pic || goods.app_share_pic,
  options: kindOf(attr),
  price: '免费',
  pieces: '×1',
});

type Standing = [text: string, tone: Tone];
const states: Record<EntryStatus, Standing> = {
  0: ['待开奖', 'waiting'],
  1: ['待开奖', 'waiting'],
  2: ['未中奖', 'ended'],
  3: ['已中奖', 'moving'],
  4: ['已领取', 'done'],
};
/** How an entry stands. */
export function entryState({ status, is_closed }: Pick<DrawEntry, 'status' | 'is_closed'>): Standing {
  if (is_closed) return ['已关闭', 'ended'];
  return status === undefined ? ['', 'waiting'] : states[status];
}
export const waits = ({ status }: Pick<DrawEntry, 'status'>) => status !== undefined && waiting(status);
export const canClaim = ({ status = 3 }: Pick<DrawEntry, 'status'>) => status === 3;

/** Who takes part: six a page, or `size`. Some servers tell them inside of a `user`, as with lucky codes. */
interface Participants {
  user_list: (Participant & { user?: Participant })[];
  pagination?: { page_count: number };
}

/** The caller's own, by its number or by that of the draw, with how many take part. */
export const drawEntry = mall<
  { id: number | string; lottery_id: number | string; page?: number; size?: number },
  Participants & { list: DrawEntry; num: number }
>('lottery.detail', { gone: { list: '您没有参与该抽奖' } });
export const participants = mall<{ lottery_id: number; page: number }, Participants>('lottery.detail', {
  method: 'GET',
});

export interface LuckyCode {
  id: number;
  code?: string;
  user: Participant;
}

/** Those that have won, the caller's own, and those that friends have brought them: `num` in all, page by page. */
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

/** The lists of one's own entries. */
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

/** What the checkout page is told of a prize. */
export const orderOfPrize = ({ id, goods, attr }: DrawEntry): SubmitMchEntry[] => [
  {
    mch_id: 0,
    lottery_log_id: id,
    goods_list: [{ id: goods.id, attrs: attr.attr_list, num: 1, cat_id: 0, goods_attr_id: goods.attr_id }],
  },
];
