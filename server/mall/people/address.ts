import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as v from 'valibot';
import { accountByPhone, demo, onAccountsMerged } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, update } from '../../base/database';
import { id, maybe, phoneNumber, text, unread } from '../../base/shapes';
import { communities, readPosition } from '../../town/places';
import { COUNTY, type Position } from '../../town/town';
import { inRange } from './riderRange';
import { joinAddress } from '@/resources/account/address';
import { countyAt, regionText, type Region } from '@/resources/base/region';
import {
  destroyShippingAddress,
  saveShippingAddress,
  setDefaultShippingAddress,
  shippingAddress,
  shippingAddresses,
  type ShippingAddress,
} from '@/resources/mall/people/address';

// Users' addresses in the mall. `type` 1: the user has chosen the place on the map (`location`), and `detail` is only
// the door. `type` 0: the user has typed all of it into `detail`. `address` is the full text, with the region.
// AUTOINCREMENT: the id of a deleted address is never used again, as an open checkout page may still send it.
table(
  `CREATE TABLE mall_addresses (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts, name TEXT NOT NULL, mobile TEXT NOT NULL,
    province_id INTEGER NOT NULL, city_id INTEGER NOT NULL, district_id INTEGER NOT NULL, detail TEXT NOT NULL,
    address TEXT NOT NULL, type INTEGER NOT NULL, location TEXT NOT NULL, latitude REAL, longitude REAL,
    is_default INTEGER NOT NULL
  );
  CREATE INDEX mall_addresses_of ON mall_addresses (account);`,
  () => {
    const { id, name, phone } = accountByPhone(demo.resident)!;
    const me = { name, mobile: phone, district_id: COUNTY };
    const placeOf = (housing: string) => {
      const { address, latitude, longitude } = communities.find((one) => one.housingName === housing)!;
      return { location: address + housing, latitude, longitude };
    };
    const [home, door] = [placeOf('滨江花园'), '3号楼2单元1102室'];
    saveAddress(id, 0, { ...me, type: 0, detail: home.location + door });
    saveAddress(id, 0, { ...me, ...home, type: 1, detail: door });
    // An address that the mall's riders don't reach.
    const parents = { name: '林国强', mobile: '13900002468', ...placeOf('江南新城') };
    saveAddress(id, 0, { ...me, ...parents, type: 1, detail: '16号楼801室' });
  },
);

// When the account `from` becomes part of `into`, the default address of `into` stays the default, if it has one.
onAccountsMerged((from, into) =>
  run(
    `UPDATE mall_addresses SET is_default = 0 WHERE account = ?
       AND EXISTS (SELECT 1 FROM mall_addresses WHERE account = ? AND is_default)`,
    from,
    into,
  ),
);

const columns =
  'id, name, mobile, province_id, city_id, district_id, detail, address, type, location, latitude, longitude, is_default';

/** An address to which a user's order can be sent; `id` 0 stands for the default one. */
export const addressOf = (account: number, id: number) =>
  row<ShippingAddress & Position>(
    `SELECT ${columns} FROM mall_addresses WHERE account = ? AND iif(?, id = ?, is_default)`,
    account,
    id,
    id,
  );

/** One of the user's own addresses; refuses those of other users. */
function ownAddress(account: number, id: number): ShippingAddress {
  const found = row<ShippingAddress>(
    `SELECT ${columns} FROM mall_addresses WHERE account = ? AND id = ?`,
    account,
    id,
  );
  if (!found) throw new Refusal('地址不存在', 404);
  return found;
}

let regions: Region[] | undefined;
/** The tree of provinces, cities and counties, from the app's own file. */
export const regionTree = () =>
  (regions ??= JSON.parse(
    readFileSync(join(import.meta.dirname, '../../../src/data/regions.json'), 'utf8'),
  ) as Region[]);

/** The fields of an address as the user has entered them; `type` as in the table above. */
interface AddressInput {
  name: string;
  mobile: string;
  district_id: number;
  type: number;
  detail: string;
  location?: string;
  latitude?: number | string;
  longitude?: number | string;
}

