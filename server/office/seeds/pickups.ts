import { addWeekly } from './periods';
import '../../mall/seeds/shopGoods';
import { clerksAt } from '../../mall/orders/clerks';
import { orderAtCounter } from '../../mall/counter/counterSale';
import { addOrder, type OrderSeed, type SeedBuyer } from '../../mall/orders/orderSeeds';
import '../../mall/counter/teller';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { today } from '@/resources/mall/plugins/weeklyBuyDays';
import type { AccountRow } from '../../base/accountRecords';
import { insert, row, rows, run, table } from '../../base/database';
import { mallMoney, completePayment } from '../../base/payments';
import { timeChange, timeOf } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';
import { addDays } from '@/resources/mall/goods/bookedDays';

/**
 * The id of the demo merchant's shop. The orders that it has handed over today were paid online, those of all other
 * shops in cash on pickup. At its counter customers also buy things that they haven't ordered before.
 */
const MERCHANT_SHOP = 3;

/** An order to be picked up at a store. */
type Pickup = Omit<OrderSeed, 'days' | 'way' | 'store'>;

/** For each shop, by its id from 0 on, the goods of some orders: names and numbers of pieces. */
const ordersByShop: OrderSeed['goods'][][] = [
  [
    { 手工三鲜水饺: 2, 现摘蜜橘: 1, 散养鸡蛋: 1 },
    { 枣花蜂蜜: 1 },
    { 竹浆卷纸: 2 },
    { 红富士苹果: 1, 奶油草莓: 1 },
  ],
  [{ 当季新米: 1, 红小豆: 2 }, { 石磨芝麻酱: 1 }, { 鸡蛋挂面: 3 }],
  [{ 今日花束: 1 }, { 郁金香: 1 }],
  [{ 高山脐橙: 1, 橙花蜂蜜: 1 }, { 糖炒板栗: 2 }, { 探望果篮: 1 }],
];

/**
 * Further orders, for the mall's own stores. The first is to be paid in cash on pickup ('huodao'). In the other, the
 * buyer has filled in the form of the goods: the name to embroider on a bear, and the colour.
 */
const ordersOfMall: Pickup[] = [
  { goods: { 粗陶茶壶: 1, 茉莉花茶: 1 }, stage: 'toSend', road: 'huodao' },
  {
    goods: { 抱抱熊: 1 },
    stage: 'paid',
    forms: [
      [
        1, // the id of the form
        [
          { key: 'text', label: '绣上的名字', value: '安安' },
          { key: 'radio', label: '绣线颜色', value: '米白' },
        ],
      ],
    ],
  },
];

/** The clerks' notes on the orders that they have handed over. */
const remarks = ['', '鸡蛋磕坏一枚，已补给客人。', '', '家人代取'];

/** The time `minutes` ago, but not before today. */
const earlierToday = (minutes: number) =>
  timeChange(Math.max(timeOf(`${today()} 00:00:00`), Date.now() - minutes * MINUTE));

/**
 * Adds orders that were picked up, or are still to be, at each store. They stay as they are until a clerk takes the
 * next step. The schema is empty, as the orders go into existing tables.
 */
table('', () => {
  // Accounts without a phone number are simulated neighbours.
  const buyers = rows<{ id: number; name: string }>(
    `SELECT id, name FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY id LIMIT 15`,
  ).map(({ id, name }): SeedBuyer => ({
    account: id,
    name,
    mobile: `1380014${4000 + 37 * id}`,
    door: '6号楼1单元501室',
  }));
  let orders = 0;
  const nextBuyer = () => buyers[orders++ % buyers.length]!;

  // Stores with a captain are pickup points of the neighbours' group buy.
  for (const { id: store, mch } of rows<{ id: number; mch: number }>(
    'SELECT id, mch FROM mall_stores WHERE captain IS NULL ORDER BY id',
  )) {
    const goods = ordersByShop[mch]!;
    /** Adds an order that was placed `days` ago. */
    const add = (pickup: Pickup, days: number) =>
      addOrder({ ...pickup, days, way: 'offline', store }, nextBuyer());
    const addHandover = (order_id: number, clerk: number, at: string, deliveryNumber = 0) =>
      insert('mall_handovers', {
        order_id,
        number: deliveryNumber,
        store,
        clerk,
        at,
        remark: remarks[order_id % remarks.length]!,
      });

    add({ goods: goods[0]!, stage: 'returned' }, 20);
    // Each clerk has handed over an order today.
    const clerks = clerksAt(store).map(({ id }) => id);
    const isPaidOnline = mch === MERCHANT_SHOP;
    clerks.forEach((clerk, index) => {
      const received_at = earlierToday(10 + 25 * index);
      const pickedUp = { stage: 'received', road: isPaidOnline ? 'alipay' : 'huodao' } as const;
      const order = add({ ...pickedUp, goods: goods[index % goods.length]! }, 8 + index / 4);
      run('UPDATE mall_orders SET received_at = ? WHERE id = ?', received_at, order);
      addHandover(order, clerk, received_at);
      if (!isPaidOnline) {
        // The clerk has taken the cash.
        insert('mall_taken', { order_id: order, store, clerk, at: received_at });
        return;
      }
      // A customer has bought something at the counter, and paid from the balance, which is filled for this. 'teller':
      // the clerk has taken the money by the customer's pay code.
      const payer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', nextBuyer().account)!;
      const cents = 26_80 + 9_90 * index;
      mallMoney.change(payer.id, cents, '余额充值', `counter ${store}-${index}`);
      completePayment(orderAtCounter('teller', payer, { store, cents, clerk }), 'balance');
    });

    // Orders to be picked up. The first store has so many that its list gets a second page.
    for (let left = store === 1 ? 8 : 2; left; left--)
      add({ goods: goods[left % goods.length]!, stage: 'paid' }, 5.5 + left / 4);
    const isOfMall = mch === 0;
    if (!isOfMall) continue;
    ordersOfMall.forEach((pickup, index) => add(pickup, 5.5 - index / 8));
    // An order with four weekly deliveries, of which the first was handed over eight days ago. The price is that of
    // all four.
    const firstDay = addDays(today(), -8);
    const order = addWeekly(
      { goods: { 散养鸡蛋: 1 }, prices: [119_20], days: 11, way: 'offline', store },
      firstDay,
      nextBuyer(),
    );
    const receivedAt = `${firstDay} 18:20:00`;
    run(
      'UPDATE mall_deliveries SET is_send = 1, is_confirm = 1, received_at = ? WHERE order_id = ? AND number = 1',
      receivedAt,
      order,
    );
    addHandover(order, clerks[0]!, receivedAt, 1);
  }
});
