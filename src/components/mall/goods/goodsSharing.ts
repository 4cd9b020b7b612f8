import { mallAddress } from '@/core/mallAddress';
import type { Page } from '@/core/ownPage';
import { parseRoute, toAddress } from '@/core/routes';
import { idFrom } from '@/resources/base/id';
import { picturesOf, type GoodsDetail, type MallGoods } from '@/resources/mall/goods/goods';
import { priceContent } from '@/resources/mall/goods/price';
import { postersIn } from '@/resources/mall/posters/poster';
import { isUsual, saleEntry, saleOfPage } from '@/resources/mall/sale';

type Told = Partial<
  Pick<
    GoodsDetail,
    'pic_url' | 'subtitle' | 'app_share_title' | 'app_share_pic' | 'extra_quick_share' | 'is_video_number'
  >
>;

type Goods = Pick<MallGoods, 'id' | 'mch_id' | 'name' | 'cover_pic' | 'sign' | 'price' | 'is_negotiable'> & {
  page_url: string;
} & Told;

/** The same of the goods that a page shows. In a sale that page is shared, also where their record names the ordinary one. */
export function sharingOn({ route, query }: Pick<Page, 'route' | 'query'>, goods: Goods) {
  const sign = saleOfPage(route);
  if (!sign || parseRoute(goods.page_url).route === route) return sharingOf(goods);
  const { user_id: _, ...own } = query;
  const id = idFrom(own.goods_id ?? own.id) || goods.id;
  return sharingOf({ ...goods, id, sign, page_url: toAddress(route, own).slice(1) });
}

/** What the share sheet has to know of some goods. */
export function sharingOf(goods: Goods) {
  const { route, query } = parseRoute(goods.page_url);
  const mch_id = idFrom(goods.mch_id);
  // What else says where they stand; some pages call the goods just `id`.
  const { id: _goods, ...more } = query;
  const sale = isUsual(goods.sign) ? '' : goods.sign;
  const asked = { ...more, goods_id: goods.id, ...(mch_id && { mch_id }), ...(sale && { sign: sale }) };
  const { usual, config, designed } = postersIn(
    saleEntry(sale)?.postersAsUsual ? '' : sale || (mch_id ? 'mch' : ''),
  );
  return {
    url: mallAddress(usual, asked),
    shared: {
      title: goods.app_share_title || goods.name,
      imageUrl: goods.app_share_pic || goods.cover_pic,
      desc: goods.subtitle,
      path: `/${route}`,
      params: query,
    },
    posterConfig: mallAddress(config, asked),
    posterGenerate: mallAddress(designed, asked),
    goods: {
      pics: picturesOf(goods).slice(0, 5),
      price: priceContent(goods),
    },
    material: goods.extra_quick_share?.url,
    videoOf: goods.is_video_number ? goods.id : undefined,
  };
}
