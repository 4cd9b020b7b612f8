import type { Game } from '@/resources/mall/plugins/prizeGames';

/** A prize of a game; without balance, points, coupon or goods, nothing is won. */
export interface GamePrize {
  name: string;
  /** The number of draws in a thousand that bring it. */
  odds: number;
  /** In yuan. */
  balance?: number;
  integral?: number;
  /** The name of the coupon. */
  coupon?: string;
  /** The beginning of the goods' name. */
  goods?: string;
}

const thanks: Pick<GamePrize, 'name'> = { name: '谢谢参与' };
const coupon = { name: '10元优惠券', coupon: '老邻居感谢券' };

/**
 * The eight prizes of each game: `pond` is a grid around which a light runs, clockwise through the prizes, `scratch` a
 * scratch card.
 */
export const gamePrizes: Record<Game, GamePrize[]> = {
  pond: [
    { name: '彩虹风筝', goods: '彩虹风筝', odds: 5 },
    { name: '10积分', integral: 10, odds: 240 },
    { name: '1元余额', balance: 1, odds: 200 },
    { ...thanks, odds: 130 },
    { name: '迷你仙人掌', goods: '迷你仙人掌', odds: 25 },
    { name: '50积分', integral: 50, odds: 110 },
    { ...coupon, odds: 30 },
    { name: '0.5元余额', balance: 0.5, odds: 260 },
  ],
  scratch: [
    { name: '高粱扫帚', goods: '高粱扫帚', odds: 10 },
    { name: '水果玉米', goods: '水果玉米', odds: 60 },
    { name: '2元余额', balance: 2, odds: 60 },
    { name: '0.5元余额', balance: 0.5, odds: 300 },
    { ...coupon, odds: 20 },
    { name: '100积分', integral: 100, odds: 50 },
    { name: '10积分', integral: 10, odds: 350 },
    { ...thanks, odds: 150 },
  ],
};

/**
 * What the demo resident has won so far, as indexes of the prizes above, the latest first. Of the goods won
 * in each game, the resident has only picked up the earliest.
 */
export const wonBefore: Record<Game, number[]> = {
  pond: [4, 2, 7, 1, 4, 5, 7, 1, 2, 7, 6, 1, 7, 1, 5, 7, 2, 1, 4, 1, 2, 7, 5, 1, 7],
  scratch: [1, 3, 6, 0, 2, 6, 3],
};
