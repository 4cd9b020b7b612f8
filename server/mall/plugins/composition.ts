import * as v from 'valibot';
import { findGoods, goodsOf, goodsToPick, type GoodsWithStock } from '../goods/goods';
import { sell } from '../orders/checkout';
import { linesOf, orderedGoods, sumOf } from '../orderRecords';
import { join } from '../plugins';
import { ALL_DISCOUNTS, pageIn, type Buyer, type Sold } from '../sale';
import { bundles } from '../seeds/composition';
import { answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';
import { mallPageOf } from '../../base/paging';
import { id, maybe, paging, text } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsOf, centsText } from '@/resources/base/format';
import type { SaleOfOrder } from '@/resources/mall/orders/order';
import {
  bundleConfig,
  bundleDetail,
  bundleList,
  FIXED,
  FREE,
  lowestBundlePrice,
  whyNotBundle,
  type BundledGoods,
  type Composition,
} from '@/resources/mall/plugins/composition';

/** Bundles (套餐): goods that cost less when they are bought together. */
const sign = 'composition';

// `type`: in a `FIXED` bundle the buyer gets all of its goods, in a `FREE` one the first goods (the host) and at least
// one of the others. `off` is the discount for one piece of the goods in that bundle, in cents.
table(
  `CREATE TABLE mall_compositions (id INTEGER PRIMARY KEY, type INTEGER NOT NULL, name TEXT NOT NULL);
  CREATE TABLE mall_composition_goods (
    composition INTEGER NOT NULL REFERENCES mall_compositions, goods INTEGER NOT NULL REFERENCES mall_goods,
    off INTEGER NOT NULL, UNIQUE (composition, goods)
  );
  CREATE INDEX mall_compositions_of ON mall_composition_goods (goods);`,
  () => {
    for (const [type, name, goods] of bundles) {
      const composition = insert('mall_compositions', { type, name });
      // The seeds name goods by how their name begins, and have the discount in yuan.
      for (const [beginning, off] of Object.entries(goods)) {
        const [found] = findGoods('instr(name, ?) = 1', beginning);
        insert('mall_composition_goods', { composition, goods: found!.id, off: off * 100 });
      }
    }
  },
);

type Bundle = Pick<Composition, 'id' | 'type' | 'name'>;
const findBundle = (id: unknown) =>
  row<Bundle>('SELECT * FROM mall_compositions WHERE id = ?', Number(id) || 0);
/** The ids of a bundle's goods with their discounts; the host of a free bundle comes first. */
const goodsIn = ({ id }: Bundle) =>
  rows<{ goods: number; off: number }>(
    'SELECT goods, off FROM mall_composition_goods WHERE composition = ? ORDER BY rowid',
    id,
  );

const isAvailable = ({ onShelf, stock }: GoodsWithStock) => Boolean(onShelf && stock);

/** Whether a bundle can be bought: a fixed one with all its goods, a free one with the host and at least one other. */
function canBeBought({ type }: Bundle, goods: GoodsWithStock[]) {
  const [first, ...others] = goods.map(isAvailable);
  return first && (type === FIXED ? others.every(Boolean) : others.some(Boolean));
}

/**
 * The goods of a bundle, with the lowest and highest bundle price of their kinds. Kinds that are sold out count only if
 * all are. Deleted kinds (`gone`) are left out, and so are those that cost no more than the discount: they would cost
 * nothing in the bundle.
 */
const goodsWithPrices = (bundle: Bundle) =>
  goodsIn(bundle).map(({ goods: id, off }) => {
    const goods = goodsOf(id);
    const kinds = rows<{ price: number; stock: number }>(
      'SELECT price, stock FROM mall_attrs WHERE goods = ? AND gone IS NULL AND price > ?',
      id,
      off,
    );
    // Without any such kind, the goods count as sold out.
    if (!kinds.length) return { ...goods, stock: 0, off: 0, lowest: goods.cheapest, highest: goods.cheapest };
    const stock = sumOf(kinds, (kind) => kind.stock);
    const prices = kinds.flatMap((kind) => (kind.stock || !stock ? kind.price - off : []));
    return { ...goods, stock, off, lowest: Math.min(...prices), highest: Math.max(...prices) };
  });

/** A bundle as pages show it, with its lowest price and largest discount. */
function shownBundle(bundle: Bundle, goods = goodsWithPrices(bundle)): Composition {
  // Goods that are sold out count only if the whole bundle can't be bought.
  const counted = canBeBought(bundle, goods) ? goods.filter(isAvailable) : goods;
  return {
    ...bundle,
    cover_pic_list: goods.map(({ cover }) => cover),
    min_composition_price: centsText(
      lowestBundlePrice(
        bundle.type,
        counted.map(({ lowest }) => lowest),
      ),
    ),
    max_discount: centsText(sumOf(counted, ({ off }) => off)),
  };
}

/** The bundles that meet an SQL condition and can be bought now, with their goods. */
const openBundles = (where: string, ...values: (string | number)[]) =>
  rows<Bundle>(`SELECT * FROM mall_compositions WHERE ${where} ORDER BY id`, ...values).flatMap((bundle) => {
    const goods = goodsWithPrices(bundle);
    return canBeBought(bundle, goods) ? [{ bundle, goods }] : [];
  });
const bundlesWith = (goods: number) =>
  openBundles('id IN (SELECT composition FROM mall_composition_goods WHERE goods = ?)', goods).map(
    ({ bundle, goods }) => shownBundle(bundle, goods),
  );

