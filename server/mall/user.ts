import { piecesOf } from './cart';
import { levelOf } from './member';
import { answer } from '../base/answer';
import { mallMoney } from '../base/payments';
import { mallUser } from '@/resources/account/mallUser';
import { centsText } from '@/resources/base/format';

answer(mallUser, ({ user }) => ({
  platform: 'wxapp',
  cart_nums: piecesOf(user.id),
  nickname: user.name,
  avatar: user.headerimg ?? '',
  integral: 0,
  balance: centsText(mallMoney.balance(user.id)),
  coupon: 0,
  card: 0,
  identity: { is_admin: 0, member_level: levelOf(user) },
}));
