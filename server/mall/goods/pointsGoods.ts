/*
 * Keeps goods that are paid for with points in a table of their own, apart from `mall_goods`, and
 * answers them page by page. The function given to `table` inserts a fixed set of goods. A request
 * reads all matching rows, brings them into the app's shape with `shown`, and only then cuts out
 * the page.
 */
import * as v from 'valibot';
import { answerAll } from '../../base/answer';
import { insert, rows, table } from '../../base/database';
import { pageOf } from '../../base/paging';
import { id, paging } from '../../base/shapes';
import { HOT, pointsGoods, type PointsGoods } from '@/resources/mall/pointsGoods';

export interface GoodsRow {
  id: number;
  name: string;
  picture: string;
  points: number;
  /** Yuan asked on top of the points. */
  price: number;
  /**
   * Goods with a stock of 0 are still listed.
   */
  stock: number;
  hot: 0 | 1;
}

table(
  `CREATE TABLE points_goods (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, picture TEXT NOT NULL, points INTEGER NOT NULL,
    price REAL NOT NULL, stock INTEGER NOT NULL, hot INTEGER NOT NULL
  );`,
  () => {
    const goods: [name: string, picture: string, points: number, price: number, stock: number][] = [
      ['阳台绿植小盆栽', 'plant', 1200, 0, 36],
      ['手编收纳篮，客厅玄关都合适', 'basket', 800, 9.9, 24],
      ['天然植物手工皂三块装，温和洁净，全家都能放心使用', 'soap', 360, 0, 120],
      ['晴雨两用折叠伞', 'umbrella', 600, 12, 58],
      ['纯棉毛巾三条装', 'towel', 500, 0, 80],
      ['手作陶瓷茶杯', 'cup', 450, 6, 0],
      ['护眼台灯，三档亮度', 'lamp', 1800, 29, 15],
      ['东北新米五斤装', 'rice', 900, 0, 64],
      ['软毛牙刷四支装', 'toothbrush', 200, 0, 200],
      ['精装手账本', 'notebook', 300, 0, 45],
      ['红泥小茶壶', 'teapot', 1500, 19.9, 12],
      ['当季红富士苹果五斤装', 'apple', 700, 0, 40],
      ['轻便双肩包', 'backpack', 2200, 39, 18],
      ['四季棉袜两双装', 'socks', 180, 0, 150],
      ['农家土蜂蜜一斤装', 'honey', 1000, 15, 30],
      ['高粱扫帚', 'broom', 260, 0, 70],
    ];
    // The order of the array matters: the first eight goods become the hot ones, and lists sorted
    // by id keep this order.
    goods.forEach(([name, picture, points, price, stock], index) =>
      insert('points_goods', {
        ...{ name, picture: `/images/goods/${picture}.png`, points, price, stock },
        hot: Number(index < 8),
      }),
    );
  },
);

/**
 * The sixteen goods above fill one page of ten and one of six; the eight hot ones fit on one.
 */
const PAGE = 10;

/**
 * `price` stays a number in yuan, unlike the prices in `mall_goods`, which are stored in cents.
 */
const shown = ({ id, name, picture, points, price, stock }: GoodsRow): PointsGoods => ({
  ...{ id, name, cover_pic: picture, goods_stock: stock, price, sign: 'integral_mall' },
  ...{ integralMallGoods: { integral_num: points }, goodsWarehouse: { video_url: '' } },
});

answerAll(pointsGoods, v.object({ cat_id: id(), page: paging.page }), ({ asked }) => {
  // Only `HOT` narrows the list; any other category id gets all goods.
  const only = asked.cat_id === HOT ? 'WHERE hot = 1' : '';
  const goods = rows<GoodsRow>(`SELECT * FROM points_goods ${only} ORDER BY id`).map(shown);
  return { list: pageOf(goods, { page: asked.page, size: PAGE }).list };
});
