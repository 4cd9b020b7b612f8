import * as v from 'valibot';
import { findGoods, shownGoods, type GoodsRow } from './goods';
import { storesNear } from './store';
import { noteVisit } from './visits';
import { resumeSteps } from '../simulatedOffice';
import { seededReturnAddresses, seededShops } from '../seeds/shops';
import { accountByPhone, type AccountRow } from '../../base/accountRecords';
import { local, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { id, whole } from '../../base/shapes';
import { landmarks } from '../../town/town';
import { demoPasswordHash } from '../../base/password';
import type { RefundRecord } from '@/resources/mall/orders/refund';
import { openingAt, type Opening, type ShopRecord, type ShopStatus } from '@/resources/mall/pages/shop';
import type { StoreProfile } from '@/resources/mall/pages/storePage';
import type { GoodsType } from '@/resources/mall/goods/goods';
import { sendTypes, type SendType } from '@/resources/mall/orders/checkout';

/** A shop's ways of delivery. Each has its `freight`, and the order value from which on it is `free`, both in cents. */
export type Ways = Partial<Record<SendType, { freight: number; free: number }>>;

/** A shop's description of itself; its contacts are empty if it has none. */
export type Face = Pick<
  StoreProfile,
  'cover_url' | 'description' | 'place' | 'service_mobile' | 'web_service_url' | 'wechat'
>;

/** A shop: the mall itself, or a merchant. */
export interface Shop extends ShopStatus {
  /** The account of the merchant who owns the shop; null if the mall runs it. */
  owner: number | null;
  /** 1: the mall has closed the shop. It isn't shown any more, and the mall's office takes over its orders. */
  shut: 0 | 1;
  /** The mall's share of the shop's sales, in thousandths of the price of the goods. */
  transfer_rate: number;
  /** The layout of its category page, '1' to '11'; if empty, the layout depends on how deep its categories go. */
  cat_style: string;
  /** 1: the mall has to approve its goods before they are sold. */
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
  /** `Ways` and `Face`, as JSON. */
  ways: string;
  face: string;
  /** The hashed password of its office; null for shops that the mall runs. */
  password: string | null;
}

// Addresses for returned goods belong to the office that handles the return: 0 for the mall's.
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
    // The position of a shop is its id; the mall itself is the first.
    seededShops().forEach(({ owner, opening, ways, face, ...shop }, id) =>
      insert('mall_shops', {
        ...shop,
        id,
        owner: owner ? accountByPhone(owner)!.id : null,
        password: owner ? demoPasswordHash() : null,
        opening: JSON.stringify(opening),
        ways: JSON.stringify(ways),
        face: JSON.stringify(face),
      }),
    );
    for (const address of seededReturnAddresses) insert('mall_return_addresses', { mch: 0, ...address });
  },
);

/** The value of `is_open` for a shop that doesn't sell now; 1 is open. */
const CLOSED_NOW = 2;

/** The place from which the mall's own riders set out. */
export const mallPlace = landmarks.find(({ name }) => name === '滨江生活广场')!;

function toShop({ id: mch_id, opening: openingJson, ways, face, password: _secret, ...shop }: ShopRow): Shop {
  const opening = JSON.parse(openingJson) as Opening;
  return {
    mch_id,
    ...shop,
    opening,
    ways: JSON.parse(ways) as Ways,
    face: JSON.parse(face) as Face,
    ...(shop.shut ? { is_open: CLOSED_NOW, auto_open_text: '' } : openingAt(new Date(), opening)),
  };
}

/** All shops, the mall itself first. */
export const shops = () => rows<ShopRow>('SELECT * FROM mall_shops ORDER BY id').map(toShop);

export function shopOf(id: number) {
  const shop = row<ShopRow>('SELECT * FROM mall_shops WHERE id = ?', id);
  if (!shop) throw new Refusal('店铺不存在', 404);
  return toShop(shop);
}

/**
 * A merchant's shop that somebody wants to see; refuses one that the mall has closed (`shut`). With a `visitor`, a user
 * who is logged in, the visit is counted.
 */
export function shopToVisit(id: number, visitor?: AccountRow) {
  const shop = row<ShopRow>('SELECT * FROM mall_shops WHERE id = ?', id);
  if (!shop?.id) throw new Refusal('店铺不存在', 404);
  if (shop.shut) throw new Refusal(`${shop.name}已关闭`);
  if (visitor) noteVisit(id, visitor);
  return toShop(shop);
}

/** The merchants' shops that aren't closed by the mall; those open now come first. */
export const shopsToVisit = () =>
  shops()
    .filter(({ mch_id, shut }) => mch_id && !shut)
    .sort((one, other) => one.is_open - other.is_open);

/**
 * Closes a shop in the mall's name (`shut` 1), or opens it again (0). While a shop is closed, all lists hide its goods,
 * and the mall's office handles its orders.
 */
function setShut(shop: number, shut: 0 | 1) {
  run('UPDATE mall_shops SET shut = ? WHERE id = ?', shut, shop);
  run('UPDATE mall_goods SET shut = ? WHERE mch = ?', shut, shop);
  // The owner can't handle the shop's open orders any more: the simulated office does the steps that still wait.
  if (shut) resumeSteps('mch', shop);
}

