import { row } from '../../base/database';
import { findGoods, type GoodsRow } from '../goods/goods';
import { join } from '../plugins';
import { all } from '../sale';
import { timeChange } from '@/resources/base/format';
import { flashPrice } from '@/resources/mall/plugins/flashSale';

/** A midnight, so many days from the last one. */
function midnight(days: number) {
  const day = new Date();
  day.setHours(0, 0, 0, 0);
  day.setDate(day.getDate() + days);
  return day;
}

/** Counts the days, by the calendar of this place. */
function today() {
  const day = midnight(0);
  return Math.floor((day.getTime() - day.getTimezoneOffset() * 60_000) / 86_400_000);
}

/** Each day has a flash sale, from midnight to midnight: a third of what is sent home takes part every other day. */
const TAKES_PART = `id % 3 = 0 AND mch = 0 AND type = 'goods' AND negotiable = 0 AND onShelf = 1 AND sellAt = 0`;
const DAYS_TO_WAIT = '(id / 3 + ?) % 2';

const waitOf = ({ id }: GoodsRow) =>
  row<{ days: 0 | 1 }>(
    `SELECT ${DAYS_TO_WAIT} AS days FROM mall_goods WHERE id = ? AND ${TAKES_PART}`,
    ...[today(), id],
  )?.days;

const discountOf = ({ original }: GoodsRow) =>
  original < 10_000
    ? { discount_type: 1 as const, min_discount: '8' }
    : { discount_type: 2 as const, min_discount: '20.00' };

join({
  goodsPage(goods) {
    const wait = waitOf(goods);
    if (wait === undefined) return {};
    return {
      plugin_extra: {
        flash_sale: {
          time_status: wait ? 1 : 2,
          ...{ start_at: timeChange(midnight(wait)), end_at: timeChange(midnight(wait + 1)) },
          ...discountOf(goods),
          cover: '',
          url: `/plugins/flash_sale/goods/goods?id=${goods.id}`,
        },
      },
    };
  },
  deals: { name: '限时抢购', picture: 'flash-sale', page: '/plugins/flash_sale/index/index', place: 10 },
  sale: {
    sign: 'flash_sale',
    counts: { ...all, card: false },
    offer: (wanted) =>
      wanted.map(({ goods, usual, num }) =>
        waitOf(goods) === 0 ? { cents: flashPrice(discountOf(goods), usual) * num } : undefined,
      ),
  },
  module(most) {
    const end = midnight(1);
    return {
      goods: findGoods(
        `${TAKES_PART} AND ${DAYS_TO_WAIT} = 0 ORDER BY sold DESC, id LIMIT ?`,
        ...[today(), most],
      ),
      end,
      says: discountOf,
      times: { activity: { end_at: timeChange(end) }, next_activity: { start_at: timeChange(end) } },
    };
  },
});
