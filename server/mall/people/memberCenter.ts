import { balanceSetting } from './balance';
import { levelCoupons } from './coupon';
import { findGoods, shownGoods } from '../goods/goods';
import { identityOf, memberLevels } from '../member';
import { listCondition } from '../plugins';
import { spentBy } from '../refundRecords';
import { answer } from '../../base/answer';
import { mallMoney } from '../../base/payments';
import { centsText } from '@/resources/base/format';
import { memberCenter } from '@/resources/mall/people/member';

/** The page about the user's member level: the level, the spending that counts for it, and what members get. */
answer(memberCenter, ({ user }) => {
  const identity = identityOf(user);
  return {
    ...identity,
    consumption_money: centsText(spentBy(user.id)),
    list: memberLevels,
    // 1: the mall has a balance for its users.
    recharge: balanceSetting.status,
    balance: centsText(mallMoney.balance(user.id)),
    coupon: levelCoupons(identity.member_level, user),
    // The best-selling goods that are cheaper for members.
    goods: shownGoods(
      findGoods(`onShelf = 1 AND ${listCondition('member')} ORDER BY sold DESC LIMIT 10`),
      user,
    ),
  };
});
