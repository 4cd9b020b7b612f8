// The older points shop. It sells the goods of the mall's points shop at the same number of points, but they are paid
// with the points for sorting garbage.

import { randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { sendParcel } from './parcel';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, run, table, transaction } from '../base/database';
import { scheduleJob, onJob } from '../base/due';
import { settings } from '../base/settings';
import { id, maybe, text, unread, whole } from '../base/shapes';
import { notify, noticeHtml } from '../community/notice';
import { takePieces } from '../mall/goods/stock';
import { join } from '../mall/plugins';
import { pointsGoodsIn } from '../mall/plugins/integralMall';
import { points } from '../recycling/drop';
import {
  findShopGoods,
  orderShopGoods,
  payShopGoods,
  type ShopGoodsVariant,
  type ShopGoods,
} from '@/resources/storefront/pointsGoods';
import { whyCannotBuy, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods/goods';

// Orders in this shop, see `PointsOrder`.
table(`CREATE TABLE points_orders (
  uuid TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, attr INTEGER NOT NULL REFERENCES mall_attrs,
  name TEXT NOT NULL, num INTEGER NOT NULL, cost INTEGER NOT NULL, address INTEGER NOT NULL,
  paid INTEGER NOT NULL DEFAULT 0
);`);

// Some goods have a maximum number of pieces for each user. The mall also counts the pieces that were bought here.
join({
  piecesHad: (account, goods) =>
    row<{ num: number }>(
      `SELECT coalesce(sum(num), 0) AS num FROM points_orders JOIN mall_attrs ON mall_attrs.id = attr
       WHERE account = ? AND goods = ? AND paid = 1`,
      account,
      goods,
    )!.num,
});

/** The groups of options from which users choose; groups with only one option are left out. */
const groupsToChoose = ({ attr_groups }: GoodsToPick) =>
  attr_groups.filter(({ attr_list }) => attr_list.length > 1);

/**
 * The variants of goods, as this shop sends them: `specjson` has the values of the specs, `pay_integral` the price in
 * points, `money` what the goods are worth in yuan, and `kuchun` the stock.
 */
const variantsOf = (goods: GoodsToPick): ShopGoodsVariant[] => {
  const { attr, original_price } = goods;
  const groups = groupsToChoose(goods);
  return attr.map(({ id, attr_list, integral = 0, stock }) => ({
    uuid: String(id),
    specjson: attr_list
      .filter((chosen) => groups.some(({ attr_group_id }) => attr_group_id === chosen.attr_group_id))
      .map(({ attr_group_name, attr_name }) => ({ typename: attr_group_name, typevalue: attr_name })),
    pay_integral: integral,
    money: Number(original_price),
    kuchun: stock,
  }));
};

/**
 * Goods as this shop sends them. They cost `jifen` points; `money` only tells what they are worth in yuan.
 */
const shownShopGoods = (id: number, goods: GoodsToPick): ShopGoods => ({
  uuid: String(id),
  shopname: goods.name,
  // The app shows a shopping cart beside goods of this type.
  shoptype: 'gw',
  shopimg: goods.cover_pic,
  jifen: goods.integral ?? 0,
  money: Number(goods.original_price),
  mallpays: variantsOf(goods),
  specifcations: groupsToChoose(goods).map(({ attr_group_name, attr_list }) => ({
    typename: attr_group_name,
    typevalues: attr_list.map(({ attr_name }) => ({ typevalue: attr_name })),
  })),
});

const filter = v.object({
  uuid: maybe(text(40)),
  shopname: maybe(text()),
  start: maybe(whole()),
  limit: whole(),
});

/**
 * Finds goods by their id (`uuid`) or by a part of their name; skips the first `start`, and answers `limit` of them.
 *
 * `pointsGoodsIn` reads the goods from the mall's points shop. The function `pick` of each loads its variants, with
 * the prices and limits for the user.
 */
answerAll(findShopGoods, filter, ({ asked: { uuid, shopname, start, limit }, user }) =>
  pointsGoodsIn(
    `(? = '' OR mall_points_goods.id = ?) AND instr(name, ?) ORDER BY mall_points_goods.id LIMIT ? OFFSET ?`,
    uuid,
    uuid,
    shopname,
    Math.min(limit || 10, 100),
    start,
  ).map(({ id, pick }) => shownShopGoods(id, pick(user))),
);

const orderForm = v.object({
  /** The id of the goods. */
  shopuuid: id(),
  /** The id of the chosen variant. */
  parmuuid: id(),
  addressid: id(),
  /** The number of pieces. */
  shopnum: whole('商品数量有误', 1, 999),
  shopcost: unread,
  mode: unread,
});

/** Refuses the order if the user can't buy `num` pieces of this variant (`kind`). */
function checkGoods(goods: GoodsToPick, kind: GoodsAttr, num: number) {
  if (kind.stock < num) throw new Refusal('商品库存不足');
  const reason = whyCannotBuy(goods, kind, num);
  if (reason) throw new Refusal(reason);
}

/** Adds an unpaid order. Its price is computed here: the `shopcost` in the form is ignored. */
answer(orderShopGoods, orderForm, ({ asked: { shopuuid, parmuuid, addressid, shopnum }, user }) => {
  const goods = pointsGoodsIn('mall_points_goods.id = ?', shopuuid)[0]?.pick(user);
  const kind = goods?.attr.find(({ id }) => id === parmuuid);
  if (!kind) throw new Refusal('请选择规格');
  if (!row('SELECT 1 FROM addresses WHERE id = ? AND account = ?', addressid, user.id))
    throw new Refusal('请添加地址');
  checkGoods(goods!, kind, shopnum);
  const cost = kind.integral! * shopnum;
  if (points.balance(user.id) < cost) throw new Refusal('分类积分不足');
  const uuid = randomUUID();
  insert('points_orders', {
    uuid,
    account: user.id,
    attr: kind.id,
    // Without the description that follows the name.
    name: goods!.name.split('，')[0]!,
    num: shopnum,
    cost,
    address: addressid,
  });
  return { orderuuid: uuid };
});

interface PointsOrder {
  account: number;
  /** The id of the chosen variant. */
  attr: number;
  /** The name of the goods. */
  name: string;
  num: number;
  /** The price of all pieces, in points. */
  cost: number;
  paid: 0 | 1;
}

/** The job that ships an order. */
const SHIPPING = 'points order ships';

/** Pays an order with the user's points. */
answer(
  payShopGoods,
  v.object({ orderuuid: text(40), parmuuid: unread, shopnum: unread, shopjifen: unread }),
  ({ asked, user }) =>
    transaction(() => {
      const sql = 'SELECT * FROM points_orders WHERE uuid = ? AND account = ?';
      const order = row<PointsOrder>(sql, asked.orderuuid, user.id);
      if (!order) throw new Refusal('订单不存在', 404);
      // A repeated request succeeds, as the answer to the first one may have been lost.
      if (order.paid) return;
      // Since the order was made, the user may have reached the limit for these goods.
      const goods = pointsGoodsIn('goods = (SELECT goods FROM mall_attrs WHERE id = ?)', order.attr)[0]?.pick(
        user,
      );
      if (!goods) throw new Refusal('该商品已下架');
      const kind = goods.attr.find(({ id }) => id === order.attr);
      if (!kind) throw new Refusal('该规格已下架');
      checkGoods(goods, kind, order.num);
      takePieces(order.attr, order.num);
      // Refuses the payment if the user has too few points.
      points.change(user.id, -order.cost, `购买${order.name}`, asked.orderuuid);
      run('UPDATE points_orders SET paid = 1 WHERE uuid = ?', asked.orderuuid);
      scheduleJob(settings.operatorDelay, SHIPPING, asked.orderuuid);
    }),
);

// The app has no list of these orders, so the buyer is notified when one is shipped. `sendParcel` adds the parcel, and
// answers its number.
onJob(SHIPPING, (uuid) => {
  const { account, name } = row<PointsOrder>('SELECT * FROM points_orders WHERE uuid = ?', uuid)!;
  notify(account, 'system', noticeHtml`您用积分购买的${name}已发货，快递单号${sendParcel()}。`);
});
