import { mall } from '../../base/call';
import { timeOf } from '../../base/format';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { Way } from '../orders/order';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** How many make a group. */
    people_num: number;
  }
}
declare module '../orders/order' {
  interface SaleOfOrder {
    /** The group that it is in, or wants to join; 0 as long as there is none. */
    pintuan_group_id?: number;
  }
}

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** The page of a group, which its people share. */
export const groupPage = (id: number): Way => ['plugins/pt/detail/detail', { id }];

/** Cheaper for a group of buyers. Its calls and pages have a name of their own. */
export const pintuan: SaleEntry = {
  tag: '拼团',
  says: ({ people_num }) => (people_num ? `${people_num}人团` : ''),
  calls: {
    preview: 'pt.order_preview',
    submit: 'pt.order_submit',
    poster: 'pt.order_poster',
    poster_config: 'pt.poster_config',
    poster_generate: 'pt.poster_generate',
  },
  // Those are for groups.
  postersAsUsual: true,
  orders: {
    // A paid order waits for its group.
    waits: ({ is_pay }) => (is_pay ? '拼团中' : '待付款'),
    // Its group is where others are invited.
    ways: ({ plugin_data: { pintuan_group_id: id } = {} }) => (id ? [['查看拼团', groupPage(id)]] : []),
  },
};

/** The seconds for which something is open; some servers tell when that is over. */
type Surplus = number | string;
export const secondsOf = (surplus: Surplus) =>
  /^\d+-|^\d{9,}$/.test(String(surplus)) ? (timeOf(surplus) - Date.now()) / 1000 : Number(surplus);

/** 1: it lacks people. 2: it is full. Above that its time was over before. */
export type GroupStatus = 1 | 2 | 3 | 4;

/** People who buy the same, as far as the page of those goods names them. */
export interface OpenGroup {
  id: number;
  /** Who has begun it. */
  nickname: string;
  avatar: string;
  surplus_people: number;
  surplus_date_time: Surplus;
  is_join: 0 | 1;
}

/** A group as its page shows it to the caller. */
export interface Group {
  /** What it buys, and by which id that is found for a new one. */
  goods_id: number;
  one_goods_id: number;
  goods_name: string;
  goods_cover_pic: string;
  /** What it is called where it is shared. */
  name: string;
  people_num: number;
  surplus_people: number;
  price: Yuan;
  original_price: Yuan;
  group_economize_price: Yuan;
  status: GroupStatus;
  is_join: 0 | 1;
  surplus_date_time: Surplus;
  /** 1 for who has begun it. */
  group_users: { avatar: string; nickname: string; is_parent: number }[];
  app_share_title: string;
  app_share_pic: string;
}

/** Some goods at the price of a group. */
export interface GroupGoods extends GoodsDetail {
  people_num: number;
  /** Empty until groups can begin. */
  start_time: string;
  /** Empty where that has no end. */
  end_time: string;
  /** Until one or the other. */
  surplus_date_time: Surplus;
  /** Some that lack people. */
  groups: OpenGroup[];
}

interface Banner {
  pic_url: string;
  page_url: string;
  open_type?: string;
  params?: { key: string; value: string }[];
}

/** What the operator has set up for the index of all groups. */
export interface GroupSetting {
  /** 1: the picture ad shows. */
  is_advertisement: 0 | 1;
  /** `style` is how its pictures lie. */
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
/** The most wanted first; without a category those of all. */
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
