import type { AccountRow } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { row, rows, run, table } from '../base/database';
import { centsText } from '@/resources/base/format';
import { goodsInShort } from '@/resources/base/goodsInShort';
import type { PreviewLine, SendType } from '@/resources/mall/orders/checkout';
import type { OrderedGoods } from '@/resources/mall/orders/order';

/** An order: what a buyer has ordered of one shop. Its sums are in cents, and stay as they were when it was ordered. */
export interface OrderRow {
  id: number;
  /** The order number that users read: the time of the order, and the last digits of its id. */
  no: string;
  account: number;
  mch: number;
  /** The name of the sale in which all lines were sold; empty for ordinary goods, and for lines of several sales. */
  sign: string;
  /** 1: the order is in effect: it is paid, or will be paid in cash. */
  status: 0 | 1;
  /**
   * 1: the order is paid, but the shop can't send it yet: its sale still has to start it, for example once a group is
   * full.
   */
  waits: 0 | 1;
  /** 1: the money has arrived. */
  is_pay: 0 | 1;
  /** 1: online. 2: in cash, on delivery or pickup. 3: from the balance. */
  pay_type: 1 | 2 | 3;
  /** The payment by which the order was paid, or accepted for cash on delivery. */
  payment: number | null;
  /** 1: all goods are sent, or handed over. */
  is_send: 0 | 1;
  /** 1: the order is received. */
  is_confirm: 0 | 1;
  /** Empty until the order is received. */
  received_at: string;
  /** 1: the after-sales period is over: nothing can be returned any more. */
  is_sale: 0 | 1;
  /** 1: the order was sent, and all its goods or all their money went back. The shop keeps the freight. */
  returned: 0 | 1;
  /** 1: the buyer has reviewed the goods. */
  commented: 0 | 1;
  /**
   * 1: closed, as the order was cancelled or not paid in time. 2: the buyer asks to cancel the order, for the reasons
   * in `cancel_data`.
   */
  cancel_status: 0 | 1 | 2;
  cancel_data: string;
  /** When the buyer asked to cancel; empty until then. */
  cancel_asked_at: string;
  created_at: string;
  /** The price of the goods without discounts. The next five fields are deducted from it. */
  original: number;
  /** The discounts for members, by their level and by the paid card. */
  member: number;
  /** The discount by a promotion. */
  reduced: number;
  /** The discount by a coupon. */
  coupon: number;
  /** The discount by points: one cent for each. */
  points: number;
  /** The shop's own change of the price; below 0 if the shop has raised it. */
  back: number;
  freight: number;
  total: number;
  /** The number of points that the order took: those for a discount (`points`), and those asked beside the money. */
  integral: number;
  /**
   * Cents to deduct from the order's next refund. They are the value of cards that came with the order and that the
   * buyer has used, as far as the last refund was too small to cover it.
   */
  owes: number;
  /** 'express': by a courier company, 'city': by a rider, 'offline': picked up at a store; empty for codes. */
  send_type: SendType | '';
  /** The store where the buyer picks the order up. */
  store: number | null;
  /** The receiver and the address, as they were when the order was placed. */
  name: string;
  mobile: string;
  address: string;
  /** The position of the address, if a rider delivers. */
  latitude: number | null;
  longitude: number | null;
  /**
   * The official code of the county to which the order is sent, or where it is picked up; null if nothing is handed
   * over.
   */
  region: number | null;
  remark: string;
  /** The shop's own note; the buyer never reads it. */
  seller_remark: string;
  /** As JSON: the answers to the shop's form, and what the sale keeps. */
  order_form: string;
  plugin_data: string;
}

/** A line of an order: some pieces of one kind of goods. */
export interface LineRow {
  id: number;
  order_id: number;
  /** The name of the sale in which the line was sold, and the sale's own data on the line (`own`), as JSON. */
  sign: string;
  own: string;
  goods: number;
  attr: number;
  num: number;
  /** The goods as they were when ordered, as JSON. */
  goods_info: string;
  /** The price in cents after the discounts for members, and what came off it by a promotion, a coupon and points. */
  cost: number;
  reduced: number;
  coupon: number;
  /** One cent for each point. */
  points: number;
  /** The cents that were left to pay. */
  paid: number;
  /** The number of points asked beside the money, without those for a discount. */
  integral: number;
  /** The number of pieces that were refunded without an application, and the cents refunded for them. */
  gone: number;
  gone_paid: number;
  /** Rewards for buying the line, less what was taken back: points, and cents on the balance. */
  gift_points: number;
  gift_balance: number;
  /** The form of the goods that the buyer filled in, and the answers as JSON. */
  form_id: number;
  form_data: string;
}

