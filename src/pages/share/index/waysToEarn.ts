import { isOn } from '@/resources/mall/pages/config';
import type { ShareCenter, ShareTold } from '@/resources/mall/earning/distributor';

/** How distributors can earn besides, where that leads, and what it has brought them in yuan. */
export function waysToEarn({ bonus_setting, stock_setting, region_setting }: ShareCenter, told: ShareTold) {
  const bonus = bonus_setting?.list;
  const query = { name: told.share?.name, mobile: told.share?.mobile };
  return [
    { key: 'bonus', usual: '团队分红', isThere: bonus?.is_bonus, of: bonus, query: {} },
    { key: 'stock', usual: '股东分红', isThere: stock_setting?.is_stock, of: stock_setting, query },
    { key: 'region', usual: '区域代理', isThere: region_setting?.is_region, of: region_setting, query },
  ]
    .filter(({ isThere }) => isOn(isThere))
    .map(({ key, usual, of, query }) => ({
      name: of?.form?.entry_bonus || usual,
      picture: `/pages/share/image/img-${key}-price.png`,
      all_bonus: of?.all_bonus,
      route: `plugins/${key}/index/index`,
      query,
    }));
}
