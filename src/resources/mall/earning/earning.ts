/**
 * As what somebody earns money in the mall: as distributor, captain of a team, agent of a region, shareholder, or as the
 * captain of what a neighbourhood buys together.
 */
export type EarnedAs = 'share' | 'bonus' | 'region' | 'stock' | 'community';

/** The same, or by which shop: whoever owns two has the money of each for itself. */
export type Earning = EarnedAs | `mch ${number}`;

/** Who earns in the mall, and what it is called, in the order in which the mall's office has them. */
export const earners = {
  share: ['分销商', '分销佣金'],
  mch: ['入驻商', '店铺收入'],
  bonus: ['队长', '团队分红'],
  stock: ['股东', '股东分红'],
  region: ['代理', '区域分红'],
  community: ['社区团长', '团购利润'],
} satisfies Record<EarnedAs | 'mch', [name: string, what: string]>;
export type EarnerKind = keyof typeof earners;
