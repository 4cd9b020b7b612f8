import * as v from 'valibot';
import { findGoods, shownGoods, type GoodsRow } from './goods';
import { storesNear } from './store';
import { noteVisit } from './visits';
import { goOnFor } from '../simulatedOffice';
import { seededReturnAddresses, seededShops } from '../seeds/shops';
import { accountByPhone, type AccountRow } from '../../base/accountRecords';
import { local, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { id, whole } from '../../base/shapes';
import { landmarks } from '../../town/town';
import { demoPassword } from '../../base/password';
import type { RefundRecord } from '@/resources/mall/orders/refund';
import { openingAt, type Opening, type ShopRecord, type ShopStatus } from '@/resources/mall/pages/shop';
import type { StoreFace } from '@/resources/mall/pages/storePage';
import type { GoodsType } from '@/resources/mall/goods/goods';
import { sendTypes, type SendType } from '@/resources/mall/orders/checkout';

/** In cents: what each way costs, and from which amount on it costs nothing. */
export type Ways = Partial<Record<SendType, { freight: number; free: number }>>;

/** What a shop says of itself; ways to ask it are empty where it has none. */
export type Face = Pick<
  StoreFace,
  'cover_url' | 'description' | 'place' | 'service_mobile' | 'web_service_url' | 'wechat'
>;

/** Somebody who sells here, with the ways in which they hand things over. */
export interface Shop extends ShopStatus {
  /** The account whose it is; the mall runs all others itself. */
  owner: number | null;
  /** 1: the mall has closed it. Nobody finds it any more; what was paid there is the mall's to see to. */
  shut: 0 | 1;
  /** What the mall keeps of its sales, in thousandths of what was paid for the goods. */
  transfer_rate: number;
  /** The layout of its categories, 1 to 11; empty where it follows their levels. */
  cat_style: string;
  /** 1: the mall has to agree before it offers some goods. */
  is_goods_audit: 0 | 1;
  ways: Ways;
  face: Face;
  opening: Opening;
}

interface ShopRow extends Pick<
  Shop,
  'name' | 'owner' | 'shut' | 'transfer_rate' | 'cat_style' | 'is_goods_audit'
> {
  /** 0 stands for the mall itself. */
  id: number;
  /** An `Opening`, as JSON. */
  opening: string;
  /** Both as JSON. */
  ways: string;
  face: string;
  /** Hashed, of its office; shops that the mall runs have none. */
  password: string | null;
}

// What goes back has addresses of the office that sees to it: 0 for the mall's.
table(
  `CREATE TABLE mall_shops (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, owner INTEGER REFERENCES accounts, opening TEXT NOT NULL,
    ways TEXT NOT NULL, face TEXT NOT NULL, cat_style TEXT NOT NULL, shut INTEGER NOT NULL DEFAULT 0,
    is_goods_audit INTEGER NOT NULL DEFAULT 0,
    transfer_rate INTEGER NOT NULL DEFAULT 50, password TEXT
  );
  CREATE TABLE mall_return_addresses (
    id INTEGER PRIMARY KEY AUTOINCREMENT, mch INTEGER NOT NULL REFERENCES mall_shops, name TEXT NOT NULL, mobile TEXT NOT NULL,
    province_id INTEGER NOT NULL, city_id INTEGER NOT NULL, district_id INTEGER NOT NULL, detail TEXT NOT NULL,
    address TEXT NOT NULL, remark TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX mall_return_addresses_of ON mall_return_addresses (mch);`,
  () => {
    seededShops().forEach(({ owner, opening, ways, face, ...shop }, id) =>
      insert('mall_shops', {
        ...shop,
        id,
        owner: owner ? accountByPhone(owner)!.id : null,
        password: owner ? demoPassword() : null,
        opening: JSON.stringify(opening),
        ways: JSON.stringify(ways),
        face: JSON.stringify(face),
      }),
    );
    for (const address of seededReturnAddresses) insert('mall_return_addresses', { mch: 0, ...address });
  },
);

/** Where the mall's own riders set out. */
export const mallPlace = landmarks.find(({ name }) => name === '滨江生活广场')!;

function read({ id: mch_id, opening: said, ways, face, password: _secret, ...shop }: ShopRow): Shop {
  const opening = JSON.parse(said) as Opening;
  return {
    mch_id,
    ...shop,
    opening,
    ways: JSON.parse(ways) as Ways,
    face: JSON.parse(face) as Face,
    ...(shop.shut ? { is_open: 2, auto_open_text: '' } : openingAt(new Date(), opening)),
  };
}

/** The mall itself comes first. */
export const shops = () => rows<ShopRow>('SELECT * FROM mall_shops ORDER BY id').map(read);

export function shopOf(id: number) {
  const shop = row<ShopRow>('SELECT * FROM mall_shops WHERE id = ?', id);
  if (!shop) throw new Refusal('店铺不存在', 404);
  return read(shop);
}

/** A merchant's shop, for whoever comes to look around; with the `visitor` it is one of their pages that is seen. */
export function shopToVisit(id: number, visitor?: AccountRow) {
  const shop = row<ShopRow>('SELECT * FROM mall_shops WHERE id = ?', id);
  if (!shop?.id) throw new Refusal('店铺不存在', 404);
  if (shop.shut) throw new Refusal(`${shop.name}已关闭`);
  if (visitor) noteVisit(id, visitor);
  return read(shop);
}

/** Those of merchants that can be visited, with those that are open before the others. */
export const shopsToVisit = () =>
  shops()
    .filter(({ mch_id, shut }) => mch_id && !shut)
    .sort((one, other) => one.is_open - other.is_open);

/** Closes a shop in the mall's name, or opens it again: all lists follow, and the mall's office has its orders then. */
function shut(shop: number, shut: 0 | 1) {
  run('UPDATE mall_shops SET shut = ? WHERE id = ?', shut, shop);
  run('UPDATE mall_goods SET shut = ? WHERE mch = ?', shut, shop);
  if (shut) goOnFor('mch', shop);
}

/**
 * Stands for the mall's operator who closes a merchant's shop: `curl -d id=3 -d shut=1 …/local/shop`, or opens it again
 * with `shut=0`. `cat_style=5` chooses the layout of its categories; with `is_goods_audit=1` the mall looks at its goods
 * before they are on the shelf. Answers how the shop is now.
 */
local(
  '/local/shop',
  v.object({
    id: id(),
    shut: v.optional(whole('shut：0 或 1', 0, 1)),
    cat_style: v.optional(whole('可选的样式：1 到 11', 1, 11)),
    is_goods_audit: v.optional(whole('is_goods_audit：0 或 1', 0, 1)),
  }),
  (asked) =>
    transaction(() => {
      const { mch_id } = shopOf(asked.id);
      if (!mch_id) throw new Refusal('店铺不存在', 404);
      if (asked.shut !== undefined) shut(mch_id, asked.shut ? 1 : 0);
      if (asked.cat_style)
        run('UPDATE mall_shops SET cat_style = ? WHERE id = ?', String(asked.cat_style), mch_id);
      if (asked.is_goods_audit !== undefined)
        run('UPDATE mall_shops SET is_goods_audit = ? WHERE id = ?', asked.is_goods_audit, mch_id);
      const { name, cat_style, is_goods_audit, shut: isShut } = shopOf(mch_id);
      return { id: mch_id, name, shut: isShut, cat_style, is_goods_audit };
    }),
  { bare: true },
);

/** The shop whose office does a shop's work: its own where it has an owner, unless the mall has closed it; else the mall's. */
export function officeOf(shop: number) {
  const { owner, shut } = shopOf(shop);
  return owner && !shut ? shop : 0;
}

/** For queries of goods and orders: the condition for those of an office, whose number it takes. */
export const ofOffice =
  'iif(mch IN (SELECT id FROM mall_shops WHERE owner IS NOT NULL AND shut = 0), mch, 0) = ?';

/** Where a buyer sends something back to. */
export type BackTo = Pick<RefundRecord, 'refund_name' | 'refund_mobile' | 'refund_address' | 'refund_remark'>;

/** Where the goods of a shop go back to: the address that its office has chosen, or its first. */
export function returnAddressFor(shop: number, chosen = 0) {
  const found = row<BackTo>(
    `SELECT name AS refund_name, mobile AS refund_mobile, address AS refund_address, remark AS refund_remark
     FROM mall_return_addresses WHERE mch = ? AND iif(?, id = ?, 1) ORDER BY id`,
    officeOf(shop),
    chosen,
    chosen,
  );
  if (chosen && !found) throw new Refusal('退货地址不存在，请重新选择');
  return found ?? { refund_name: '', refund_mobile: '', refund_address: '', refund_remark: '' };
}

/** A shop window has nothing that is sold out. */
export const inStock =
  'onShelf = 1 AND EXISTS (SELECT 1 FROM mall_attrs WHERE goods = mall_goods.id AND gone IS NULL AND stock > 0)';

/** As lists have them, each with what sells best in it. */
export const shownShops = (some: Shop[], user?: AccountRow) =>
  some.map(({ mch_id, name, is_open }): ShopRecord => {
    const goods = findGoods(`${inStock} AND mch = ? ORDER BY sold DESC, id LIMIT 8`, mch_id);
    return {
      mch_id,
      name,
      is_open,
      goods: shownGoods(goods, user),
      page_url: mch_id ? `/plugins/mch/shop/shop?mch_id=${mch_id}` : '/pages/goods/list',
    };
  });

export function whyClosed({ is_open, name, shut }: Shop) {
  if (shut) return `${name}已关闭，不能购买`;
  return is_open === 2 ? `${name}已打烊，暂时不能购买` : undefined;
}

/** The ways that an office has chosen for some goods, as far as their shop has them. */
export function chosenWays({ mch, ways }: Pick<GoodsRow, 'mch' | 'ways'>) {
  const all = Object.keys(shopOf(mch).ways) as SendType[];
  return ways === null ? all : all.filter((way) => ways.split(',').includes(way));
}

/** How some goods can come to whoever buys them: without a store nobody picks them up. */
export const waysOf = (goods: Pick<GoodsRow, 'mch' | 'ways'>) =>
  chosenWays(goods).filter((way) => way !== 'offline' || storesNear(undefined, goods.mch).length);

/** Nothing that is booked is sent. */
const bookedWays: Partial<Record<SendType, string>> = { city: '上门服务', offline: '到店使用' };
export const wayName = (way: SendType, type: GoodsType) =>
  (type === 'form-goods' && bookedWays[way]) || sendTypes[way];

/** What the page of some goods says of them; `free` is why this person has them brought for nothing. */
export function waysText(goods: GoodsRow, free?: string): { shipping: string; pickup: string } {
  const ways = goods.type === 'goods' ? waysOf(goods) : [];
  const sent = ways.find((way) => way !== 'offline');
  const yuan = sent && shopOf(goods.mch).ways[sent]!.free / 100;
  const terms = free ?? `满${yuan}元${sent === 'express' ? '包邮' : '免配送费'}`;
  return {
    shipping: sent ? `${sendTypes[sent]}，${terms}` : '',
    pickup: ways.includes('offline') ? (sent ? '可到店自提' : '只能到店自提') : '',
  };
}
