import * as v from 'valibot';
import { countOrders } from '../orders/order';
import { join, menuFor } from '../plugins';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, local } from '../../base/answer';
import { oneOf } from '../../base/shapes';
import { appName } from '@/resources/base/operator';
import { userCenterConfig, type CenterItem, type FixedCenter } from '@/resources/mall/pages/userCenter';
import { usualCenter, usualEntries } from '@/resources/mall/pages/usualCenter';

// The user center: the page with the user's orders, balance, coupons and so on, and with a menu of further pages.

/** The formats in which the user center is sent: a list of blocks, or the older one, a record with fixed fields. */
const formats = ['list', 'record'] as const;
let format: (typeof formats)[number] = 'list';

/**
 * Switches the user center to its older format, which some operators still use: `curl -d form=record
 * …/local/user-center`
 */
local(
  '/local/user-center',
  v.object({ form: oneOf(formats, `可选的形式：${formats.join('、')}`) }),
  (asked) => (format = asked.form),
  { bare: true },
);

/** An entry that opens a page; `picture` is the name of its icon's file. */
const linkTo = (name: string, picture: string, link_url: string) => ({
  name,
  icon_url: `/images/mall/menu/${picture}.png`,
  link_url,
  open_type: 'navigate',
});

/** The list of the user's orders. Its `status` is the number of a tab: 1 unpaid, 2 to be sent, 3 sent, 4 completed. */
const ORDER_LIST = '/pages/order/index/index';

/** The links to a user's orders, by their state; those for open orders show how many there are (`num`), if any. */
const orderBar = (user?: AccountRow) => [
  ...[
    ['待付款', 'unpaid'],
    ['待发货', 'unsent'],
    ['待收货', 'sent'],
  ].map(([name, picture], index) => ({
    ...linkTo(name!, picture!, `${ORDER_LIST}?status=${index + 1}`),
    num: (user && countOrders(index + 1, user.id)) || undefined,
  })),
  linkTo('已完成', 'done', `${ORDER_LIST}?status=4`),
  linkTo('售后', 'refund', '/pages/order/refund/index'),
];

// The menu's entries that belong to no sale. `place` sorts them within their group; the group 'own' comes first.
join({
  menu: () => [
    ...usualEntries.map((entry) => ({ ...entry, group: 'own' as const })),
    // Orders outside of the mall: for recycling, and in the app's own shop. With the same `place`, they stay in this
    // order.
    {
      name: '回收订单',
      picture: 'pickups',
      page: '/pages/user-recycling-func/recycle-order/recycle-order',
      group: 'own',
      place: 21,
    },
    {
      name: `${appName}订单`,
      picture: 'storefront',
      page: '/pages/shop/order/order',
      group: 'own',
      place: 21,
    },
    { name: '客服', picture: 'service', page: '', open_type: 'customer_service', group: 'help', place: 10 },
  ],
});

/** The user center in the current format: its usual blocks, and below them a picture that leads to recharges. */
const blocks = (user?: AccountRow): CenterItem[] => [
  ...usualCenter(menuFor(user), orderBar(user)),
  {
    id: 'rubik',
    data: {
      style: 1, // a single picture
      height: 190,
      list: [
        {
          name: '充值有礼',
          pic_url: '/images/mall/menu/recharge.png',
          open_type: 'navigate',
          url: '/pages/balance/recharge',
        },
      ],
    },
  },
];

/** The user center in the older format. `FixedCenter` explains the codes; 1 shows a block. */
const fixedCenter = (user?: AccountRow): FixedCenter => ({
  // `mode` 1: a button in the upper right corner opens the user's addresses.
  address: { status: 1, mode: 1 },
  is_foot_bar_status: 1,
  account_bar: { status: 1 },
  // Without an `icon_url` the app shows its own icons.
  foot_bar: [
    { name: '我的收藏', icon_url: '' },
    { name: '我的足迹', icon_url: '' },
  ],
  is_order_bar_status: 1,
  order_bar: orderBar(user),
  is_menu_status: 1,
  menu_title: '常用服务',
  // '2': a grid.
  menu_style: '2',
  menus: menuFor(user),
});

answerAll(userCenterConfig, ({ user }) => ({
  config: {
    user_center: format === 'list' ? blocks(user) : fixedCenter(user),
    user_center_title: '会员中心',
  },
}));
