/*
 * Answers the app's request for the user's mall profile, computing cart, points, balance, coupons
 * and level from the other modules on each request.
 */
import { piecesOf } from './cart';
import { couponsHeld } from './coupon';
import { levelOf } from './member';
import { knownOf } from './plugins';
import { answer } from '../base/answer';
import { mallMoney, mallPoints } from '../base/payments';
import { mallUser } from '@/resources/account/mallUser';
import { centsText } from '@/resources/base/format';

// `knownOf` is spread last, so its fields win over any of the same name above.
answer(mallUser, ({ user }) => ({
  platform: 'wxapp',
  options: { user_id: user.id },
  cart_nums: piecesOf(user.id),
  nickname: user.name,
  avatar: user.headerimg ?? '',
  integral: mallPoints.balance(user.id),
  balance: centsText(mallMoney.balance(user.id)),
  coupon: couponsHeld(user.id),
  card: 0,
  is_vip_card_user: 0 as const,
  identity: { is_admin: 0, member_level: levelOf(user) },
  ...knownOf(user),
}));
