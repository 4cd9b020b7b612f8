import { mall } from '../base/mall';
import { mallMoney, yuan } from '../base/payments';
import type { MallUser } from '@/session/mallUser';

/** The mall's record of whoever asks. */
mall('user/user_info', ({ me }): MallUser => ({
  platform: 'wxapp',
  cart_nums: 0,
  nickname: me.name,
  avatar: me.headerimg ?? '',
  integral: 0,
  balance: yuan(mallMoney.balance(me.id)),
  coupon: 0,
  card: 0,
  identity: { is_admin: 0, member_level: 0 },
}));
