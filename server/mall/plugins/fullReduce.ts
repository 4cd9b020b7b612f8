import { row, rows } from '../../base/database';
import { categoriesBelow, type GoodsRow } from '../goods/goods';
import { join } from '../plugins';
import { centsText, timeChange } from '@/resources/base/format';

/** Holds for what is sent home of some categories, month by month. */
function where() {
  const found = rows<{ id: number }>(`SELECT id FROM mall_categories WHERE name IN ('冬日暖物', '厨房好物')`);
  const categories = found.flatMap(({ id }) => categoriesBelow(id));
  return `type = 'goods' AND negotiable = 0 AND category IN (${categories.join()})`;
}

const steps = [
  { from: 199_00, cut: 30_00 },
  { from: 299_00, cut: 60_00 },
];
const holds = ({ id }: Pick<GoodsRow, 'id'>) =>
  Boolean(row(`SELECT 1 FROM mall_goods WHERE id = ? AND ${where()}`, id));

join({
  reduction: { steps, holds },
  list: { name: 'full_reduce', where },
  goodsPage(goods) {
    if (!holds(goods)) return {};
    const now = new Date();
    return {
      goods_activity: {
        full_reduce: {
          name: '满额立减',
          discount_rule: steps.map(({ from, cut }) => ({ min_money: centsText(from), cut: centsText(cut) })),
          end_at: timeChange(new Date(now.getFullYear(), now.getMonth() + 1, 1)),
        },
      },
    };
  },
});
