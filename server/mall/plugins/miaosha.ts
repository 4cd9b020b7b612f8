import { row } from '../../base/database';
import { findGoods } from '../goods/goods';
import { join } from '../plugins';
import { all } from '../sale';
import { dateText } from '@/resources/base/format';
import { seckillPrice } from '@/resources/mall/plugins/miaosha';

/** Each hour has a slot. Goods come back every third hour; those of the flash sale are in none. */
const IN_SLOT = `id % 3 = 1 AND (id / 3 + ?) % 3 = 0 AND mch = 0 AND type = 'goods' AND negotiable = 0 AND onShelf = 1 AND sellAt = 0`;
const hour = () => new Date().getHours();

join({
  deals: { name: '整点秒杀', picture: 'seckill', page: '/plugins/miaosha/advance/advance', place: 20 },
  sale: {
    sign: 'miaosha',
    counts: { ...all, card: false },
    offer: (wanted) =>
      wanted.map(({ goods: { id }, usual, num }) =>
        row(`SELECT 1 FROM mall_goods WHERE ${IN_SLOT} AND id = ?`, hour(), id)
          ? { cents: seckillPrice(usual) * num }
          : undefined,
      ),
  },
  module(most) {
    const end = new Date();
    end.setHours(hour() + 1, 0, 0, 0);
    return {
      goods: findGoods(`${IN_SLOT} ORDER BY sold DESC, id LIMIT ?`, hour(), most),
      end,
      times: { open_date: dateText(new Date()), open_time: hour(), date_time: end.getTime() / 1000 },
    };
  },
});
