import { mall } from '../../base/call';
import { centsOf } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import { price } from '../orders/pricing';
import type { CommunityActivity, Middleman } from './activity';

/** Whose group somebody looks at. Without a captain it is the one whom they have chosen, or else the nearest. */
export interface Whose {
  middleman_id?: number | string;
  /** Whom a visitor has chosen on this phone. */
  bind?: number | string;
  longitude?: number | string;
  latitude?: number | string;
}

/** What every page of a group tells beside its own. */
export interface GroupTold {
  /** Missing, or without an `id`, where there is none. */
  middleman: Middleman;
  setting: {
    /** What the mall calls a captain: "团长" */
    middleman: string;
  };
  /** The caller is a captain. */
  is_middleman: boolean;
}

export interface ListedActivity extends CommunityActivity {
  communityGoods_4: Pick<MallGoods, 'cover_pic'>[];
  goods_count?: number;
}

/** The activities that run or begin soon, as they stand in one captain's group. */
export const activityList = mall<
  Whose & { page: number; size?: number },
  MallPage<ListedActivity> & GroupTold
>('community.list', { method: 'GET' });

export interface ActivityPage extends GroupTold {
  activity: CommunityActivity;
  /** What stands together in it: "水果" */
  nav_list: { id: number; name: string }[];
  /** Who has joined last, the newest first. */
  user_list: { avatar: string }[];
  /** When the newest one did: "3分钟前" */
  end_time: string;
  /** Once it is over: what can be bought in others. */
  recommend?: { count: number; goods_list: Pick<MallGoods, 'cover_pic'>[] };
}
export const activityPage = mall<Whose & { id: number | string }, ActivityPage>('community.activity', {
  gone: '所选活动不存在',
  method: 'GET',
});

/** Some goods as an activity lists them. */
export interface ActivityGoods extends Pick<MallGoods, 'id' | 'name' | 'cover_pic' | 'buy_goods_auth'> {
  /** What the group has bought of them: "已售42箱" */
  sales: string;
  /** What is left for all groups. */
  goods_stock: number;
  goodsWarehouse: { unit: string };
  min_price: string;
}
export const activityGoods = mall<
  { activity_id: number; middleman_id: number; cat_id: number; page: number; size?: number },
  MallPage<ActivityGoods>
>('community.goods', { method: 'GET' });

export interface ActivityGoodsPage extends Pick<GroupTold, 'middleman'> {
  setting?: GroupTold['setting'];
  goods: GoodsDetail;
  activity: CommunityActivity;
}

/** Refusals after which the page of some goods has nothing left to show. */
export const NO_ACTIVITY = '所选活动不存在';
export const ACTIVITY_DOWN = '所选活动已下架';
export const NOT_IN_ACTIVITY = '所选商品不在活动中';

/** Some goods at the price of an activity; without one it is that which runs. */
export const activityGoodsDetail = mall<
  Whose & { goods_id: number | string; activity_id?: number | string },
  ActivityGoodsPage
>('community.goods_detail', { gone: '商品不存在', method: 'GET' });

/** The most pieces of one kind in the cart of an activity. */
export const MOST_PIECES = 99;

/** Some pieces of one kind that somebody means to buy in an activity. */
export interface ActivityCartLine extends Pick<GoodsAttr, 'attr_list'> {
  /** The `cart_id` of an order. */
  id: number;
  goods_id: number;
  goods_attr_id: number;
  name: string;
  pic_url: string;
  unit: string;
  num: number;
  /** Of one piece. */
  price: string;
  /** As many as this person can have. */
  stock?: number;
  /** 0: it can't be bought any more. */
  is_exist: 0 | 1;
}

/** As many as a line can have. */
export const mostOf = ({ stock = MOST_PIECES }: Pick<ActivityCartLine, 'stock'>) => stock;

/** What somebody has put into the cart of an activity; `minus` has come off the `total`. */
export const activityCart = mall<
  { activity_id: number; middleman_id?: number },
  { list: ActivityCartLine[]; total: string; minus: string }
>('community.cart', { method: 'GET' });

export const addToActivityCart = mall<
  { activity_id: number; goods_id: number; goods_attr_id: number; num: number },
  { queue_id: number; token: string }
>('community.cart_add', { once: true, about: ({ goods_attr_id }) => goods_attr_id });

/** What has come of that; with `retry` 1 its turn hasn't come. */
export const addedToActivityCart = mall<{ queue_id: number; token: string }, { retry?: 1 }>(
  'community.cart_result',
);

/** So many pieces lie on a line from now on; 0 takes it out. */
export const editActivityCart = mall<{ id: number; num: number }>('community.cart_edit');

export const clearActivityCart = mall<{ activity_id: number }>('community.cart_clear');

/** What the lines that can be bought come to, and what comes off for that, in cents. */
export function cartSums(
  lines: Pick<ActivityCartLine, 'price' | 'num' | 'is_exist'>[],
  steps: CommunityActivity['full_price'],
) {
  const { total, reduced } = price({
    costs: lines.filter(({ is_exist }) => is_exist).map((line) => centsOf(line.price) * line.num),
    reduction: {
      steps: steps.map(({ full_price, reduce_price }) => ({
        from: centsOf(full_price),
        cut: centsOf(reduce_price),
      })),
      holds: () => true,
    },
  });
  return { total, minus: reduced };
}

/** What a group still lacks: "还差6人拼团成功"; nothing where it takes nothing. */
export function missingIn({ condition, num, condition_count }: CommunityActivity) {
  const missing = Math.max(0, num - condition_count);
  return condition ? { missing, unit: condition === 1 ? '人' : '件商品' } : undefined;
}
