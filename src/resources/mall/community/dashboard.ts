import { endText, type CommunityActivity } from './activity';
import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { MallPage } from '../goods/goods';
import { moneyText } from '../../base/format';

/** How a captain's group stands, and its colours. */
export const activityStates = {
  未开始: 'waiting',
  进行中: 'moving',
  已成团: 'done',
  活动失败: 'ended',
  已下架: 'ended',
} satisfies Record<string, Tone>;

/** An activity as its captain has it. */
export interface CaptainActivity extends CommunityActivity {
  status_name: '未开始' | '进行中' | '已结束';
  statusText: keyof typeof activityStates;
  /** 1: the neighbours know that their goods are there. */
  is_remind: 0 | 1;
  goods_count: number;
  /** The first of them. */
  communityGoods_4: { cover_pic: string }[];
}

/** What a group needs: "满5人成团" */
export const thresholdOf = ({ condition, num }: Pick<CommunityActivity, 'condition' | 'num'>) =>
  condition ? `满${num}${condition === 1 ? '人' : '件'}成团` : '';

/** Some goods in a captain's group. */
export interface CaptainGoods {
  id: number;
  name: string;
  cover_pic: string;
  goods_stock: number;
  goodsWarehouse: { unit: string };
  /** "已售3箱" */
  sales: string;
  min_price: string;
  /** 1: there are several kinds, and the profit is a range. */
  use_attr: 0 | 1;
  profit_price: number | string | { min_price: string; max_price: string };
  /** 1: the group can buy them. */
  switch: 0 | 1;
}

/** "¥2.10", or "¥2.10-3.50" where kinds cost more or less. */
export function profitText({ profit_price }: Pick<CaptainGoods, 'profit_price'>) {
  if (typeof profit_price !== 'object') return `¥${moneyText(profit_price)}`;
  const { min_price, max_price } = profit_price;
  return `¥${moneyText(min_price)}-${moneyText(max_price)}`;
}

/** What a group has come to. */
export interface ActivityLog {
  /** How many people have opened the activity, each once. */
  log_num: string;
  user_num: string;
  order_price: string;
  order_num: string;
  /** What has brought the most comes first. */
  list: { id: number; name: string; cover_pic: string; num?: number; price?: string }[];
}

/** How many of a hundred people who have opened an activity have joined. */
export const joinedRate = ({ log_num, user_num }: Pick<ActivityLog, 'log_num' | 'user_num'>) =>
  Number(log_num) > 0 ? Math.round((Number(user_num) / Number(log_num)) * 100) : 0;

/** A neighbour in a group, for others to read: by the first letter of the name, with what they have ordered. */
export interface ActivityBuyer {
  name: string;
  goods: { name: string; num: number }[];
}

/** What goes into the neighbours' chat, for the next to join in. */
export const chainText = (
  activity: Pick<CommunityActivity, 'title' | 'end_at'>,
  goods: Pick<CaptainGoods, 'name' | 'min_price' | 'switch' | 'goods_stock'>[],
  buyers: ActivityBuyer[],
  link: string,
) =>
  [
    `【${activity.title}】${endText(activity)}`,
    ...goods
      .filter((one) => one.switch && one.goods_stock)
      .map(({ name, min_price }) => `· ${name} ¥${moneyText(min_price)}`),
    ...(buyers.length ? ['', '已参团：'] : []),
    ...buyers.map(
      ({ name, goods }, at) =>
        `${at + 1}. ${name}** ${goods.map(({ name, num }) => `${name}×${num}`).join('、')}`,
    ),
    '',
    `点这里参团：${link}`,
  ].join('\n');

type Id = { id: number | string };

/** `status` 0 to 2 as `status_name` says, 3 for all of them. */
export const captainActivities = mall<
  { status: number; page: number; size?: number },
  MallPage<CaptainActivity>
>('community.activity_list', { method: 'GET' });
export const captainActivity = mall<Id, { activity: CaptainActivity; list: CaptainGoods[] }>(
  'community.activity_detail',
  { gone: { activity: '所选活动不存在' }, method: 'GET' },
);
export const activityBuyers = mall<Id, { list: ActivityBuyer[] }>('community.activity_buyers', {
  method: 'GET',
});
export const activityLog = mall<Id, ActivityLog>('community.activity_log');
/** Offers some goods to a group, or takes them off; what is ordered stays ordered. */
export const switchGoods = mall<Id & { goods_id: number; switch?: 0 | 1 }>('community.switch');
/** Tells the neighbours in a group that they can pick up. */
export const remind = mall<Id>('community.remind');
