import { mallAddress } from '@/core/mallAddress';
import type { Page } from '@/core/ownPage';
import { parseRoute, toAddress } from '@/core/routes';
import { idFrom } from '@/resources/base/id';
import { picturesOf, type GoodsDetail, type MallGoods } from '@/resources/mall/goods/goods';
import { priceContent } from '@/resources/mall/goods/price';
import { posterCallsOf } from '@/resources/mall/posters/poster';
import { isUsual, saleEntry, saleOfPage } from '@/resources/mall/sale';

/** Further details for sharing, which goods in lists may lack. */
type SharingDetails = Partial<
  Pick<
    GoodsDetail,
    'pic_url' | 'subtitle' | 'app_share_title' | 'app_share_pic' | 'extra_quick_share' | 'is_video_number'
  >
>;

type SharedGoods = Pick<
  MallGoods,
  'id' | 'mch_id' | 'name' | 'cover_pic' | 'sign' | 'price' | 'is_negotiable'
> & {
  /** The page that the shared link opens. */
  page_url: string;
} & SharingDetails;

/**
 * The props of the share sheet for the goods on the open page. If the open page belongs to a sale, the sheet shares
 * that page, even if `page_url` names the ordinary page of the goods.
 */
export function sharingOnPage({ route, query }: Pick<Page, 'route' | 'query'>, goods: SharedGoods) {
  const sign = saleOfPage(route);
  if (!sign || parseRoute(goods.page_url).route === route) return sharingOf(goods);
  // `user_id` is the friend who has shared the page with this user. The new link gets the user's own id, from
  // `shareAppMessage`.
  const { user_id: _, ...params } = query;
  // Goods can have another id in a sale: `goods` may be the record of the ordinary goods.
  const id = idFrom(params.goods_id ?? params.id) || goods.id;
  // `slice` removes the "#", with which addresses in the browser begin.
  return sharingOf({ ...goods, id, sign, page_url: toAddress(route, params).slice(1) });
}

/** The props of the share sheet (`<app-share-qr-code>`) for goods. */
export function sharingOf(goods: SharedGoods) {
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
  // Each sale has its own calls for posters, and so have merchants' goods ("mch"). All other goods use the mall's
  // ordinary calls (''), and so do sales with `postersAsUsual`.
  const postersOf = saleEntry(sale)?.postersAsUsual ? '' : sale || (mch_id ? 'mch' : '');
  const { usual, config, designed } = posterCallsOf(postersOf);
  return {
    // The call that draws the standard poster.
    url: mallAddress(usual, posterParams),
    // The link that friends receive.
    shared: {
      title: goods.app_share_title || goods.name,
      imageUrl: goods.app_share_pic || goods.cover_pic,
      desc: goods.subtitle,
      path: `/${route}`,
      params: query,
    },
    // The calls for a poster that the user designs: the first answers the options, the second draws the poster.
    posterConfig: mallAddress(config, posterParams),
    posterGenerate: mallAddress(designed, posterParams),
    // Shown on the poster, if the mall's answer lacks them.
    goods: {
      pics: picturesOf(goods).slice(0, 5),
      price: priceContent(goods),
    },
    // The page with ready texts and pictures about the goods.
    material: goods.extra_quick_share?.url,
    // The id of the goods, if their video can be shared.
    videoOf: goods.is_video_number ? goods.id : undefined,
  };
}
