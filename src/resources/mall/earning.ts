/** As what somebody earns money in the mall: as distributor, captain of a team, agent of a region or shareholder. */
export type EarnedAs = 'share' | 'bonus' | 'region' | 'stock';
