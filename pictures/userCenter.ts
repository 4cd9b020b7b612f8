/*
 * Gives the icons of a menu their paths, all in one colour and size, and adds one drawn banner for
 * topping up.
 */
import { colours, icon, invitation, type Drawing } from './compose';

/** In ink, so that they suit the blue tab and the mall's own page alike. */
const lines = {
  coupon: 'ticket',
  card: 'gift',
  favourite: 'heart',
  foot: 'footprints',
  address: 'map-pin',
  level: 'crown-simple',
  form: 'clipboard-text',
  advance: 'calendar-check',
  pickups: 'recycle',
  storefront: 'shopping-bag',
  service: 'headset',
  unpaid: 'wallet',
  unsent: 'package',
  sent: 'truck',
  done: 'check-circle',
  refund: 'arrow-u-up-left',
  merchant: 'storefront',
  office: 'briefcase',
};

/**
 * `coupon` becomes `images/mall/menu/coupon` with the icon `ticket`. The banner follows the
 * spread, so a line named `recharge` would be replaced by it.
 */
export const userCenterPictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    Object.entries(lines).map(([name, line]) => [`images/mall/menu/${name}`, icon(line, colours.ink, 52)]),
  ),
  'images/mall/menu/recharge': invitation(
    '充值有礼',
    '充200元，多得4元',
    [
      ['balloon', 420, 92],
      ['wrapped-gift', 512, 106],
      ['birthday-cake', 622, 100],
    ],
    190,
  ),
};
