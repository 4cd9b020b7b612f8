import * as v from 'valibot';
import { answerOffice } from './login';
import { addressForm, withRegion } from '../mall/people/address';
import { Refusal } from '../base/answer';
import { insert, rows, run, update } from '../base/database';
import { id } from '../base/shapes';
import type { ShippingAddress } from '@/resources/mall/people/address';
import { destroyReturnAddress, returnAddresses, saveReturnAddress } from '@/resources/office/returnAddress';

answerOffice(returnAddresses, ({ user }) => {
  const list = rows<Omit<ShippingAddress, 'type' | 'location' | 'latitude' | 'longitude' | 'is_default'>>(
    `SELECT id, name, mobile, province_id, city_id, district_id, detail, address
     FROM mall_return_addresses WHERE mch = ? ORDER BY id`,
    user.mch,
  );
  // Fields of buyers' addresses, which a return address doesn't need: it has no place on the map, and no riders go
  // there.
  const unlocated = { type: 0, location: '', latitude: null, longitude: null, is_default: 0 } as const;
  return { list: list.map((entry) => ({ ...entry, ...unlocated })), notInPointList: [] };
});

answerOffice(
  saveReturnAddress,
  v.object(addressForm),
  ({ asked: { id, name, mobile, detail, district_id }, user }) => {
    const record = { name, mobile, detail, ...withRegion(district_id, detail) };
    if (!id) return { id: insert('mall_return_addresses', { mch: user.mch, ...record }) };
    if (!update('mall_return_addresses', record, 'id = ? AND mch = ?', id, user.mch))
      throw new Refusal('地址不存在', 404);
    return { id };
  },
);

// Refunds for which this address was given to the buyer have their own copy of it.
answerOffice(destroyReturnAddress, v.object({ id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_return_addresses WHERE id = ? AND mch = ?', asked.id, user.mch);
});
