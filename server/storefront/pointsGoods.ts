import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { id, text, whole } from '../base/shapes';
import type { GoodsRow } from '../mall/goods/pointsGoods';
import { points } from '../recycling/drop';
import {
  findShopGoods,
  orderShopGoods,
  payShopGoods,
  type MallPay,
  type ShopGoods,
} from '@/resources/storefront/pointsGoods';

/** The older points shop shows the goods of the mall's points plugin; some of them come in several kinds. */
const kinds: Record<string, [typename: string, values: string[]]> = {
  basket: ['颜色', ['原木色', '深咖色']],
  umbrella: ['颜色', ['藏青', '酒红', '浅灰']],
  towel: ['颜色', ['米白', '浅蓝']],
  backpack: ['颜色', ['蓝', '绿']],
  socks: ['尺码', ['35-39', '40-44']],
};
const kindsOf = ({ picture }: GoodsRow) => kinds[/(\w+)\.png$/.exec(picture)?.[1] ?? ''];

table(`CREATE TABLE points_orders (
  uuid TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL, kind TEXT NOT NULL,
  num INTEGER NOT NULL, cost INTEGER NOT NULL, address INTEGER NOT NULL, paid INTEGER NOT NULL DEFAULT 0
);`);

/** What they would cost in a shop, in yuan. Here nobody pays it. */
const worthOf = ({ points }: GoodsRow) => points / 20;

/** A kind is known by the goods and its place among them: "3-1". */
const paysOf = (goods: GoodsRow): MallPay[] => {
  const { id, points, stock } = goods;
  const [typename, values] = kindsOf(goods) ?? ['', ['']];
  return values.map((typevalue, place) => ({
    ...{ uuid: `${id}-${place}`, specjson: typename ? [{ typename, typevalue }] : [] },
    ...{ pay_integral: points, money: worthOf(goods), kuchun: stock },
  }));
};

const shown = (goods: GoodsRow): ShopGoods => {
  const [typename, values] = kindsOf(goods) ?? [];
  return {
    ...{ uuid: String(goods.id), shopname: goods.name, shoptype: 'gw', shopimg: goods.picture },
    ...{ jifen: goods.points, money: worthOf(goods), mallpays: paysOf(goods) },
    specifcations: typename ? [{ typename, typevalues: values!.map((typevalue) => ({ typevalue })) }] : [],
  };
};

const question = v.object({ uuid: text(40), shopname: text(), start: whole(), limit: whole() });

answerAll(findShopGoods, question, ({ asked: { uuid, shopname, start, limit } }) =>
  rows<GoodsRow>(
    `SELECT * FROM points_goods WHERE (? = '' OR id = ?) AND instr(name, ?) ORDER BY id LIMIT ? OFFSET ?`,
    ...[uuid, uuid, shopname, limit || 10, start],
  ).map(shown),
);

const order = v.object({
  ...{ shopuuid: id(), parmuuid: text(20), addressid: id() },
  shopnum: whole('商品数量有误', 1, 999),
});

/** What is asked costs what it costs here, whatever the form says. */
answer(orderShopGoods, order, ({ asked: { shopuuid, parmuuid, addressid, shopnum }, user }) => {
  const goods = row<GoodsRow>('SELECT * FROM points_goods WHERE id = ?', shopuuid);
  const kind = goods && paysOf(goods).find(({ uuid }) => uuid === parmuuid);
  if (!kind) throw new Refusal('请选择规格');
  if (!row('SELECT 1 FROM addresses WHERE id = ? AND account = ?', addressid, user.id))
    throw new Refusal('请添加地址');
  if (kind.kuchun < shopnum) throw new Refusal('商品库存不足');
  const cost = kind.pay_integral * shopnum;
  if (points.balance(user.id) < cost) throw new Refusal('积分不足');
  const uuid = randomUUID();
  insert('points_orders', {
    ...{ uuid, account: user.id, goods: goods.id, kind: parmuuid, num: shopnum, address: addressid, cost },
  });
  return { orderuuid: uuid };
});

interface PointsOrder {
  goods: number;
  num: number;
  cost: number;
  paid: 0 | 1;
}

answer(payShopGoods, v.object({ orderuuid: text(40) }), ({ asked, user }) =>
  transaction(() => {
    const sql = 'SELECT * FROM points_orders WHERE uuid = ? AND account = ?';
    const order = row<PointsOrder>(sql, asked.orderuuid, user.id);
    if (!order) throw new Refusal('订单不存在', 404);
    // Whoever asks again may not have heard that it is.
    if (order.paid) return;
    const take = 'UPDATE points_goods SET stock = stock - ? WHERE id = ? AND stock >= ?';
    if (!run(take, order.num, order.goods, order.num).changes) throw new Refusal('商品库存不足');
    const { name } = row<GoodsRow>('SELECT * FROM points_goods WHERE id = ?', order.goods)!;
    points.change(user.id, -order.cost, `购买${name.split('，')[0]}`, asked.orderuuid);
    run('UPDATE points_orders SET paid = 1 WHERE uuid = ?', asked.orderuuid);
  }),
);
