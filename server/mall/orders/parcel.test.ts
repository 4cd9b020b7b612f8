/*
 * Checks what buyers see of parcels on their way: the rider's position, the tracking, and the
 * refusals that strangers get. Before each test the pending steps in `due` are deleted, the
 * shelves are filled and two new buyers appear, `me` and `neighbour`. `sent` takes an order as far
 * as its parcels; the tests then let time pass with `sleep` and compare the answers before and
 * after.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './parcel';
import { officeWorks, sleep } from '../../../tests/buyer';
import { fillShelves, newBuyer, ours, type MallBuyer } from '../../../tests/mallBuyer';
import { openDatabase, run } from '../../base/database';
import { settings } from '../../base/settings';
import { kilometres } from '../../town/places';
import { positionOf } from '../../town/town';
import { orderDetail, type Parcel } from '@/resources/mall/orders/order';
import {
  parcelsOf,
  parcelTrace,
  riderTrack,
  type RiderTrack,
  type Trace,
} from '@/resources/mall/orders/parcel';

let me: MallBuyer, neighbour: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  run('DELETE FROM due');
  fillShelves();
  [me, neighbour] = [await newBuyer(), await newBuyer()];
});
afterEach(() => void vi.useRealTimers());

/** Pays for an order, waits for the shop, and answers its parcels. */
async function sent(way: object): Promise<Parcel[]> {
  await me.pay(await me.order([me.shop(ours, 1, way)]));
  officeWorks();
  return (await me.askMall(orderDetail, { id: me.last() })).detail.detailExpress;
}

test('the rider’s position moves on until the parcel arrives', async () => {
  const address_id = me.newAddress(positionOf([2, 1]));
  // The mall's own riders and courier companies take turns; only companies tell the rider's position.
  const rides = [];
  for (let orders = 0; orders < 4; orders++) {
    fillShelves();
    rides.push(...(await sent({ send_type: 'city', address_id })));
  }
  const [own] = rides.filter(({ send_type }) => send_type === 2);
  expect(await me.askMall(riderTrack, { express_id: own!.id })).toBe('该包裹没有骑手位置');
  const parcel = rides.findLast(({ send_type }) => send_type === 1);
  const look = async () => {
    const track: RiderTrack = (await me.askMall(riderTrack, { express_id: parcel!.id })).express_data;
    const rider = { latitude: track.man_latitude, longitude: track.man_longitude };
    const home = { latitude: track.user_latitude, longitude: track.user_longitude };
    return { ...track, away: kilometres(rider, home) };
  };
  const looks = [await look()];
  // One look at the start and five more, each 5 paces later. A rider needs 20 paces, so the shares
  // of the way are about 0, 0.25, 0.5, 0.75, 1 and 1.
  for (let paces = 0; paces < 25; paces += 5) {
    sleep(5 * settings.operatorDelay);
    looks.push(await look());
  }
  const away = looks.map((track) => track.away);
  // The set drops equal distances, so this fails if the rider stands still between two looks as
  // well as if the distance grows.
  expect(away.slice(0, 5)).toEqual([...new Set(away.slice(0, 5))].sort((a, b) => b - a));
  expect(away[0]).toBeGreaterThan(0);
  expect(away.slice(-2)).toEqual([0, 0]);
  expect(looks.map(({ status }) => status)).toEqual([301, 301, 301, 301, 302, 302]);

  expect(await neighbour.askMall(riderTrack, { express_id: parcel!.id })).toBe('订单不存在');
  // A rider's parcel has no number, so it can't be found by an empty one.
  const { express, express_no, customer_name } = parcel!;
  expect(await me.askMall(parcelTrace, { express, express_no, customer_name })).toBe('请填写快递单号');
});

test('the tracking of a parcel grows on its way, and only its buyer can read it', async () => {
  const [parcel] = await sent({});
  const { express, express_no, customer_name } = parcel!;
  const asked = { express, express_no, customer_name };
  const look = (): Promise<Trace> => me.askMall(parcelTrace, asked);
  const before = (await look()).list!;
  // Up to pace 10 the stations are at most 2 paces apart, so early in the journey 4 paces add at
  // least one.
  sleep(4 * settings.operatorDelay);
  const { list } = await look();
  expect(list!.length).toBeGreaterThan(before.length);
  // The latest station comes first and the ids count from the oldest, so the earlier entries must
  // return unchanged at the end of the list.
  expect(list!.slice(-before.length)).toEqual(before);

  expect(await neighbour.askMall(parcelTrace, asked)).toBe('运单不存在');
  expect(await neighbour.askMall(parcelsOf, { order_id: me.orders()[0]! })).toBe('订单不存在');
  // This parcel has no rider.
  expect(await me.askMall(riderTrack, { express_id: parcel!.id })).toBe('该包裹没有骑手位置');
});
