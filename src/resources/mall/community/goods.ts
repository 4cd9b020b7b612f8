import { mall } from '../../base/call';
import { centsOf } from '../../base/format';
import type { GoodsAttr, GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import { calculatePrice } from '../orders/pricing';
import type { CommunityActivity, Middleman } from './activity';

/** Selects the captain whose group is shown. */
export interface CaptainQuery {
  /** The captain's user id. Without it the server selects the captain that the user has chosen, or the nearest one. */
  middleman_id?: number | string;
  /** The captain that a visitor without a login has chosen on this phone. */
  bind?: number | string;
  longitude?: number | string;
  latitude?: number | string;
}

/** The fields about a captain's group that the answers for all its pages have in common. */
export interface GroupTold {
  /** Without an `id` if there is no captain. */
  middleman: Middleman;
  setting: {
    /** The mall's word for a captain: "团长" */
    middleman: string;
  };
  /** Whether the user is a captain. */
  is_middleman: boolean;
}

/** A group buy in the list of all. */
export interface ListedActivity extends CommunityActivity {
  /** The first four goods. */
  communityGoods_4: Pick<MallGoods, 'cover_pic'>[];
  goods_count?: number;
}

/** Running and coming group buys, with the figures of one captain's group. */
export const activityList = mall<
  CaptainQuery & { page: number; size?: number },
  MallPage<ListedActivity> & GroupTold
>('community.list', { method: 'GET' });

/** The page of one group buy, with the figures of one captain's group. */
export interface ActivityPage extends GroupTold {
  activity: CommunityActivity;
  /** The categories of the goods: "水果" */
  nav_list: { id: number; name: string }[];
  /** The latest buyers, newest first. */
  user_list: { avatar: string }[];
  /** The time since the latest purchase: "3分钟前" */
  end_time: string;
  /** The goods in running group buys: their number, and pictures of some. Only sent once this group buy is over. */
  recommend?: { count: number; goods_list: Pick<MallGoods, 'cover_pic'>[] };
}
export const activityPage = mall<CaptainQuery & { id: number | string }, ActivityPage>('community.activity', {
  gone: '所选活动不存在',
  method: 'GET',
});

/** Goods in the list of a group buy. `buy_goods_auth` false: this user isn't allowed to buy them. */
export interface ActivityGoods extends Pick<MallGoods, 'id' | 'name' | 'cover_pic' | 'buy_goods_auth'> {
  /** The number sold in this group: "已售42箱" */
  sales: string;
  /** The stock that all groups share. */
  goods_stock: number;
  goodsWarehouse: { unit: string };
  min_price: string;
}
export const activityGoods = mall<
  { activity_id: number; middleman_id: number; cat_id: number; page: number; size?: number },
  MallPage<ActivityGoods>
>('community.goods', { method: 'GET' });

/** The page of some goods in a group buy. */
export interface ActivityGoodsPage extends Pick<GroupTold, 'middleman'> {
  /** Without it the page calls a captain "团长". */
  setting?: GroupTold['setting'];
  goods: GoodsDetail;
  activity: CommunityActivity;
}

/** Messages of refusals after which the page of goods can't show anything. */
export const NO_ACTIVITY = '所选活动不存在';
export const ACTIVITY_DOWN = '所选活动已下架';
export const NOT_IN_ACTIVITY = '所选商品不在活动中';

/** Goods at their price in the group buy `activity_id`; by default in the running one. */
export const activityGoodsDetail = mall<
  CaptainQuery & { goods_id: number | string; activity_id?: number | string },
  ActivityGoodsPage
>('community.goods_detail', { gone: '商品不存在', method: 'GET' });

/** The maximum number of pieces in a line of a group buy's cart. */
export const MAX_PIECES_PER_LINE = 99;

/** A line in the cart of a group buy: some pieces of one variant. */
export interface ActivityCartLine extends Pick<GoodsAttr, 'attr_list'> {
  /** Sent as `cart_id` in an order. */
  id: number;
  goods_id: number;
  goods_attr_id: number;
  name: string;
  pic_url: string;
  unit: string;
  num: number;
  /** The price of one piece. */
  price: string;
  /** The number of pieces that this user can buy; the server answers at most `MAX_PIECES_PER_LINE`. */
  stock?: number;
  /** 0: the goods aren't available any more. */
  is_exist: 0 | 1;
}

/** The maximum number of pieces that this user can have in a line. */
export const maxPieces = ({ stock = MAX_PIECES_PER_LINE }: Pick<ActivityCartLine, 'stock'>) => stock;

/** The user's cart of a group buy; the discount `minus` is already taken off the `total`. */
export const activityCart = mall<
  { activity_id: number; middleman_id?: number },
  { list: ActivityCartLine[]; total: string; minus: string }
>('community.cart', { method: 'GET' });

/** Adds to the cart. The answer is only a ticket, with which `addedToActivityCart` asks for the result. */
export const addToActivityCart = mall<
  { activity_id: number; goods_id: number; goods_attr_id: number; num: number },
  { queue_id: number; token: string }
>('community.cart_add', { once: true, about: ({ goods_attr_id }) => goods_attr_id });

/** The result of adding to the cart; `retry` 1: it is still being processed. */
export const addedToActivityCart = mall<{ queue_id: number; token: string }, { retry?: 1 }>(
  'community.cart_result',
);

/** Sets the number of pieces of a line; 0 removes it. */
export const editActivityCart = mall<{ id: number; num: number }>('community.cart_edit');

export const clearActivityCart = mall<{ activity_id: number }>('community.cart_clear');

/**
 * The total of the available lines after the discount for large orders, and that discount (`minus`), in cents. Each of
 * the `steps` takes `reduce_price` off totals of at least `full_price`; the largest possible discount applies.
 */
export function cartSums(
  lines: Pick<ActivityCartLine, 'price' | 'num' | 'is_exist'>[],
  steps: CommunityActivity['full_price'],
) {
  const { total, reduced } = calculatePrice({
    costs: lines.filter(({ is_exist }) => is_exist).map((line) => centsOf(line.price) * line.num),
    reduction: {
      steps: steps.map(({ full_price, reduce_price }) => ({
        from: centsOf(full_price),
        cut: centsOf(reduce_price),
      })),
      // The discount applies to all lines.
      appliesTo: () => true,
    },
  });
  return { total, minus: reduced };
}

/**
 * The buyers (`condition` 1) or pieces (2) that a group still needs: "还差6人拼团成功". `num` is the minimum, and
 * `condition_count` what the group has so far. Undefined if the group buy has no minimum.
 */
export function missingForGroup({ condition, num, condition_count }: CommunityActivity) {
  const missing = Math.max(0, num - condition_count);
  return condition ? { missing, unit: condition === 1 ? '人' : '件商品' } : undefined;
}
