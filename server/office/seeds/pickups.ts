import { addWeekly } from './periods';
import '../../mall/seeds/shopGoods';
import { clerksAt } from '../../mall/orders/clerks';
import { orderAtCounter } from '../../mall/counter/counterSale';
import { addOrder, type OrderSeed, type SeedBuyer } from '../../mall/orders/orderSeeds';
import '../../mall/counter/teller';
import { today } from '@/resources/mall/plugins/weeklyBuyDays';
import type { AccountRow } from '../../base/accountRecords';
import { insert, row, rows, run, table } from '../../base/database';
import { mallMoney, completePayment } from '../../base/payments';
import { timeChange, timeOf } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';
import { addDays } from '@/resources/mall/goods/bookedDays';

/**
 * The shop with an owner: its orders are paid in advance, and at its counter users pay only for what they buy there.
 */
const OWNED = 3;

type Pickup = Omit<OrderSeed, 'days' | 'way' | 'store'>;

/** Goods to be picked up at the stores of each shop, by the shop's id. */
const goodsOf: OrderSeed['goods'][][] = [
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

/** Further orders, for the mall's own stores. */
const ofMall: Pickup[] = [
  { goods: { 粗陶茶壶: 1, 茉莉花茶: 1 }, stage: 'toSend', road: 'huodao' },
  {
    goods: { 抱抱熊: 1 },
    stage: 'paid',
    forms: [
      [
        1,
        [
          { key: 'text', label: '绣上的名字', value: '安安' },
          { key: 'radio', label: '绣线颜色', value: '米白' },
        ],
      ],
    ],
  },
];

const remarks = ['', '鸡蛋磕坏一枚，已补给客人。', '', '家人代取'];

/** The time `minutes` ago, but not before today. */
const todayAt = (minutes: number) =>
  timeChange(Math.max(timeOf(`${today()} 00:00:00`), Date.now() - minutes * MINUTE));

// These orders stay as they are until a clerk takes the next step.
table('', () => {
  const buyers = rows<{ id: number; name: string }>(
    'SELECT id, name FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL ORDER BY id LIMIT 15',
  ).map(({ id, name }): SeedBuyer => ({
    account: id,
    name,
    mobile: `1380014${4000 + 37 * id}`,
    door: '6号楼1单元501室',
  }));
  let turn = 0;
  const buyer = () => buyers[turn++ % buyers.length]!;

  for (const { id: store, mch } of rows<{ id: number; mch: number }>(
    'SELECT id, mch FROM mall_stores WHERE captain IS NULL ORDER BY id',
  )) {
    const goods = goodsOf[mch]!;
    const add = (pickup: Pickup, days: number) =>
      addOrder({ ...pickup, days, way: 'offline', store }, buyer());
    const addHandover = (order_id: number, clerk: number, at: string, number = 0) =>
      insert('mall_handovers', {
        order_id,
        number,
        store,
        clerk,
        at,
        remark: remarks[order_id % remarks.length]!,
      });

    add({ goods: goods[0]!, stage: 'returned' }, 20);
    // Each clerk has handed over an order today.
    const clerks = clerksAt(store).map(({ id }) => id);
    const isOwned = mch === OWNED;
    clerks.forEach((clerk, turn) => {
      const received_at = todayAt(10 + 25 * turn);
      const paid = { stage: 'received', road: isOwned ? 'alipay' : 'huodao' } as const;
      const order = add({ ...paid, goods: goods[turn % goods.length]! }, 8 + turn / 4);
      run('UPDATE mall_orders SET received_at = ? WHERE id = ?', received_at, order);
      addHandover(order, clerk, received_at);
      if (!isOwned) return void insert('mall_taken', { order_id: order, store, clerk, at: received_at });
      const payer = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', buyer().account)!;
      const cents = 26_80 + 9_90 * turn;
      mallMoney.change(payer.id, cents, '余额充值', `counter ${store}-${turn}`);
      completePayment(orderAtCounter('teller', payer, { store, cents, clerk }), 'balance');
    });

    // The first store's list has a second page.
    for (let at = store === 1 ? 8 : 2; at; at--)
      add({ goods: goods[at % goods.length]!, stage: 'paid' }, 5.5 + at / 4);
    if (mch) continue;
    ofMall.forEach((pickup, at) => add(pickup, 5.5 - at / 8));
    const first = addDays(today(), -8);
    const order = addWeekly(
      { goods: { 散养鸡蛋: 1 }, prices: [119_20], days: 11, way: 'offline', store },
      first,
      buyer(),
    );
    const at = `${first} 18:20:00`;
    run(
      'UPDATE mall_deliveries SET is_send = 1, is_confirm = 1, received_at = ? WHERE order_id = ? AND number = 1',
      at,
      order,
    );
    addHandover(order, clerks[0]!, at, 1);
  }
});
