import { mall } from '../../base/call';
import { timeOf } from '../../base/format';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { PageLink } from '../orders/order';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  /** Fields of the sale's goods in lists. */
  interface SaleMarks {
    /** The number of buyers in a group. */
    people_num: number;
  }
}
declare module '../orders/order' {
  /** Fields of the sale's orders. */
  interface SaleOfOrder {
    /** The id of the order's group; 0 until the group is started. */
    pintuan_group_id?: number;
  }
}

/** Amounts in yuan, sent as texts with two decimals. */
type Yuan = string;

/** The page of a group, which its members share to invite others. */
export const groupPage = (id: number): PageLink => ['plugins/pt/detail/detail', { id }];

/** Group purchases: goods are cheaper for a group of buyers. The sale's calls and pages are named "pt". */
export const pintuan: SaleEntry = {
  tag: '拼团',
  listText: ({ people_num }) => (people_num ? `${people_num}人团` : ''),
  calls: {
    preview: 'pt.order_preview',
    submit: 'pt.order_submit',
    poster: 'pt.order_poster',
    poster_config: 'pt.poster_config',
    poster_generate: 'pt.poster_generate',
  },
  // Goods have the mall's usual posters: the sale's own posters invite friends to a group that a user has started.
  postersAsUsual: true,
  orders: {
    // The state of an order that can't be sent yet: once paid, it waits until its group is complete.
    waits: ({ is_pay }) => (is_pay ? '拼团中' : '待付款'),
    // On the group's page the buyer can invite others.
    buttons: ({ plugin_data: { pintuan_group_id: id } = {} }) => (id ? [['查看拼团', groupPage(id)]] : []),
  },
};

/** The remaining time: in seconds, or on some servers the time of the end, as a date or a Unix time. */
type Surplus = number | string;
/** The remaining time in seconds. A date begins with digits and a dash, and a Unix time has 9 digits or more. */
export const secondsLeft = (surplus: Surplus) =>
  /^\d+-|^\d{9,}$/.test(String(surplus)) ? (timeOf(surplus) - Date.now()) / 1000 : Number(surplus);

/** 1: waiting for more members, 2: complete, 3 and 4: both expired before that; the local server only uses 3. */
export type GroupStatus = 1 | 2 | 3 | 4;

/** A group that needs more members, on the page of its goods. */
export interface OpenGroup {
  id: number;
  /** The user who has started it. */
  nickname: string;
  avatar: string;
  /** The number of members that are missing, and the time until the group expires. */
  surplus_people: number;
  surplus_date_time: Surplus;
  /** 1: the user is a member. */
  is_join: 0 | 1;
}

/** A group, as its page shows it to the user. */
export interface Group {
  /** The id of the goods for users who join this group. */
  goods_id: number;
  /** The id of the goods for users who start a new group; it can be the same. */
  one_goods_id: number;
  goods_name: string;
  goods_cover_pic: string;
  /** The title of a shared link to the group, unless there is an `app_share_title`. */
  name: string;
  /** The number of members of a complete group, and the number that is missing. */
  people_num: number;
  surplus_people: number;
  price: Yuan;
  original_price: Yuan;
  /** The discount for members of a group. */
  group_economize_price: Yuan;
  status: GroupStatus;
  /** 1: the user is a member. */
  is_join: 0 | 1;
  surplus_date_time: Surplus;
  /** The members; `is_parent` is 1 for the one who has started the group. */
  group_users: { avatar: string; nickname: string; is_parent: number }[];
  /** The operator's own title and picture for shared links; empty if there are none. */
  app_share_title: string;
  app_share_pic: string;
}

/** Goods at the price for groups. */
export interface GroupGoods extends GoodsDetail {
  /** The number of buyers in a group. */
  people_num: number;
  /** The time at which the sale has started; empty before that. */
  start_time: string;
  /** The end of the sale; empty if there is none. */
  end_time: string;
  /** The time until the sale starts or ends. */
  surplus_date_time: Surplus;
  /** Some groups that need more members. */
  groups: OpenGroup[];
}

interface Banner {
  pic_url: string;
  page_url: string;
  open_type?: string;
  params?: { key: string; value: string }[];
}

/** The operator's settings for the page with all group purchases. */
export interface GroupSetting {
  /** 1: shows the pictures of `advertisement`. */
  is_advertisement: 0 | 1;
  /** `style` is the arrangement of the pictures, as in the module "rubik" of the mall's pages. */
  advertisement: {
    style: number | string;
    list: { pic_url: string; link_url: string; open_type: string }[];
  };
  /** Rich text. */
  new_rules: string;
}
export const groupIndex = mall<void, { banners: Banner[]; setting: GroupSetting }>('pt.index', {
  method: 'GET',
});
export const groupCategories = mall<void, { list: { id: number; name: string }[] }>('pt.cats', {
  method: 'GET',
});
/** Goods for groups, the most popular first, in one category or in all. */
export const groupGoodsList = mall<{ cat_id?: number; page: number; size?: number }, MallPage<MallGoods>>(
  'pt.goods',
  { method: 'GET' },
);
export const groupGoods = mall<{ goods_id: number | string }, { detail: GroupGoods }>('pt.goods_detail', {
  gone: { detail: '商品不存在' },
  method: 'GET',
});
export const groupDetail = mall<{ id: number | string }, { detail: Group }>('pt.pt_detail', {
  gone: { detail: '该团不存在' },
  method: 'GET',
});
