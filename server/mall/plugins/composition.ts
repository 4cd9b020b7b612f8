import { answerAll } from '../../base/answer';
import { insert, rows, table } from '../../base/database';
import { findGoods, goodsOf } from '../goods/goods';
import { join } from '../plugins';
import { numbered } from '../pages/rules';
import { mall } from '@/resources/base/call';
import { centsText } from '@/resources/base/format';
import { leastFor, type Composition } from '@/resources/mall/plugins/composition';

// The goods of a bundle, with what each of them costs less in it, in cents.
table(
  `CREATE TABLE mall_compositions (id INTEGER PRIMARY KEY, type INTEGER NOT NULL, name TEXT NOT NULL);
  CREATE TABLE mall_composition_goods (
    composition INTEGER NOT NULL REFERENCES mall_compositions, goods INTEGER NOT NULL REFERENCES mall_goods,
    off INTEGER NOT NULL, UNIQUE (composition, goods)
  );
  CREATE INDEX mall_compositions_of ON mall_composition_goods (goods);`,
  () => {
    const add = (type: Composition['type'], name: string, goods: Record<string, number>) => {
      const composition = insert('mall_compositions', { type, name });
      for (const [start, off] of Object.entries(goods)) {
        const [found] = findGoods('instr(name, ?) = 1', start);
        insert('mall_composition_goods', { composition, goods: found!.id, off: off * 100 });
      }
    };
    add(1, '从头暖到脚三件套', { 羊毛围巾手套礼盒: 12, 触屏针织手套: 5, 加厚毛圈袜: 6 });
    add(2, '雪天出门这样穿', { 羊羔绒短外套: 20, 防滑短靴: 18, 触屏针织手套: 4, 加厚毛圈袜: 5 });
    add(1, '苹果蜜橘各一箱', { 红富士苹果: 4, 现摘蜜橘: 4 });
  },
);

/** A bundle waits until all of its goods are there. */
function shown({ id, type, name }: Pick<Composition, 'id' | 'type' | 'name'>): Composition[] {
  const goods = rows<{ goods: number; off: number }>(
    'SELECT goods, off FROM mall_composition_goods WHERE composition = ? ORDER BY rowid',
    id,
  ).map(({ goods, off }) => ({ ...goodsOf(goods), off }));
  if (!goods.every(({ onShelf, stock }) => onShelf && stock)) return [];
  const prices = goods.map(({ cheapest: price, off }) => ({ price, off }));
  return [
    {
      ...{ id, type, name, cover_pic_list: goods.map(({ cover }) => cover) },
      min_composition_price: centsText(leastFor(type, prices)),
      max_discount: centsText(goods.reduce((sum, { off }) => sum + off, 0)),
    },
  ];
}

join({
  goodsPage({ id }) {
    const list = rows<Composition>(
      'SELECT * FROM mall_compositions WHERE id IN (SELECT composition FROM mall_composition_goods WHERE goods = ?)',
      id,
    ).flatMap(shown);
    return list.length
      ? { plugin_extra: { composition: { url: '/plugins/composition/detail/detail', list } } }
      : {};
  },
});

answerAll(mall<void, { rule: string }>('composition.config'), () => ({
  rule: numbered(
    '套餐里的商品一起购买，比分开买更便宜。',
    '固定套餐不能拆开；搭配套餐可以只选主商品和您喜欢的几件。',
    '套餐里有商品缺货时，整个套餐暂时不能购买。',
    '只退其中一件时，退款按它在套餐里的价格计算。',
  ),
}));
