import type { GoodsRow } from './goods';
import type { GoodsDetail } from '@/resources/mall/goods';

/**
 * What only a sale knows. Each sale is a file in `plugins/`, which answers its own calls, and joins in here with what
 * the rest of the mall asks of all of them.
 */
export interface Plugin {
  /** What the page of some goods says of the sale. */
  goodsPage?(goods: GoodsRow): Partial<Pick<GoodsDetail, 'plugin_extra' | 'goods_activity'>>;
}

const plugins: Plugin[] = [];
export const join = (plugin: Plugin) => void plugins.push(plugin);

/** All that the sales say of some goods. */
export function saidOf(goods: GoodsRow): Pick<GoodsDetail, 'plugin_extra' | 'goods_activity'> {
  const said = plugins.map((plugin) => plugin.goodsPage?.(goods));
  return {
    plugin_extra: Object.assign({}, ...said.map((one) => one?.plugin_extra)),
    goods_activity: Object.assign({}, ...said.map((one) => one?.goods_activity)),
  };
}