/** The bundle that an order form names in `entry`, the sale's own fields. */
const bundleOf = ({ entry }: Pick<Buyer, 'entry'>) => findBundle(entry?.composition_id);

/** Why the lines of an order can't be bought as the bundle that they name; undefined if they can. */
function whyNot({ lines, entry }: Sold) {
  const bundle = bundleOf({ entry });
  if (!bundle) return '套餐不存在';
  if (lines.some(({ num }) => num !== lines[0]!.num)) return '套餐里每件商品的数量要一样';
  return whyNotBundle(
    bundle.type,
    goodsIn(bundle).map(({ goods }) => goods),
    lines.map(({ goods }) => goods.id),
  );
}

join({
  deals: { name: '套餐', picture: 'bundle', page: '/plugins/composition/index/index', place: 240 },
  goodsPage({ id }) {
    const list = bundlesWith(id);
    return list.length
      ? { plugin_extra: { composition: { url: '/plugins/composition/detail/detail', list } } }
      : {};
  },
  sale: {
    sign,
    // Order lines link to the ordinary page of their goods.
    pageOf: (goods, mch) => pageIn('', goods, mch),
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false, reduction: false },
    // In a bundle the goods' usual minimum number of pieces doesn't apply.
    replaces: ['least'],
    whyNot,
    offer(wanted, buyer) {
      const bundle = bundleOf(buyer);
      const discounts = new Map(bundle && goodsIn(bundle).map(({ goods, off }) => [goods, off]));
      return wanted.map(({ goods, num, usual }) => {
        // Goods that aren't in the bundle have no price in it, and neither have kinds that would cost nothing.
        const off = discounts.get(goods.id) ?? Infinity;
        return usual > off ? { cents: (usual - off) * num } : undefined;
      });
    },
    previewFields({ lines, entry }, goods_list) {
      const total = sumOf(goods_list, ({ total_original_price: price }) => centsOf(price));
      const usual = sumOf(lines, ({ usual, num }) => usual * num);
      // `composition_price` is the discount.
      const price = { total_price: centsText(total), composition_price: centsText(usual - total) };
      return { composition_list: [{ type: bundleOf({ entry })!.type, goods_list, ...price }] };
    },
    // `size` is the number of the bundle's lines. New orders have one bundle, but an order of the demo data has two.
    orderData: ({ lines, entry }) => ({
      bundles: [{ type: bundleOf({ entry })!.type, size: lines.length }],
    }),
    orderFields({ id, plugin_data }) {
      const lines = linesOf(id);
      // What `orderData` has stored.
      const { bundles } = JSON.parse(plugin_data) as Required<SaleOfOrder>;
      return {
        composition_list: bundles.map(({ type, size }) => {
          const bundleLines = lines.splice(0, size);
          const total_price = centsText(sumOf(bundleLines, ({ cost }) => cost));
          return { type, total_price, goods_list: bundleLines.map(orderedGoods) };
        }),
      };
    },
  },
});
sell(sign);

answerAll(bundleConfig, () => ({
  activityBg: 'statics/img/plugins/composition-banner.png',
  rule: numbered(
    '套餐里的商品按套餐价一起购买。分开买可以用满减和会员折扣，可能更便宜。',
    '固定套餐不能拆开；搭配套餐必须有主商品，其他的挑您喜欢的，至少一件。',
    '套餐价不再享受会员价和满减，可以使用优惠券和积分。',
    '固定套餐里有商品缺货时，整个套餐暂时不能购买。',
    '只退其中一件时，退款按它在套餐里的价格计算。',
  ),
}));

answerAll(bundleList, v.object({ ...paging, keyword: maybe(text()) }), ({ asked }) => {
  const words = asked.keyword.split(/\s+/).filter(Boolean);
  const found = openBundles(
    `id IN (SELECT composition FROM mall_composition_goods JOIN mall_goods ON mall_goods.id = goods
       WHERE ${['TRUE', ...words.map(() => 'instr(lower(mall_goods.name), lower(?))')].join(' AND ')})`,
    ...words,
  );
  const { list, pagination } = mallPageOf(found, asked);
  return {
    list: list.map(({ bundle, goods }) => {
      const bundledGoods = goods.map(({ id, name, cover, lowest, highest }): BundledGoods => ({
        id,
        goods_id: id,
        name,
        cover_pic: cover,
        min_price: centsText(lowest),
        max_price: centsText(highest),
      }));
      // Fixed bundles have no host.
      const hostCount = bundle.type === FREE ? 1 : 0;
      return {
        ...shownBundle(bundle, goods),
        host_list: bundledGoods.slice(0, hostCount),
        goods_list: bundledGoods.slice(hostCount),
      };
    }),
    pagination,
  };
});

/** A bundle; `others` are further bundles with the goods `goods_id`. */
answerAll(bundleDetail, v.object({ composition_id: id(), goods_id: maybe(id()) }), ({ asked, user }) => {
  const bundle = findBundle(asked.composition_id);
  if (!bundle) throw new Refusal('套餐不存在', 404);
  const goods = goodsWithPrices(bundle);
  // With these fields `offer` finds the bundle, and the kinds get their prices in it.
  const saleContext = { sign, entry: asked };
  return {
    bundle: {
      ...shownBundle(bundle, goods),
      goods: goods.map(({ off, lowest, highest, ...one }) => ({
        ...goodsToPick(one, user, saleContext),
        price_min: centsText(lowest),
        price_max: centsText(highest),
        off: centsText(off),
      })),
    },
    others: bundlesWith(asked.goods_id).filter(({ id }) => id !== bundle.id),
  };
});
