/**
 * The roles in which a user earns money in the mall, in this order: distributor, captain of a team, agent of a region,
 * shareholder, and captain of the neighbours' group buy.
 */
export type EarningRole = 'share' | 'bonus' | 'region' | 'stock' | 'community';

/** One of these roles, or the owner of a shop: "mch 3" has the shop's id, as each shop has its own earnings. */
export type Earning = EarningRole | `mch ${number}`;

/** The names of the earners and of their earnings, in the order in which the mall's office lists them. */
export const earners = {
  share: ['分销商', '分销佣金'],
  mch: ['入驻商', '店铺收入'],
  bonus: ['队长', '团队分红'],
  stock: ['股东', '股东分红'],
  region: ['代理', '区域分红'],
  community: ['社区团长', '团购利润'],
} satisfies Record<EarningRole | 'mch', [role: string, earnings: string]>;
export type EarnerKind = keyof typeof earners;
