import { findGoods, shownGoods, type GoodsRow } from './goods';
import type { AccountRow } from '../../base/accounts';
import { Refusal } from '../../base/answer';
import { landmarks } from '../../town/town';
import type { ShopStatus, ShopRecord } from '@/resources/mall/shop';
import type { GoodsDetail, GoodsType } from '@/resources/mall/goods';
import { sendTypes, type SendType } from '@/resources/mall/checkout';

/** Somebody who sells here, with the ways in which they hand things over. */
export interface Shop extends ShopStatus {
  /** In cents: what each way costs, and from which amount on it costs nothing. */
  ways: Partial<Record<SendType, { freight: number; free: number }>>;
}

/** Where the mall's own riders set out. */
export const mallPlace = landmarks.find(({ name }) => name === '滨江生活广场')!;

const pickup = { offline: { freight: 0, free: 0 } };

/** The mall itself comes first. */
export const shops: Shop[] = [
  {
    ...{ mch_id: 0, name: '邻里商城', is_open: 1, auto_open_text: '' },
    ways: { express: { freight: 8_00, free: 59_00 }, city: { freight: 5_00, free: 39_00 }, ...pickup },
  },
  {
    ...{ mch_id: 1, name: '邻里粮油', is_open: 1, auto_open_text: '' },
    ways: { express: { freight: 12_00, free: 99_00 }, city: { freight: 6_00, free: 59_00 }, ...pickup },
  },
  {
    ...{ mch_id: 2, name: '江畔花坊', is_open: 2, auto_open_text: '店主休假，下周一恢复营业' },
    ways: { city: { freight: 8_00, free: 99_00 }, ...pickup },
  },
];

export function shopOf(id: number) {
  const shop = shops.find(({ mch_id }) => mch_id === id);
  if (!shop) throw new Refusal('店铺不存在', 404);
  return shop;
}

/** A shop window has nothing that is sold out. */
export const inStock =
  'onShelf = 1 AND EXISTS (SELECT 1 FROM mall_attrs WHERE goods = mall_goods.id AND stock > 0)';

/** As lists have them, each with what sells best in it. */
export const shownShops = (some: Shop[], user?: AccountRow) =>
  some.map(({ mch_id, name, is_open }): ShopRecord => {
    const goods = findGoods(`${inStock} AND mch = ? ORDER BY sold DESC, id LIMIT 8`, mch_id);
    return {
      ...{ mch_id, name, is_open, goods: shownGoods(goods, user) },
      page_url: mch_id ? `/plugins/mch/shop/shop?mch_id=${mch_id}` : '/pages/goods/list',
    };
  });

export const whyClosed = ({ is_open, name }: Shop) =>
  is_open === 2 ? `${name}已打烊，暂时不能购买` : undefined;

/** How some goods can come to whoever buys them: their own ways, as far as their shop has them. */
export function waysOf({ mch, ways }: Pick<GoodsRow, 'mch' | 'ways'>) {
  const all = Object.keys(shopOf(mch).ways) as SendType[];
  return ways === null ? all : all.filter((way) => ways.split(',').includes(way));
}

/** Nothing that is booked is sent. */
const bookedWays: Partial<Record<SendType, string>> = { city: '上门服务', offline: '到店使用' };
export const wayName = (way: SendType, type: GoodsType) =>
  (type === 'form-goods' && bookedWays[way]) || sendTypes[way];

/** What the page of some goods says of them. */
export function waysText(goods: GoodsRow): Pick<GoodsDetail['goods_marketing'], 'shipping' | 'pickup'> {
  const ways = goods.type === 'goods' ? waysOf(goods) : [];
  const sent = ways.find((way) => way !== 'offline');
  const yuan = sent && shopOf(goods.mch).ways[sent]!.free / 100;
  return {
    shipping: sent ? `${sendTypes[sent]}，满${yuan}元${sent === 'express' ? '包邮' : '免配送费'}` : '',
    pickup: ways.includes('offline') ? (sent ? '可到店自提' : '只能到店自提') : '',
  };
}
