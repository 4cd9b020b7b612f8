import * as v from 'valibot';
import {
  findGoods,
  goodsOf,
  goodsToPick,
  offeredIn,
  pageOfGoods,
  shownGoods,
  type GoodsWithStock,
} from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { sell } from '../orders/checkout';
import { linesOf, orderedGoods, sumOf, type OrderRow } from '../orderRecords';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { NO_DISCOUNTS, type Offer, type Sold, type Wanted } from '../sale';
import { addToShelves } from '../seeds/fill';
import {
  pointsGoodsSeeds,
  HOT_GOODS_COUNT,
  pointsCategories as categories,
  pointsShopGoods,
} from '../seeds/integralMall';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { mallPoints } from '../../base/payments';
import { id, maybe, paging } from '../../base/shapes';
import { numbered } from '../../base/markup';
import type { PageAsked } from '@/resources/base/call';
import { centsOf } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import {
  pointsCategories,
  pointsGoodsDetail,
  pointsIndex,
  type GoodsExchange,
} from '@/resources/mall/plugins/integralMallIndex';
import { HOT_CATEGORY, pointsGoods, type PointsGoods } from '@/resources/mall/goods/pointsGoods';

/** The mall's points shop (积分商城): goods that are paid with the mall's points, some with money on top. */
const sign = 'integral_mall';

// mall_points_goods has the goods of the points shop; `hot` is 1 for the most popular ones. mall_points_kinds has the
// price of a piece of each kind: `points`, and `price` on top, in cents.
table(
  `CREATE TABLE mall_points_goods (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL UNIQUE REFERENCES mall_goods, category INTEGER NOT NULL,
    hot INTEGER NOT NULL
  );
  CREATE TABLE mall_points_kinds (
    attr INTEGER PRIMARY KEY REFERENCES mall_attrs, points INTEGER NOT NULL, price INTEGER NOT NULL
  );`,
  () => {
    // Some goods of the points shop, which the mall also sells for money.
    addToShelves(pointsShopGoods);
    pointsGoodsSeeds.forEach(({ goods: name, category, points, price }, index) => {
      const { id: goods } = findGoods('instr(name, ?) = 1', name)[0]!;
      // The most popular goods are the first ones of the seeds.
      const hot = Number(index < HOT_GOODS_COUNT);
      insert('mall_points_goods', { goods, category: categoryId(categories.indexOf(category)), hot });
      rows<{ id: number }>('SELECT id FROM mall_attrs WHERE goods = ? ORDER BY id', goods).forEach(
        ({ id: attr }, kind) =>
          insert('mall_points_kinds', {
            attr,
            // Seeds with fewer prices than kinds repeat them.
            points: points[kind % points.length]!,
            price: centsOf(price),
          }),
      );
    });
  },
);

/**
 * The id of a category by its index in the seeds. These ids begin after `HOT_CATEGORY`, which stands for the popular
 * goods of all categories.
 */
const categoryId = (index: number) => index + HOT_CATEGORY + 1;

/** The price of a piece of a kind; undefined if the points shop doesn't sell it. */
const costOf = (attr: number) =>
  row<{ points: number; price: number }>('SELECT points, price FROM mall_points_kinds WHERE attr = ?', attr);

function offerFor({ attr, num }: Wanted): Offer | undefined {
  const cost = costOf(attr);
  return cost && { cents: cost.price * num, integral: cost.points * num };
}

/** The points that the lines of a new order cost. */
const pointsFor = ({ lines }: Sold) => sumOf(lines, ({ attr, num }) => (costOf(attr.id)?.points ?? 0) * num);

/** The refusal if an account has fewer points than it wants to spend; undefined if it has enough. */
export function whyNotSpend(account: number, points: number) {
  const missing = points - mallPoints.balance(account);
  if (missing > 0) return `商城积分不足，还差${missing}积分`;
}

join({
  menu: () => [
    {
      name: '积分兑换',
      picture: 'points',
      page: '/plugins/integral_mall/index/index',
      // The group of the menu's first entries, which has no title.
      group: 'own',
      place: 22,
    },
  ],
  sale: {
    sign,
    pageOf: (goods) => `/plugins/integral_mall/goods/goods?goods_id=${goods}`,
    allowedDiscounts: NO_DISCOUNTS,
    offer: (wanted) => wanted.map(offerFor),
    whyNot: (sold) => whyNotSpend(sold.user.id, pointsFor(sold)),
    delivery: () => ({ freight: 0 }),
    // Pages write the price in points before the one in yuan: "360积分+￥9.90"
    orderData: (sold) => ({ exchange_count: pointsFor(sold), price_name: '积分' }),
  },
});
sell(sign);
drawPosters(sign);

