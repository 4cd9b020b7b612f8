import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { answer, Refusal } from '../base/answer';
import { insert, row, run, table } from '../base/database';
import { settings } from '../base/settings';
import { text } from '../base/shapes';
import { reachedStops, type RouteStop, type Travel } from '../town/travel';
import { timeChange } from '@/resources/base/format';
import { parcelSteps, type ParcelStep } from '@/resources/storefront/order';

/** The code of the courier service. There is only one, as the shop's own couriers deliver all parcels. */
export const COURIER = 'vorn';

interface ParcelRow extends Travel {
  waybill: string;
}

// `sent` and `received` are timestamps. `pace` sets how fast the parcel travels (`Travel`).
table(`CREATE TABLE parcels (
  waybill TEXT PRIMARY KEY, sent INTEGER NOT NULL, pace INTEGER NOT NULL, received INTEGER
);`);

/**
 * Adds a parcel that was sent at the time `sent`, and answers its waybill number. `pace` is the unit of the times in
 * `route`, in milliseconds.
 */
export function sendParcel(sent = Date.now(), pace = settings.operatorDelay) {
  const waybill = `VN${randomInt(1e11, 1e12)}`;
  insert('parcels', { waybill, sent, pace });
  return waybill;
}

/** Notes that the buyer has received a parcel. */
export const receiveParcel = (waybill: string, received = Date.now()) =>
  run('UPDATE parcels SET received = ? WHERE waybill = ?', received, waybill);

/** The stops of every parcel: the time since the sending, as a multiple of `pace`, the status, and the text. */
const route: RouteStop[] = [
  [0, '揽收', '小区门店已备好货，配送员已取件'],
  [1, '在途', '包裹已到达滨江配送站'],
  [3, '在途', '包裹已离开滨江配送站，正在送往您的小区'],
  [6, '派件', '配送员正在派件，请保持手机畅通'],
  [10, '派件', '包裹已送到楼下自提点，请及时领取'],
];
/** The last stop. Its time is that of the receipt, so the 0 isn't used. */
const arrival: RouteStop = [0, '签收', '包裹已签收，感谢您的购买'];

const stepsOf = (parcel: ParcelRow): ParcelStep[] =>
  reachedStops(route, parcel, arrival).map(({ at, status, text }) => ({
    status,
    ftime: timeChange(at),
    context: text,
  }));

/** The stops that a parcel of the user's has reached: `com` is the courier's code, `num` the waybill number. */
answer(parcelSteps, v.object({ com: text(20), num: text(40) }), ({ asked: { com, num }, user }) => {
  const parcel = row<ParcelRow>(
    `SELECT parcels.* FROM parcels JOIN orders ON orders.waybill = parcels.waybill
     WHERE parcels.waybill = ? AND account = ?`,
    num,
    user.id,
  );
  if (!parcel || com !== COURIER) throw new Refusal('运单不存在', 404);
  return { message: 'ok', data: stepsOf(parcel) };
});