// `mall_order_money` has the payments of each order: `cents` were paid, and `back` cents of these refunded. In
// `mall_orders`, `back` is the shop's change of the price.
table(
  `CREATE TABLE mall_orders (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, mch INTEGER NOT NULL, sign TEXT NOT NULL,
    status INTEGER NOT NULL DEFAULT 0, waits INTEGER NOT NULL DEFAULT 0, is_pay INTEGER NOT NULL DEFAULT 0, pay_type INTEGER NOT NULL DEFAULT 1,
    payment INTEGER REFERENCES payments, is_send INTEGER NOT NULL DEFAULT 0, is_confirm INTEGER NOT NULL DEFAULT 0,
    received_at TEXT NOT NULL DEFAULT '', is_sale INTEGER NOT NULL DEFAULT 0, returned INTEGER NOT NULL DEFAULT 0, commented INTEGER NOT NULL DEFAULT 0,
    cancel_status INTEGER NOT NULL DEFAULT 0, cancel_data TEXT NOT NULL DEFAULT '{}',
    cancel_asked_at TEXT NOT NULL DEFAULT '',
    created_at TEXT NOT NULL, original INTEGER NOT NULL,
    member INTEGER NOT NULL, reduced INTEGER NOT NULL, coupon INTEGER NOT NULL, points INTEGER NOT NULL,
    back INTEGER NOT NULL DEFAULT 0, freight INTEGER NOT NULL, total INTEGER NOT NULL CHECK (total >= 0),
    integral INTEGER NOT NULL, owes INTEGER NOT NULL DEFAULT 0, send_type TEXT NOT NULL, store INTEGER,
    name TEXT NOT NULL, mobile TEXT NOT NULL, address TEXT NOT NULL,
    latitude REAL, longitude REAL, region INTEGER, remark TEXT NOT NULL, seller_remark TEXT NOT NULL DEFAULT '',
    order_form TEXT NOT NULL, plugin_data TEXT NOT NULL,
    no TEXT AS (
      replace(replace(replace(substr(created_at, 1, 16), '-', ''), ':', ''), ' ', '') || substr('000' || id, -4)
    ),
    CHECK (total = original - member - reduced - coupon - points - back + freight)
  );
  CREATE INDEX mall_orders_of ON mall_orders (account, created_at);
  CREATE INDEX mall_orders_at ON mall_orders (created_at);
  CREATE INDEX mall_orders_picked ON mall_orders (store, is_send, status);
  CREATE TABLE mall_order_lines (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, sign TEXT NOT NULL,
    own TEXT NOT NULL DEFAULT '{}', goods INTEGER NOT NULL REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL,
    goods_info TEXT NOT NULL, cost INTEGER NOT NULL, reduced INTEGER NOT NULL, coupon INTEGER NOT NULL,
    points INTEGER NOT NULL, paid INTEGER NOT NULL CHECK (paid >= 0), integral INTEGER NOT NULL,
    gone INTEGER NOT NULL DEFAULT 0, gone_paid INTEGER NOT NULL DEFAULT 0,
    gift_points INTEGER NOT NULL DEFAULT 0, gift_balance INTEGER NOT NULL DEFAULT 0,
    form_id INTEGER NOT NULL, form_data TEXT NOT NULL
  );
  CREATE INDEX mall_lines_of ON mall_order_lines (order_id);
  CREATE INDEX mall_lines_with ON mall_order_lines (goods);
  CREATE INDEX mall_orders_in ON mall_orders (mch, created_at);
  CREATE TABLE mall_order_money (
    order_id INTEGER NOT NULL REFERENCES mall_orders, payment INTEGER NOT NULL REFERENCES payments,
    cents INTEGER NOT NULL CHECK (cents >= 0), back INTEGER NOT NULL DEFAULT 0 CHECK (back <= cents),
    PRIMARY KEY (order_id, payment)
  );`,
);

/** Adds up the values that `valueOf` reads from each record. */
export const sumOf = <T>(records: T[], valueOf: (record: T) => number, start = 0) =>
  records.reduce((sum, record) => sum + valueOf(record), start);

