/*
 * Builds the data for sharing some goods: title, picture, description and page come from the goods
 * record, and the three mall addresses carry its id as `goods_id`.
 */
import { mallAddress } from '@/core/mallAddress';
import { parseRoute } from '@/core/pages';
import type { GoodsDetail, MallGoods } from '@/resources/mall/goods';
import { designedPoster, goodsPoster, posterConfig } from '@/resources/mall/poster';

/**
 * All optional, so a record without them will do: an empty or absent title or picture falls back
 * to `name` or `cover_pic`, while `desc` stays undefined.
 */
type Told = Partial<Pick<GoodsDetail, 'subtitle' | 'app_share_title' | 'app_share_pic'>>;

/** What the share sheet has to know of some goods. */
export function sharingOf(goods: Pick<MallGoods, 'id' | 'name' | 'cover_pic' | 'page_url'> & Told) {
  const { route, query } = parseRoute(goods.page_url);
  const asked = { goods_id: goods.id };
  return {
    url: mallAddress(goodsPoster, asked),
    shared: {
      title: goods.app_share_title || goods.name,
      imageUrl: goods.app_share_pic || goods.cover_pic,
      ...{ desc: goods.subtitle, path: `/${route}`, params: query },
    },
    posterConfig: mallAddress(posterConfig, asked),
    posterGenerate: mallAddress(designedPoster, asked),
  };
}
