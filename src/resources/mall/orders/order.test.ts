/*
 * Checks what a user sees and can do for an order in each of its states, and how its lines and
 * searches read as text. The large table starts from one paid order, changes a few fields, and
 * joins the results of five functions into one string. A row therefore also proves which buttons
 * are absent. The later tests cover unsent lines, the texts of a line whose data comes in several
 * shapes, and the summary of a search.
 */
import { expect, test } from 'vitest';
import {
  afterSalesFor,
  canCancelForRefund,
  lineTexts,
  unsentLines,
  orderLook,
  orderSteps,
  searchText,
  trackingPage,
  type MallOrder,
  type OrderLine,
  type Parcel,
  type PartialLine,
} from './order';

/**
 * Both fields are needed: the row for a forming group sets `status` to 0 but stays paid, and
 * expects no payment button.
 */
const unpaid = { status: 0, is_pay: 0 };
/**
 * `status` stays 1 here, so the order counts as accepted although nothing is paid. The row that
 * sets it to 0 expects no text and no buttons at all.
 */
const atDoor = { pay_type: 2, is_pay: 0 };
const closed = { new_status: 2, cancel_status: 1 };
/**
 * There are no parcels in it, so rows without `sent` expect no tracking page even though `is_send`
 * is 1.
 */
const done = { is_send: 1, is_confirm: 1, action_status: { is_show_comment: 1 } };
/**
 * This is the `send_type` of the order. Parcels have a field of the same name with other meanings:
 * a parcel with 1 has tracking, an order with 1 is picked up.
 */
const byHand = { send_type: 1 };

/**
 * Each argument makes one parcel, and its index serves as the id of both the parcel and the line
 * in it. Without arguments both lists are empty, not missing. `expressRelation` stays empty, so
 * the parcels themselves name no line.
 */
const parcels = (...ways: Parcel['send_type'][]) => ({
  detailExpress: ways.map((send_type, id) => ({ id, send_type, expressRelation: [] }) as unknown as Parcel),
  detailExpressRelation: ways.map((_, id) => ({ order_detail_id: id, order_detail_express_id: id })),
});
/**
 * Rows that spread `parcels(...)` after this replace its single parcel and keep `is_send`.
 */
const sent = { is_send: 1, ...parcels(1) };

/** An order with four deliveries, of which this one is the latest. */
const period = (week_number: number, is_send: 0 | 1, is_confirm: 0 | 1 = 0) => ({
  sign: 'weekly_buy',
  plugin_data: {
    extra: {
      weekly_buy: { week_number: 4, express_list: [], now_express: { week_number, is_send, is_confirm } },
    },
  },
});

/**
 * For each order: its state, the buttons in the list and on its own page, the button of a line, and the page with its
 * tracking.
 */
test.each<[what: string, changes: object, comes: string, line?: object]>([
  ['unpaid', unpaid, '取消 付款'],
  ['an unpaid group buy', { ...unpaid, sign: 'pintuan' }, '待付款 取消 付款'],
  ['a group that is forming', { status: 0, sign: 'pintuan' }, '拼团中'],
  ['closed unpaid', { ...unpaid, ...closed }, '已关闭'],
  ['closed and given back', closed, '已关闭'],
  [
    'closed with a group that failed',
    { ...closed, sign: 'community', plugin_data: { community: { failed: '未成团' } } },
    '未成团，已退款',
  ],
  ['sent for cash, and closed', { ...atDoor, is_send: 1, ...closed }, '已关闭', {}],

  ['paid', {}, '在路上 申请退款'],
  ['a gift', { sign: 'gift' }, '在路上'],
  ['partly sent', parcels(1), '在路上 物流 > express-list'],
  ['sent', sent, '在路上 物流 确认收货 申请售后 > express-detail'],
  ['sent in two parcels', { ...sent, ...parcels(1, 1) }, '在路上 物流 确认收货 申请售后 > express-list'],
  ['sent in another way', { ...sent, ...parcels(2) }, '在路上 物流 确认收货 申请售后 > express-list'],
  [
    'brought by the rider of a company',
    { ...sent, ...parcels(1), send_type: 2 },
    '在路上 物流 确认收货 申请售后 > city-map',
  ],
  [
    'brought by a rider of the shop',
    { ...sent, ...parcels(2), send_type: 2 },
    '在路上 物流 确认收货 申请售后 > express-list',
  ],
  ['sent to a community', { is_send: 1, sign: 'community' }, '在路上 申请售后'],
  ['received', { ...sent, ...done }, '在路上 评价 申请售后 > express-detail'],
  ['received and asked back', done, '在路上 评价 售后详情', { refund: {} }],

  ['to be picked up', byHand, '在路上 核销码 申请退款'],
  ['picked up', { ...byHand, ...done }, '在路上 评价 申请售后'],
  [
    'a community’s, of which nothing more is told',
    { ...byHand, sign: 'community' },
    '在路上 核销码 申请退款',
  ],
  ['to be picked up for cash', { ...byHand, ...atDoor }, '在路上 核销码 申请退款'],
  ['the same, but called off', { ...byHand, ...atDoor, cancel_status: 2 }, '在路上 申请退款'],

  ['not accepted for cash yet', { ...atDoor, status: 0 }, ''],
  ['accepted for cash', atDoor, '在路上 申请退款'],
  ['sent for cash', { ...atDoor, ...sent }, '在路上 物流 确认收货 申请售后 > express-detail'],

  ['before the first of four periods', period(1, 0), '在路上 申请退款'],
  ['the second of four periods', period(2, 1), '在路上'],
  ['the last period', { is_send: 1, ...period(4, 1) }, '在路上 确认收货 申请售后'],
  ['the last period, received', { is_send: 1, ...period(4, 1, 1) }, '在路上 申请售后'],

  ['a code', { ...done, goods_type: 'ecard' }, '在路上 评价'],
])('%s', (_, changes, comes, line = { is_show_apply_refund: true }) => {
  // `changes` comes last so that it wins over the defaults. The spread is shallow: a row that sets
  // `action_status` or `plugin_data` replaces the whole object.
  const order = {
    id: 7,
    status: 1,
    status_text: '在路上',
    new_status: 0,
    is_pay: 1,
    pay_type: 1,
    send_type: 0,
    is_send: 0,
    is_confirm: 0,
    cancel_status: 0,
    action_status: { is_show_comment: 0 },
    sign: '',
    goods_type: 'goods',
    plugin_data: {},
    ...parcels(),
    ...changes,
  } as unknown as MallOrder;
  // The default `line` applies only to rows that leave it out. A row with `{}` tests a line for
  // which no refund can be requested.
  const entry = afterSalesFor(order, line as OrderLine);
  // The first element is the path of the page; only its last part is compared, after a ">".
  const way = trackingPage(order);
  const all = [
    orderLook(order).text,
    ...orderSteps(order),
    canCancelForRefund(order) && '申请退款',
    entry && { apply: '申请售后', details: '售后详情' }[entry],
    way && `> ${way[0].split('/').at(-1)}`,
  ];
  // Steps that don't apply are falsy and drop out. The row "sent" gives its text, two steps, no
  // cancellation, the after-sales entry and the page: "在路上 物流 确认收货 申请售后 > express-detail".
  expect(all.filter(Boolean).join(' ')).toBe(comes);
});

