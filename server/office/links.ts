import { dealEntries } from '../mall/plugins';
import { templates } from '../mall/seeds/mallPages';
import { rows } from '../base/database';
import type { LinkOption, LinkOptions } from '@/resources/office/category';

/** A page that an advert can lead to; `value` is its path, and `params` what the address needs. */
const page = (name: string, value: string, params?: LinkOption['params']): LinkOption => ({
  name,
  value,
  open_type: 'navigate',
  ...(params && { params }),
});

export const GOODS_PAGE = '/pages/goods/goods';

/**
 * A page whose address needs an id, as the parameter `key`. Without `id` the office has to type one: `question` asks
 * for it.
 */
const pageWithId = (name: string, path: string, key: string, question: string, id: number | '' = '') =>
  page(name, path, [{ key, desc: question, is_required: true, value: String(id) }]);

/** All pages that an advert of the mall can lead to, in the groups in which the office chooses from them. */
export const linksNow = (): LinkOptions => ({
  base: [
    page('商城首页', '/pages/mall-index/mall-index'),
    page('商品分类', '/pages/cats/cats'),
    page('全部商品', '/pages/goods/list'),
    pageWithId('商品详情', GOODS_PAGE, 'id', '请输入商品编号'),
    page('购物车', '/pages/cart/cart'),
    page('用户中心', '/pages/user-center/user-center'),
  ],
  order: [page('我的订单', '/pages/order/index/index'), page('售后', '/pages/order/refund/index')],
  marketing: [
    page('优惠券', '/pages/coupon/index/index'),
    page('满减', '/pages/full_reduce/index/index'),
    page('充值', '/pages/balance/recharge'),
    page('专题', '/pages/topic/list'),
    ...rows<{ id: number; title: string }>('SELECT id, title FROM mall_topics ORDER BY id').map(
      ({ id, title }) => pageWithId(title, '/pages/topic/topic', 'id', '请输入专题编号', id),
    ),
  ],
  plugin: dealEntries().map(({ name, link_url }) => page(name, link_url)),
  // Pages that the mall has configured; their ids are their indexes. Only the titles are needed here, so the theme and
  // the categories don't matter. The first page is the mall's home, which `base` has already.
  diy: templates({ theme: '', category: () => 0 })
    .map(({ title }, id) =>
      pageWithId(title, '/pages/mall-index/mall-index', 'page_id', '请输入微页面编号', id),
    )
    .slice(1),
});
