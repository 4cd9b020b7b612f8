import { cardsHeld } from '../people/card';
import { piecesOf } from '../orders/cart';
import { countUnusedCoupons } from '../people/coupon';
import { countFavourites } from '../people/favourite';
import { countFootprints } from '../people/foot';
import { identityOf, isAdmin } from '../member';
import { referrerOf } from '../people/referral';
import { userInfoFromPlugins } from '../plugins';
import { outsideAccountOf } from '../../account/outsideLogin';
import { answer } from '../../base/answer';
import { hasPayPassword, mallMoney, mallPoints } from '../../base/payments';
import { mallUser } from '@/resources/account/mallUser';
import { centsText } from '@/resources/base/format';

/** The mall's record of the user: the profile, and numbers for the user center. */
answer(mallUser, ({ user }) => ({
  platform: outsideAccountOf(user)?.provider ?? '',
  options: { user_id: user.id },
  cart_nums: piecesOf(user.id),
  nickname: user.name,
  avatar: user.headerimg ?? '',
  created_at: user.registered,
  mobile: user.phone ?? '',
  integral: mallPoints.balance(user.id),
  balance: centsText(mallMoney.balance(user.id)),
  coupon: countUnusedCoupons(user.id),
  card: cardsHeld(user.id),
  favorite: countFavourites(user.id),
  footprint: countFootprints(user.id),
  // The plugin of the paid member card overwrites this for holders of the card.
  is_vip_card_user: 0 as const,
  is_pay_password: hasPayPassword(user.id),
  identity: {
    is_admin: Number(isAdmin(user)),
    ...identityOf(user),
    parent_name: referrerOf(user.id)?.name ?? '',
  },
  ...userInfoFromPlugins(user),
}));