// While the only parcel names no line, nothing can be said to be unsent, so the result is empty.
// Once it names `kite`, `socks` remains. The second check depends on the change made to the same
// order just before it.
test('unsent lines follow from the parcels, some of which name no line', () => {
  const [kite, socks] = [{ id: 1 }, { id: 2 }] as OrderLine[];
  const order = { ...parcels(1), detail: [kite, socks] } as MallOrder;
  expect(unsentLines(order)).toEqual([]);
  order.detailExpress[0]!.expressRelation = [{ orderDetail: kite }];
  expect(unsentLines(order)).toEqual([socks]);
});

/** The goods of a line, as some servers send them. */
const told = {
  pic_url: '/cover.png',
  page_url: '',
  goods_attr: { name: '水饺', cover_pic: '', pic_url: '' },
};
const attr_list = [{ attr_group_name: '口味', attr_name: '三鲜' }];
// The rows fix which source wins. A name in `goods_info` goes before the one in `goods_attr`, and
// the price per piece before the total. With a total alone, two pieces show it as a sum, while for
// one piece it is the price itself. A price of 0.00 gives way to the points.
test.each<[what: string, line: PartialLine, reads: string]>([
  [
    'as it was ordered',
    { goods_info: { ...told, name: '大水饺', attr_list, num: 2, price: '19.90' }, total_price: '35.00' },
    '大水饺 /cover.png 三鲜 ×2 ¥19.90',
  ],
  [
    'with what the line adds',
    { goods_info: told, attr_list, num: 2, total_price: '39.80' },
    '水饺 /cover.png 三鲜 ×2 共¥39.80',
  ],
  [
    'by its goods alone',
    { goods: { goodsWarehouse: { name: '汤圆', cover_pic: '/now.png' } }, num: 1, total_price: '9.00' },
    '汤圆 /now.png ×1 ¥9.00',
  ],
  [
    'for points',
    { goods_info: { ...told, num: 1, price: '0.00', custom_currency: ['100积分'] } },
    '水饺 /cover.png ×1 100积分',
  ],
  [
    'for a day',
    { goods_info: told, num: 1, select_date: { day: '2026-12-24' } },
    '水饺 /cover.png ×1 2026-12-24',
  ],
])('the goods of a line %s', (_, line, reads) => {
  // The sum gets a mark of its own, so that a total can't pass for a price per piece.
  const { name, picture, options, pieces, price, sum, day } = lineTexts(line);
  expect([name, picture, options, pieces, price, sum && `共${sum}`, day].filter(Boolean).join(' ')).toBe(
    reads,
  );
});

// An empty `start` counts as missing, so the end stands alone without "至". The comma appears only
// between a period and a keyword.
test.each([
  [{ start: '2026-12-01', end: '2026-12-24' }, '2026-12-01至2026-12-24'],
  [{ start: '', end: '2026-12-24', keyword: '草莓' }, '2026-12-24,草莓'],
  [{ keyword: '草莓' }, '草莓'],
  [{}, ''],
])('a search for %o reads "%s"', (search, text) => expect(searchText(search)).toBe(text));
