import { endText, type CommunityActivity } from './activity';
import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { MallPage } from '../goods/goods';
import { moneyText } from '../../base/format';

/** The states of a captain's group buy, and their colours. */
export const activityStates = {
  未开始: 'waiting',
  进行中: 'moving',
  已成团: 'done',
  活动失败: 'ended',
  已下架: 'ended',
} satisfies Record<string, Tone>;

/** A group buy as its captain sees it. */
export interface CaptainActivity extends CommunityActivity {
  /** Whether the group buy hasn't started, is running, or is over. */
  status_name: '未开始' | '进行中' | '已结束';
  /** Like `status_name`, but for a group buy that is over it tells the result. */
  statusText: keyof typeof activityStates;
  /** 1: the neighbours have been told that their goods can be picked up. */
  is_remind: 0 | 1;
  goods_count: number;
  /** The first four goods. */
  communityGoods_4: { cover_pic: string }[];
}

/** The minimum for a group buy: "满5人成团". `condition` 0: there is none, 1: `num` buyers, 2: `num` pieces. */
export const thresholdOf = ({ condition, num }: Pick<CommunityActivity, 'condition' | 'num'>) =>
  condition ? `满${num}${condition === 1 ? '人' : '件'}成团` : '';

/** Goods in a captain's group buy. */
export interface CaptainGoods {
  id: number;
  name: string;
  cover_pic: string;
  goods_stock: number;
  goodsWarehouse: { unit: string };
  /** "已售3箱" */
  sales: string;
  min_price: string;
  /** 1: `profit_price` is a range, as the profit differs between the variants. */
  use_attr: 0 | 1;
  /** The captain's profit on a piece, in yuan. */
  profit_price: number | string | { min_price: string; max_price: string };
  /** 1: the goods are on sale in this group. */
  switch: 0 | 1;
}

/** The captain's profit on a piece: "¥2.10", or "¥2.10-3.50" if it differs between variants. */
export function profitText({ profit_price }: Pick<CaptainGoods, 'profit_price'>) {
  if (typeof profit_price !== 'object') return `¥${moneyText(profit_price)}`;
  const { min_price, max_price } = profit_price;
  return `¥${moneyText(min_price)}-${moneyText(max_price)}`;
}

/** The results of a captain's group. */
export interface ActivityLog {
  /** The number of visitors of the group buy's page, each counted once. */
  log_num: string;
  /** The number of buyers. */
  user_num: string;
  /** The price of all orders, in yuan. */
  order_price: string;
  order_num: string;
  /** The goods, by their sales in descending order: `num` pieces were sold for `price`. */
  list: { id: number; name: string; cover_pic: string; num?: number; price?: string }[];
}

/** The percentage of the page's visitors who have bought something. */
export const joinedRate = ({ log_num, user_num }: Pick<ActivityLog, 'log_num' | 'user_num'>) =>
  Number(log_num) > 0 ? Math.round((Number(user_num) / Number(log_num)) * 100) : 0;

/** A buyer in a group and their order, as other neighbours see them: `name` is only the first character. */
export interface ActivityBuyer {
  name: string;
  goods: { name: string; num: number }[];
}

/** A message for the neighbours' chat, which lists the goods and the buyers so far, and invites to join. */
export const chainText = (
  activity: Pick<CommunityActivity, 'title' | 'end_at'>,
  goods: Pick<CaptainGoods, 'name' | 'min_price' | 'switch' | 'goods_stock'>[],
  buyers: ActivityBuyer[],
  link: string,
) =>
  [
    `【${activity.title}】${endText(activity)}`,
    ...goods
      .filter(({ switch: isOnSale, goods_stock }) => isOnSale && goods_stock)
      .map(({ name, min_price }) => `· ${name} ¥${moneyText(min_price)}`),
    ...(buyers.length ? ['', '已参团：'] : []),
    ...buyers.map(
      ({ name, goods }, index) =>
        `${index + 1}. ${name}** ${goods.map(({ name, num }) => `${name}×${num}`).join('、')}`,
    ),
    '',
    `点这里参团：${link}`,
  ].join('\n');

/** The id of the group buy. */
type Id = { id: number | string };

/** The captain's group buys. `status` 0: not started, 1: running, 2: over, 3: all. */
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
/**
 * Puts goods on sale in the captain's group (`switch` 1), or takes them off (0). Existing orders stay valid. Without
 * `switch` the state is toggled.
 */
export const switchGoods = mall<Id & { goods_id: number; switch?: 0 | 1 }>('community.switch');
/** Tells the buyers in a group that their goods can be picked up. */
export const remind = mall<Id>('community.remind');
