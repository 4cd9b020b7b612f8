import { row } from '../../base/database';
import type { GoodsRow } from '../goods/goods';
import { categoryNamed, inCategoriesSql } from '../goods/shelves';
import { join } from '../plugins';
import { centsText, timeChange } from '@/resources/base/format';
import { REDUCTIONS } from '@/resources/mall/plugins/fullReduce';

/**
 * The mall's promotion (满减): an order costs less if its goods of two categories reach a certain sum. This is the
 * condition in SQL for these goods. Goods without a fixed price (`negotiable`) are left out.
 */
const promotedGoodsSql = () =>
  `type = 'goods' AND negotiable = 0 AND ${inCategoriesSql(categoryNamed('冬日暖物'), categoryNamed('厨房好物'))}`;

const isPromoted = ({ id }: Pick<GoodsRow, 'id'>) =>
  Boolean(row(`SELECT 1 FROM mall_goods WHERE id = ? AND ${promotedGoodsSql()}`, id));

join({
  reduction: { steps: REDUCTIONS, appliesTo: isPromoted },
  list: { name: 'full_reduce', where: promotedGoodsSql },
  goodsPage(goods) {
    if (!isPromoted(goods)) return {};
    const now = new Date();
    return {
      goods_activity: {
        full_reduce: {
          name: '满额立减',
          // From the sum `min_money` on, `cut` is taken off.
          discount_rule: REDUCTIONS.map(({ from, cut }) => ({
            min_money: centsText(from),
            cut: centsText(cut),
          })),
          // The promotion is renewed at the beginning of each month, in China's time: that is the server's time zone.
          end_at: timeChange(new Date(now.getFullYear(), now.getMonth() + 1, 1)),
        },
      },
    };
  },
});
