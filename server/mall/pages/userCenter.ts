import * as v from 'valibot';
import { countOrders } from '../orders/order';
import { join, menuFor } from '../plugins';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, local } from '../../base/answer';
import { oneOf } from '../../base/shapes';
import { appName } from '@/resources/base/operator';
import { userCenterConfig, type CenterItem, type FixedCenter } from '@/resources/mall/pages/userCenter';
import { usualCenter, usualEntries } from '@/resources/mall/pages/usualCenter';

/** The format in which the user center is sent: a list of blocks, or the older one, a record with fixed fields. */
const forms = ['list', 'record'] as const;
let form: (typeof forms)[number] = 'list';

/**
 * Switches the user center to its older format, which some operators still use: `curl -d form=record
 * …/local/user-center`
 */
local(
  '/local/user-center',
  v.object({ form: oneOf(forms, `可选的形式：${forms.join('、')}`) }),
  (asked) => (form = asked.form),
  { bare: true },
);

const navigate = (name: string, picture: string, link_url: string) => ({
  name,
  icon_url: `/images/mall/menu/${picture}.png`,
  link_url,
  open_type: 'navigate',
});

const LIST = '/pages/order/index/index';

/** The tabs of a user's orders; only open ones have a count. */
const orderBar = (user?: AccountRow) => [
  ...[
    ['待付款', 'unpaid'],
    ['待发货', 'unsent'],
    ['待收货', 'sent'],
  ].map(([name, picture], at) => ({
    ...navigate(name!, picture!, `${LIST}?status=${at + 1}`),
    num: (user && countOrders(at + 1, user.id)) || undefined,
  })),
  navigate('已完成', 'done', `${LIST}?status=4`),
  navigate('售后', 'refund', '/pages/order/refund/index'),
];

join({
  menu: () => [
    ...usualEntries.map((entry) => ({ ...entry, group: 'own' as const })),
    // These orders aren't the mall's own.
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

const blocks = (user?: AccountRow): CenterItem[] => [
  ...usualCenter(menuFor(user), orderBar(user)),
  {
    id: 'rubik',
    data: {
      style: 1,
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

const record = (user?: AccountRow): FixedCenter => ({
  address: { status: 1, mode: 1 },
  is_foot_bar_status: 1,
  account_bar: { status: 1 },
  foot_bar: [
    { name: '我的收藏', icon_url: '' },
    { name: '我的足迹', icon_url: '' },
  ],
  is_order_bar_status: 1,
  order_bar: orderBar(user),
  is_menu_status: 1,
  menu_title: '常用服务',
  menu_style: '2',
  menus: menuFor(user),
});

answerAll(userCenterConfig, ({ user }) => ({
  config: { user_center: form === 'list' ? blocks(user) : record(user), user_center_title: '会员中心' },
}));