/** Whether an order is closed or completely returned: neither buyer nor office can do anything with it. */
export const isOrderClosed = ({ cancel_status, returned }: OrderRow) => cancel_status === 1 || returned === 1;
/** Condition in SQL for orders that are closed or completely returned. */
export const CLOSED_SQL = '(cancel_status = 1 OR returned = 1)';
/** Condition in SQL for orders that count as sold. */
export const SOLD_SQL = 'is_pay = 1 AND cancel_status <> 1';
/** Condition in SQL for orders that wait for their payment; those with cash on delivery don't. */
export const UNPAID_SQL = 'status = 0 AND is_pay = 0 AND pay_type <> 2 AND cancel_status = 0';

export const findOrder = (id: number) => row<OrderRow>('SELECT * FROM mall_orders WHERE id = ?', id);

/** The user's own order; refuses those of other users. */
export function ownOrder({ id: account }: Pick<AccountRow, 'id'>, id: number) {
  const order = findOrder(id);
  if (order?.account !== account) throw new Refusal('订单不存在', 404);
  return order!;
}

export const linesOf = (order: number) =>
  rows<LineRow>('SELECT * FROM mall_order_lines WHERE order_id = ? ORDER BY id', order);

/** Names the goods of some orders in short. */
export const goodsSummary = (orders: number[]) =>
  goodsInShort(
    rows(
      `SELECT goods_info ->> 'name' AS name, num FROM mall_order_lines
       WHERE order_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
      JSON.stringify(orders),
    ),
  );

/**
 * Adds `num` pieces to the number sold of the line's goods, or takes them off if below 0. Lines that cost nothing, such
 * as gifts, were counted with the order that paid for them.
 */
export const countSold = ({ goods, cost, integral }: LineRow, num: number) =>
  (cost || integral) && run('UPDATE mall_goods SET sold = max(0, sold + ?) WHERE id = ?', num, goods);

/**
 * The share that the first `pieces` of a line have in a sum of the whole line, such as its price. The share of the
 * fourth piece is that of the first four less that of the first three: so no cent is lost by rounding.
 */
export const shareOfFirst = ({ num }: Pick<LineRow, 'num'>, lineSum: number, pieces: number) =>
  Math.round((lineSum * pieces) / num);

/** The number of points that a line took: those for a discount, and those asked beside the money. */
export const pointsTaken = ({ points, integral }: Pick<LineRow, 'points' | 'integral'>) => points + integral;

/**
 * The number of points that an order took, less those returned with single pieces. Applications for a refund don't
 * count.
 */
export const pointsLeftIn = ({ integral }: OrderRow, lines: LineRow[]) =>
  integral - sumOf(lines, (line) => shareOfFirst(line, pointsTaken(line), line.gone));

/**
 * The app's numbers for the ways of delivery (`send_type`). Codes (''), which aren't delivered, have that of couriers.
 */
export const sendCodes = { express: 0, '': 0, offline: 1, city: 2 } as const;

/**
 * Cents paid for an order so far, also before it was placed, such as a deposit. The payment of an order with cash on
 * delivery only counts once the cash was collected (`is_pay`).
 */
export const paidFor = (order: number) =>
  row<{ cents: number }>(
    `SELECT coalesce(sum(cents), 0) AS cents FROM mall_order_money AS money JOIN mall_orders ON id = order_id
     WHERE order_id = ? AND (is_pay OR money.payment IS NOT mall_orders.payment)`,
    order,
  )!.cents;

/** The goods of a line, as they were when ordered. */
export function orderedGoods({ goods_info, num, cost, integral }: LineRow): Required<OrderedGoods> {
  const { cover_pic, goods_attr, ...goods } = JSON.parse(goods_info) as PreviewLine & { page_url: string };
  return {
    name: goods.name,
    page_url: goods.page_url,
    attr_list: goods.attr_list,
    pic_url: cover_pic,
    goods_attr: { ...goods_attr, name: goods.name, cover_pic: goods_attr.pic_url || cover_pic },
    num,
    price: centsText(cost / num),
    custom_currency: integral ? [`${integral / num}积分`] : [],
  };
}

/** Cents refunded for an order so far. */
export const refundedFor = (order: number) =>
  row<{ cents: number }>(
    'SELECT coalesce(sum(back), 0) AS cents FROM mall_order_money WHERE order_id = ?',
    order,
  )!.cents;
