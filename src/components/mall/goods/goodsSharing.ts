import { mallAddress } from '@/core/mallAddress';
import type { Page } from '@/core/ownPage';
import { parseRoute, toAddress } from '@/core/routes';
import { idFrom } from '@/resources/base/id';
import { picturesOf, type GoodsDetail, type MallGoods } from '@/resources/mall/goods/goods';
import { priceContent } from '@/resources/mall/goods/price';
import { postersIn } from '@/resources/mall/posters/poster';
import { isUsual, saleEntry, saleOfPage } from '@/resources/mall/sale';

type ShareFields = Partial<
  Pick<
    GoodsDetail,
    'pic_url' | 'subtitle' | 'app_share_title' | 'app_share_pic' | 'extra_quick_share' | 'is_video_number'
  >
>;

type Goods = Pick<MallGoods, 'id' | 'mch_id' | 'name' | 'cover_pic' | 'sign' | 'price' | 'is_negotiable'> & {
  page_url: string;
} & ShareFields;

/**
 * The props of the share sheet (see `sharingOf`) for the goods of the page that is open. In a sale that page is shared,
 * even if the goods' record names the ordinary one.
 */
export function sharingOnPage({ route, query }: Pick<Page, 'route' | 'query'>, goods: Goods) {
  const sign = saleOfPage(route);
  if (!sign || parseRoute(goods.page_url).route === route) return sharingOf(goods);
  const { user_id: _, ...params } = query;
  const id = idFrom(params.goods_id ?? params.id) || goods.id;
  return sharingOf({ ...goods, id, sign, page_url: toAddress(route, params).slice(1) });
}

/** The props of the share sheet for goods. */
export function sharingOf(goods: Goods) {
  const { route, query } = parseRoute(goods.page_url);
  const mch_id = idFrom(goods.mch_id);
  // Keep the other parameters of the page. Some pages call the goods just `id`, posters always `goods_id`.
  const { id: _goods, ...otherParams } = query;
  const sale = isUsual(goods.sign) ? '' : goods.sign;
  const posterParams = {
    ...otherParams,
    goods_id: goods.id,
    ...(mch_id && { mch_id }),
    ...(sale && { sign: sale }),
  };
  // The calls for posters: those of the sale, those for goods of merchants, or the usual ones.
  const { usual, config, designed } = postersIn(
    saleEntry(sale)?.postersAsUsual ? '' : sale || (mch_id ? 'mch' : ''),
  );
  return {
    url: mallAddress(usual, posterParams),
    shared: {
      title: goods.app_share_title || goods.name,
      imageUrl: goods.app_share_pic || goods.cover_pic,
      desc: goods.subtitle,
      path: `/${route}`,
      params: query,
    },
    posterConfig: mallAddress(config, posterParams),
    posterGenerate: mallAddress(designed, posterParams),
    goods: {
      pics: picturesOf(goods).slice(0, 5),
      price: priceContent(goods),
    },
    material: goods.extra_quick_share?.url,
    videoOf: goods.is_video_number ? goods.id : undefined,
  };
}
