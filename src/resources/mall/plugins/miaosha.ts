import { mall } from '../../base/call';
import { timeOf } from '../../base/format';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';

declare module '../pages/template' {
  interface Modules {
    miaosha: SaleModule;
  }
}

/** In its hour a piece costs seven tenths of the price, rounded down to whole jiao. In cents. */
export const seckillPrice = (cents: number) => Math.floor((cents * 7) / 100) * 10;

/** An hour of the seckill. */
export interface Hour {
  /** From 0 to 23, by which its goods are asked for. */
  open_time: number;
  /** Its end: "2026-12-24 10:00:00" */
  date_time: string;
  /** 1: it runs. Others may come with 2 before they have begun: see `hourState`. */
  status: 0 | 1 | 2;
  /** 1: its goods can be bought. 2: they can only be looked at. */
  type: 1 | 2;
}

export const hours = mall<void, { list: Hour[]; is_estimate: 0 | 1; next_miaosha_date_time: string }>(
  'miaosha.time_list',
  { method: 'GET' },
);

/** How an hour stands: 0 is still to come, 1 runs, 2 is over. */
export const hourState = ({ status, date_time }: Hour) =>
  status === 1 ? 1 : timeOf(date_time) <= Date.now() ? 2 : 0;

/** "09:00" */
export const hourText = ({ open_time }: Pick<Hour, 'open_time'>) =>
  `${String(open_time).padStart(2, '0')}:00`;

/** Some goods as their hour's list has them. */
export interface HourGoods extends Pick<
  MallGoods,
  'is_level' | 'level_price' | 'vip_card_appoint' | 'buy_goods_auth'
> {
  goods_id: number;
  miaosha_num: number;
  goods: Pick<MallGoods, 'name' | 'cover_pic' | 'original_price' | 'unit' | 'video_url'> & {
    min_price: string;
    /** The pieces that are gone, and those that are left. */
    miaosha_count: number;
    miaosha_num: number;
    /** "64%" */
    miaosha_percentage: string;
  };
}

export const hourGoods = mall<
  Pick<Hour, 'open_time' | 'type'> & { page: number; size?: number },
  MallPage<HourGoods>
>('miaosha.goods', { method: 'GET' });

/** Some goods in the hour that runs, or else in their next one. */
export const hourGoodsDetail = mall<
  { id: number | string; is_activity: number | string },
  {
    detail: GoodsDetail;
    /** 0: it is over. 1: it runs. 2: it is still to come. */
    miaosha_status: 0 | 1 | 2;
    /** Seconds until that changes. */
    miaosha_time: number;
  }
>('miaosha.goods_detail', { gone: { detail: '商品不存在' }, method: 'GET' });

/** Puts pieces of a kind into the cart, for as long as their hour lasts. */
export const addToHourCart = mall<{ miaosha_goods_id: number; attr_id: number; num: number }, string>(
  'miaosha.add_cart',
  { worded: true, once: true, about: ({ attr_id }) => attr_id },
);

/** Cheaper for an hour. */
export const miaosha: SaleEntry = {
  tag: '秒杀',
  strip: { title: '秒杀', none: '暂无秒杀活动', more: '/plugins/miaosha/advance/advance' },
};
