import * as v from 'valibot';
import { answerOffice } from './login';
import { addressForm, withRegion } from '../mall/people/address';
import { Refusal } from '../base/answer';
import { insert, rows, run, update } from '../base/database';
import { id } from '../base/shapes';
import type { ShippingAddress } from '@/resources/mall/people/address';
import { destroyReturnAddress, returnAddresses, saveReturnAddress } from '@/resources/office/returnAddress';

/**
 * The addresses to which buyers send the goods of a shop back. The shop's office manages them; `mall/goods/shops.ts`
 * declares their table.
 */
answerOffice(returnAddresses, ({ user }) => {
  const list = rows<Omit<ShippingAddress, 'type' | 'location' | 'latitude' | 'longitude' | 'is_default'>>(
    `SELECT id, name, mobile, province_id, city_id, district_id, detail, address
     FROM mall_return_addresses WHERE mch = ? ORDER BY id`,
    user.mch,
  );
  // The call answers the fields of a buyer's address. A return address has no place on the map, so these stay empty.
  const unusedFields = { type: 0, location: '', latitude: null, longitude: null, is_default: 0 } as const;
  // `notInPointList` is for addresses that riders can't reach; return addresses need no rider.
  return { list: list.map((address) => ({ ...address, ...unusedFields })), notInPointList: [] };
});

answerOffice(
  saveReturnAddress,
  v.object(addressForm),
  ({ asked: { id, name, mobile, detail, district_id }, user }) => {
    // `withRegion` adds the codes of province, city and district, and the full address as text.
    const record = { name, mobile, detail, ...withRegion(district_id, detail) };
    if (!id) return { id: insert('mall_return_addresses', { mch: user.mch, ...record }) };
    if (!update('mall_return_addresses', record, 'id = ? AND mch = ?', id, user.mch))
      throw new Refusal('地址不存在', 404);
    return { id };
  },
);

// Refund requests keep a copy of the address that the buyer was told, so deleting it here doesn't affect them.
answerOffice(destroyReturnAddress, v.object({ id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_return_addresses WHERE id = ? AND mch = ?', asked.id, user.mch);
});
