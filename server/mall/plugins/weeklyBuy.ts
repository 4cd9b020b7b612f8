import * as v from 'valibot';
import { numbered } from '../../base/markup';
import { daysAgo } from '../../base/days';
import {
  daysToChoose,
  deliveryDays,
  firstDelivery,
  rhythmText,
  today,
  type Rhythm,
} from '@/resources/mall/plugins/weeklyBuyDays';
import {
  currentPeriod,
  postponeOrUndo,
  deliveryDaysOf,
  deliveryFieldsOf,
  shownPeriod,
  sign,
  stopDeliveries,
  type DeliveryPlan,
} from './weeklyBuyPeriods';
import {
  findGoods,
  goodsOf,
  goodsToPick,
  offeredIn,
  pageOfGoods,
  shownGoods,
  type GoodsWithStock,
  type GoodsRow,
} from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { takePieces, returnToStock } from '../goods/stock';
import { sell, submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import type { Line } from '../orders/checkoutLines';
import { deliveriesOf, planDeliveries } from '../deliveries';
import { sendNext } from '../orders/simulatedOffice';
import { findOrder, linesOf } from '../orderRecords';
import { returnableDeliveries } from '../refundRecords';
import '../people/address';
import { reduceChances } from '../people/gameChances';
import { memberPricesOf } from '../member';
import { causeOf } from '../people/rewards';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { ALL_DISCOUNTS, type Buyer, type Offer, type SaleData, type Sold, type Wanted } from '../sale';
import { addToShelves } from '../seeds/fill';
import { orderedByPeriods, weekly, weeklySeeds, type WeeklySeed } from '../seeds/weekly';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { completePayment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { id, maybe, paging, whole } from '../../base/shapes';
import { centsOf, centsText, dayText, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { addDays } from '@/resources/mall/goods/bookedDays';
import { FIRST_DAY } from '@/resources/mall/orders/checkout';
import {
  weeklyDetail,
  weeklyIndex,
  weeklyRules,
  type WeeklyBuyDay,
} from '@/resources/mall/plugins/weeklyBuyGoods';

/**
 * Periodic orders (周期购): goods that are paid once and delivered several times, weekly or in another rhythm. Each
 * delivery is a period. weeklyBuyPeriods.ts has the deliveries.
 */

/** The terms on which some goods are sold by periods. */
interface Terms {
  goods: number;
  /** How often the goods are delivered: see `Rhythm`. */
  week_type: Rhythm['week_type'];
  /** The days of the month on which they are delivered, as JSON. */
  month: string;
  /** 0: each period costs freight. 1: the order costs it once. */
  freight_type: 0 | 1;
  /** The number of pieces that were sold by periods. */
  sold: number;
  /** The shop's word for a delivery; may be empty. */
  label: string;
  /** When the sale ends, in milliseconds since 1970; 0: it has no end. */
  ends: number;
}
/** One of the numbers of periods from which buyers can choose for some goods, such as 4 or 8. */
interface Group {
  id: number;
  goods: number;
  /** The number of periods. */
  number: number;
}

// mall_weekly_kinds has the price of each kind in each group: of one piece in one period, in cents.
table(
  `CREATE TABLE mall_weekly_goods (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, week_type INTEGER NOT NULL, month TEXT NOT NULL,
    freight_type INTEGER NOT NULL, sold INTEGER NOT NULL, label TEXT NOT NULL, ends INTEGER NOT NULL
  );
  CREATE TABLE mall_weekly_groups (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_weekly_goods, number INTEGER NOT NULL
  );
  CREATE INDEX mall_weekly_groups_of ON mall_weekly_groups (goods);
  CREATE TABLE mall_weekly_kinds (
    in_group INTEGER NOT NULL REFERENCES mall_weekly_groups, attr INTEGER NOT NULL REFERENCES mall_attrs,
    price INTEGER NOT NULL, PRIMARY KEY (in_group, attr)
  );`,
);

const termsOf = (goods: number) => row<Terms>('SELECT * FROM mall_weekly_goods WHERE goods = ?', goods);
const groupsOf = (goods: number) =>
  rows<Group>('SELECT * FROM mall_weekly_groups WHERE goods = ? ORDER BY number', goods);
const isOver = ({ ends }: Terms) => Boolean(ends) && ends <= Date.now();
const rhythmOf = ({ week_type, month }: Terms): Rhythm => ({
  week_type,
  month: JSON.parse(month) as number[],
});
/** The price of a piece in one period: never more than the piece costs outside of the sale. */
const priceIn = ({ id }: Group, attr: number) =>
  row<{ price: number }>(
    `SELECT min(kind.price, mall_attrs.price) AS price FROM mall_weekly_kinds AS kind
       JOIN mall_attrs ON mall_attrs.id = attr WHERE in_group = ? AND attr = ?`,
    id,
    attr,
  )?.price;

/** The buyer's choices, which are stored on a line of an order (`own`); both are missing when pages ask for a price. */
interface Chosen extends SaleData {
  /** The day of the week or month for the deliveries. */
  week_key: number;
  /** The id of the chosen `Group`. */
  group_id: number;
}
const chosenIn = ({ own }: Pick<Line, 'own'>) => own as Chosen;
/**
 * The chosen group. `whyNot` refuses orders for a group that the shop doesn't offer any more, so it is only missing
 * before that check.
 */
const groupOf = ({ goods, own }: Line) =>
  groupsOf(goods.id).find((group) => group.id === chosenIn({ own }).group_id)!;

/**
 * The most pieces that a buyer can get with each delivery (`most`), and how many of these they can still order
 * (`rest`). Only orders that are still being delivered count towards the limit.
 */
function limitOf({ id, most }: GoodsRow, user?: AccountRow): Offer['limit'] {
  if (!most) return;
  const { num } = row<{ num: number }>(
    `SELECT coalesce(sum(num), 0) AS num FROM mall_order_lines AS line JOIN mall_orders ON mall_orders.id = order_id
     WHERE goods = ? AND account = ? AND line.sign = ? AND cancel_status <> 1 AND is_confirm = 0`,
    id,
    user?.id ?? 0,
    sign,
  )!;
  return { most, rest: Math.max(0, most - num) };
}

function offerFor({ goods, attr, num, own }: Wanted, { user }: Buyer): Offer | undefined {
  const terms = termsOf(goods.id);
  if (!terms || isOver(terms)) return;
  const { stock } = row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', attr)!;
  const { memberPriceOf } = memberPricesOf(user);
  const ends = terms.ends ? new Date(terms.ends) : undefined;
  const groups = groupsOf(goods.id);
  /** The offer for some pieces, over all periods together, at a price per piece. */
  const offerAt = (price: number, pieces: number) => ({
    cents: price * pieces,
    member: memberPriceOf(goods, price) * pieces,
    ends,
    limit: limitOf(goods, user),
  });
  if (!own.group_id) {
    // Without a choice: the lowest price of a period. The stock has to be enough for the smallest number of periods.
    // The page gets the whole stock, and divides it by the number of periods that the buyer chooses.
    const prices = groups.flatMap((group) => priceIn(group, attr) ?? []);
    if (!prices.length) return;
    return { ...offerAt(Math.min(...prices), num), left: stock >= groups[0]!.number ? stock : 0 };
  }
  const group = groups.find(({ id }) => id === own.group_id);
  const price = group && priceIn(group, attr);
  if (price !== undefined)
    return {
      ...offerAt(price, num * group!.number),
      times: group!.number, // deliveries
      left: Math.floor(stock / group!.number),
    };
}

/** The reason why these lines can't be ordered; undefined if they can. */
function whyNot({ lines }: Sold) {
  const [line, ...others] = lines;
  if (others.length) return '周期购的商品请分开下单';
  const terms = termsOf(line!.goods.id);
  if (!terms || isOver(terms)) return '活动已结束';
  if (!groupOf(line!)) return '该期数已不可选，请重新选择';
  const { week_key } = chosenIn(line!);
  if (!daysToChoose(rhythmOf(terms)).some((day) => day.week_key === week_key))
    return '该配送日期不可选，请重新选择';
}

/** The delivery plan that an order keeps. */
function planFor({ lines: [line] }: Pick<Sold, 'lines'>): DeliveryPlan {
  const terms = termsOf(line!.goods.id)!;
  const { number } = groupOf(line!);
  const rhythm = rhythmOf(terms);
  return {
    rhythm,
    week_key: chosenIn(line!).week_key,
    extra: {
      weekly_buy: {
        // Each postponed period is replaced by another one, and then only `week_number` grows.
        week_number: number,
        origin_week_number: number,
        freight_type: terms.freight_type,
        week_content: `共${number}期，按期送出。某一期不方便收货，可以在配送日前一天及以前顺延，最后补送一期。`,
        send_week: `${rhythmText(rhythm)}，共${number}期`,
        send_time: '',
        express_list: [],
      },
    },
  };
}

/** Adds the pieces of an order to the number sold (1), or takes them off (-1). */
const countSold = (order: number, factor: 1 | -1) => {
  for (const { goods, num } of linesOf(order))
    run('UPDATE mall_weekly_goods SET sold = sold + ? WHERE goods = ?', factor * num, goods);
};

join({
  deals: { name: '周期购', picture: 'periods', page: '/plugins/weekly_buy/index/index', place: 220 },
  list: {
    name: sign,
    // `onSaleSql` is declared below.
    where: () => onSaleSql(),
    shown: shownByPeriods,
  },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/weekly_buy/goods/goods?goods_id=${goods}`,
    own: v.object({ week_key: maybe(whole('请选择配送日期', 1, 31)), group_id: maybe(id()) }),
    // Without the discount of the paid card, the mall's promotion for large orders, and payment on delivery.
    allowedDiscounts: { ...ALL_DISCOUNTS, card: false, reduction: false, atDoor: false },
    // The usual maximum of pieces for each user doesn't apply: see `limitOf`.
    replaces: ['most'],
    offer: (wanted, buyer) => wanted.map((one) => offerFor(one, buyer)),
    whyNot,
    delivery({ lines: [line] }) {
      const { freight_type } = termsOf(line!.goods.id) ?? {};
      const group = groupOf(line!);
      // An empty answer means the usual freight, once for the whole order. Without a group `whyNot` refuses the order.
      if (freight_type || !group) return {};
      const { number } = group;
      const periodPrice = (priceIn(group, line!.attr.id) ?? 0) * line!.num;
      // Each period costs the freight of an order for that period alone. The function `usual` computes it from the
      // price of the goods, and from their price outside of the sale.
      return { freight: (usual) => usual(periodPrice, line!.usual * line!.num) * number };
    },
    stock: {
      take(line) {
        takePieces(line.attr.id, line.num * groupOf(line).number, line.goods.name);
      },
      // `num` pieces of each delivery that can still be returned. Before the first one is sent, that is all of them.
      giveBack(line, num) {
        returnToStock(line.attr, num * returnableDeliveries(line).returnable);
      },
    },
    days: (sold) => deliveryDaysOf(planFor(sold)),
    paid: ({ id }) => countSold(id, 1),
    release(order) {
      // Unpaid orders weren't counted.
      if (findOrder(order)!.is_pay) countSold(order, -1);
    },
    lineFields(line) {
      const { number } = groupOf(line);
      const first = firstDelivery(rhythmOf(termsOf(line.goods.id)!), chosenIn(line).week_key, today());
      return {
        plugin: { week_number: number },
        attr_list: [
          // `pick.attr` has all kinds of the goods. If there is only one, its options aren't worth showing.
          ...(line.pick.attr.length > 1 ? line.attr.attr_list : []),
          { attr_group_name: FIRST_DAY, attr_name: `${dayText(first)}起` },
        ],
      };
    },
    orderData: (sold) => ({ ...planFor(sold) }),
    orderFields: deliveryFieldsOf,
    officeFields: (order, { extra }) => ({
      extra: { weekly_buy: { ...extra!.weekly_buy!, now_express: currentPeriod(order) } },
    }),
    periods: {
      shown: shownPeriod,
      // `true`: the shop postpones the period, which it can do for longer than the buyer.
      delay: (order, number, operate) => postponeOrUndo(order, number, operate, true),
      stop: stopDeliveries,
    },
  },
});
sell(sign);
drawPosters(sign);

/** Condition in SQL for the goods that are sold by periods now. */
const onSaleSql = () => offeredIn(sign, 'onShelf = 1 AND id IN (SELECT goods FROM mall_weekly_goods)');

function shownByPeriods(found: GoodsWithStock[], user?: AccountRow) {
  return shownGoods(found, user, sign).map((goods) => {
    const terms = termsOf(goods.id)!;
    return {
      ...goods,
      type_name: rhythmText(rhythmOf(terms)),
      sales: terms.sold,
      price_content: Number(goods.price) ? '' : '免费',
    };
  });
}

answerAll(weeklyIndex, v.object(paging), ({ asked, user }) => {
  const { list, pagination } = pageOfGoods(
    asked,
    `${onSaleSql()}
     ORDER BY (SELECT sold FROM mall_weekly_goods WHERE goods = mall_goods.id) DESC, id`,
  );
  return {
    list: shownByPeriods(list, user).map((goods) => ({
      ...goods,
      sales: `已售${goods.sales}${goods.unit}`,
      level_show: goods.is_level,
      price_content: goods.price_content!,
    })),
    banner: '/images/mall/weekly/banner.png',
    pagination: { ...pagination, pageSize: asked.size },
  };
});

answerAll(weeklyRules, () => ({
  rule: numbered(
    '一次付清全部期数，商家按您选的日子一期一期送出。隔多久送一次，以商品页面为准。',
    '第一期在下单后至少隔一整天的配送日送出。选了29日至31日而当月没有这一天的，在当月最后一天送。',
    '某一期不方便收货，可以在配送日前一天及以前点“顺延”：这一期不送，最后补送一期，不另收费。配送日之前还可以取消顺延。',
    '商家没有按时发货的，这一期也会顺延，最后补送一期。',
    '下一期送出时，上一期视为已收货。最后一期收货后，整个订单完成。',
    '第一期送出以前可以取消订单，款项全部退回。第一期送出以后不能中途退款，余下的期数可以顺延。',
    '收到的某一期有问题，请联系在线客服。最后一期送出后可以申请售后，收货已满7天的期数不再退款。',
    '可以使用会员价、优惠券和积分，不能和满减、会员卡折扣一起使用，也不支持货到付款。',
  ),
}));

answerAll(weeklyDetail, v.object({ goods_id: id() }), ({ asked: { goods_id }, user }) => {
  const terms = termsOf(goods_id);
  if (!terms) throw new Refusal('该商品没有参加周期购', 404);
  const rhythm = rhythmOf(terms);
  const goods = goodsPageOf(goods_id, user, { sign });
  const { shipping } = goods.goods_marketing;
  const { memberPriceOf } = memberPricesOf(user);
  const { member } = goodsOf(goods_id);
  return {
    goods: {
      ...goods,
      sales: terms.sold,
      // The delivery time of ordinary orders doesn't apply.
      express: '',
      goods_marketing: {
        ...goods.goods_marketing,
        // "满59元包邮" becomes "每期满59元包邮" if each period costs freight.
        shipping: terms.freight_type ? shipping : shipping.replace('满', '每期满'),
      },
      plugin: {
        // The page takes 0 for a sale without an end, and a negative number for one that has ended.
        reset_time: terms.ends ? Math.ceil((terms.ends - Date.now()) / 1000) || -1 : 0,
        list: daysToChoose(rhythm),
        type: rhythmText(rhythm),
        week_type: rhythm.week_type,
        type_list: rhythm.month,
        week_custom: terms.label,
      },
      groups: groupsOf(goods_id).map((group) => ({
        group_id: group.id,
        title: '',
        number: group.number,
        attr: goods.attr.map((attr) => {
          // `goods.attr` leaves out kinds that aren't in the sale: all others have a price in each group.
          const price = priceIn(group, attr.id)!;
          return {
            ...attr,
            price: centsText(price),
            price_member: centsText(memberPriceOf({ member }, price)),
          };
        }),
      })),
    },
  };
});

const goodsNamed = (name: string) => findGoods('instr(name, ?) = 1', name)[0]!;

function addSeed({ goods: name, groups, month = [], days = 0, label = '', ...terms }: WeeklySeed) {
  const { id: goods } = goodsNamed(name);
  // At midnight, `days` days after today.
  const ends = days && new Date().setHours(24, 0, 0, 0) + days * DAY;
  insert('mall_weekly_goods', { ...terms, goods, month: JSON.stringify(month), label, ends });
  const kinds = rows<{ id: number; price: number }>(
    'SELECT id, price FROM mall_attrs WHERE goods = ? ORDER BY id',
    goods,
  );
  for (const [number, discount] of Object.entries(groups)) {
    const in_group = insert('mall_weekly_groups', { goods, number: Number(number) });
    for (const { id: attr, price } of kinds)
      insert('mall_weekly_kinds', { in_group, attr, price: price - centsOf(discount) });
  }
}

/**
 * Adds an order of the demo resident, as if it had been placed `ordered` days ago. `sent` periods were delivered since;
 * period number `off` is postponed.
 */
function addPastOrder({ goods: name, number, sent, ordered, off }: (typeof orderedByPeriods)[number]) {
  const user = accountByPhone(demo.resident)!;
  const goods = goodsNamed(name);
  const terms = termsOf(goods.id)!;
  const rhythm = rhythmOf(terms);
  const group = groupsOf(goods.id).find((one) => one.number === number)!;
  const kind = goodsToPick(goods, user, { sign }).attr.find(({ stock }) => stock >= number)!;
  const firstDeliveryOf = ({ week_key }: WeeklyBuyDay, orderedAgo: number) =>
    firstDelivery(rhythm, week_key, addDays(today(), -orderedAgo));
  // The latest period should have been delivered yesterday. So the buyer has chosen the delivery day with which an
  // order of three days ago would have had its first delivery yesterday: a first delivery is at least two days after
  // its order.
  const chosen = daysToChoose(rhythm).find((day) => firstDeliveryOf(day, 3) === addDays(today(), -1))!;
  const { week_key, least_time } = chosen;
  const line = { id: goods.id, goods_attr_id: kind.id, num: 1, group_id: group.id, week_key };
  const form = orderFormOf({
    list: [{ mch_id: goods.mch, send_type: 'express', goods_list: [line] }],
  });
  const payment = submit(user, form, sign);
  // The payment has the ids of its orders: here there is only one.
  const [order] = JSON.parse(payment.reference) as [number];
  // Stores the bill at the simulated Alipay: refunds need it.
  alipayOrder(payment);
  completePayment(payment, 'alipay');
  // Takes away the chances in prize games that the order has brought.
  reduceChances(causeOf(order));
  run('UPDATE mall_orders SET created_at = ? WHERE id = ?', daysAgo(ordered), order);
  if (!sent) return;
  // The checkout has planned the deliveries from today on. They have to begin after the day of the order instead.
  const first = firstDeliveryOf(chosen, ordered);
  run(
    'UPDATE mall_order_lines SET goods_info = replace(goods_info, ?, ?) WHERE order_id = ?',
    `${dayText(least_time)}起`,
    `${dayText(first)}起`,
    order,
  );
  planDeliveries(order, deliveryDays(rhythm, week_key, number, first));
  for (const { day } of deliveriesOf(order).slice(0, sent))
    // `pace` is the time from one station of the parcel to the next.
    sendNext(order, { sent: timeOf(`${day} 09:00:00`), pace: DAY / 6 });
  if (off) postponeOrUndo(order, off, 'delay');
}

table('', () => {
  addToShelves(weekly);
  weeklySeeds.forEach(addSeed);
  orderedByPeriods.forEach(addPastOrder);
});
