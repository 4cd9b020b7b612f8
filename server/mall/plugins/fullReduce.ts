import { row } from '../../base/database';
import type { GoodsRow } from '../goods/goods';
import { categoryNamed, standIn } from '../goods/shelves';
import { join } from '../plugins';
import { centsText, timeChange } from '@/resources/base/format';
import { REDUCTIONS } from '@/resources/mall/plugins/fullReduce';

/**
 * The mall's promotion (满减): orders with enough goods of two categories cost less. This is the condition in SQL for
 * these goods.
 */
const where = () =>
  `type = 'goods' AND negotiable = 0 AND ${standIn(categoryNamed('冬日暖物'), categoryNamed('厨房好物'))}`;

const holds = ({ id }: Pick<GoodsRow, 'id'>) =>
  Boolean(row(`SELECT 1 FROM mall_goods WHERE id = ? AND ${where()}`, id));

join({
  reduction: { steps: REDUCTIONS, holds },
  list: { name: 'full_reduce', where },
  goodsPage(goods) {
    if (!holds(goods)) return {};
    const now = new Date();
    return {
      goods_activity: {
        full_reduce: {
          name: '满额立减',
          discount_rule: REDUCTIONS.map(({ from, cut }) => ({
            min_money: centsText(from),
            cut: centsText(cut),
          })),
          // It is renewed every month.
          end_at: timeChange(new Date(now.getFullYear(), now.getMonth() + 1, 1)),
        },
      },
    };
  },
});
