import * as v from 'valibot';
import '../../community/neighbourSeeds';
import {
  FAILED,
  FULL,
  OPEN,
  endGroup,
  endGroups,
  countOpenGroups,
  findGroup,
  groupOf,
  isIn,
  leaveSeat,
  openNeighboursGroup,
  seatNeighbours,
  seatsIn,
  takeSeat,
  termsOf,
  requestSeat,
  whyNotJoin,
  type GroupRow,
  type GroupTerms,
} from './pintuanGroups';
import {
  findGoods,
  goodsCalled,
  goodsOf,
  goodsToPick,
  idCalled,
  offeredIn,
  pageOfGoods,
  shownGoods,
  type GoodsWithStock,
} from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { sell, submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { orderShownToBuyer } from '../orders/order';
import { backdateNotices } from '../orders/returned';
import { sumOf, type OrderRow } from '../orderRecords';
import { soldInSale } from '../refundRecords';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { ALL_DISCOUNTS, type Buyer, type Offer, type Sold, type Wanted } from '../sale';
import { groupSeeds, orderedInGroups, type GroupSeed } from '../seeds/pintuan';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { paymentOf, completePayment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { id, maybe, paging, whole } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { daysAgo } from '../../base/days';
import { centsOf, centsText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  groupCategories,
  groupDetail,
  groupGoods,
  groupGoodsList,
  groupIndex,
  type OpenGroup,
} from '@/resources/mall/plugins/pintuan';
import { groupOrders, groupTabs } from '@/resources/mall/plugins/pintuanOrders';

/**
 * Group buying (拼团): goods cost less if enough buyers order them together in a group, else all get their money back.
 * pintuanGroups.ts has the groups. The `status` of a group is 0 until its first order is paid, then `OPEN`, and finally
 * `FULL` or `FAILED`.
 */
const sign = 'pintuan';

/**
 * The period in which groups for some goods can open: the current one, or the first one if it is still to come. Periods
 * of `days` follow each other; if `days` is 0, there is one without an end.
 */
function timesOf({ starts, days }: GroupTerms) {
  const period = days * DAY;
  const now = Math.max(starts, Date.now());
  return { starts, ends: period ? starts + (Math.floor((now - starts) / period) + 1) * period : Infinity };
}

/** The price of a kind for groups, and how many more pieces the user can buy in the sale. */
function offerFor({ goods, attr, num }: Wanted, { user }: Buyer): Offer | undefined {
  const kind = row<{ price: number }>('SELECT price FROM mall_group_kinds WHERE attr = ?', attr);
  if (!kind) return;
  const { starts } = timesOf(termsOf(goods.id)!);
  // `soldInSale` finds lines by the data that the sale stores with them: this sale stores none.
  const noSaleData = {};
  const bought = user ? sumOf([...soldInSale(sign, noSaleData, goods.id, user.id).values()], Number) : 0;
  return {
    cents: kind.price * num,
    limit: { most: goods.most, rest: Math.max(0, goods.most - bought) },
    ...(starts > Date.now() && { begins: new Date(starts) }),
  };
}

/** The id of the group that an order joins; 0 if it opens a new one. */
const groupIdIn = ({ entry }: Pick<Sold, 'entry'>) => Number(entry.pintuan_group_id) || 0;

/** Why the user can't order these lines in the group that they have chosen; undefined if they can. */
function whyNot({ user, lines, entry }: Sold) {
  if (lines.length > 1) return '每个团只能买一种商品，请分开下单';
  const groupId = groupIdIn({ entry });
  if (!groupId) return;
  const group = findGroup(groupId);
  if (group && group.goods !== lines[0]!.goods.id) return '这个团买的是另一件商品';
  return whyNotJoin(group, user.id);
}

join({
  menu: () => [
    { name: '我的拼团', picture: 'group', page: '/plugins/pt/order/order', group: 'sales', place: 120 },
  ],
  deals: { name: '拼团', picture: 'group', page: '/plugins/pt/index/index', place: 120 },
  // When a shop has deleted goods, or all kinds that have a price for groups, their groups end.
  deleted({ id, gone }) {
    const isStillOffered = findGoods(offeredIn(sign, `id = ${id}`)).length > 0;
    if (!isStillOffered) endGroups(id, gone ? '因商品下架未成团' : '因商品规格已更换未成团');
  },
  // Tells the shop's office about open groups, and which kinds they need.
  runs(goods) {
    const count = countOpenGroups(goods);
    const kinds = rows<{ attr: number }>(
      'SELECT attr FROM mall_group_kinds JOIN mall_attrs ON id = attr WHERE goods = ? AND gone IS NULL',
      goods,
    );
    return count ? { words: `${count}个拼团`, kinds: kinds.map(({ attr }) => attr) } : undefined;
  },
  list: {
    // The app's name for the sale in addresses and calls.
    name: 'pt',
    where: () => onSaleSql(),
    shown: shownInGroups,
  },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/pt/goods/goods?goods_id=${goods}`,
    // `reduction` is the promotion for large orders, `atDoor` cash on delivery.
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false, reduction: false, atDoor: false },
    // `offer` limits the number of pieces itself.
    replaces: ['most'],
    offer: (wanted, buyer) => wanted.map((one) => offerFor(one, buyer)),
    whyNot,
    // An order asks for a seat in a group, takes it once it is paid (`paid`), and leaves it if it is closed.
    reserve({ user, lines, entry }, order) {
      requestSeat({ id: order, account: user.id }, lines[0]!.goods.id, groupIdIn({ entry }));
    },
    release: leaveSeat,
    whyNotPay({ id, account }) {
      const group = groupOf(id);
      // A group without a status is new, and opens with this payment.
      return group?.status ? whyNotJoin(group, account) : undefined;
    },
    // 'waits': the shop can't send the order until its group is full.
    paid: ({ id }) => (takeSeat(id) ? 'waits' : undefined),
    orderFields({ id, waits, cancel_status }) {
      const group = groupOf(id);
      const isOpen = waits && !cancel_status;
      return { pintuan_group_id: group?.status ? group.id : 0, ...(isOpen && { status_text: '拼团中' }) };
    },
    resultPage(payment) {
      // A payment refers to its orders by their ids.
      const [order] = JSON.parse(paymentOf(payment)!.reference) as [number];
      return `/plugins/pt/detail/detail?id=${groupOf(order)?.id ?? 0}`;
    },
  },
});
sell(sign);
// With the id of a group, a poster invites others to join it; else it shows the goods.
drawPosters(sign, {
  keys: ['pintuan_group_id'],
  find(_goods, id = 0) {
    if (!findGroup(id)?.status) throw new Refusal('该团不存在', 404);
    return { says: '邀请你一起拼团', opens: { path: 'plugins/pt/detail/detail', data: { id } } };
  },
});

/** Condition in SQL for the goods for which groups can buy now, or soon. */
const onSaleSql = () => offeredIn(sign, 'onShelf = 1 AND id IN (SELECT goods FROM mall_group_goods)');

function shownInGroups(found: GoodsWithStock[], user?: AccountRow) {
  return shownGoods(found, user, sign).map((goods) => {
    const { people, sold } = termsOf(goods.id)!;
    return { ...goods, people_num: people, sales: sold };
  });
}

/** The tabs on the page of group buying; their ids are counted from 1. */
const categories = Object.keys(groupSeeds);
/**
 * Adds goods of the seeds to the sale. `less` has the discounts of their kinds in yuan, `open` the number of neighbours
 * in each group that is open from the start.
 */
function addSeed(category: number, { goods: name, less, open = [], ...seed }: GroupSeed) {
  const { id: goods } = goodsCalled(name);
  const today = new Date().setHours(0, 0, 0, 0);
  insert('mall_group_goods', {
    goods,
    category,
    people: seed.people,
    hours: seed.hours ?? 24,
    sold: seed.sold,
    starts: today + (seed.starts ?? 0) * DAY,
    days: seed.days ?? 0,
  });
  rows<{ id: number; price: number }>(
    'SELECT id, price FROM mall_attrs WHERE goods = ? ORDER BY id',
    goods,
  ).forEach(({ id: attr, price }, kindIndex) =>
    insert('mall_group_kinds', { attr, price: price - centsOf(less[kindIndex % less.length]!) }),
  );
  open.forEach((neighbours) => openNeighboursGroup(goods, neighbours));
}

/**
 * Adds an order of the demo resident, as if it were `days` ago, in a group that this number of `neighbours` has joined.
 * Without neighbours the group has failed.
 */
function addPastOrder({ goods: name, days, neighbours }: (typeof orderedInGroups)[number]) {
  const user = accountByPhone(demo.resident)!;
  const { id, mch: mch_id } = goodsCalled(name);
  const kind = goodsToPick(goodsCalled(name), user, { sign }).attr.find(({ stock }) => stock)!;
  const goods_list = [{ id, goods_attr_id: kind.id, num: 1 }];
  const contact = { name: user.name, mobile: user.phone };
  const form = orderFormOf({ list: [{ mch_id, send_type: 'offline', goods_list }], ...contact });
  const payment = submit(user, form, sign);
  const [order] = JSON.parse(payment.reference) as [number];
  const group = groupOf(order)!;
  seatNeighbours(group.id, neighbours);
  // Stores the bill at the simulated Alipay: refunds need it.
  alipayOrder(payment);
  // If only one buyer was missing, this payment fills the group.
  completePayment(payment, 'alipay');
  if (!neighbours) endGroup(findGroup(group.id)!, FAILED);
  // The buyer was told that the group has failed when its 24 hours were over, a day after the order.
  backdateNotices(order, Date.now() - (days - 1) * DAY);
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', daysAgo(days), order);
}

// Fills the tables of pintuanGroups.ts with demo data.
table('', () => {
  categories.forEach((name, index) => groupSeeds[name]!.forEach((seed) => addSeed(index + 1, seed)));
  orderedInGroups.forEach(addPastOrder);
});

/** A banner that links to goods, found by how their name begins; none if the operator has deleted them. */
const advert = (name: string, picture: string) => {
  const id = idCalled(name);
  if (!id) return [];
  return [{ pic_url: `/images/mall/pt/${picture}.png`, url: `/plugins/pt/goods/goods?goods_id=${id}` }];
};

answerAll(groupIndex, () => ({
  banners: [...advert('当季新米', 'rice'), ...advert('手工三鲜水饺', 'dumplings')].map(
    ({ pic_url, url }) => ({
      pic_url,
      page_url: url,
      open_type: 'navigate',
      params: [],
    }),
  ),
  setting: {
    is_advertisement: 1 as const,
    advertisement: {
      // Two pictures side by side.
      style: 2,
      list: [...advert('现摘蜜橘', 'two'), ...advert('羊毛围巾手套礼盒', 'winter')].map(
        ({ pic_url, url }) => ({
          pic_url,
          link_url: url,
          open_type: 'navigate',
        }),
      ),
    },
    new_rules: numbered(
      '选择商品后，可以自己开一个新团，也可以加入邻居已经开好的团。每位邻居在一个团里有一个名额。',
      '付款成功才算参团，最后一个名额属于先付款的人。在规定的时间里凑够人数，拼团成功，商家开始发货。',
      '时间到了人数不够，拼团失败，货款、优惠券和积分会自动退回。',
      '拼团成功以前不能取消订单；成功以后可以申请售后。',
      '拼团价可以使用优惠券和积分，不能和会员价、会员卡折扣、满减一起使用，也不支持货到付款。',
    ),
  },
}));

answerAll(groupCategories, () => ({ list: categories.map((name, index) => ({ id: index + 1, name })) }));

/** The goods on one tab (`cat_id`), best-selling first; with 0, or without `cat_id`, those of all tabs. */
answerAll(groupGoodsList, v.object({ cat_id: maybe(id()), ...paging }), ({ asked, user }) => {
  const { list, pagination } = pageOfGoods(
    asked,
    `${onSaleSql()} AND ? IN (0, (SELECT category FROM mall_group_goods WHERE goods = mall_goods.id))
     ORDER BY (SELECT sold FROM mall_group_goods WHERE goods = mall_goods.id) DESC, id`,
    asked.cat_id,
  );
  return { list: shownInGroups(list, user), pagination };
});

const secondsTo = (time: number) => Math.max(0, Math.ceil((time - Date.now()) / 1000));
/** 1: the user is in the group. */
const isJoined = (group: GroupRow, user?: AccountRow) =>
  isIn(group, user?.id) ? (1 as const) : (0 as const);

const MAX_SHOWN_GROUPS = 3;
/** The open groups that a goods page shows, the one that ends first before the others. */
const openGroupsFor = (goods: number, user?: AccountRow) =>
  rows<GroupRow>(
    `SELECT * FROM mall_groups WHERE goods = ? AND status = ${OPEN} AND ends > ? ORDER BY ends LIMIT ?`,
    goods,
    Date.now(),
    MAX_SHOWN_GROUPS,
  ).map((group): OpenGroup => {
    const seats = seatsIn(group);
    const [opener] = seats;
    return {
      id: group.id,
      nickname: opener!.name,
      avatar: opener!.headerimg ?? '',
      is_join: isJoined(group, user),
      surplus_people: group.people - seats.length,
      surplus_date_time: secondsTo(group.ends),
    };
  });

answerAll(groupGoods, v.object({ goods_id: id() }), ({ asked: { goods_id }, user }) => {
  const terms = termsOf(goods_id);
  if (!terms) throw new Refusal('该商品没有参加拼团', 404);
  const { starts, ends } = timesOf(terms);
  const isComing = starts > Date.now();
  const nextChange = isComing ? starts : ends;
  return {
    detail: {
      ...goodsPageOf(goods_id, user, { sign }),
      people_num: terms.people,
      sales: terms.sold,
      start_time: isComing ? '' : timeChange(starts),
      // The app reads the zeros as "no end".
      end_time: ends < Infinity ? timeChange(ends) : '0000-00-00 00:00:00',
      surplus_date_time: nextChange < Infinity ? secondsTo(nextChange) : 0,
      groups: openGroupsFor(goods_id, user),
    },
  };
});

answerAll(groupDetail, v.object({ id: id() }), ({ asked, user }) => {
  const group = findGroup(asked.id);
  if (!group?.status) throw new Refusal('该团不存在', 404);
  const { goods: goods_id, people, status, ends } = group;
  const { name, cover_pic, price, original_price } = shownInGroups([goodsOf(goods_id)], user)[0]!;
  const seats = seatsIn(group);
  return {
    detail: {
      goods_id,
      // The goods for which the user can open another group.
      one_goods_id: goods_id,
      goods_name: name,
      goods_cover_pic: cover_pic,
      name: `${people}人团，只要${Number(price)}元：${name}`,
      people_num: people,
      surplus_people: status === FULL ? 0 : people - seats.length,
      price,
      original_price,
      group_economize_price: centsText(centsOf(Number(original_price) - Number(price))),
      status,
      is_join: isJoined(group, user),
      surplus_date_time: status === OPEN ? secondsTo(ends) : 0,
      group_users: seats.map(({ name, headerimg }, index) => ({
        avatar: headerimg ?? '',
        nickname: name,
        // 1: the user who has opened the group.
        is_parent: index ? 0 : 1,
      })),
      app_share_title: '',
      app_share_pic: '',
    },
  };
});

const orderFilter = v.object({ pintuan_status: whole('没有这类订单', 0, groupTabs.length - 1), ...paging });
answer(groupOrders, orderFilter, ({ asked: { pintuan_status: status, page, size }, user }) => {
  // The tabs have the numbers of the groups' states (`OPEN`, `FULL`, `FAILED`); 0 is for all orders, also
  // unpaid ones. An order is in a group once it is paid (`taken`).
  const ordersInGroupsSql = `SELECT order_id FROM mall_group_seats JOIN mall_groups ON mall_groups.id = in_group
    WHERE taken = 1 AND status = ${status}`;
  const where = `account = ? AND sign = '${sign}' AND ${status ? `id IN (${ordersInGroupsSql})` : 'TRUE'}`;
  const { list, pagination } = mallPageOfRows<OrderRow>(
    { page, size },
    `SELECT * FROM mall_orders WHERE ${where} ORDER BY created_at DESC, id DESC`,
    user.id,
  );
  return { list: list.map(orderShownToBuyer), pagination };
});
