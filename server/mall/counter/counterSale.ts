import { recordCounterPayment } from '../orders/till';
import { reservedStock } from '../goods/stock';
import { storeOf } from '../goods/store';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import type { OrderRow } from '../orderRecords';
import { join } from '../plugins';
import { addSale, NO_DISCOUNTS, type Sale } from '../sale';
import { seedGoods } from '../seeds/fill';
import type { AccountRow } from '../../base/accountRecords';
import { insert, row, table } from '../../base/database';

/**
 * A payment at the counter of a store is stored as an order of one piece of goods that no list shows. These are the
 * goods, one for each shop.
 */
table(`CREATE TABLE mall_counter_goods (
  mch INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs
);`);

const PAYMENT_TITLE = '到店付款';

/** The goods for payments at a shop's counters, and their kind; adds them with the first payment. */
function counterGoodsOf(mch: number) {
  const known = row<{ goods: number; attr: number }>('SELECT * FROM mall_counter_goods WHERE mch = ?', mch);
  if (known) return known;
  const looks = { pictures: ['mall/counter/paid'], detail: '', unit: '笔' };
  // They are in no category (`[]`), and `offShelf` keeps them off the shop's shelf.
  const goods = seedGoods([], { name: PAYMENT_TITLE, price: 0, sold: 0, mch, offShelf: true, ...looks });
  const { id: attr } = row<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ?', goods)!;
  insert('mall_counter_goods', { mch, goods, attr });
  return { goods, attr };
}

interface CounterPayment {
  store: number;
  cents: number;
  /** The clerk who has taken the payment; null if the customer has scanned the store's code and paid alone. */
  clerk: number | null;
}

/** The payment at a counter that was stored as an order. */
export const counterPaymentOf = ({ plugin_data }: Pick<OrderRow, 'plugin_data'>) =>
  (JSON.parse(plugin_data) as { taken: CounterPayment }).taken;
/**
 * The payment that `orderAtCounter` has put into the order form (`entry`). Users can't send one, as these sales have no
 * calls for a checkout (`sell`). Undefined outside of orders: then the sale offers nothing.
 */
const paymentFrom = ({ entry }: { entry?: Record<string, unknown> }) =>
  entry?.taken as CounterPayment | undefined;

/**
 * Places the order for a payment at a counter, and opens the payment. Only the server's own code may call this, as it
 * trusts the amount. `chosen` are the customer's coupon, and the total that the page has shown.
 */
export function orderAtCounter(
  sign: string,
  payer: AccountRow,
  payment: CounterPayment,
  chosen: { user_coupon_id?: number; total_price?: string } = {},
) {
  const { mch } = row<{ mch: number }>('SELECT mch FROM mall_stores WHERE id = ?', payment.store)!;
  const { goods, attr } = counterGoodsOf(mch);
  const { user_coupon_id = 0, total_price } = chosen;
  const goods_list = [{ id: goods, goods_attr_id: attr, num: 1 }];
  const list = [{ mch_id: mch, goods_list, user_coupon_id, taken: payment }];
  // The shop needs neither a name nor a phone number.
  return submit(payer, orderFormOf({ list, total_price, name: '', mobile: '' }), sign);
}

// No list and no office shows the goods of this table.
join({ orderOnlyTable: 'mall_counter_goods' });

/** Registers a way to pay at the counter, as a sale. */
export function addCounterSale(sale: Omit<Sale, 'allowedDiscounts'>) {
  addSale({
    // The title on bills.
    bill: PAYMENT_TITLE,
    // Nothing is sent or returned.
    isOnlyMoney: true,
    rewards: 'nothing',
    without: ['returns', 'reviews'],
    // Payments don't run out: with `reservedStock`, orders take nothing from the stock.
    stock: reservedStock,
    pageOf: (_, mch) => (mch ? `/plugins/mch/shop/shop?mch_id=${mch}` : '/pages/mall-index/mall-index'),
    // Customers can pay although these goods aren't on the shelf, and also outside of the opening hours.
    replaces: ['on the shelf', 'opening hours'],
    // 'own': only coupons that are for this sale alone.
    allowedDiscounts: { ...NO_DISCOUNTS, coupon: sale.coupons ? 'own' : false },
    offer(wanted, buyer) {
      const payment = paymentFrom(buyer);
      if (!payment) return wanted.map(() => undefined);
      // Orders show the store in place of a kind of goods.
      const options = [{ attr_group_name: '门店', attr_name: storeOf(payment.store)!.name }];
      // `agreed`: without it, the price would be limited to the usual price of the goods, which is 0. `left`: a payment
      // is a single piece.
      return wanted.map(() => ({ cents: payment.cents, agreed: true, left: 1, options }));
    },
    // Nothing is delivered, and the checkout asks for nothing.
    delivery: () => ({ ways: [], freight: 0, asks: false }),
    orderData: (sold) => ({ taken: paymentFrom(sold) }),
    // Pages show nothing of what `orderData` has stored.
    orderFields: () => ({}),
    paid(order) {
      const { store, clerk } = counterPaymentOf(order);
      recordCounterPayment(order.id, store, clerk);
    },
    ...sale,
  });
}
