import { bookDays } from '../goods/bookedDays';
import { giveCoupon, useCoupon } from '../people/coupon';
import { giveCodes } from './ecard';
import { findGoods, goodsToPick } from '../goods/goods';
import { closeLater } from './orderSteps';
import { linesOf, type OrderRow } from '../orderRecords';
import { addParcel, newWaybillNumber, type NewParcel } from './parcel';
import { closeReturned, type RefundRow } from '../refundRecords';
import { storesNear } from '../goods/store';
import { pageIn } from '../sale';
import { accountByPhone, demo } from '../../base/accountRecords';
import { insert, row, run, table } from '../../base/database';
import { mallMoney, newPayment, type PaymentChannel } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { communities } from '../../town/places';
import { COUNTY } from '../../town/town';
import { dayIn, daysAgo } from '../../base/days';
import { centsOf, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { bookingOf, addDays, datesBetween, findAvailableDays } from '@/resources/mall/goods/bookedDays';
import type { SendType } from '@/resources/mall/orders/checkout';
import { courierCompanies } from '@/resources/mall/orders/parcel';
import type { FormEntry } from '@/resources/mall/pages/form';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';
import type { MallOrder, SaleOfOrder } from '@/resources/mall/orders/order';
import { calculatePrice } from '@/resources/mall/orders/pricing';
import { APPROVED, CLOSED, EXCHANGE, REFUND_ONLY, REFUSED, RETURN } from '@/resources/mall/orders/refund';

/**
 * The stages in which demo orders can be, and the fields of the order in each. `status` 1: the order is in effect, as
 * it is paid, or will be paid in cash.
 */
const stages = {
  unpaid: {},
  /** Cancelled before it was paid. */
  closed: { cancel_status: 1 },
  paid: { status: 1, is_pay: 1 },
  /** The buyer asks to cancel the paid order. */
  asked: { status: 1, is_pay: 1, cancel_status: 2 },
  /** Cancelled and refunded. */
  returned: { status: 1, is_pay: 1, cancel_status: 1 },
  /** With cash on delivery, not paid yet. */
  toSend: { status: 1 },
  /** Sent with cash on delivery, not paid yet. */
  toPay: { status: 1, is_send: 1 },
  sent: { status: 1, is_pay: 1, is_send: 1 },
  received: { status: 1, is_pay: 1, is_send: 1, is_confirm: 1 },
  /** Completed: nothing can be returned any more. */
  over: { status: 1, is_pay: 1, is_send: 1, is_confirm: 1, is_sale: 1, commented: 1 },
} satisfies Record<string, Partial<OrderRow>>;

export interface OrderSeed {
  /** The ordered goods: the beginning of their name, and the number of pieces. Each makes a line. */
  goods: Record<string, number>;
  stage: keyof typeof stages;
  /** Days since the order was placed. */
  days: number;
  /** The way of delivery, usually 'express'; empty for codes. */
  way?: SendType | '';
  /** The store for pickup, if it isn't the shop's first. */
  store?: number;
  /** The payment channel, usually 'alipay'; 'huodao' is cash on delivery. */
  road?: PaymentChannel;
  /** In cents: what comes off by coupon and points, and the freight. */
  coupon?: number;
  points?: number;
  freight?: number;
  remark?: string;
  /** The number of nights booked, more than a week ahead. */
  nights?: number;
  /** The sale, if the goods were bought in one. */
  sign?: string;
  /** The price of a piece of each goods in the sale, in cents, if it isn't the usual one. */
  prices?: number[];
  /** The sale's own data on the order (`plugin_data`). */
  pluginData?: SaleOfOrder & Partial<Pick<MallOrder, 'exchange_code'>>;
  /** The answers to the goods' forms, by line. */
  forms?: [form_id: number, entries: FormEntry[]][];
  /** Each parcel with the indexes of its lines. */
  parcels?: [lines: number[], parcel?: NewParcel][];
  /** A refund application for the first line. */
  refund?: Partial<RefundRow>;
}

/** Fields of a parcel that the shop itself brings: `send_type` 2 is without a courier company. */
const broughtByShop = { send_type: 2, express: '', express_no: '' } as const;
/** Fields of an application that is completed, after the buyer has sent the goods back. */
const completed = { ended: 1, status: APPROVED, is_send: 1 } as const;
/** The parcel in which the buyer sends goods back. */
const returnParcel = { express: courierCompanies[1]!, express_no: 'SQ20418837205' };
/** The answers to the form for an embroidered name. */
const embroidery = (name: string): FormEntry[] => [
  { key: 'text', label: '绣上的名字', value: name },
  { key: 'radio', label: '绣线颜色', value: '米白' },
];

/** The orders of the demo resident. */
const ordersOfResident: OrderSeed[] = [
  { goods: { 粗陶茶壶: 1 }, stage: 'unpaid', days: 0 },
  {
    goods: { 奶油草莓: 1, 枣花蜂蜜: 2 },
    stage: 'sent',
    days: 1.6,
    coupon: 10_00,
    freight: 8_00,
    parcels: [[[0, 1], { express_no: 'YL552013847716', remark: '草莓怕压，请轻拿轻放' }]],
  },
  { goods: { 长绒棉毛巾: 2 }, stage: 'paid', days: 0.2, remark: '要浅色的，谢谢' },
  { goods: { 护眼台灯: 1, 抗风长柄伞: 1 }, stage: 'paid', days: 0.9, parcels: [[[0]]] },
  {
    goods: { 幸福树小盆栽: 1, 迷你仙人掌: 2, 榉木餐椅: 1 },
    stage: 'sent',
    days: 2.3,
    parcels: [[[0, 1]], [[2], { ...broughtByShop, content: '大件由商家送货上门，师傅会提前打电话' }]],
  },
  {
    goods: { 鲜活基围虾: 1 },
    stage: 'sent',
    days: 0.02,
    way: 'city',
    freight: 5_00,
    parcels: [
      [
        [0],
        {
          express: '风火轮同城',
          express_no: '',
          city_name: '吴嘉树',
          city_mobile: '13900008812',
          // The ride began 20 minutes ago, and takes an hour: a simulated ride takes 20 times its `pace`.
          sent: Date.now() - DAY / 72,
          pace: DAY / 480,
        },
      ],
    ],
  },
  { goods: { 手工三鲜水饺: 2 }, stage: 'paid', days: 0.1, way: 'offline', road: 'balance' },
  { goods: { 竹浆卷纸: 1 }, stage: 'toPay', days: 1.2, road: 'huodao', freight: 8_00, parcels: [[[0]]] },
  { goods: { 江畔影院观影券: 2 }, stage: 'received', days: 3, way: '' },
  { goods: { 江畔民宿: 1 }, stage: 'paid', days: 1, way: 'offline', nights: 2 },
  { goods: { 小榨花生油: 1 }, stage: 'closed', days: 33 },
  {
    goods: { 羊毛围巾手套礼盒: 1, 触屏针织手套: 1, 加厚毛圈袜: 1, 桂花香薰蜡烛: 1, 玫瑰手工皂: 1 },
    stage: 'received',
    days: 6,
    sign: 'composition',
    parcels: [[[0, 1, 2, 3, 4]]],
    prices: [77_00, 24_90, 29_90, 39_00, 22_00],
    pluginData: {
      // The first three lines are a bundle with fixed goods, the others one that the buyer has put together.
      bundles: [
        { type: 1, size: 3 },
        { type: 2, size: 2 },
      ],
    },
  },
  {
    goods: { 双层便当盒: 1 },
    stage: 'sent',
    days: 2,
    sign: 'integral_mall',
    prices: [29_00],
    parcels: [[[0]]],
    pluginData: { exchange_count: 200, price_name: '积分' },
  },
  {
    goods: { 黄油曲奇铁盒: 1 },
    stage: 'received',
    days: 4,
    sign: 'exchange_claim',
    parcels: [[[0]]],
    pluginData: { exchange_code: { code: 'LLSC-8842-6107' } },
  },
  {
    goods: { 抱抱熊: 2, 水洗棉四件套: 1 },
    stage: 'sent',
    days: 3,
    points: 5_00,
    parcels: [[[0, 1]]],
    forms: [
      [1, embroidery('小满')],
      [
        2,
        [
          { key: 'text', label: '床的尺寸', value: '1.5米' },
          { key: 'img_upload', label: '床的照片', value: ['/images/mall/goods/bear-bed.png'] },
        ],
      ],
    ],
  },
  { goods: { 羊毛围巾手套礼盒: 1 }, stage: 'received', days: 5, road: 'balance', parcels: [[[0]]] },
  { goods: { 老字号五仁酥饼: 1 }, stage: 'asked', days: 0.3 },
  { goods: { 桂花香薰蜡烛: 1 }, stage: 'closed', days: 12 },
  { goods: { 郁金香: 1 }, stage: 'returned', days: 13, road: 'balance' },
  {
    goods: { 每日坚果大罐装: 1, 茉莉花茶: 1 },
    stage: 'over',
    days: 24,
    road: 'balance',
    parcels: [[[0, 1]]],
  },
  // One order for each refund application. Without a `status`, the shop hasn't decided on the application yet.
  // `is_send`: the buyer has sent the goods back; `is_confirm`: the shop has received them.
  ...(
    [
      [
        '牛皮磨牙骨',
        { type: REFUND_ONLY, goods_status: '已收到货', cause: '不想要了', remark: '狗狗不爱吃' },
      ],
      [
        '红富士苹果',
        { type: REFUND_ONLY, goods_status: '已收到货', cause: '商品破损', remark: '底下有三个磕坏了' },
      ],
      ['不粘煎锅', { type: RETURN, status: APPROVED, cause: '质量问题', remark: '锅底不平，火上会转' }],
      [
        '防滑短靴',
        { type: RETURN, status: APPROVED, is_send: 1, ...returnParcel, cause: '不想要了', remark: '' },
      ],
      [
        '三合钢菜刀',
        { ...completed, type: RETURN, is_confirm: 1, is_refund: 1, ...returnParcel, cause: '与描述不符' },
      ],
      [
        '玫瑰手工皂',
        {
          ...completed,
          type: EXCHANGE,
          is_confirm: 1,
          ...returnParcel,
          cause: '香味拿错了，想换成玫瑰的',
          merchant_express: courierCompanies[0]!,
          merchant_express_no: 'YL615520934718',
        },
      ],
      [
        '彩虹风筝',
        {
          type: REFUND_ONLY,
          status: REFUSED,
          ended: 1,
          cause: '其他',
          merchant_remark: '没有说明具体情况，请联系客服',
        },
      ],
      ['羊毛线团', { type: REFUND_ONLY, status: CLOSED, ended: 1, cause: '不想要了' }],
    ] satisfies [string, Partial<RefundRow>][]
  ).map(([name, refund], index): OrderSeed => ({
    goods: { [name]: 1 },
    stage: 'received',
    days: 4.2 + index,
    parcels: [[[0]]],
    refund,
  })),
];

/** The first nights in a row, more than a week ahead, on which a room is free. */
function stayFor({ form_goods: form }: GoodsToPick, { date }: GoodsAttr, nights: number) {
  const availableDays = findAvailableDays(form!, date, dayIn(9));
  for (const first of availableDays.keys()) {
    const days = datesBetween(first, addDays(first, nights));
    const booking = bookingOf(form!, availableDays, days);
    // The last day is that of departure, which isn't booked.
    if (booking) return { ...booking, days: days.slice(0, -1), day: `${first} 至 ${days.at(-1)}` };
  }
}

/** The buyer of a demo order. */
export interface SeedBuyer {
  account: number;
  name: string;
  mobile: string;
  /** The address within the estate: "3号楼2单元1102室" */
  door: string;
}

/**
 * Adds a demo order in the stage that its seed names, and answers its id. The simulated office leaves it there.
 *
 * 1. Finds the goods, and computes the price.
 * 2. Adds the order, and uses its coupon.
 * 3. Adds the lines.
 * 4. Adds the payment, unless the order wasn't paid.
 * 5. Adds the parcels or codes, and the refund application.
 */
export function addOrder(seed: OrderSeed, { account, name, mobile, door }: SeedBuyer) {
  const { way = 'express', road = 'alipay', coupon = 0, points = 0, freight = 0, sign = '' } = seed;
  const orderedAt = Date.now() - seed.days * DAY;
  const lines = Object.entries(seed.goods).map(([beginningOfName, num], index) => {
    const [goods] = findGoods('instr(name, ?) = 1', beginningOfName);
    const pick = goodsToPick(goods!);
    const attr = pick.attr.find(({ stock }) => stock) ?? pick.attr[0]!;
    const stay = seed.nights ? stayFor(pick, attr, seed.nights) : undefined;
    const cost = (seed.prices?.[index] ?? centsOf(stay?.price ?? attr.price)) * num;
    return { goods: goods!, pick, attr, num, stay, cost };
  });
  // In this sale goods are exchanged for a code, and cost nothing.
  const isPaidByCode = sign === 'exchange_claim';
  const priced = calculatePrice({
    costs: lines.map(({ cost }) => (isPaidByCode ? 0 : cost)),
    // The coupon takes `coupon` cents off, without a minimum price (`from`), and applies to all lines.
    ...(coupon && { coupon: { from: 0, cut: coupon, appliesTo: () => true } }),
    points,
    freight,
  });
  const home = communities.find(({ housingName }) => housingName === '滨江花园')!;
  const address = `${home.address}滨江花园${door}`;
  const stage: Partial<OrderRow> = stages[seed.stage];
  /** The points that the sale asks for beside the money. */
  const integral = seed.pluginData?.exchange_count ?? 0;
  const order = insert('mall_orders', {
    account,
    mch: lines[0]!.goods.mch,
    sign,
    created_at: timeChange(orderedAt),
    ...stage,
    received_at: stage.is_confirm ? timeChange(orderedAt + Math.min(3, seed.days / 2) * DAY) : '',
    pay_type: { huodao: 2, balance: 3, alipay: 1, wxpay: 1 }[road],
    // All in cents: the price without discounts, then the discounts, the freight, and what the buyer pays.
    original: priced.cost,
    member: 0,
    reduced: 0,
    coupon: priced.coupon,
    points: priced.points,
    freight,
    total: priced.total,
    // All points that the order took: one for each cent of the discount, and those that the sale asks for.
    integral: priced.points + integral,
    send_type: way,
    name,
    mobile,
    store: way === 'offline' ? (seed.store ?? storesNear(undefined, lines[0]!.goods.mch)[0]!.id) : null,
    address: way === 'express' || way === 'city' ? address : '',
    region: way ? COUNTY : null, // the county of the address or the store
    ...(way === 'city' ? { latitude: home.latitude, longitude: home.longitude } : {}),
    remark: seed.remark ?? '',
    order_form: '[]',
    plugin_data: JSON.stringify(seed.pluginData ?? {}),
    cancel_data:
      seed.stage === 'asked'
        ? JSON.stringify({ cause: '不想要了', remark: '家里已经买了', mobile, image_list: [] })
        : '{}',
  });
  if (coupon) {
    const couponKind = row<{ id: number }>(`SELECT id FROM mall_coupons WHERE name = '老邻居感谢券'`)!;
    // The coupon became valid nine days ago.
    const validInDays = -9;
    useCoupon(giveCoupon(account, couponKind.id, validInDays), order);
  }
  lines.forEach(({ goods, pick, attr, num, stay }, index) => {
    const { cost, reduced, coupon, points, paid } = priced.lines[index]!;
    const [form_id, form_data] = seed.forms?.[index] ?? [0, []];
    insert('mall_order_lines', {
      order_id: order,
      sign,
      goods: goods.id,
      attr: attr.id,
      num,
      cost,
      reduced,
      coupon,
      points,
      paid,
      goods_info: JSON.stringify({
        name: pick.name,
        cover_pic: pick.cover_pic,
        attr_list: attr.attr_list,
        // Goods that had their sale's own price link to the page of that sale.
        page_url: seed.prices ? pageIn(sign, goods.id, goods.mch) : pick.page_url,
        goods_attr: {
          id: attr.id,
          pic_url: pick.cover_pic,
          ...(stay && { select_date: { day: stay.day, data: stay.date.data } }),
        },
      }),
      // The first line has all points.
      integral: index === 0 ? integral : 0,
      form_id,
      form_data: JSON.stringify(form_data),
    });
    if (stay) bookDays(order, attr.id, stay.days, num);
  });
  const lineIds = linesOf(order).map(({ id }) => id);

  // Orders with cash on delivery have a payment as soon as the buyer has chosen to pay in cash.
  const hasPayment = seed.stage !== 'unpaid' && seed.stage !== 'closed';
  if (hasPayment) {
    const payment = newPayment({
      account,
      kind: 'mall order',
      title: '商城订单',
      amount: priced.total,
      roads: [road],
      reference: JSON.stringify([order]),
    });
    // Makes the payment known to the simulated Alipay, which can only refund known ones.
    if (road === 'alipay') alipayOrder(payment);
    if (road === 'balance') {
      mallMoney.change(account, -priced.total, payment.title, payment.no, timeChange(orderedAt));
      if (seed.stage === 'returned')
        mallMoney.change(
          account,
          priced.total,
          '商城订单退款',
          // The number of the payment's first refund.
          `${payment.no}-1`,
          timeChange(orderedAt + DAY / 4),
        );
    }
    run('UPDATE payments SET road = ?, paid_at = ? WHERE id = ?', road, orderedAt, payment.id);
    run('UPDATE mall_orders SET payment = ? WHERE id = ?', payment.id, order);
    // Refunds of the order are paid back through the payments in this table.
    insert('mall_order_money', { order_id: order, payment: payment.id, cents: priced.total });
  }
  for (const [lineIndexes, parcel] of seed.parcels ?? [])
    addParcel(
      order,
      lineIndexes.map((index) => lineIds[index]!),
      {
        express: courierCompanies[0]!,
        express_no: newWaybillNumber(),
        sent: orderedAt + DAY / 8,
        // The unit of time in which the simulated journey is measured: the higher, the slower.
        pace: DAY / 12,
        received: stage.is_confirm ? orderedAt + 2 * DAY : null,
        ...parcel,
      },
    );
  if (way === '') giveCodes(order);
  if (seed.refund) addRefund(order, lineIds[0]!, { mobile, ...seed.refund });
  return order;
}

/** Adds a refund application for a line, with the parcels in which goods were sent back or exchanged. */
function addRefund(order_id: number, line: number, refund: Partial<RefundRow>) {
  const { paid: price, num } = linesOf(order_id).find(({ id }) => id === line)!;
  const id = insert('mall_refunds', {
    order_id,
    line,
    goods_status: '',
    remark: '',
    pic_list: '[]',
    // The cents that the buyer has asked for, and those that the office has approved: none for an exchange.
    ...(refund.type === EXCHANGE ? { asked: 0, price: 0 } : { asked: price, price }),
    refunded: refund.is_refund ? price : 0,
    pieces: refund.is_refund && refund.type === RETURN ? num : 0,
    asked_at: daysAgo(2),
    ...refund,
  } as Record<string, string | number>);
  // Marks the order as returned if all its lines are.
  if (refund.is_refund) closeReturned(order_id);
  const travel = { refund: id, sent: Date.now() - DAY, pace: DAY / 4 };
  if (refund.express_no)
    addParcel(order_id, [], {
      ...travel,
      express: refund.express!,
      express_no: refund.express_no,
      back: 1, // from the buyer to the shop
      received: refund.is_confirm ? Date.now() - DAY / 4 : null,
    });
  if (refund.merchant_express_no)
    addParcel(order_id, [], {
      ...travel,
      pace: DAY / 12,
      express: refund.merchant_express!,
      express_no: refund.merchant_express_no,
    });
}

// Without a schema, `table` only adds demo data. The orders stay in their stage, except that unpaid ones are closed
// after a while.
table('', () => {
  const { id: account, name, phone } = accountByPhone(demo.resident)!;
  const resident = { account, name, mobile: phone!, door: '3号楼2单元1102室' };
  // In reverse, so that pages show the refund applications in the sequence above: these all have the same time, and
  // then the highest id comes first.
  for (const seed of [...ordersOfResident].reverse()) {
    const order = addOrder(seed, resident);
    if (seed.stage === 'unpaid') closeLater(order);
  }
});
