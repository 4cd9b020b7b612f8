import * as v from 'valibot';
import { answerOffice, type Officer } from './login';
import { stepsFor } from './order';
import { orderFor } from './ownOrder';
import { addressForm, withRegion, regionTree } from '../mall/people/address';
import { Refusal } from '../base/answer';
import { row, run, transaction } from '../base/database';
import { text, unread } from '../base/shapes';
import { readPosition } from '../town/places';
import { inRange } from '../mall/people/riderRange';
import { splitAddress, joinAddress } from '@/resources/account/address';
import { countyAt, regionText } from '@/resources/base/region';
import { changeReceiver, receiver } from '@/resources/office/sending';

/** An order of the officer's office, by the order number that users read. Refuses all other numbers. */
function orderByNo(user: Officer, no: string) {
  const found = row<{ id: number }>('SELECT id FROM mall_orders WHERE no = ?', no);
  return orderFor(user, found?.id ?? 0);
}

const order_no = text(40, '订单不存在');

/** The receiver and the address of an order, for the form in which an office changes them. */
answerOffice(receiver, v.object({ order_no }), ({ asked, user }) => {
  const { name, mobile, address, send_type, latitude, longitude, region } = orderByNo(user, asked.order_no);
  // An order that is picked up has no address, only the county of its store.
  const county = countyAt(regionTree(), address ? (region ?? 0) : 0);
  const [province_id = 0, city_id = 0, district_id = 0] = county.map(({ code }) => Number(code));
  const regionName = regionText(county);
  // The stored address begins with the names of province, city and county, which the form shows apart.
  const typedPart = address.startsWith(regionName) ? address.slice(regionName.length) : address;
  const { place, door = '' } = splitAddress(typedPart);
  return {
    name,
    mobile,
    province_id,
    city_id,
    district_id,
    latitude,
    longitude,
    // An address to which a rider delivers (`type` 1) has a place on the map, and the door in a field of its own.
    ...(send_type === 'city'
      ? { type: 1 as const, location: place, detail: door }
      : { type: 0 as const, location: '', detail: typedPart }),
  };
});

// The fields of a buyer's address, but for its id. The place on the map is only read for a delivery by a rider.
const { id: _id, ...addressFields } = addressForm;
const form = v.object({
  ...addressFields,
  order_no,
  location: text(),
  latitude: text(40),
  longitude: text(40),
  type: unread,
  province_id: unread,
  city_id: unread,
});
answerOffice(changeReceiver, form, ({ asked: { name, mobile, district_id, detail, ...asked }, user }) =>
  transaction(() => {
    const order = orderByNo(user, asked.order_no);
    if (!stepsFor(order).is_edit_address) throw new Refusal('商品已发货或订单已关闭，无法修改地址');
    const isByRider = order.send_type === 'city';
    const position = isByRider ? readPosition(asked) : undefined;
    if (isByRider && !(position && inRange(position)))
      throw new Refusal('收货地址不在配送范围内，请重新选择');
    // `detail` is what follows the county in the address, or for a rider only the door.
    const { address } = withRegion(district_id, position ? asked.location : detail);
    run(
      `UPDATE mall_orders SET name = ?, mobile = ?, address = ?, region = ?, latitude = ?, longitude = ?
       WHERE id = ?`,
      name,
      mobile,
      position ? joinAddress(address, detail) : address,
      district_id,
      position?.latitude ?? null,
      position?.longitude ?? null,
      order.id,
    );
  }),
);
