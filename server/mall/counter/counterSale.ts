import { noteTaken } from '../orders/till';
import { aside } from '../goods/stock';
import { storeOf } from '../goods/store';
import { submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import type { OrderRow } from '../orderRecords';
import { join } from '../plugins';
import { addSale, none, type Sale } from '../sale';
import { seedGoods } from '../seeds/fill';
import type { AccountRow } from '../../base/accountRecords';
import { insert, row, table } from '../../base/database';

/**
 * Money that somebody pays at the counter of a store is an order as well, of one thing that no list shows. Each shop has
 * its own.
 */
table(`CREATE TABLE mall_counter_goods (
  mch INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, attr INTEGER NOT NULL REFERENCES mall_attrs
);`);

const NAME = '到店付款';

function thingOf(mch: number) {
  const known = row<{ goods: number; attr: number }>('SELECT * FROM mall_counter_goods WHERE mch = ?', mch);
  if (known) return known;
  const looks = { pictures: ['mall/counter/paid'], detail: '', unit: '笔' };
  const goods = seedGoods([], { name: NAME, price: 0, sold: 0, mch, gone: true, ...looks });
  const { id: attr } = row<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ?', goods)!;
  insert('mall_counter_goods', { mch, goods, attr });
  return { goods, attr };
}

/** What is paid, in cents, at which store, and to whom: nobody where its code hangs there. */
interface Taken {
  store: number;
  cents: number;
  clerk: number | null;
}

/** The same of an order that was paid there. */
export const takenOf = ({ plugin_data }: Pick<OrderRow, 'plugin_data'>) =>
  (JSON.parse(plugin_data) as { taken: Taken }).taken;
const takenBy = ({ entry }: { entry?: Record<string, unknown> }) => entry?.taken as Taken | undefined;

/** Orders it for whoever pays, and opens the payment. Only our own calls end here: nobody else says what is paid. */
export function orderAtCounter(
  sign: string,
  payer: AccountRow,
  taken: Taken,
  chosen: { user_coupon_id?: number; total_price?: string } = {},
) {
  const { mch } = row<{ mch: number }>('SELECT mch FROM mall_stores WHERE id = ?', taken.store)!;
  const { goods, attr } = thingOf(mch);
  const { user_coupon_id = 0, total_price } = chosen;
  const goods_list = [{ id: goods, goods_attr_id: attr, num: 1 }];
  const list = [{ mch_id: mch, goods_list, user_coupon_id, taken }];
  // The shop needs neither name nor phone number.
  return submit(payer, orderFormOf({ list, total_price, name: '', mobile: '' }), sign);
}

join({ beside: 'mall_counter_goods' });

/** A way of paying there. */
export function addCounterSale(sale: Pick<Sale, 'sign' | 'says' | 'coupons'>) {
  addSale({
    bill: NAME,
    isOnlyMoney: true,
    brings: 'nothing',
    without: ['returns', 'reviews'],
    stock: aside,
    pageOf: (_, mch) => (mch ? `/plugins/mch/shop/shop?mch_id=${mch}` : '/pages/mall-index/mall-index'),
    replaces: ['on the shelf', 'opening hours'],
    counts: { ...none, coupon: sale.coupons ? 'own' : false },
    offer(wanted, buyer) {
      const taken = takenBy(buyer);
      const options = taken && [{ attr_group_name: '门店', attr_name: storeOf(taken.store)!.name }];
      return wanted.map(() => taken && { cents: taken.cents, agreed: true, left: 1, options });
    },
    delivery: () => ({ ways: [], freight: 0, asks: false }),
    keeps: (sold) => ({ taken: takenBy(sold) }),
    says: () => ({}),
    paid(order) {
      const { store, clerk } = takenOf(order);
      noteTaken(order.id, store, clerk);
    },
    ...sale,
  });
}
