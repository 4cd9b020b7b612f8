import { mall } from '../base/call';

/** The mall's record of the person. */
export interface MallUser {
  platform: string;
  /** How the mall numbers them. */
  options: { user_id: number };
  cart_nums: number;
  nickname: string;
  avatar: string;
  integral: number | string;
  balance: string;
  coupon: number;
  card: number;
  /** 1: holds the paid member card. */
  is_vip_card_user: 0 | 1;
  identity: { is_admin: number; member_level: unknown };
  register?: { coupon_list?: unknown[] };
}

export const mallUser = mall<void, MallUser>('user.user_info');
