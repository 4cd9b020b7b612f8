import { currentPrice, type GoodsRow, type SkuRow } from './goods';
import { Refusal } from '../base/answer';
import { row, run } from '../base/database';
import type { Property } from '@/resources/storefront/goods';
import { splitByCost } from '@/resources/base/shares';

/**
 * Some pieces of one SKU that are taken from the stock for an order. `num` is their number, and `price` the price of
 * one piece, in cents or in points.
 */
export interface SkuPieces extends SkuRow, Pick<GoodsRow, 'title' | 'imgs' | 'shop' | 'payWay'> {
  num: number;
  price: number;
  /** The share of the coupon's discount that falls on these pieces; 0 until `applyDiscount` sets it. */
  share: number;
}

const valuesOf = (properties: string) => (JSON.parse(properties) as Property[]).map(({ value }) => value);

/**
 * Takes pieces from the stock for an order, at their current prices. `skuIdMap` has the number of pieces by the SKU's
 * id. An order can only have goods of one shop, all paid with money or all with points. Must run in a transaction, so
 * that a refusal leaves the stock unchanged.
 */
export function takePieces(skuIdMap: Record<string, number>): SkuPieces[] {
  const pieces = Object.entries(skuIdMap).map(([sku, num]) => {
    const found = row<Omit<SkuPieces, 'num' | 'price' | 'share'>>(
      `SELECT skus.*, title, imgs, shop, payWay FROM skus JOIN goods ON goods.id = goods
       WHERE skus.id = ? AND onShelf = 1`,
      Number(sku) || 0,
    );
    if (!found) throw new Refusal('商品已下架，请重新选择');
    const sql = 'UPDATE skus SET count = count - ? WHERE id = ? AND count >= ?';
    const isInStock = run(sql, num, found.id, num).changes > 0;
    if (!isInStock) {
      // A title is the name of the goods, a space, and a description.
      const name = found.title.split(' ')[0];
      throw new Refusal(`${[name, ...valuesOf(found.properties)].join(' ')} 库存不足`);
    }
    return { ...found, num, share: 0, price: currentPrice({ id: found.goods, payWay: found.payWay }, found) };
  });
  const [first] = pieces;
  if (!first) throw new Refusal('您还没有选择商品哦~');
  if (pieces.some(({ payWay, shop }) => payWay !== first.payWay || shop !== first.shop))
    throw new Refusal('这些商品不能放在一个订单里');
  return pieces;
}

/** Returns the pieces of an order line to the stock. */
export const returnPieces = ({ sku, goodsNum }: { sku: number; goodsNum: number }) =>
  run('UPDATE skus SET count = count + ? WHERE id = ?', goodsNum, sku);

/** The total price of these pieces before a coupon's discount. */
export const costOf = (pieces: SkuPieces[]) => pieces.reduce((sum, { price, num }) => sum + price * num, 0);

/** Spreads the discount of a coupon over the pieces, in proportion to their cost. */
export const applyDiscount = (discount: number, pieces: SkuPieces[]) =>
  splitByCost(
    discount,
    pieces.map((piece) => costOf([piece])),
  ).forEach((share, index) => (pieces[index]!.share = share));
