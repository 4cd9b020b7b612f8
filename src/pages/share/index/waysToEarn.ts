import { isOn } from '@/resources/mall/pages/config';
import type { ShareCenter, ShareTold } from '@/resources/mall/earning/distributor';

/** Further ways in which distributors can earn: each with its page, and the earnings in yuan. */
export function waysToEarn(
  { bonus_setting, stock_setting, region_setting }: ShareCenter,
  shareInfo: ShareTold,
) {
  const bonus = bonus_setting?.list;
  const query = { name: shareInfo.share?.name, mobile: shareInfo.share?.mobile };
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
