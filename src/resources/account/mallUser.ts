import { mall } from '../base/call';

/** The mall's record of the person. */
export interface MallUser {
  /** Where they have an account that they log in with; some malls write other things for those who have none. */
  platform: string;
  /** How the mall numbers them, where it tells that. */
  options?: { user_id: number };
  cart_nums: number;
  nickname: string;
  /** Empty for those without a number. */
  mobile: string;
  avatar: string;
  /** Since when they are with the mall: "2026-03-16 08:20:00" */
  created_at: string;
  integral: number | string;
  balance: string;
  /** How many coupons and cards they can use, and how much they like and have looked at. */
  coupon: number;
  card: number;
  favorite: number;
  footprint: number;
  /** 1: holds the paid member card. */
  is_vip_card_user: 0 | 1;
  /** They have set a pay password. */
  is_pay_password: boolean;
  identity: {
    is_admin: number;
    /** 0 for those without a level. */
    member_level: number;
    level_name: string;
    /** The level's badge. */
    member_pic_url: string;
    /** Who has brought them to the mall; empty for those who came by themselves. */
    parent_name: string;
  };
  register?: { coupon_list?: unknown[] };
}

export const mallUser = mall<void, MallUser>('user.user_info', { changes: false });

/**
 * Takes name and picture from the outside account that `code` stands for; `rawData` is its profile as JSON text. Only mini
 * programs know the three others.
 */
export const takeProfile = mall<
  { code: string; rawData: string; encryptedData: ''; iv: ''; signature: '' },
  { access_token: string }
>('passport.login');