answerAll(pointsIndex, ({ user }) => ({
  // The mall has neither banners nor pictures and colours of its own for this page.
  banners: [],
  setting: {
    customize: {},
    rule: numbered(
      `这里用商城积分；投放垃圾得到的分类积分，在${appName}商城用。`,
      '在商城购买带“赠送”标记的商品，付款后就能得到积分。',
      '用积分可以兑换商品和优惠券。有的还需要补一点差价，页面上会写明。兑换的商品不收运费。',
      '在商城购买其他商品时，也可以用积分抵扣货款，每100积分抵1元，运费不能抵扣。',
      '兑换成功后积分立即扣除。取消订单或者退货，积分会退回账户。',
      '积分不能提现，也不能转给别人。',
    ),
  },
  userInfo: { integral: user ? mallPoints.balance(user.id) : 0 },
}));

answerAll(pointsCategories, () => ({
  list: categories.map((name, index) => ({ id: categoryId(index), name })),
}));

/** Condition in SQL for the goods that can be bought with points now. */
const onSaleSql = () => offeredIn(sign, 'onShelf = 1 AND id IN (SELECT goods FROM mall_points_goods)');
const shownForPoints = (found: GoodsWithStock[], user?: AccountRow) =>
  shownGoods(found, user, sign).map((goods): PointsGoods => ({
    ...goods,
    integralMallGoods: { integral_num: goods.integral! },
    goodsWarehouse: { video_url: goods.video_url },
  }));

answerAll(pointsGoods, v.object({ cat_id: maybe(id()), ...paging }), ({ asked, user }) => {
  // 0: goods of all categories.
  const { cat_id } = asked;
  const isHot = cat_id === HOT_CATEGORY;
  const { list, pagination } = pageOfGoods(
    asked,
    `${onSaleSql()} AND id IN (
       SELECT goods FROM mall_points_goods WHERE ${isHot ? 'hot = 1' : '? IN (0, category)'}
     ) ORDER BY (SELECT id FROM mall_points_goods WHERE goods = mall_goods.id)`,
    ...(isHot ? [] : [cat_id]),
  );
  return { list: shownForPoints(list, user), pagination };
});

answerAll(pointsGoodsDetail, v.object({ id: id() }), ({ asked, user }) => {
  if (!row('SELECT 1 FROM mall_points_goods WHERE goods = ?', asked.id))
    throw new Refusal('该商品不能用积分兑换', 404);
  const { goods_marketing, attr, ...goods } = goodsPageOf(asked.id, user, { sign });
  return {
    detail: {
      ...goods,
      integralMallGoods: { integral_num: goods.integral ?? 0 },
      attr: attr.map((kind) => ({ ...kind, extra: { value: kind.integral!, name: '积分' } })),
      goods_marketing: { ...goods_marketing, shipping: goods_marketing.shipping && '快递配送，免运费' },
    },
  };
});

/**
 * The goods of this shop that the older points shop sells as well, among those that meet the SQL condition `where`.
 * Goods that cost money on top of the points are left out, as the older shop takes no money. `id` is the goods' id
 * there; `pick` loads the goods with the kinds from which a user can choose.
 */
export const pointsGoodsIn = (where: string, ...values: (string | number)[]) =>
  rows<{ id: number; goods: number }>(
    `SELECT mall_points_goods.id, goods FROM mall_points_goods JOIN mall_goods ON mall_goods.id = goods
     WHERE ${onSaleSql()} AND goods NOT IN (
       SELECT goods FROM mall_points_kinds AS kind JOIN mall_attrs ON mall_attrs.id = attr WHERE kind.price > 0
     ) AND ${where}`,
    ...values,
  ).map(({ id, goods }) => ({
    id,
    pick: (user?: AccountRow) => goodsToPick(goodsOf(goods), user, { sign }),
  }));

/** A page of the orders that a user has paid with points, without closed ones. */
export function pointsOrdersOf(account: number, asked: PageAsked) {
  const { list: found, pagination } = mallPageOfRows<OrderRow>(
    asked,
    `SELECT * FROM mall_orders WHERE account = ? AND sign = '${sign}' AND cancel_status <> 1
     ORDER BY created_at DESC, id DESC`,
    account,
  );
  const list = found.map(({ id, no }): GoodsExchange => ({
    id,
    order_no: no,
    detail: linesOf(id).map((line) => {
      const { name, pic_url, goods_attr, price } = orderedGoods(line);
      // The points for one piece.
      const extra = { integral_num: line.integral / line.num };
      return {
        num: line.num,
        goods_info: { name, goods_attr: { pic_url: goods_attr.pic_url, price, extra } },
        goods: { goodsWarehouse: { cover_pic: pic_url } },
      };
    }),
  }));
  return { list, pagination };
}
