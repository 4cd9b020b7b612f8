import { mall } from '../base/call';

/** The mall's record of the person. */
export interface MallUser {
  platform: string;
  cart_nums: number;
  nickname: string;
  avatar: string;
  integral: number | string;
  balance: string;
  coupon: number;
  card: number;
  identity: { is_admin: number; member_level: unknown };
  register?: { coupon_list?: unknown[] };
}

export const mallUser = mall<void, MallUser>('user.user_info');
