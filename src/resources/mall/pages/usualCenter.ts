import type { CenterItem, MenuEntry, OrderEntry } from './userCenter';

// The user center of malls whose operator hasn't designed one.

/** An entry of the menu: a picture with a name, which opens a page. */
export interface Entry {
  name: string;
  /** The name of the picture's file, without its folder. */
  picture: string;
  page: string;
  /** The way to open the page, if it isn't the usual one. */
  open_type?: string;
  /** Entries are sorted by this number, in ascending order. */
  place: number;
}

/** Converts an entry to the menu's format; `pictures` is the folder of the pictures. */
export const linkOf = (pictures: string, { name, picture, page, open_type = 'navigate' }: Entry) => ({
  name,
  icon_url: `${pictures}${picture}.png`,
  link_url: page,
  open_type,
});

/** The entries that the user center has in every mall. */
export const usualEntries: Entry[] = [
  { name: '优惠券', picture: 'coupon', page: '/pages/coupon/index/index', place: 10 },
  { name: '我的卡券', picture: 'card', page: '/pages/card/index/index', place: 20 },
  { name: '我的收藏', picture: 'favourite', page: '/pages/favorite/favorite', place: 30 },
  { name: '我的足迹', picture: 'foot', page: '/pages/foot/index/index', place: 40 },
  { name: '商城地址', picture: 'address', page: '/pages/address/address', place: 50 },
  { name: '会员等级', picture: 'level', page: '/pages/member/index/index', place: 60 },
  { name: '我的表单', picture: 'form', page: '/plugins/diy/list/list', place: 70 },
];

/**
 * The default user center. `order_bar` has the links to the user's orders by their state; without it the page has its
 * usual ones.
 */
export const usualCenter = (
  menus: MenuEntry[] = usualEntries.map((entry) => linkOf('/static/image/mall/menu/', entry)),
  order_bar?: OrderEntry[],
): CenterItem[] => [
  // `mode` 1: the link to the addresses is a button; `code`: another button opens the pay code.
  { id: 'user', data: { address: { status: 1, mode: 1 }, code: 1 } },
  // The numbers of favourites and viewed goods, in a block of their own (`layout`), beside their titles (`style`), with
  // icons (`mode`).
  { id: 'foot', data: { layout: 2, style: 2, mode: 1 } },
  {
    id: 'account',
    data: {
      // A row on a card, with the user's points, balance, coupons and cards.
      mode: 2,
      integral: 1,
      balance: 1,
      coupon: 1,
      card: 1,
      // The mall offers its users a balance.
      recharge_setting: { status: 1 },
      // The page that opens from the points.
      integer_page_url: '/pages/user-center/integral-detail/integral-detail',
    },
  },
  // The banner of the paid member card.
  { id: 'svip', data: {} },
  { id: 'order', data: { order_bar } },
  // `title_style` 2: a grid.
  { id: 'menu', data: { show_title: 1, title: '常用服务', title_style: 2, menus } },
];
