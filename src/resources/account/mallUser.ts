import { mall } from '../base/call';

/** The mall's record of the user. */
export interface MallUser {
  /** "weixin" or "alipay" if the user logs in with such an account. For other users each mall sends its own value. */
  platform: string;
  /** Has the user's id in the mall; some malls leave it out. */
  options?: { user_id: number };
  /** The number of goods in the cart. */
  cart_nums: number;
  nickname: string;
  /** The phone number; empty if there is none. */
  mobile: string;
  avatar: string;
  /** The time of registration in the mall: "2026-03-16 08:20:00" */
  created_at: string;
  integral: number | string;
  balance: string;
  /** The numbers of usable coupons and cards, of favourites, and of viewed goods. */
  coupon: number;
  card: number;
  favorite: number;
  footprint: number;
  /** 1: the user holds the paid member card. */
  is_vip_card_user: 0 | 1;
  /** Whether the user has set a pay password. */
  is_pay_password: boolean;
  identity: {
    /** 1: the user may open the mall's office. */
    is_admin: number;
    /** 0 for users without a level. */
    member_level: number;
    level_name: string;
    /** The level's badge. */
    member_pic_url: string;
    /** The name of the user who has referred this one to the mall; empty if none has. */
    parent_name: string;
  };
  /** The coupons that a newly registered user has just received. */
  register?: { coupon_list?: unknown[] };
}

export const mallUser = mall<void, MallUser>('user.user_info', { changes: false });

/**
 * Copies name and picture from the user's WeChat or Alipay account. `code` identifies the account, and `rawData` is the
 * account's profile as JSON text. The other three fields are only filled by mini programs. In spite of its path, the
 * call needs a login, and starts no new one: the app ignores the answered token.
 */
export const takeProfile = mall<
  { code: string; rawData: string; encryptedData: ''; iv: ''; signature: '' },
  { access_token: string }
>('passport.login');