/**
 * Lets a developer act as the mall's operator: `curl -d id=3 -d shut=1 …/local/shop` closes a merchant's shop, `shut=0`
 * opens it again, `cat_style=5` chooses the layout of its categories, and with `is_goods_audit=1` the mall has to
 * approve its goods. Answers the shop's state.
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
      if (asked.shut !== undefined) setShut(mch_id, asked.shut ? 1 : 0);
      if (asked.cat_style)
        run('UPDATE mall_shops SET cat_style = ? WHERE id = ?', String(asked.cat_style), mch_id);
      if (asked.is_goods_audit !== undefined)
        run('UPDATE mall_shops SET is_goods_audit = ? WHERE id = ?', asked.is_goods_audit, mch_id);
      const { name, cat_style, is_goods_audit, shut: isShut } = shopOf(mch_id);
      return { id: mch_id, name, shut: isShut, cat_style, is_goods_audit };
    }),
  // The answer is only this record, without the usual fields around it, such as a status.
  { bare: true },
);

/**
 * The id of the shop whose office handles a shop's orders: its own if it has an owner and isn't closed by the mall;
 * else 0, the mall's.
 */
export function officeOf(shop: number) {
  const { owner, shut } = shopOf(shop);
  return owner && !shut ? shop : 0;
}

/** The condition in SQL for the goods or orders of an office; its parameter is the office's id, as in `officeOf`. */
export const OF_OFFICE_SQL =
  'iif(mch IN (SELECT id FROM mall_shops WHERE owner IS NOT NULL AND shut = 0), mch, 0) = ?';

/** The address to which a buyer returns goods, with the field names of `RefundRecord`. */
export type ReturnAddress = Pick<
  RefundRecord,
  'refund_name' | 'refund_mobile' | 'refund_address' | 'refund_remark'
>;

/** The return address of a shop: the one with the id `chosen`, or if that is 0 the first of the shop's office. */
export function returnAddressFor(shop: number, chosen = 0) {
  const found = row<ReturnAddress>(
    `SELECT name AS refund_name, mobile AS refund_mobile, address AS refund_address, remark AS refund_remark
     FROM mall_return_addresses WHERE mch = ? AND ? IN (0, id) ORDER BY id`,
    officeOf(shop),
    chosen,
  );
  if (chosen && !found) throw new Refusal('退货地址不存在，请重新选择');
  return found ?? { refund_name: '', refund_mobile: '', refund_address: '', refund_remark: '' };
}

/** The condition in SQL for goods that can be bought and are in stock. */
export const IN_STOCK_SQL =
  'onShelf = 1 AND EXISTS (SELECT 1 FROM mall_attrs WHERE goods = mall_goods.id AND gone IS NULL AND stock > 0)';

/** Shops as lists show them, each with its best-selling goods. */
export const shownShops = (listedShops: Shop[], user?: AccountRow) =>
  listedShops.map(({ mch_id, name, is_open }): ShopRecord => {
    const goods = findGoods(`${IN_STOCK_SQL} AND mch = ? ORDER BY sold DESC, id LIMIT 8`, mch_id);
    return {
      mch_id,
      name,
      is_open,
      goods: shownGoods(goods, user),
      page_url: mch_id ? `/plugins/mch/shop/shop?mch_id=${mch_id}` : '/pages/goods/list',
    };
  });

/** Why a shop doesn't sell now, as a message; undefined if it does. */
export function whyClosed({ is_open, name, shut }: Shop) {
  if (shut) return `${name}已关闭，不能购买`;
  return is_open === CLOSED_NOW ? `${name}已打烊，暂时不能购买` : undefined;
}

/**
 * The ways of delivery of some goods: all of their shop, or only those that the shop's office has chosen for the goods
 * (`ways`, separated by commas).
 */
export function chosenWays({ mch, ways }: Pick<GoodsRow, 'mch' | 'ways'>) {
  const waysOfShop = Object.keys(shopOf(mch).ways) as SendType[];
  return ways === null ? waysOfShop : waysOfShop.filter((way) => ways.split(',').includes(way));
}

/** The ways of delivery that are possible now: pickup (`offline`) only if the shop of the goods has a store. */
export const waysOf = (goods: Pick<GoodsRow, 'mch' | 'ways'>) =>
  chosenWays(goods).filter((way) => way !== 'offline' || storesNear(undefined, goods.mch).length);

/** Bookings (`form-goods`) aren't sent, so their ways of delivery have other names. */
const bookedWays: Partial<Record<SendType, string>> = { city: '上门服务', offline: '到店使用' };
/** The name of a way of delivery, as users read it. */
export const wayName = (way: SendType, type: GoodsType) =>
  (type === 'form-goods' && bookedWays[way]) || sendTypes[way];

/**
 * The ways of delivery as the page of some goods describes them. If this user pays no freight, `freeReason` says why:
 * "会员卡免运费".
 */
export function waysText(goods: GoodsRow, freeReason?: string): { shipping: string; pickup: string } {
  // Codes and bookings aren't delivered.
  const ways = goods.type === 'goods' ? waysOf(goods) : [];
  const shippingWay = ways.find((way) => way !== 'offline');
  const freeFromYuan = shippingWay && shopOf(goods.mch).ways[shippingWay]!.free / 100;
  const terms = freeReason ?? `满${freeFromYuan}元${shippingWay === 'express' ? '包邮' : '免配送费'}`;
  return {
    shipping: shippingWay ? `${sendTypes[shippingWay]}，${terms}` : '',
    pickup: ways.includes('offline') ? (shippingWay ? '可到店自提' : '只能到店自提') : '',
  };
}
