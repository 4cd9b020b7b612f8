import { isOn } from '@/resources/mall/pages/config';
import type { ShareCenter, ShareTold } from '@/resources/mall/earning/distributor';

/**
 * Further roles in which distributors can earn, if the mall has them: captains of a team, shareholders, and agents of a
 * region. Each comes with its page, and with what the user has earned so far (`all_bonus`, in yuan).
 */
export function waysToEarn(
  { bonus_setting, stock_setting, region_setting }: ShareCenter,
  shareInfo: ShareTold,
) {
  // Only the settings for captains are nested in a `list`.
  const bonus = bonus_setting?.list;
  /** Fills in the form of a user who applies as a shareholder or agent. The form for captains starts empty. */
  const query = { name: shareInfo.share?.name, mobile: shareInfo.share?.mobile };
  return [
    { key: 'bonus', defaultName: '团队分红', isOffered: bonus?.is_bonus, entrance: bonus, query: {} },
    {
      key: 'stock',
      defaultName: '股东分红',
      isOffered: stock_setting?.is_stock,
      entrance: stock_setting,
      query,
    },
    {
      key: 'region',
      defaultName: '区域代理',
      isOffered: region_setting?.is_region,
      entrance: region_setting,
      query,
    },
  ]
    .filter(({ isOffered }) => isOn(isOffered))
    .map(({ key, defaultName, entrance, query }) => ({
      // `entry_bonus` is the mall's own name for the role.
      name: entrance?.form?.entry_bonus || defaultName,
      picture: `/pages/share/image/img-${key}-price.png`,
      all_bonus: entrance?.all_bonus,
      route: `plugins/${key}/index/index`,
      query,
    }));
}
