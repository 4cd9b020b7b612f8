import { row, rows, run, table } from '../base/database';
import type { SendType } from '@/resources/mall/order';

/** What was ordered of one shop. Its sums are in cents, and stay as they were when it was ordered. */
export interface MallOrder {
  id: number;
  account: number;
  mch: number;
  /** The sale in which all of it was sold; empty for ordinary goods, and for a mixture. */
  sign: string;
  /** 1: in effect. */
  status: 0 | 1;
  is_pay: 0 | 1;
  /** 1: online. 2: cash on delivery. 3: from the balance. */
  pay_type: 1 | 2 | 3;
  /** 1: closed. */
  cancel_status: 0 | 1;
  created_at: string;
  /** What the goods cost everybody, what comes off for members, and by the three discounts. */
  original: number;
  member: number;
  reduced: number;
  coupon: number;
  points: number;
  freight: number;
  total: number;
  /** All the mall's points that it has taken, with those that were asked beside the money. */
  integral: number;
  /** Empty where nothing is handed over. */
  send_type: SendType | '';
  /** The store where it is picked up. */
  store: number | null;
  /** Who gets it and where, as it was when it was ordered. */
  name: string;
  mobile: string;
  address: string;
  remark: string;
  /** As JSON: the answers to the shop's form, and what the sale keeps. */
  order_form: string;
  plugin_data: string;
}

export interface MallOrderLine {
  id: number;
  order_id: number;
  sign: string;
  goods: number;
  attr: number;
  num: number;
  /** The goods as they were, as JSON. */
  goods_info: string;
  /** What it cost, what came off it, and what is paid for it, in cents; and the points beside that. */
  cost: number;
  reduced: number;
  coupon: number;
  points: number;
  paid: number;
  integral: number;
  /** The form that it was ordered with, and its answers as JSON. */
  form_id: number;
  form_data: string;
}

table(
  `CREATE TABLE mall_orders (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, mch INTEGER NOT NULL, sign TEXT NOT NULL,
    status INTEGER NOT NULL DEFAULT 0, is_pay INTEGER NOT NULL DEFAULT 0, pay_type INTEGER NOT NULL DEFAULT 1,
    cancel_status INTEGER NOT NULL DEFAULT 0, created_at TEXT NOT NULL, original INTEGER NOT NULL,
    member INTEGER NOT NULL, reduced INTEGER NOT NULL, coupon INTEGER NOT NULL, points INTEGER NOT NULL,
    freight INTEGER NOT NULL, total INTEGER NOT NULL CHECK (total >= 0), integral INTEGER NOT NULL,
    send_type TEXT NOT NULL, store INTEGER, name TEXT NOT NULL, mobile TEXT NOT NULL, address TEXT NOT NULL,
    remark TEXT NOT NULL, order_form TEXT NOT NULL, plugin_data TEXT NOT NULL,
    CHECK (total = original - member - reduced - coupon - points + freight)
  );
  CREATE INDEX mall_orders_of ON mall_orders (account, created_at);
  CREATE TABLE mall_order_lines (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, sign TEXT NOT NULL,
    goods INTEGER NOT NULL REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL,
    goods_info TEXT NOT NULL, cost INTEGER NOT NULL, reduced INTEGER NOT NULL, coupon INTEGER NOT NULL,
    points INTEGER NOT NULL, paid INTEGER NOT NULL CHECK (paid >= 0), integral INTEGER NOT NULL,
    form_id INTEGER NOT NULL, form_data TEXT NOT NULL
  );
  CREATE INDEX mall_lines_of ON mall_order_lines (order_id);
  CREATE INDEX mall_lines_with ON mall_order_lines (goods);`,
);

export const sumOf = <T>(all: T[], of: (one: T) => number) => all.reduce((sum, one) => sum + of(one), 0);

export const findOrder = (id: number) => row<MallOrder>('SELECT * FROM mall_orders WHERE id = ?', id);

export const linesOf = (order: number) =>
  rows<MallOrderLine>('SELECT * FROM mall_order_lines WHERE order_id = ? ORDER BY id', order);

/** How many pieces of some goods stand in somebody's orders; those of a sale count for its own limits. */
export const boughtBy = (account: number, goods: number) =>
  row<{ num: number }>(
    `SELECT coalesce(sum(num), 0) AS num FROM mall_order_lines JOIN mall_orders ON mall_orders.id = order_id
     WHERE goods = ? AND account = ? AND cancel_status = 0 AND mall_order_lines.sign = ''`,
    ...[goods, account],
  )!.num;

/** Closes an order unless it is paid, or will be at the door; of two steps at the same moment one counts. */
export const markClosed = (id: number) =>
  run(
    `UPDATE mall_orders SET cancel_status = 1
     WHERE id = ? AND status = 0 AND is_pay = 0 AND pay_type <> 2 AND cancel_status = 0`,
    id,
  ).changes > 0;
