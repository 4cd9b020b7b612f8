import { mall } from '../../base/call';
import { timeOf } from '../../base/format';
import type { GoodsDetail, MallGoods, MallPage } from '../goods/goods';
import type { SaleEntry } from '../sale';

declare module '../pages/template' {
  interface Modules {
    /** The part of the operator's pages that shows the seckill. */
    miaosha: SaleModule;
  }
}

/** The price in the seckill, in cents: 70 percent of the usual one, rounded down to 10 cents. */
export const seckillPrice = (cents: number) => Math.floor((cents * 7) / 100) * 10;

/** An hour of the seckill, with goods of its own. */
export interface Hour {
  /** The time of its start, 0 to 23, which is also sent to load its goods. */
  open_time: number;
  /** The time of its end: "2026-12-24 10:00:00" */
  date_time: string;
  /** 1: running. Use `hourState` to tell 0 (not started) from 2 (over): some servers send 2 before the start, too. */
  status: 0 | 1 | 2;
  /** 1: its goods can be bought, 2: they are only shown. */
  type: 1 | 2;
}

/**
 * The running hour and the coming ones. `next_miaosha_date_time` is the start of the next one. `is_estimate` 1: the
 * server has goods to announce, even if `list` is empty.
 */
export const hours = mall<void, { list: Hour[]; is_estimate: 0 | 1; next_miaosha_date_time: string }>(
  'miaosha.time_list',
  { method: 'GET' },
);

/** The state of an hour: 0 not started, 1 running, 2 over. */
export const hourState = ({ status, date_time }: Hour) =>
  status === 1 ? 1 : timeOf(date_time) <= Date.now() ? 2 : 0;

/** "09:00" */
export const hourText = ({ open_time }: Pick<Hour, 'open_time'>) =>
  `${String(open_time).padStart(2, '0')}:00`;

/** Goods in the list of an hour. */
export interface HourGoods extends Pick<
  MallGoods,
  'is_level' | 'level_price' | 'vip_card_appoint' | 'buy_goods_auth'
> {
  goods_id: number;
  /** The number of pieces left, as in `goods`. */
  miaosha_num: number;
  goods: Pick<MallGoods, 'name' | 'cover_pic' | 'original_price' | 'unit' | 'video_url'> & {
    min_price: string;
    /** The number of pieces sold, and the number left. */
    miaosha_count: number;
    miaosha_num: number;
    /** The part that is sold: "64%" */
    miaosha_percentage: string;
  };
}

export const hourGoods = mall<
  Pick<Hour, 'open_time' | 'type'> & { page: number; size?: number },
  MallPage<HourGoods>
>('miaosha.goods', { method: 'GET' });

/**
 * Loads goods with their price and stock in the running hour, or in the next hour in which they are sold. `is_activity`
 * is passed on from the address of the goods' page, for servers that need it.
 */
export const hourGoodsDetail = mall<
  { id: number | string; is_activity: number | string },
  {
    detail: GoodsDetail;
    /** 0: over, 1: running, 2: not started. In `hourState`, 0 and 2 have each other's meaning. */
    miaosha_status: 0 | 1 | 2;
    /** Seconds until the sale of these goods starts or ends. */
    miaosha_time: number;
  }
>('miaosha.goods_detail', { gone: { detail: '商品不存在' }, method: 'GET' });

/** Puts goods into the cart; they keep their price until the end of the hour. */
export const addToHourCart = mall<{ miaosha_goods_id: number; attr_id: number; num: number }, string>(
  'miaosha.add_cart',
  { worded: true, once: true, about: ({ attr_id }) => attr_id },
);

/** The seckill: goods that are cheaper for an hour. */
export const miaosha: SaleEntry = {
  tag: '秒杀',
  strip: { title: '秒杀', none: '暂无秒杀活动', more: '/plugins/miaosha/advance/advance' },
};
