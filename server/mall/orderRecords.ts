import type { AccountRow } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { row, rows, run, table } from '../base/database';
import { centsText } from '@/resources/base/format';
import { goodsInShort } from '@/resources/base/goodsInShort';
import type { PreviewLine, SendType } from '@/resources/mall/orders/checkout';
import type { OrderedGoods } from '@/resources/mall/orders/order';

/** What was ordered of one shop. Its sums are in cents, and stay as they were when it was ordered. */
export interface OrderRow {
  id: number;
  /** What people read as its number. */
  no: string;
  account: number;
  mch: number;
  /** The sale in which all of it was sold; empty for ordinary goods, and for a mixture. */
  sign: string;
  /** 1: in effect. */
  status: 0 | 1;
  /** 1: it is paid, and its sale has to start it before it can be sent. */
  waits: 0 | 1;
  is_pay: 0 | 1;
  /** 1: online. 2: cash on delivery. 3: from the balance. */
  pay_type: 1 | 2 | 3;
  /** By which it was paid, or accepted. */
  payment: number | null;
  /** 1: all of it is sent, or handed over. */
  is_send: 0 | 1;
  is_confirm: 0 | 1;
  /** Empty until then. */
  received_at: string;
  /** 1: nothing can be given back any more. */
  is_sale: 0 | 1;
  /** 1: it was sent, and all of it has gone back, or all of its money. The freight stays with the shop. */
  returned: 0 | 1;
  commented: 0 | 1;
  /** 1: closed. 2: the buyer wants to call it off, for what `cancel_data` says. */
  cancel_status: 0 | 1 | 2;
  cancel_data: string;
  /** When they asked for that; empty until then. */
  cancel_asked_at: string;
  created_at: string;
  /**
   * What the goods cost everybody, what comes off for members, by the three discounts, and by the shop's own hand: below
   * 0 that has made it dearer.
   */
  original: number;
  member: number;
  reduced: number;
  coupon: number;
  points: number;
  back: number;
  freight: number;
  total: number;
  /** All the mall's points that it has taken, with those that were asked beside the money. */
  integral: number;
  /** What cards that came with it are worth, and no refund was large enough for yet. */
  owes: number;
  /** Empty where nothing is handed over. */
  send_type: SendType | '';
  /** The store where it is picked up. */
  store: number | null;
  /** Who gets it and where, as it was when it was ordered. */
  name: string;
  mobile: string;
  address: string;
  /** Where that is on the map, as far as a rider has to know it. */
  latitude: number | null;
  longitude: number | null;
  /** The official code of the county where it goes, or is picked up; null where nothing is handed over. */
  region: number | null;
  remark: string;
  /** The shop's note; its buyer never reads it. */
  seller_remark: string;
  /** As JSON: the answers to the shop's form, and what the sale keeps. */
  order_form: string;
  plugin_data: string;
}

export interface LineRow {
  id: number;
  order_id: number;
  /** Its sale, and what it carries for that, as JSON. */
  sign: string;
  own: string;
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
  /** The pieces that went back without an application, and what was paid for them. */
  gone: number;
  gone_paid: number;
  /** What buying it has brought, and what of that has not gone back: points, and cents on the balance. */
  gift_points: number;
  gift_balance: number;
  /** The form that it was ordered with, and its answers as JSON. */
  form_id: number;
  form_data: string;
}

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

export const sumOf = <T>(all: T[], of: (one: T) => number, start = 0) =>
  all.reduce((sum, one) => sum + of(one), start);

/** Nothing more becomes of it, for its buyer and its office. */
export const isOver = ({ cancel_status, returned }: OrderRow) => cancel_status === 1 || returned === 1;
/** The same for queries of orders. */
export const over = '(cancel_status = 1 OR returned = 1)';
/** For queries: orders that count as sold. */
export const sold = 'is_pay = 1 AND cancel_status <> 1';
/** And those that still wait for their money; what is paid at the door doesn't. */
export const unpaid = 'status = 0 AND is_pay = 0 AND pay_type <> 2 AND cancel_status = 0';

export const findOrder = (id: number) => row<OrderRow>('SELECT * FROM mall_orders WHERE id = ?', id);

/** Whose order it is; those of others are nobody's. */
export function orderOf({ id: account }: Pick<AccountRow, 'id'>, id: number) {
  const order = findOrder(id);
  if (order?.account !== account) throw new Refusal('订单不存在', 404);
  return order!;
}

export const linesOf = (order: number) =>
  rows<LineRow>('SELECT * FROM mall_order_lines WHERE order_id = ? ORDER BY id', order);

/** What tells some orders from the rest. */
export const goodsText = (orders: number[]) =>
  goodsInShort(
    rows(
      `SELECT goods_info ->> 'name' AS name, num FROM mall_order_lines
       WHERE order_id IN (SELECT value FROM json_each(?)) ORDER BY id`,
      JSON.stringify(orders),
    ),
  );

/** Some pieces of a line count as sold, or no longer. What was given or won has been bought by somebody else. */
export const countSold = ({ goods, cost, integral }: LineRow, num: number) =>
  (cost || integral) && run('UPDATE mall_goods SET sold = max(0, sold + ?) WHERE id = ?', num, goods);

/** What some pieces of a line have of something that belongs to all: counted from the first, so no cent is lost. */
export const partOf = ({ num }: Pick<LineRow, 'num'>, all: number, pieces: number) =>
  Math.round((all * pieces) / num);

/** What was paid for an order so far, or before there was one; cash that is still to come isn't. */
export const paidFor = (order: number) =>
  row<{ cents: number }>(
    `SELECT coalesce(sum(cents), 0) AS cents FROM mall_order_money AS money JOIN mall_orders ON id = order_id
     WHERE order_id = ? AND (is_pay OR money.payment IS NOT mall_orders.payment)`,
    order,
  )!.cents;

/** The goods of a line, as they were when they were ordered. */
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

/** What of that has come back, in cents. */
export const returnedFor = (order: number) =>
  row<{ cents: number }>(
    'SELECT coalesce(sum(back), 0) AS cents FROM mall_order_money WHERE order_id = ?',
    order,
  )!.cents;