/** The codes of a county and the regions above it, and the full address: their names followed by `detail`. */
export function withRegion(district_id: number, detail: string) {
  /** The province, the city and the county. */
  const regionPath = countyAt(regionTree(), district_id);
  if (!regionPath.length) throw new Refusal('请选择所在地区');
  const [province_id, city_id] = regionPath.map(({ code }) => Number(code)) as [number, number];
  return { province_id, city_id, district_id, address: regionText(regionPath) + detail };
}

/** Saves an address; `id` 0 adds one. A user's first address becomes the default. */
function saveAddress(
  account: number,
  id: number,
  { name, mobile, district_id, detail, ...place }: AddressInput,
) {
  // A request can have any number as `type`: all but 1 count as 0.
  const isFromMap = place.type === 1;
  const position = isFromMap ? readPosition(place) : undefined;
  const location = (isFromMap && place.location) || '';
  if (isFromMap && !(position && location)) throw new Refusal('请在地图上选择定位地址');
  const { address, ...codes } = withRegion(district_id, isFromMap ? location : detail);
  const record = {
    name,
    mobile,
    ...codes,
    detail,
    location,
    type: isFromMap ? 1 : 0,
    address: isFromMap ? joinAddress(address, detail) : address,
    latitude: position?.latitude ?? null,
    longitude: position?.longitude ?? null,
  };
  if (!id) {
    const is_default = Number(!addressesOf(account).length);
    return insert('mall_addresses', { account, ...record, is_default });
  }
  update('mall_addresses', record, 'id = ?', id);
  return id;
}

const setDefault = (account: number, { id }: ShippingAddress) =>
  run('UPDATE mall_addresses SET is_default = (id = ?) WHERE account = ?', id, account);

const addressesOf = (account: number) =>
  rows<ShippingAddress & Position>(
    `SELECT ${columns} FROM mall_addresses WHERE account = ? ORDER BY is_default DESC, id DESC`,
    account,
  );

// `type` 1: the addresses are for a delivery by a rider, so those that riders can't reach are listed apart. This isn't
// the `type` of an address.
const addressQuery = v.object({ type: id(), page: id() });

answer(shippingAddresses, addressQuery, ({ asked: { type, page }, user }) => {
  // All addresses are on the first page.
  const addresses = page > 1 ? [] : addressesOf(user.id);
  if (type !== 1) return { list: addresses, notInPointList: [] };
  // Only addresses chosen on the map have a position.
  const isReachable = (address: ShippingAddress & Position) => address.type === 1 && inRange(address);
  return {
    list: addresses.filter(isReachable),
    notInPointList: addresses.filter((address) => !isReachable(address)),
  };
});

const byId = v.object({ id: id() });

answer(shippingAddress, byId, ({ asked, user }) => ownAddress(user.id, asked.id));

/** The fields of every form for an address, also of those in the shops' offices. */
export const addressForm = {
  id: maybe(id()),
  district_id: id(),
  name: text(30, '请输入收货人'),
  mobile: phoneNumber('请输入正确的联系电话'),
  detail: text(200, '请输入详细地址和门牌号'),
  // The place on the map.
  type: unread,
  longitude: unread,
  latitude: unread,
  location: unread,
  // The regions above the county: the server finds them by `district_id`.
  province_id: unread,
  city_id: unread,
};
/** The form for a user's own address, which also reads the place on the map. */
const form = v.object({
  ...addressForm,
  type: id(),
  location: text(),
  latitude: text(40),
  longitude: text(40),
});
answer(saveShippingAddress, form, ({ asked: { id, ...entry }, user }) => ({
  id: saveAddress(user.id, id && ownAddress(user.id, id).id, entry),
}));

answer(setDefaultShippingAddress, byId, ({ asked, user }) => {
  setDefault(user.id, ownAddress(user.id, asked.id));
});

answer(destroyShippingAddress, byId, ({ asked, user }) => {
  const { id, is_default } = ownAddress(user.id, asked.id);
  run('DELETE FROM mall_addresses WHERE id = ?', id);
  // Orders without a chosen address go to the default one, so there has to be one.
  const [next] = addressesOf(user.id);
  if (is_default && next) setDefault(user.id, next);
});
